// Its proxies hold a session, and it holds its connection: so both serve for as long as a script has an object of the server.

#include "appserver/connection/client_session.h"

#include <cstring>
#include <new>
#include <utility>
#include <vector>

#include "appserver/client_library/broker.h"
#include "appserver/client_library/guarded.h"
#include "appserver/connection/call_link.h"
#include "appserver/connection/session_manager.h"
#include "objmgr/instances/instances.h"
#include "platform/near.h"

using corvane::Reference;

namespace {

bool isPlain(const char* location) {   // without TLS
    return std::strncmp(location, "iiop:", 5) == 0;
}

class ClientSession final : public corvane::CallLink<ClientSession, CorvClientSession> {
public:
    explicit ClientSession(CorvConnection* connection) : CallLink(connection->getSession(), connection) {}
    ~ClientSession() { connection_->sessionEnds(this); }
    bool isComplete() const { return static_cast<bool>(calls_); }

    // ---- the session manager

    HRESULT connectToManager(const char* location, const char* userName, const char* password) override {
        HRESULT failure = smi_not_connected;
        const HRESULT result = corvane::guarded([&] {
            try {
                const Reference manager = find(location).narrow(session_manager::manager_id);
                if (!manager) return E_FAIL;
                session_ = session_manager::createSession(manager.get(), userName, password);
                return session_ ? S_OK : E_FAIL;
            } catch (const CORBA::SystemException& exception) {
                if (exception.code == corv_no_permission) failure = smi_refused;
                // A secured server may well be there: the broker ends the same way when a certificate is refused.
                const bool isSilent = exception.code == corv_transient || exception.code == corv_comm_failure;
                if (isSilent && isPlain(location)) failure = smi_not_found;
                throw;
            }
        });
        return result < 0 ? failure : S_OK;
    }
    bool isThere() override {
        // Of its own type a reference knows without the server, which is asked about any other.
        return corvane::guarded([&] { return session_.narrow(session_manager::manager_id), S_OK; }) >= 0;
    }
    CorvObjectRef* lookup(const char* name) override { return session_manager::lookup(session_.get(), name).detach(); }

    // ---- proxies

    HRESULT makeProxy(CorvObjectRef* object, const char* className, const char* asClassName, ob_obinst** out) override {
        Reference held(object);
        const HRESULT result = OB_OBJECT_REMOTE::create(
            connection_->getSession(), this, static_cast<int32_t>(nearAddress(object)), className, asClassName, 1, out);
        if (result < 0) return result;
        held.detach();
        if (!ob_is_rtinst_autoinstantiate(connection_->getSession()->getSession(), *out)) return result;
        std::exchange(*out, nullptr)->destroy(1, 1);   // it would be copied with each assignment, but not the reference
        return E_FAIL;
    }
    HRESULT releaseRemotes() override {
        const platform::Counted<IUnknown> kept(this);
        isClosing_ = true;   // so the proxies' references are let go here
        while (ob_remote_instance* proxy = proxies_.takeLast()) {
            const Reference object(nearPointer<CorvObjectRef>(static_cast<uint32_t>(proxy->getRemoteId())));
            proxy->destroy(0, 1);
        }
        isClosing_ = false;
        return S_OK;
    }

    // ---- calls

    HRESULT endCall() override { return S_OK; }
    HRESULT createObject(const char* className, ob_obinst** out) override {
        return connection_->CreateInstance(className, nullptr, out, 0);
    }

    void* getOther() override { return this; }
    HRESULT getPackageName(const char** out) override {
        *out = nullptr;
        return S_OK;
    }

private:
    // What the location names, for a broker with the connection's settings. A server that takes the connection and then says nothing must
    // not hold up the script. A secured one may have a person asked for a PIN meanwhile, and nobody knows how long that takes.
    Reference find(const char* location) {
        std::vector<std::string> arguments;
        if (isPlain(location)) arguments.push_back("-ORBclientCallTimeOutPeriod 4500");
        // What the script has set comes last, and holds.
        for (std::string& given : connection_->settings()->properties.brokerArguments())
            arguments.push_back(std::move(given));
        return corvane::Broker(std::move(arguments)).find(location);
    }

    Reference session_;   // of the server's session manager; null for one that is connected to nobody
};

}   // namespace

CorvClientSession* makeClientSession(CorvConnection* connection) {
    auto* made = new (std::nothrow) ClientSession(connection);
    if (!made || made->isComplete()) return made;
    delete made;
    return nullptr;
}
