// The connection of a server's session: it stands for the client, whose objects the session may use.

#include <new>

#include "distrib/connections/connection_base.h"

namespace {

class ServerConnection final : public ConnectionBase {
public:
    ServerConnection(ob_session_object* session, SMI_CONNECTION* connection) : ConnectionBase(session, connection) {}
    const transport::SharedSettings& settings() override { return transport_->settings(); }
    bool isServers() const override { return true; }
    bool makeRemoteSession(uint32_t clientSession) { return makeRemote(clientSession); }

    // An error of the client's side is one of the script that called it.
    HRESULT HandleError(HRESULT code, int32_t*, OB_DATA_NODE*, int32_t raise) override {
        obThis* session = session_->getSession();
        if (raise && session && !session->exception) LastError(transport_.get()).raise(session);
        return code;
    }

    // Only clients do these.
    HRESULT Connect() override { return E_FAIL; }
    HRESULT Disconnect() override { return E_FAIL; }
    HRESULT CreateInstance(const char*, const char*, ob_obinst** out, int32_t) override {
        *out = nullptr;
        return E_FAIL;
    }
    HRESULT CreateInstanceFromProxy(ob_obinst*) override { return E_FAIL; }
    HRESULT Lookup(const char*, const char*, ob_obinst** out, int32_t) override {
        *out = nullptr;
        return E_FAIL;
    }
    HRESULT Close() override { return E_FAIL; }
    HRESULT DisconnectServer(int32_t) override { return E_FAIL; }
    HRESULT StopConnection(const char*) override { return E_FAIL; }
    HRESULT StopServer() override { return E_FAIL; }
    HRESULT GetConnectionInfo(std::vector<session_protocol::ConnectionInfo>*) override { return E_FAIL; }
    HRESULT GetSessionInfo() override { return E_FAIL; }
};

}   // namespace

DKZ_Connection* makeServerConnection(ob_session_object* session, SMI_CONNECTION* connection, uint32_t clientSession) {
    auto* made = new (std::nothrow) ServerConnection(session, connection);
    if (!made || made->makeRemoteSession(clientSession)) return made;
    delete made;
    return nullptr;
}
