// The interfaces of an application server's session manager. What goes wrong is thrown (client_library/exceptions.h).
//
// Whoever knows the server's address gets the manager, and a session from that for a name and a password. The session has the server's
// components: each is a factory, which makes instances, and often a home as well.

#pragma once

#include "appserver/client_library/stub_call.h"

namespace session_manager {

inline constexpr char manager_id[] = "IDL:SessionManager/Manager:1.0", factory_id[] = "IDL:SessionManager/Factory:1.0";

corvane::Reference createSession(CorvObjectRef* manager, const char* userName, const char* password);
corvane::Reference lookup(CorvObjectRef* session, const char* name);
corvane::Reference create(CorvObjectRef* factory);

// What a component makes instances with; null when it can't.
inline corvane::Reference instanceOf(const corvane::Reference& component) {
    const corvane::Reference factory = component.narrow(factory_id);
    return factory ? create(factory.get()) : corvane::Reference();
}

}   // namespace session_manager
