// Connecting makes a client session, which the connection holds until it is disconnected. Objects of the server that scripts still have
// then go on working: they hold the session themselves.

#include "appserver/connection/connection.h"

#include <memory>
#include <new>
#include <string>
#include <utility>

#include "appserver/client_library/binding.h"
#include "appserver/client_library/guarded.h"
#include "appserver/connection/client_session.h"
#include "appserver/connection/home_interface.h"
#include "appserver/connection/session_manager.h"
#include "appserver/marshaller/marshaller.h"
#include "distrib/connections/opened_connection.h"
#include "engine/calls/error_event.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session.h"
#include "platform/text.h"
#include "sessions/session_calls.h"

using corvane::Reference;

namespace {

constexpr char property_home[] = "EJBHome";
// They stand in the texts of errors, so that a report leads to the place.
enum Place {
    at_disconnect = 1607,
    at_create = 1652,
    at_creation = 1804,
    at_lookup = 1859,
    at_home = 2001,
    at_homes_proxy = 2016
};

std::string locationOf(const char* given) {
    const std::string location = given;
    const bool isWhole = location.starts_with("IOR:") || location.find("//") != std::string::npos;
    return isWhole ? location : "iiop://" + location;
}

bool endsWithHome(const std::string& className) {
    return className.size() >= 4 && lstrcmpiA(className.c_str() + className.size() - 4, "home") == 0;
}

// Knows its session in two ways. `connected_` counts a reference and is filled only by Connect;
// since the session holds this connection in turn, the two keep each other alive until leave()
// lets go. `clientSession_` is a bare pointer, also set by useSession, where counting would close
// the same ring.
class Connection final : public OpenedConnection<platform::CountedObject<Connection, CorvConnection>> {
public:
    Connection(ob_session_object* session, IDkzConnection* opener, transport::SharedSettings settings,
               ob_obinst* scriptInstance, ob_obinst* owner)
        : OpenedConnection(opener, std::move(settings), scriptInstance, 0),
          own_(session),
          owner_(session->getSession(), owner) {}

    // ---- operations

    HRESULT Connect() override;
    HRESULT Disconnect() override {
        // leave() may end the session and with it the last reference to this connection, which
        // SetError still needs.
        const platform::Counted<IUnknown> kept(this);
        if (!clientSession_) return fail(smi_not_connected, at_disconnect);
        leave();
        return SetError(S_OK);
    }
    HRESULT CreateInstance(const char* name, const char* className, ob_obinst** out, int32_t) override;
    HRESULT CreateInstanceFromProxy(ob_obinst*) override { return fail(E_NOTIMPL); }
    HRESULT Lookup(const char* component, const char* className, ob_obinst** out, int32_t) override;
    HRESULT IsConnected(int32_t* out) override {
        *out = static_cast<bool>(connected_);
        return S_OK;
    }
    // Closing an unconnected one succeeds, where Disconnect would report an error.
    HRESULT Close() override { return connected_ ? Disconnect() : S_OK; }

    // ---- for its session and for calls

    ob_session_object* getSession() override { return own_; }
    CorvClientSession* getClientSession() override { return clientSession_; }
    std::string location() override {
        const char* given = setting(property_location);
        return connected_ && given ? locationOf(given) : "";
    }
    // Comes from the session's destructor. An old session, kept by proxies, may end after Connect
    // has made a new one, so the pointer is cleared only if it is to this very session.
    void sessionEnds(CorvClientSession* session) override {
        if (clientSession_ == session) clientSession_ = nullptr;
    }
    void useSession(CorvClientSession* session) { clientSession_ = session; }
    HRESULT executeRequest(ob_request* request) override;
    HRESULT raiseErrorEvent(RT_ERROR_STRUCT* error, int32_t& failures, OB_DATA_NODE* result, int32_t raise,
                            ob_obinst* exception) override;

private:
    // The counted pointer goes last, because its release can end the session and this connection
    // too; callers hold a reference of their own meanwhile.
    void leave() {   // objects of the server may keep its session
        clientSession_ = nullptr;
        connected_ = {};
    }
    template <class... Arguments>
    HRESULT fail(HRESULT code, Arguments... arguments) {
        SetError(code, arguments..., 0);   // the last one is for texts that end with a number
        return code;
    }
    static const char* refusal() {   // why the thread's secured connection has failed, since this was asked last
        const char* why = nullptr;
        corvane::guarded([&] {
            if (auto* const ask = corvane::functionOfLibrary<const char*()>("CorvORB_refusal")) why = ask();
            return S_OK;
        });
        return why;
    }
    // Scripts know all reasons by one number. A person needs the text: a wrong password is none of a server that isn't there.
    HRESULT failToConnect(HRESULT reason, const char* what) {
        // SetError makes the text from the true reason and `what`, a user name or a location. This
        // is copied before errors.set replaces it under the common number.
        fail(reason, what);
        const char* text = settings_->errors.text();
        std::string told = text ? text : "";
        // Asked only for the unspecific reason: a refused login and a server that doesn't answer
        // have codes of their own.
        if (const char* const why = reason == smi_not_connected ? refusal() : nullptr)
            told += std::string(" Its secured connection has failed: ") + why;
        RT_ERROR_STRUCT error = {};
        error.number = static_cast<int16_t>(errorNumberOf(smi_not_connected));
        error.text = told.data();
        settings_->errors.set(error);
        return smi_not_connected;
    }
    const char* setting(const char* name) const {   // null when it isn't set
        return settings_->properties.GetProperty(name, nullptr);
    }
    // Returns the property's code; callers that must give E_FAIL instead put it after a comma,
    // which keeps the error set here.
    HRESULT missing(const char* name) {
        fail(smi_property_missing, name, HRESULT{smi_property_missing});
        return smi_property_missing;
    }
    // With the application "Sales", "Cart" becomes "Sales/Cart"; "Shop/Cart" names its own and
    // stays, as does a name when no application is set.
    std::string inApplication(const char* component) const {   // "Cart" is that of the application
        const std::string name = component;
        const char* application = setting(property_application);
        return application && name.find('/') == std::string::npos ? std::string(application) + "/" + name : name;
    }

    ob_session_object* own_;                           // which outlives the connection
    HeldObject owner_;                                 // or null
    CorvClientSession* clientSession_ = nullptr;       // which says when it ends
    platform::Counted<CorvClientSession> connected_;   // the same, from connecting on
};

// ---- connecting

HRESULT Connection::Connect() {
    const platform::Counted<IUnknown> kept(this);
    // The server is asked, so a session it has forgotten is replaced by a new one here.
    if (connected_ && connected_->isThere()) return SetError(S_OK);
    leave();
    const char* driver = setting(property_driver);
    if (!driver || lstrcmpiA(driver, "Corvane") != 0) return missing("DriverName");
    const char* user = setting(property_user);
    if (!user) return missing("UserId");
    const char* password = setting(property_password);
    const char* location = setting(property_location);
    if (!location) return missing("Location");
    return withinMemory([&]() -> HRESULT {
        // Holds the first reference. If connecting fails, the session ends with this block, and
        // its sessionEnds changes nothing, as neither pointer was set yet.
        const platform::Counted<CorvClientSession> made(makeClientSession(this));
        if (!made) return fail(smi_ended_abnormally), E_FAIL;
        // Asking clears the thread's stored refusal, so failToConnect can't report one left from
        // an earlier attempt.
        refusal();
        const HRESULT result = made->connectToManager(locationOf(location).c_str(), user, password ? password : "");
        if (result < 0) return failToConnect(result, result == smi_refused ? user : location);
        connected_ = made;
        clientSession_ = made.get();
        return SetError(S_OK);
    });
}

// ---- objects

HRESULT Connection::CreateInstance(const char* name, const char* className, ob_obinst** out, int32_t) {
    *out = nullptr;
    // Counted for the whole call, so the session survives if the connection is disconnected
    // meanwhile. `clientSession_` is used, not `connected_`, so a connection that only got
    // useSession is served too.
    const platform::Counted<CorvClientSession> session(clientSession_);
    if (!session) return fail(smi_not_connected, at_create);
    if (!className && !setting(property_application)) return missing("ApplicationName"), E_FAIL;
    const HRESULT result = corvane::guarded([&]() -> HRESULT {
        // Without a class the application is put in front of whatever name is given: for "Sales",
        // "Shop/Cart" gives "Sales/Shop/Cart". With a class, inApplication leaves such a name
        // alone.
        const std::string component =
            className ? inApplication(name) : std::string(setting(property_application)) + "/" + name;
        const Reference found(session->lookup(component.c_str()));
        // `found` is the component and `made` an instance of it. detach hands over the reference,
        // which makeProxy lets go itself when it fails.
        Reference made = session_manager::instanceOf(found);
        return made ? session->makeProxy(made.detach(), name, className, out) : E_FAIL;
    });
    if (result < 0) return fail(smi_no_object_made, name, at_creation), result;
    SetError(S_OK);
    return result;
}

HRESULT Connection::Lookup(const char* component, const char* className, ob_obinst** out, int32_t) {
    *out = nullptr;
    const platform::Counted<CorvClientSession> session(clientSession_);
    if (!session) return fail(smi_not_connected, at_lookup);
    const char* application = setting(property_application);
    if (!component && !application) return missing("ApplicationName"), E_FAIL;
    return corvane::guarded([&]() -> HRESULT {
        std::string name;
        if (component) {
            name = inApplication(component);
        } else {
            // The name follows from the class: in the application "Sales", both "CartHome" and
            // "Cart" are looked up as "Sales/Cart".
            name = className;
            if (endsWithHome(name)) name.resize(name.size() - 4);
            name = std::string(application) + "/" + name;
        }
        Reference found;
        // A guard within the guard: an exception from the lookup ends here as a failure, so it
        // gets another error than one from homeOf below.
        HRESULT result = corvane::guarded([&] {
            found = Reference(session->lookup(name.c_str()));
            return found ? S_OK : E_FAIL;
        });
        if (result < 0) return fail(smi_no_object_made, name.c_str(), at_homes_proxy), result;
        result = corvane::guarded([&] {
            const char* given = setting(property_home);   // empty is as good as none
            found = homeOf(found, className, name, given && *given ? given : nullptr);
            return found ? S_OK : E_FAIL;
        });
        if (result < 0) return fail(smi_unknown_class, className, at_home), result;
        result = session->makeProxy(found.detach(), className, className, out);
        if (result < 0) return fail(smi_no_object_made, className, at_homes_proxy), result;
        SetError(S_OK);
        return result;
    });
}

// ---- calls

HRESULT Connection::executeRequest(ob_request* request) {
    const auto call = platform::query<CorvMarshaller>(request);
    if (!call) return S_OK;
    CorvStream* stream = nullptr;
    if (!call->isHandledLocally && call->getStream(&stream) < 0) return S_OK;
    SetError(S_OK);
    HRESULT result = S_OK;
    // Nothing to send: the reply is ready at once, and `stream` stays null.
    if (call->isHandledLocally) {
        call->isReplyReady = 1;
    } else {
        stream->invoke(stream);
        if (!stream->isOk()) result = E_FAIL;
        // Only a two-way call that went well has a reply to read. A failed one is still passed to
        // reply() below, whose result then stands in for E_FAIL; a one-way call returns its
        // failure directly.
        call->isReplyReady = stream->isOk() && call->isTwoWay;
    }
    return call->isTwoWay ? session_calls::reply(own_, request->getSequenceNumber()) : result;
}

HRESULT Connection::raiseErrorEvent(RT_ERROR_STRUCT* error, int32_t& failures, OB_DATA_NODE* result, int32_t raise,
                                    ob_obinst* exception) {
    obThis* session = own_->getSession();
    const platform::Counted<IUnknown> kept(this);   // the event may end the last of its objects
    // Both are held, since the script's handler may destroy them while the event runs.
    const HeldObject held(session, exception), instance(session, scriptInstance(session));
    ErrorEvent event(session, &failures);
    event.add(static_cast<uint16_t>(error->number));
    event.add(error->text);
    // The event takes number, text, names and line; strings that aren't known here are passed as
    // unknown. Without a script's instance there is one name more: 3 instead of 2.
    for (int32_t names = instance ? 2 : 3; names > 0; --names)
        event.addUnknown(type_string);        // the broker's has a script, too
    event.addUnknown(type_unsignedinteger);   // the line
    // Nobody is there to handle the event: the result becomes null, and `raise` still decides
    // about the exception below.
    if (!instance && !owner_) {
        if (result) *result = null_any;
    } else if (event.run(instance ? instance : owner_)) {
        switch (event.action()) {
        case ErrorAction::fail: break;
        case ErrorAction::ignore:
            raise = 0;
            if (result) *result = null_any;
            break;
        // Leaves before makePending: the caller repeats the call, so this exception must not be
        // pending.
        case ErrorAction::retry: return ob_retry;
        case ErrorAction::substitute:
            raise = 0;
            if (result) event.giveValue(result);
            break;
        }
    }
    if (raise && held) corvane::makePending(session, held);
    return S_OK;
}

// Found as soon as the library is loaded: the pointer is there before any code runs.
[[maybe_unused]] const auto offered = makeAppServerConnection = [](ob_session_object* session, IDkzConnection* opener,
                                                                   ob_obinst* scriptInstance) -> IDkzConnection* {
    return new (std::nothrow) Connection(session, opener, opener->settings(), scriptInstance, nullptr);
};

}   // namespace

CorvConnection* makeCorvConnection(ob_session_object* session) {
    return withinMemory(static_cast<CorvConnection*>(nullptr), [&] {
        return new Connection(session, nullptr, std::make_shared<transport::Settings>(), nullptr, nullptr);
    });
}

HRESULT CorvConnection_Create(ob_session_object* session, CorvConnection** out, CorvClientSession** outSession,
                              ob_obinst* owner) {
    *out = nullptr;
    *outSession = nullptr;
    return withinMemory([&] {
        platform::Counted<Connection> connection(
            new Connection(session, nullptr, std::make_shared<transport::Settings>(), nullptr, owner));
        platform::Counted<CorvClientSession> made(makeClientSession(connection.get()));
        if (!made) return E_FAIL;
        // Only the bare pointer is set. The session holds the connection and not the reverse, so
        // the caller may release the two in either order; sessionEnds clears the pointer when the
        // session goes first.
        connection->useSession(made.get());
        *outSession = made.detach();
        *out = connection.detach();
        return S_OK;
    });
}
