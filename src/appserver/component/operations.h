// From the name of an operation, as a client sends it, to what the component's class declares.
//
//     Add, Add__N          the function of that name; "__N" says that the values bring null flags
//     Add__MML, Add__MML__N   the one with that signature, since several may have a name
//     KZEVT_ready          the event
//     _get_Total, _set_Total   the field
//
// Clients may be anybody. So they reach what the application's own classes declare as public, and no event by which the system
// begins or ends an object. What is found is remembered for all instances of the class.

#pragma once

#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "objmgr/classes/class_records.h"

struct ob_session_object;

namespace corvane {

struct Method {
    ob_vtable_id row;
    uint16_t argumentCount;
    uint16_t returnType;   // counts in the group of the class that declares it
};

struct Property {
    uint16_t field;   // its place in an object
    bool isReadable, isWritable;
};

// "LRCcart__C" is the signature "LRCcart.", and "LI__10_20__" is "LI[10,20]".
std::string decodedSignature(std::string_view text);

class Operations {
public:
    // None for what a client can't call.
    std::optional<Method> method(ob_session_object* session, ob_obinst* instance, std::string_view operation);
    std::optional<Property> property(ob_session_object* session, ob_obinst* instance, std::string_view name);

    void forget();   // the class may have changed

private:
    std::mutex guard_;
    std::unordered_map<std::string, Method> methods_;        // by name in lower case, and signature
    std::unordered_map<std::string, Property> properties_;   // by name in lower case
    bool knowsProperties_ = false;
};

}   // namespace corvane
