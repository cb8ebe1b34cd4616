// Connections that components make within their own server: as the user whose call runs, over the server's own session manager.

#include "appserver/client_library/guarded.h"
#include "appserver/connection/client_session.h"
#include "appserver/connection/home_interface.h"
#include "appserver/connection/session_manager.h"
#include "appserver/server_libraries.h"
#include "platform/module.h"

using corvane::Reference;

namespace {

constexpr char this_server[] = "iiop://0:0";

struct Text {   // wiped at the end: one of them is a password
    char characters[256] = "";
    ~Text() { explicit_bzero(characters, sizeof characters); }
};

// Both functions that are asked have this form.
bool ask(const char* function, Text& out) {
    const HMODULE server = GetModuleHandleA("libcvdispatch.dll");
    auto* get = server ? reinterpret_cast<decltype(CorvGetUserName)*>(GetProcAddress(server, function)) : nullptr;
    uint32_t length = 0;
    return get && get(out.characters, sizeof out.characters, &length) == corv_user_given;
}

// Finds the component, and makes a proxy of what `choose` gets from it.
template <class Choose>
HRESULT open(ob_session_object* own, const char* component, const char* className, const char* asClassName,
             ob_obinst** out, Choose choose) {
    *out = nullptr;
    platform::Counted<CorvConnection> connection;
    platform::Counted<CorvClientSession> session;
    if (CorvConnection_Create(own, connection.out(), session.out(), nullptr) < 0) return E_FAIL;
    {
        Text user, password;
        if (!ask("CorvGetUserName", user) || !ask("CorvGetPassword", password) ||
            session->connectToManager(this_server, user.characters, password.characters) < 0)
            return E_FAIL;
    }
    return corvane::guarded([&]() -> HRESULT {
        Reference chosen = choose(Reference(session->lookup(component)));
        return chosen ? session->makeProxy(chosen.detach(), className, asClassName, out) : E_FAIL;
    });
}

}   // namespace

HRESULT CorvConnection_CreateInstanceInServer(ob_session_object* session, const char* componentName,
                                              const char* className, ob_obinst** out) {
    return open(session, componentName, componentName, className, out, session_manager::instanceOf);
}

HRESULT CorvConnection_LookupInServer(ob_session_object* session, const char* className, const char* componentName,
                                      ob_obinst** out, const char* homeInterface) {
    return open(session, componentName, className, className, out,
                [&](const Reference& component) { return homeOf(component, className, componentName, homeInterface); });
}
