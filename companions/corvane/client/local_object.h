// Objects of the library itself, to which callers have references like any others: nothing of them goes through the broker.
//
// Each call runs on the caller's thread. Its values lie in memory (memory_stream.h).

#pragma once

#include <functional>
#include <memory>
#include <string>

#include "appserver/client_library/client_library.h"

class LocalObject {
public:
    virtual ~LocalObject() = default;
    virtual bool isA(const char* repositoryId) const = 0;
    // Reads the arguments, and writes the reply or an exception.
    virtual void call(CorvStream& stream, const char* operation) = 0;
};

namespace references {
CorvObjectRef* make(std::shared_ptr<LocalObject> object);   // throws without memory
}

namespace local_objects {

// What `CorvORB_string_to_object` finds by that name. An object of this kind is made with each look.
void offer(const std::string& name, std::function<CorvObjectRef*()> make);
CorvObjectRef* find(const std::string& name);   // null for none

}   // namespace local_objects
