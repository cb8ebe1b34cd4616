// What the session service does on the threads of the transport (server_session.h).

#include <cstdlib>
#include <cstring>
#include <new>

#include "distrib/connections/distributed_listener.h"
#include "distrib/connections/server_session.h"
#include "distrib/connections/session_replies.h"
#include "distrib/connections/traces.h"
#include "platform/text.h"
#include "sessions/process_manager.h"

using namespace session_protocol;

namespace {

constexpr int32_t trace_client_connects = 25309, trace_request = 25313, trace_use = 25314, trace_ending = 25315,
                  trace_info = 25323, trace_session_info = 25324, trace_stop_server = 25325, trace_stop_client = 25326,
                  trace_forced = 25327;
constexpr uint32_t no_id = UINT32_MAX;

const char* truthOf(bool value) {
    return value ? "TRUE" : "FALSE";
}

class Factory final : public platform::CountedObject<Factory, SMI_SERVICE_FACTORY> {
public:
    Factory() : CountedObject(0) {}
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    HRESULT CreateService(SMI_CONNECTION* connection, SMI_SERVICE** out) override {
        *out = platform::Counted<SMI_SERVICE>(new (std::nothrow) Service(connection)).detach();
        return *out ? S_OK : E_OUTOFMEMORY;
    }
};

}   // namespace

HRESULT RegisterSessionServiceFactory(SMI_SERVICE_MANAGER* manager) {
    HRESULT result = S_OK;
    SMI_SERVICE_FACTORY* known = nullptr;
    manager->Lock();
    manager->GetServiceFactory(session_service, &known);
    if (!known) {
        auto* factory = new (std::nothrow) Factory;
        result = factory ? manager->SetServiceFactory(session_service, factory) : E_OUTOFMEMORY;
    }
    manager->Unlock();
    return result;
}

SessionService* sessionServiceOf(SMI_CONNECTION* connection) {
    SMI_SERVICE* service = nullptr;
    connection->GetService(session_service, &service);
    return static_cast<SessionService*>(service);
}

// ---- beginning and end

Service::Service(SMI_CONNECTION* connection) : TracedObject("DKZ_SESSION_SERVICE"), connection_(connection) {}

HRESULT Service::UseSession(ob_session_object* session) {
    HRESULT result = S_OK;
    const platform::Counted<SMI_REPLY_QUEUE> replies(makeSessionReplies(session));
    {
        Locked locked(lock_);
        if (session_ || !replies) {
            result = replies ? HRESULT{smi_session_already} : E_OUTOFMEMORY;
        } else {
            session_ = platform::Counted(session);
            shdtNow(&connectTime_);
        }
    }
    if (result >= 0) result = connection_->SetReplyQueue(replies.get());
    if (result < 0) fail(result, 0);
    trace(trace_object_life | trace_object_calls, trace_use, sessionIdOf(session->getSession()), outcomeOf(result),
          result);
    return result;
}

void Service::traceClient(uint32_t categories, int32_t text, uint32_t sessionId, const char* outcome, HRESULT result) {
    const char* connectString = client_.connectString.empty() ? "" : "***";   // it may have a password
    if (text == trace_client_connects)
        trace(categories, text, nearAddress(connection_.get()), client_.userName.c_str(), client_.computerName.c_str(),
              client_.userId.c_str(), connectString, sessionId, outcome, result);
    else
        trace(categories, text, nearAddress(connection_.get()), client_.userId.c_str(), connectString, sessionId,
              outcome, result);
}

// ---- replies

void Service::answerFailure(SMIMSG* request) {
    if (!request || connection_->GetErrorCode() >= 0) return;
    reply(request, reply_error, [&](SMIMSG* message) {
        RT_ERROR_STRUCT error = {};
        connection_->settings()->errors.getInfo(&error);
        writeError(message, error);
    });
}

// ---- requests

HRESULT Service::HandleRequest(SMIMSG* message) {
    const platform::Counted<Service> kept(this);
    uint8_t version = 0, kind = 0;
    platform::Counted<DataIter> reader;
    hasRefused_ = false;
    HRESULT result = ReadHeader(message, &version, &kind, reader.out());
    if (result < 0)
        refuse(smi_bad_message, result, 0);
    else if (version != stream_version)
        refuse(result = smi_unknown_version, version, 0);
    trace(trace_object_life | trace_object_calls, trace_request, sessionId(), nameOf(kind), kind, version,
          outcomeOf(result), result);
    if (result >= 0 && !isAccepting_) refuse(result = smi_shutting_down, serverNameOf(connection_.get()));
    if (result >= 0) {
        {
            Locked locked(lock_);
            shdtNow(&lastRequestTime_);
            ++requestCount_;
        }
        withinMemory([&] {
            dispatch(message, kind, version, reader.get());
            return S_OK;
        });
    }
    if (hasRefused_) answerFailure(message);
    return result >= 0 && (kind == disconnect || kind == exec_web) ? smi_conversation_ended : S_OK;
}

void Service::dispatch(SMIMSG* message, uint8_t kind, uint8_t version, DataIter* reader) {
    platform::Counted<SMI_LISTENER> listener;
    connection_->GetListener(listener.out());
    isServer_ = static_cast<bool>(listener);
    if (!isServer_) {
        const bool isCall = (kind >= delete_instance && kind <= set_property) || (kind == create_instance && isLocal());
        if (!isCall && kind != was_forced_disconnect) return refuse(smi_internal, 0);
        if (!session()) return refuse(smi_no_session, 0);
        if (isCall) return postToSession(message, kind, version, reader);
        trace(trace_smi_calls, trace_forced, sessionId());
        return loseServer(smi_forced_disconnect);
    }
    const auto needed = accessNeededFor(kind);
    if (!needed) return refuse(kind == connect_session && session() ? smi_session_already : smi_internal, 0);
    if (kind == create_session) return createSession(message, reader);
    if (kind == exec_web) {
        if (session()) return refuse(smi_session_already, 0);
        executeWebRequest(message, version, reader, connection_.get());
        return;
    }
    // Whom the application has not let in yet has no session for anything.
    if (!session() || accessLevel_ == refused) return refuse(smi_no_session, 0);
    if (accessLevel_ < *needed) return refuse(smi_no_administrator, 0);
    switch (kind) {
    case get_connection_info: return giveConnectionInfo(message, reader);
    case get_session_info: {
        int32_t all = 0;
        reader->GetBool(&all);
        trace(trace_object_life, trace_session_info, sessionId(), truthOf(all), outcomeOf(S_OK), 0);
        return replyOk(message);   // there is nothing to tell, but somebody waits
    }
    case stop_connect: return stopConnection(message, reader);
    case stop_server: return stopServer(message, reader);
    default: return postToSession(message, kind, version, reader);
    }
}

// Connected to itself: what a client wants of its server is done in the client's own session.
bool Service::isLocal() {
    return lstrcmpiA(connection_->GetProperty(property_driver, ""), "Local") == 0;
}

// What a reader has found wrong.
static HRESULT readFailure(Service& service, HRESULT result) {
    if (result == blob_too_short)
        service.refuse(smi_incomplete);
    else if (result < 0)
        service.refuse(smi_bad_message, result, 0);
    return result;
}

void Service::createSession(SMIMSG* message, DataIter* reader) {
    constexpr char source[] = "dkzsess";
    if (session()) return refuse(smi_session_already, 0);
    SessionRequest request;
    std::string texts[3];
    if (readFailure(*this, readSessionRequest(reader, &request, texts)) < 0) return;
    client_ = {request.computerName, request.userName, texts[0], texts[1], texts[2]};
    traceClient(trace_smi_calls, trace_client_connects, no_id, "...", 0);

    platform::Counted<SMI_LISTENER> listener;
    platform::Counted<ob_session_object> made;
    connection_->GetListener(listener.out());
    HRESULT result = listener->CreateSession(made.out());
    if (result >= 0 && made) result = UseSession(made.get());
    if (result >= 0 && made) {
        serverConnection_ =
            platform::Counted(makeServerConnection(made.get(), connection_.get(), request.clientSession));
        remote_ = serverConnection_ ? serverConnection_->GetRemoteSession() : nullptr;
        const platform::Counted<ob_request> begin(serverConnection_ ? makeBeginRequest(this, message) : nullptr);
        result = begin ? made->postRequest(begin.get()) : E_OUTOFMEMORY;
    }
    if (result >= 0 && made) return;
    if (made) {
        Locked locked(lock_);
        session_ = {};
    }
    if (made) made->terminate();
    refuse(smi_no_session_made, source, __LINE__);
    traceClient(trace_connection, trace_client_connects, no_id, outcomeOf(E_FAIL), result);
}

void Service::postToSession(SMIMSG* message, uint8_t kind, uint8_t version, DataIter* reader) {
    const auto target = session();
    std::string clientId;
    if (readFailure(*this, readText(reader, &clientId)) < 0) return;
    platform::Counted<ob_instance_handle> object;
    if (kind >= delete_instance) {
        uint32_t id = 0;
        if (readFailure(*this, reader->GetULong(&id)) < 0) return;
        if (target->findInstanceHandle(id, object.out()) < 0) return refuse(smi_no_object);
    }
    const platform::Counted<ob_request> request(makeSessionRequest(this, message, kind, version, reader, object.get()));
    object = {};   // the last reference goes on the session's thread, which may end as soon as it has the request
    if (!request) return refuse(smi_no_memory, nameOf(kind), 0);
    request->setChainIdText(clientId.c_str());
    if (target->postRequest(request.get()) < 0) refuse(smi_shutting_down, serverNameOf(connection_.get()));
}

// ---- administration

bool Service::describe(ConnectionInfo* out) {
    // The session ends only after it has been taken out here.
    Locked locked(lock_);
    if (!session_ || accessLevel_ == refused) return false;
    *out = {.busy = session_->isBusy() != 0,
            .connectionName = "Connection:" + std::to_string(connection_->GetId()),
            .computerName = client_.computerName,
            .userName = client_.userName,
            .userId = client_.userId,
            .connectString = client_.connectString,
            .requestCount = requestCount_,
            .connectTime = connectTime_,
            .lastRequestTime = lastRequestTime_};
    return true;
}

void Service::giveConnectionInfo(SMIMSG* message, DataIter* reader) {
    int32_t all = 0;
    if (readFailure(*this, reader->GetBool(&all)) < 0) return;
    if (!all) connection_->OtherIsIdle();   // so clients ask when they wait for long (client_connection.cpp)
    const uint32_t id = sessionId();
    trace(trace_smi_calls, trace_info, id, truthOf(all), "...", 0);
    std::vector<ConnectionInfo> list(1);
    if (!describe(&list[0])) list.clear();
    platform::Counted<SMI_LISTENER> listener;
    connection_->GetListener(listener.out());
    if (all && accessLevel_ == administrator)
        for (const auto& one : listener->connections()) {
            ConnectionInfo info;
            auto* const service = static_cast<Service*>(sessionServiceOf(one.get()));
            if (service && one.get() != connection_.get() && service->describe(&info)) list.push_back(std::move(info));
        }
    reply(message, reply_connection_info, [&](SMIMSG* answer) { writeConnectionInfo(answer, list); });
    trace(trace_object_life, trace_info, id, truthOf(all), outcomeOf(S_OK), 0);
}

void Service::stopConnection(SMIMSG* message, DataIter* reader) {
    std::string clientId, name;
    if (readFailure(*this, readText(reader, &clientId)) < 0 || readFailure(*this, readText(reader, &name)) < 0) return;
    const uint32_t id = sessionId();
    trace(trace_smi_calls, trace_stop_client, id, name.c_str(), "...", 0);
    platform::Counted<SMI_LISTENER> listener;
    platform::Counted<SMI_CONNECTION> found;
    connection_->GetListener(listener.out());
    const size_t colon = name.find(':');
    if (colon != std::string::npos)
        listener->FindConnection(static_cast<uint32_t>(std::strtoul(name.c_str() + colon + 1, nullptr, 10)),
                                 found.out());
    const HRESULT result = found ? S_OK : HRESULT{smi_unknown_connection};
    if (found) {
        replyOk(message);   // first: it may be this one
        found->Shutdown(clientId.c_str());
    } else {
        refuse(result, name.c_str());
    }
    trace(trace_object_life, trace_stop_client, id, name.c_str(), outcomeOf(result), result);
}

void Service::stopServer(SMIMSG* message, DataIter* reader) {
    std::string clientId;
    int32_t force = 0;
    if (readFailure(*this, readText(reader, &clientId)) < 0 || readFailure(*this, reader->GetBool(&force)) < 0) return;
    const uint32_t id = sessionId();
    trace(trace_smi_calls, trace_stop_server, id, truthOf(force), "...", 0);
    platform::Counted<SMI_LISTENER> listener;
    connection_->GetListener(listener.out());
    const auto owner = listenerBehind(listener.get());
    if (!owner) return refuse(smi_internal, 0);
    replyOk(message);
    const HRESULT result = owner->StopListening();
    trace(trace_object_life, trace_stop_server, id, truthOf(force), outcomeOf(result), result);
}

int32_t Service::CheckIdle(int32_t) {
    Locked locked(lock_);
    return !servesPage_ && (!session_ || !session_->isBusy());
}

// ---- the end of a conversation

void Service::loseServer(HRESULT code) {
    HRESULT none = S_OK;
    if (!loss_.compare_exchange_strong(none, code)) return;
    const auto target = session();
    const platform::Counted<ob_request> request(makeLossRequest(this));
    if (target && request) target->postRequest(request.get());
}

void Service::CarryOutLoss() {
    const platform::Counted<Service> kept(this);
    const HRESULT code = loss_.exchange(S_OK);
    if (code >= 0 || !owner_) return;
    const platform::Counted<DKZ_Connection> owner(owner_);
    int32_t isConnected = 0;
    owner->IsConnected(&isConnected);
    if (isConnected) owner->DisconnectServer(0);   // else the call that failed has done it
    fail(code);
    owner->HandleError(code, nullptr, nullptr, 0);
}

void Service::disconnectSession(const char* clientId) {
    const auto target = session();
    if (!target || isEnding_.exchange(true)) return;
    const platform::Counted<ob_request> request(makeSessionRequest(this, nullptr, disconnect, 0, nullptr, nullptr));
    if (request && clientId) request->setChainIdText(clientId);
    if (request && target->postRequest(request.get()) >= 0) return;
    {   // the session has ended by itself
        Locked locked(lock_);
        session_ = {};
    }
    connection_->Disconnect();
    connection_->Close();
}

void Service::ConnectionLost(int32_t isClient) {
    isAccepting_ = false;
    trace(trace_object_life | trace_object_calls, trace_ending, sessionId());
    if (isClient)
        loseServer(smi_connection_lost);
    else if (session())
        disconnectSession(nullptr);
    else
        connection_->Close();   // it and this object hold each other
}

void Service::Shutdown(const char* clientId) {
    isAccepting_ = false;
    trace(trace_object_life | trace_object_calls, trace_forced, sessionId());
    if (session())
        disconnectSession(clientId);
    else if (!servesPage_)           // a page still goes out
        connection_->Disconnect();   // a stranger
}
