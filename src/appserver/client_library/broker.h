// The object request broker as one caller has set it.
//
//     const Broker broker({"-ORBNameServiceURL", "iiop://names.example:9000"});
//     const Reference found = broker.find("iiop://shop.example:9000");

#pragma once

#include <string>
#include <vector>

#include "appserver/client_library/stub_call.h"

namespace corvane {

class Broker {
public:
    explicit Broker(std::vector<std::string> arguments = {}) {   // throws
        std::vector<char*> texts;
        for (std::string& argument : arguments) texts.push_back(argument.data());
        int32_t status = corv_ok;
        orb_ = library().new_CorvORB(&status, static_cast<int32_t>(texts.size()), texts.data());
        if (!orb_ && status == corv_ok) status = corv_no_memory;
        corba_raise_system_exception(status);
    }
    ~Broker() { library().CorvMemory__free(orb_, 1); }
    Broker& operator=(Broker&&) = delete;

    // What a text names; null for nothing. Throws.
    Reference find(const char* text) const {
        int32_t status = corv_ok;
        Reference found(library().CorvORB_string_to_object(&status, orb_, text));
        corba_raise_system_exception(status);
        return found;
    }
    // `CorvMemory__free`; null when nobody else could reach the object.
    char* textOf(CorvObjectRef* object) const {
        int32_t status = corv_ok;
        return library().CorvORB_object_to_string(&status, orb_, object);
    }

private:
    CorvORB* orb_;
};

}   // namespace corvane
