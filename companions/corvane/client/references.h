// References as callers have them: of an object behind the broker, or of one of the library's own.

#pragma once

#include <memory>

#include <omniORB4/CORBA.h>

#include "appserver/client_library/client_library.h"
#include "local_object.h"
#include "single_client.h"

struct CorvObjectRef {
    CORBA::Object_var object;             // as it came; nil for one of the library's own
    CORBA::Object_var reached;            // the same at the place where this process reaches it, or nil (places.h)
    std::shared_ptr<LocalObject> local;   // or null
    std::shared_ptr<references::SingleClient> singleClient;   // or null

    CORBA::Object_ptr target() const { return CORBA::is_nil(reached) ? object.in() : reached.in(); }   // of calls
};

namespace references {

// New references, which lie below 4 GB. Null for nil. They throw.
CorvObjectRef* make(CORBA::Object_ptr object /* taken over */);
CorvObjectRef* received(CORBA::Object_ptr object /* taken over */, CORBA::Object_ptr giver /* or nil */);
CorvObjectRef* make(std::shared_ptr<LocalObject> object);
CorvObjectRef* copy(const CorvObjectRef* reference);

void handOn(CorvObjectRef* reference);   // before somebody else gets it

}   // namespace references
