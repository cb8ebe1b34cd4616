// Calls of objects at the other end of a connection, as messages.
//
// A proxy's call (`sessions/remote_call.h`) is written as a request and sent through the session handle; its reply comes back through
// the session's queue. At the other end the same object is made over the request that came in, and carries the result back.

#pragma once

#include "distrib/protocol/session_protocol.h"
#include "sessions/interface_ids.h"
#include "sessions/remote_call.h"
#include "sessions/session_object.h"

struct DKZ_RemoteSession;

// What a session's request has for a connection: the message of a call that is sent, or of its reply.
struct DkzMessageHolder : IUnknown {
    static constexpr GUID id = IID_ob_message_holder;

    virtual HRESULT GetMessage(SMIMSG** out) = 0;   // counted; a failure for a reply that ends the wait alone

protected:
    ~DkzMessageHolder() = default;
};

struct DkzCallObject : ob_remote_call {
    // At the called end, on the session's thread: the rest of a request, whose target the service has found already. A failure stands
    // in the connection's error record, and the service answers with that.
    virtual HRESULT ReadRequest(uint8_t kind, uint8_t version, DataIter* reader, ob_instance_handle* target) = 0;

protected:
    ~DkzCallObject() = default;
};

// The factory that a session handle gives to proxies. Neither handle nor session object nor connection is counted.
ob_remote_call_factory* makeCallObjectFactory(DKZ_RemoteSession* handle, ob_session_object* session,
                                              SMI_CONNECTION* connection);

// A call over a request that came in; counted. Null when there is no memory.
DkzCallObject* makeServerCall(DKZ_RemoteSession* handle, ob_session_object* session, SMI_CONNECTION* connection,
                              SMIMSG* request);

// The object manager's request that carries out the call in its session, and sends the reply. Counted.
ob_request* makeCallRequest(DkzCallObject* call, uint8_t kind);
