// References as callers have them: of an object behind the broker, or of one of the library's own.
//
// A server learns that nobody needs an object any more from the client to whom it gave the only reference. References of such objects have
// a mark in their key. The process sends `client_is_done` when it drops the last of them, unless it has handed one on: then it sent
// `is_shared` before, and the server keeps the object.

#pragma once

#include <memory>

#include <omniORB4/CORBA.h>

#include "appserver/client_library/client_library.h"
#include "local_object.h"

namespace references {

inline constexpr char client_is_done[] = "_corv_done", is_shared[] = "_corv_shared";
inline constexpr char mark[] = "corv-single-client:";   // 32 hexadecimal digits follow

class SingleClient;   // what the references to one such object share

void call(CORBA::Object_ptr object, const char* operation, bool isOneWay);   // without values

}   // namespace references

struct CorvObjectRef {
    CORBA::Object_var object;                                 // nil for one of the library's own
    std::shared_ptr<LocalObject> local;                       // or null
    std::shared_ptr<references::SingleClient> singleClient;   // or null
};

namespace references {

// New references, which lie below 4 GB. Null for nil. They throw.
CorvObjectRef* make(CORBA::Object_ptr object /* taken over */, bool wasReceived);
CorvObjectRef* make(std::shared_ptr<LocalObject> object);
CorvObjectRef* copy(const CorvObjectRef* reference);

void handOn(CorvObjectRef* reference);   // before somebody else gets it

}   // namespace references
