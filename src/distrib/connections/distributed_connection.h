// Connections between sessions of two processes: the client's, which a script's `Connection` uses, and the server's, which stands for
// that client there. Each has a handle of the session at the other end, which proxies call through.

#pragma once

#include <vector>

#include "distrib/connections/dkz_connection.h"
#include "distrib/protocol/session_protocol.h"

struct DKZ_RemoteSession;

struct DKZ_Connection : IDkzConnection {
    virtual void deleteThis(int32_t flags) = 0;
    // Runs the script's event Error, which may have the call done again (`ob_retry`) or give a value in its place. The result is the
    // call's. The caller counts how often the call has failed; null when it can't be done again.
    virtual HRESULT HandleError(HRESULT code, int32_t* failures, OB_DATA_NODE* result /* or null */, int32_t raise) = 0;
    virtual HRESULT SetDisconnectPending() = 0;   // by the last call that ends
    virtual HRESULT SetReleasePending() = 0;
    virtual HRESULT SendMessage(SMIMSG* message, int32_t replyWanted) = 0;
    virtual HRESULT WaitForReply(uint32_t sequenceNumber, SMIMSG** out) = 0;
    virtual HRESULT EndCall() = 0;
    virtual HRESULT SendRequest(
        ob_request* request) = 0;   // one that carries a call; its reply comes through the session's queue
    virtual HRESULT DisconnectServer(int32_t tellServer) = 0;
    virtual HRESULT StopConnection(const char* connectionName) = 0;
    virtual HRESULT StopServer() = 0;
    virtual HRESULT GetConnectionInfo(std::vector<session_protocol::ConnectionInfo>* out) = 0;
    virtual HRESULT GetSessionInfo() = 0;
    virtual DKZ_RemoteSession* GetRemoteSession() = 0;   // not counted; null while not connected

protected:
    ~DKZ_Connection() = default;
};

inline constexpr GUID IID_dkz_client_connection = {
    0x6D0A41F2, 0x53C8, 0x4E1B, {0x9A, 0x27, 0x41, 0xD3, 0x0B, 0x8E, 0x76, 0x15}};

// The session at the other end. Asked for the maker of remote calls, it gives one whose calls are messages (protocol/call_object.h).
struct DKZ_RemoteSession : ob_session_link {
    virtual uint32_t GetSessionId() = 0;   // a running number; 0xFFFFFFFF while the local driver is used
    // The connection's, while there is one.
    virtual HRESULT HandleError(HRESULT code, int32_t* failures, OB_DATA_NODE* result, int32_t raise) = 0;

protected:
    ~DKZ_RemoteSession() = default;
};

// Both without a reference; null when there is no memory.
DKZ_Connection* makeClientConnection(ob_session_object* session, IDkzConnection* opener, ob_obinst* scriptInstance);
DKZ_Connection* makeServerConnection(ob_session_object* session, SMI_CONNECTION* connection, uint32_t clientSession);
