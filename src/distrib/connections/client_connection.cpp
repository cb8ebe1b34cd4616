// A script's connection to a server, once it has been asked to connect.
//
// Each operation is a question and its reply. When it fails, the script's event Error may have it done again, ignore it, or give a
// value in place of a call's result.

#include <algorithm>
#include <new>
#include <string>

#include "class_fields.h"
#include "distrib/connections/connection_base.h"
#include "distrib/connections/opened_connection.h"
#include "distrib/connections/session_service.h"
#include "engine/calls/error_event.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/errors.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/distant_changes.h"
#include "objmgr/session/interruption.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"
#include "platform/text.h"
#include "platform/thread.h"
#include "sessions/remote_instance.h"
#include "sessions/session_calls.h"

using namespace session_protocol;

namespace {

constexpr int32_t trace_connect = 25302, trace_disconnect = 25303, trace_stop_server = 25305, trace_info = 25306,
                  trace_session_info = 25307, trace_stop_client = 25308, trace_create = 25316;
constexpr uint32_t no_id = UINT32_MAX;

// ---- the connection

class ClientConnection final : public OpenedConnection<ConnectionBase> {
public:
    ClientConnection(ob_session_object* session, IDkzConnection* opener, ob_obinst* scriptInstance)
        : OpenedConnection(opener, opener->settings(), scriptInstance, session) {}
    ~ClientConnection() override {
        endRemoteSession();
        endTransport();
    }
    // Each conversation has a transport of its own, so that what the last one still reports means nothing to the next.
    HRESULT makeTransport() {
        SMI_SERVICE_MANAGER* manager = nullptr;
        HRESULT result = smi_get_service_manager(&manager);
        if (result >= 0) result = RegisterSessionServiceFactory(manager);
        platform::Counted<SMI_CONNECTION> made;
        if (result >= 0) result = manager->CreateConnection(made.out());
        SessionService* service = result >= 0 ? sessionServiceOf(made.get()) : nullptr;
        if (!service) return result < 0 ? result : E_OUTOFMEMORY;
        endTransport();
        made->useSettings(settings_);
        service->UseSession(session_);
        transport_ = made;
        isUsed_ = false;
        return S_OK;
    }

    HRESULT QueryInterface(const GUID& id, void** out) override {
        *out = id == IID_dkz_client_connection ? static_cast<DKZ_Connection*>(this) : nullptr;
        return *out ? S_OK : E_NOINTERFACE;   // not counted
    }

    HRESULT HandleError(HRESULT code, int32_t* failures, OB_DATA_NODE* result, int32_t raise) override;

    // A script that catches the error of a call finds the server's objects gone. The event about the loss comes between scripts.
    HRESULT EndCall() override {
        const platform::Counted<IUnknown> kept(this);
        const HRESULT result = ConnectionBase::EndCall();
        const SessionService* service = sessionServiceOf(transport_.get());
        if (hasCalls() || !remote_ || !service || !service->HasLoss()) return result;
        LastError error(transport_.get());
        DisconnectServer(0);
        error.restore(transport_.get());
        return result;
    }

    // ---- operations

    HRESULT Connect() override;
    HRESULT Disconnect() override {
        if (hasCalls()) {   // the last one to end does it
            transport_->SetError(S_OK);
            return SetDisconnectPending();
        }
        sessionServiceOf(transport_.get())->SetOwner(nullptr);   // a loss is no news for who leaves
        if (!remote_ || !partOf<Interruption>(runtime()).breaksOff(begunAfter_)) return DisconnectServer(1);
        Abandon();
        return S_OK;
    }
    HRESULT DisconnectServer(int32_t tellServer) override;
    HRESULT CreateInstance(const char* className, const char* asClassName, ob_obinst** out,
                           int32_t asksServer) override;
    HRESULT CreateInstanceFromProxy(ob_obinst* proxy) override;
    HRESULT Lookup(const char*, const char*, ob_obinst** out, int32_t) override {
        *out = nullptr;
        return fail(E_NOTIMPL);
    }
    HRESULT Close() override {
        if (hasCalls()) return SetReleasePending();
        if (remote_) Disconnect();
        return S_OK;
    }
    void Abandon() override {
        if (!remote_) return;
        transport_->Disconnect();
        DisconnectServer(0);
    }
    HRESULT StopConnection(const char* connectionName) override {
        const char* name = connectionName ? connectionName : "";
        trace(trace_object_calls, trace_stop_client, name, "...", 0);
        const HRESULT result =
            ask([&] { return mayAdminister(); },
                [&](SMIMSG* message) { return WriteStopConnectionRequest(message, runtime(), name, 0); }, ReadOkReply);
        trace(trace_connection, trace_stop_client, name, outcomeOf(result), result);
        return result;
    }
    HRESULT StopServer() override {
        return traced(trace_stop_server, [&] {
            return ask([&] { return mayAdminister(); },
                       [&](SMIMSG* message) { return WriteStopServerRequest(message, runtime(), 0); }, ReadOkReply);
        });
    }
    HRESULT GetConnectionInfo(std::vector<ConnectionInfo>* out) override {
        return traced(trace_info, [&] {
            return ask([&] { return mayAskServer(); },
                       [](SMIMSG* message) { return WriteConnectionInfoRequest(message, 1); },
                       [&](SMI_CONNECTION* connection, SMIMSG* reply) {
                           return ReadConnectionInfoReply(connection, reply, out);
                       });
        });
    }
    HRESULT GetSessionInfo() override {
        return traced(trace_session_info, [&] {
            return repeat([&] {   // without waiting for a reply, since it would tell nothing
                HRESULT result = mayAskServer();
                platform::Counted<SMIMSG> request;
                if (result >= 0) result = transport_->CreateMessage(request.out());
                if (result >= 0) result = WriteSessionInfoRequest(request.get(), 1);
                if (result >= 0) result = SendMessage(request.get(), 0);
                return result < 0 ? result : ReadSessionInfoReply(transport_.get(), nullptr);
            });
        });
    }

private:
    obThis* runtime() const { return session_->getSession(); }
    template <class... Arguments>
    HRESULT fail(HRESULT code, Arguments... arguments) {
        transport_->SetError(code, arguments..., 0);   // the last one is for texts that end with a number
        return code;
    }
    template <class... Arguments>
    void trace(uint32_t categories, int32_t text, Arguments... arguments) {
        transport_->GetTraceOptions()->TraceMessage(categories, text, nearAddress(this), arguments...);
    }
    template <class Work>
    HRESULT traced(int32_t text, Work work) {
        trace(trace_object_calls, text, "...", 0);
        const HRESULT result = work();
        trace(trace_connection, text, outcomeOf(result), result);
        return result;
    }

    void endTransport() {
        if (!transport_) return;
        if (SessionService* service = sessionServiceOf(transport_.get())) service->SetOwner(nullptr);
        transport_->Close();
    }
    // What has become of the connection since: a script may ask before the session's loop has told it.
    void noticeLoss() {
        if (SessionService* service = sessionServiceOf(transport_.get())) service->CarryOutLoss();
    }
    HRESULT mustBeConnected() {
        noticeLoss();
        return remote_ ? S_OK : fail(smi_not_connected);
    }
    HRESULT mayAskServer() {
        const HRESULT result = mustBeConnected();
        return isLocal_ ? fail(smi_local_driver) : result;
    }
    HRESULT mayAdminister() {
        const HRESULT result = mayAskServer();
        return result >= 0 && accessLevel_ != administrator ? fail(smi_no_administrator) : result;
    }

    // A question, and what the reader makes of its reply.
    template <class Write, class Read>
    HRESULT exchange(Write write, Read read) {
        platform::Counted<SMIMSG> request, reply;
        HRESULT result = transport_->CreateMessage(request.out());
        if (result >= 0) result = write(request.get());
        if (result < 0) return result;
        uint32_t sequenceNumber = 0;
        request->GetSequenceNumber(&sequenceNumber);
        result = SendMessage(request.get(), 1);
        if (result < 0) return result;
        result = WaitForReply(sequenceNumber, reply.out());
        if (result == smi_wait_ended) return fail(smi_ended_abnormally);
        return result < 0 ? result : read(transport_.get(), reply.get());
    }
    // Does the work as often as the script wants it done, which may be waiting for a server that isn't there yet.
    template <class Work>
    HRESULT repeat(Work work) {
        const platform::Counted<IUnknown> kept(this);   // the event may close the connection
        constexpr uint32_t longest = 500;
        for (uint32_t pause = 1;; pause = std::min(2 * pause, longest)) {   // a server needs its time to begin
            int32_t failures = 0;
            HRESULT result = work();
            if (result < 0) result = HandleError(result, &failures, nullptr, 0);
            if (result != ob_retry) return result;
            Sleep(pause);
        }
    }
    template <class Check, class Write, class Read>
    HRESULT ask(Check check, Write write, Read read) {
        return repeat([&] {
            const HRESULT refused = check();
            return refused < 0 ? refused : exchange(write, read);
        });
    }
    void onSilence() override;
    HRESULT openSession(uint32_t* serverSession);
    HRESULT connectOnce(uint32_t* serverSession);

    bool isUsed_ = false;      // the transport has been connected
    bool isRefused_ = false;   // the server takes no calls any more, and will break the connection
    bool isLocal_ = false;     // connected to nobody: objects are made in this session
    uint8_t accessLevel_ = refused;
    bool isProbing_ = false;
    uint32_t begunAfter_ = 0;   // so many interruptions of the session the script has connected
};

// A call may take as long as it likes. But when a message was damaged on its way, its reply never comes. The server tells at once
// whether it still works for this client. What it sent before has arrived by then, and the second time it surely had begun. It may
// itself wait for this client, whose question or answer was lost. So the client asks for itself alone when it does nothing for the
// server, and otherwise for all.
void ClientConnection::onSilence() {
    std::vector<ConnectionInfo> own;
    HRESULT result = E_FAIL;
    if (!std::exchange(isProbing_, true)) {
        SessionService* service = sessionServiceOf(transport_.get());
        const int32_t isCalled = service && service->IsCalled();
        result = withinMemory([&] {
            return exchange([&](SMIMSG* message) { return WriteConnectionInfoRequest(message, isCalled); },
                            [&](SMI_CONNECTION* connection, SMIMSG* reply) {
                                return ReadConnectionInfoReply(connection, reply, &own);
                            });
        });
        isProbing_ = false;
        const bool isIdle = result >= 0 && !own.empty() && !own[0].busy;
        if (!isIdle) idleAnswers_ = 0;
        if (!isIdle || ++idleAnswers_ < 2) return;
    }
    transport_->ConnectionLost();   // ends all waits
}

HRESULT ClientConnection::HandleError(HRESULT code, int32_t* failures, OB_DATA_NODE* result, int32_t raise) {
    obThis* session = runtime();
    LastError error(transport_.get());
    if (error.number == static_cast<int16_t>(errorNumberOf(smi_shutting_down))) isRefused_ = true;
    const HeldObject instance(session, scriptInstance(session));
    ErrorEvent event(session, failures);
    event.add(static_cast<uint16_t>(error.number));
    event.add(error.texts[0].c_str());
    for (const OB_SIMPLE_TYPE unknown : {type_string, type_string, type_unsignedinteger}) event.addUnknown(unknown);
    if (event.run(instance)) {
        raise = 1;
        switch (event.action()) {
        case ErrorAction::fail: break;
        case ErrorAction::ignore:
            if (result) *result = null_any;
            return smi_error_ignored;
        case ErrorAction::retry: return ob_retry;
        case ErrorAction::substitute:
            if (!result) return smi_error_ignored;
            event.giveValue(result);
            return S_OK;
        }
    }
    if (raise && !session->exception) error.raise(session);
    return code;
}

// ---- connecting

HRESULT ClientConnection::openSession(uint32_t* serverSession) {
    SessionRequest request;
    request.userId = transport_->GetProperty(property_user, nullptr);
    request.password = transport_->GetProperty(property_password, nullptr);
    request.connectString = transport_->GetProperty(property_connect_string, nullptr);
    request.clientId = clientIdOf(runtime());
    request.clientSession = sessionIdOf(runtime());
    HRESULT result = exchange([&](SMIMSG* message) { return WriteCreateSessionRequest(message, request); },
                              [&](SMI_CONNECTION* connection, SMIMSG* reply) {
                                  return ReadSessionReply(connection, reply, serverSession, &accessLevel_);
                              });
    if (result >= 0 && accessLevel_ != refused) return result;
    LastError error(transport_.get());
    transport_->WaitForDisconnect();
    if (result >= 0) return fail(smi_refused, request.userId ? request.userId : "");
    error.restore(transport_.get());
    return result;
}

HRESULT ClientConnection::connectOnce(uint32_t* serverSession) {
    const auto before = remote_;
    noticeLoss();   // the event may connect again
    if (remote_ && remote_.get() != before.get()) return transport_->SetError(S_OK);
    if (isRefused_ && remote_) DisconnectServer(0);   // waits for its end
    if (remote_) return fail(smi_connected_already);
    if (isUsed_)
        if (const HRESULT made = makeTransport(); made < 0) return made;
    isUsed_ = true;
    isRefused_ = false;
    isLocal_ = lstrcmpiA(transport_->GetProperty(property_driver, ""), "Local") == 0;
    const HRESULT result = transport_->Connect();
    *serverSession = no_id;
    accessLevel_ = connected;
    if (result < 0 || isLocal_) return result;
    return openSession(serverSession);
}

HRESULT ClientConnection::Connect() {
    const auto traceConnect = [&](uint32_t categories, const char* outcome, HRESULT result) {
        trace(categories, trace_connect, transport_->GetProperty(property_application, ""),
              transport_->GetProperty(property_location, ""), transport_->GetProperty(property_driver, ""), outcome,
              result);
    };
    traceConnect(trace_object_calls, "...", 0);
    if (!remote_) begunAfter_ = partOf<Interruption>(runtime()).count;
    uint32_t serverSession = no_id;
    HRESULT result = repeat([&] { return withinMemory([&] { return connectOnce(&serverSession); }); });
    if (result >= 0 && result != smi_error_ignored && !remote_) {
        if (makeRemote(serverSession)) {
            SessionService* service = sessionServiceOf(transport_.get());
            service->SetRemoteSession(remote_.get());
            service->SetOwner(this);
        } else {
            result = E_OUTOFMEMORY;
        }
    }
    traceConnect(trace_connection, outcomeOf(result), result);
    return result;
}

HRESULT ClientConnection::DisconnectServer(int32_t tellServer) {
    if (hasCalls()) return SetDisconnectPending();
    if (tellServer) distant_changes::send(runtime());
    trace(trace_object_calls, trace_disconnect, "...", 0);
    const bool wasConnected = static_cast<bool>(remote_);
    if (remote_) {
        remote_->releaseRemotes();
        transport_->RemoveAllObjects();
    }
    if (std::exchange(isLocal_, false)) {
        tellServer = 0;
        transport_->SetError(S_OK);
    }
    const HRESULT result = repeat([&] {
        if (!wasConnected) return fail(smi_not_connected);
        if (!tellServer) return S_OK;
        return exchange([&](SMIMSG* message) { return WriteDisconnectRequest(message, runtime()); }, ReadOkReply);
    });
    if (wasConnected) {
        sessionServiceOf(transport_.get())->SetRemoteSession(nullptr);
        endRemoteSession();
        transport_->WaitForDisconnect();
    }
    trace(trace_connection, trace_disconnect, outcomeOf(result), result);
    return result;
}

// ---- objects

HRESULT ClientConnection::CreateInstance(const char* className, const char* asClassName, ob_obinst** out,
                                         int32_t asksServer) {
    *out = nullptr;
    const uint32_t sessionId = remote_ ? remote_->GetSessionId() : no_id;
    const auto traceCreate = [&](uint32_t categories, uint32_t instance, const char* outcome, HRESULT result) {
        transport_->GetTraceOptions()->TraceMessage(categories, trace_create, sessionId, className, instance, outcome,
                                                    result);
    };
    traceCreate(trace_object_calls, no_id, "...", 0);
    if (isLocal_ && !asksServer) {
        const session_calls::ErrorsReturned returned(runtime());
        const HRESULT created = session_->createObject(className, out);
        if (created < 0 || !*out) {
            *out = nullptr;
            obThis* session = runtime();
            if (session->exception) ob_clear_instance_ref(session, &session->exception);   // the number tells it
            return fail(smi_unknown_class, className);
        }
        transport_->SetError(S_OK);
        return created;
    }
    uint32_t instanceId = no_id;
    HRESULT result = ask(
        [&] { return mustBeConnected(); },
        [&](SMIMSG* message) { return WriteCreateInstanceRequest(message, runtime(), className); },
        [&](SMI_CONNECTION* connection, SMIMSG* reply) { return ReadObjectIdReply(connection, reply, &instanceId); });
    if (result >= 0 && result != smi_error_ignored) {
        result = remote_ ? OB_OBJECT_REMOTE::create(session_, remote_.get(), static_cast<int32_t>(instanceId),
                                                    className, asClassName, 1, out)
                         : fail(smi_not_connected);
        if (result == E_FAIL) fail(smi_unknown_class, className);   // neither name is known here
    }
    traceCreate(trace_object_life, instanceId, outcomeOf(result), result);
    return result;
}

// A proxy class that was generated has the name of the class over there in its first field.
HRESULT ClientConnection::CreateInstanceFromProxy(ob_obinst* proxy) {
    return withinMemory([&]() -> HRESULT {
        obThis* session = runtime();
        const HeldObject kept(session, proxy);
        const char* proxyClass = nullptr;
        HRESULT result = proxy->getClassName(&proxyClass);
        if (result < 0) return result;
        const std::string asClassName = proxyClass;
        const auto* field = static_cast<const char*>(ob_get_ptr_field(session, proxy, 0));
        const std::string className = field ? field : "";
        ob_obinst* made = nullptr;
        result = CreateInstance(className.c_str(), asClassName.c_str(), &made, 1);
        if (result < 0 || !made || !kept) return result;
        result = static_cast<ob_remote_instance*>(made)->setClassByName(asClassName.c_str());
        return result < 0 ? result : proxy->moveReferences(made);
    });
}

}   // namespace

DKZ_Connection* makeClientConnection(ob_session_object* session, IDkzConnection* opener, ob_obinst* scriptInstance) {
    auto* made = new (std::nothrow) ClientConnection(session, opener, scriptInstance);
    if (!made || made->makeTransport() >= 0) return made;
    delete made;
    return nullptr;
}
