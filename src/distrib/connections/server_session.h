// The session service's object: one for each end of a connection.
//
// `HandleRequest` and the transport's other calls come on its threads. They answer what is light, and post all else to the session as a
// `SessionRequest`. Scripts, handles and proxies are touched on the session's thread alone. What both sides use is guarded by the lock;
// nothing is called under it that may wait. What fails is a result (transport/errors.h), which becomes the event Error of the script's object.
//
// A server's session begins with CREATE_SESSION and ends on its own thread, in `dropSession`: because the client asked for it, has
// gone, was sent away, or because a script ended the session by `halt`.

#pragma once

#include <atomic>
#include <string>

#include "distrib/connections/distributed_connection.h"
#include "distrib/connections/session_service.h"
#include "distrib/connections/traced_object.h"
#include "distrib/protocol/session_protocol.h"

inline constexpr ob_vtable_id begin_event{23}, end_event{24};   // of the application: ConnectionBegin, ConnectionEnd

class Service final : public TracedObject<SessionService> {
public:
    explicit Service(SMI_CONNECTION* connection);

    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }

    // ---- by the transport (session_service.cpp)

    HRESULT HandleRequest(SMIMSG* message) override;
    void ConnectionLost(int32_t isClient) override;
    void Shutdown(const char* clientId) override;
    int32_t CheckIdle(int32_t timeOut) override;
    HRESULT UseSession(ob_session_object* session) override;

    // ---- by a client's connection, on its session's thread

    void SetRemoteSession(DKZ_RemoteSession* handle) override { remote_ = handle; }
    void SetOwner(DKZ_Connection* owner) override { owner_ = owner; }
    void CarryOutLoss() override;
    bool IsCalled() override { return calls_ > 0; }
    bool HasLoss() const override {
        platform::Counted<SMI_DRIVER_CONNECTION> driver;   // gone first, a moment before the loss is told
        connection_->GetDriver(driver.out());
        return loss_ < 0 || !driver;
    }

    // ---- on the session's thread, by its requests (session_requests.cpp)

    void beginSession(obThis* session, SMIMSG* request);                            // asks the application
    void endSession(obThis* session, SMIMSG* request /* or null: nobody asks */);   // tells it
    void createInstance(obThis* session, SMIMSG* request, DataIter* reader);
    void call(obThis* session, SMIMSG* request, uint8_t kind, uint8_t version, DataIter* reader,
              ob_instance_handle* target);
    void answerFailure(SMIMSG* request /* or null */);   // if one is recorded
    void traceMemory(obThis* session);
    HRESULT fireEvent(obThis* session, ob_vtable_id event, uint8_t* accessLevel);

    // ---- while the connection is for a web page, whose session isn't the service's (distrib/web/)

    void beginPage();
    void endPage();
    bool isAccepting() const { return isAccepting_; }   // false once the client has gone, or was sent away

    platform::Counted<ob_session_object> session() {   // null before it begins, and once it has ended
        Locked locked(lock_);
        return session_;
    }
    bool isServer() const { return isServer_; }
    bool isWaiting() { return connection_->HasQuestions(); }
    template <class... Arguments>
    void fail(HRESULT code, Arguments... arguments) {
        connection_->SetError(code, arguments...);
    }
    // On the transport's thread: the request that is being handled gets this for an answer.
    template <class... Arguments>
    void refuse(HRESULT code, Arguments... arguments) {
        fail(code, arguments...);
        hasRefused_ = true;
    }

private:
    struct Client {   // as it told of itself
        std::string computerName, userName, userId, password, connectString;
    };

    void dispatch(SMIMSG* message, uint8_t kind, uint8_t version, DataIter* reader);
    bool isLocal();
    void createSession(SMIMSG* message, DataIter* reader);
    void postToSession(SMIMSG* message, uint8_t kind, uint8_t version, DataIter* reader);
    void giveConnectionInfo(SMIMSG* message, DataIter* reader);
    void stopConnection(SMIMSG* message, DataIter* reader);
    void stopServer(SMIMSG* message, DataIter* reader);
    void loseServer(HRESULT code);
    void disconnectSession(const char* clientId);   // posts what the client didn't ask for
    bool describe(session_protocol::ConnectionInfo* out);
    void dropSession(obThis* session, bool drains);

    SMI_TRACE_OPTIONS* traceOptions() override { return connection_->GetTraceOptions(); }
    // A reply whose body `write` adds.
    template <class Write>
    void reply(SMIMSG* request, session_protocol::Kind kind, Write write) {
        session_protocol::sendReply(connection_.get(), request, kind, [&](SMIMSG* message) {
            write(message);
            return S_OK;
        });
    }
    void replyOk(SMIMSG* request) {
        reply(request, session_protocol::reply_ok, [](SMIMSG*) {});
    }
    template <class... Arguments>
    void trace(uint32_t categories, int32_t text, Arguments... arguments) {
        connection_->GetTraceOptions()->TraceMessage(categories, text, arguments...);
    }
    void traceClient(uint32_t categories, int32_t text, uint32_t sessionId, const char* outcome, HRESULT result);
    uint32_t sessionId() {
        const auto current = session();
        obThis* record = current ? current->getSession() : nullptr;
        return record ? session_protocol::sessionIdOf(record) : 0;
    }

    platform::Counted<SMI_CONNECTION> connection_;
    bool isServer_ = false, hasRefused_ = false;   // the transport's
    std::atomic<uint8_t> accessLevel_{session_protocol::refused};
    std::atomic<bool> isAccepting_{true};
    std::atomic<HRESULT> loss_{S_OK};   // of the server, and not told yet
    std::atomic<bool> isEnding_{false}, servesPage_{false};
    int32_t calls_ = 0;                     // in progress, within each other; the session's thread has it
    DKZ_RemoteSession* remote_ = nullptr;   // the other side's session
    DKZ_Connection* owner_ = nullptr;       // a client's connection
    platform::Counted<DKZ_Connection> serverConnection_;   // of a server's session
    Client client_;

    CRITICAL_SECTION lock_;   // guards all below
    platform::Counted<ob_session_object> session_;
    uint32_t requestCount_ = 0;
    SH_TIME connectTime_ = {}, lastRequestTime_ = {};
};

// A request of the other side, or one of the service itself, on its way to the session's thread.
ob_request* makeSessionRequest(Service* service, SMIMSG* message, uint8_t kind, uint8_t version, DataIter* reader,
                               ob_instance_handle* target);   // without a reference
ob_request* makeBeginRequest(Service* service, SMIMSG* message);
ob_request* makeLossRequest(Service* service);

uint32_t countServedClients();   // of this process
