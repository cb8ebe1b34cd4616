#include "appserver/connection/session_manager.h"

#include <initializer_list>

using corvane::Reference;

namespace {

Reference call(const char* interface, const char* operation, CorvObjectRef* target,
               std::initializer_list<const char*> texts) {
    corvane::StubCall made(interface, operation, target);
    for (const char* text : texts) made->writeString(text);
    made.send();
    Reference result;
    made->readObjectRef(result.out());
    made.finish();
    return result;
}

}   // namespace

Reference session_manager::createSession(CorvObjectRef* manager, const char* userName, const char* password) {
    return call("SessionManager::Manager", "createSession", manager, {userName, password});
}

Reference session_manager::lookup(CorvObjectRef* session, const char* name) {
    return call("SessionManager::Session", "lookup", session, {name});
}

Reference session_manager::create(CorvObjectRef* factory) {
    return call("SessionManager::Factory", "create", factory, {});
}
