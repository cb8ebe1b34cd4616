// The listening end: lets clients in by the driver that its properties name, and knows all their connections.

#pragma once

#include "distrib/transport/connection.h"

struct SMI_CONNECTION_ITERATOR {   // the caller's; over those that were there when it was made, each of which it holds
    virtual void deleteThis(int32_t flags) = 0;
    virtual SMI_CONNECTION* First() = 0;   // null at the end
    virtual SMI_CONNECTION* Next() = 0;

protected:
    ~SMI_CONNECTION_ITERATOR() = default;
};

struct SMI_LISTENER : SMI_ENDPOINT {
    virtual const transport::SharedSettings& settings() = 0;
    virtual HRESULT CreateConnectionIterator(SMI_CONNECTION_ITERATOR** out) = 0;
    virtual HRESULT FindConnection(uint32_t id, SMI_CONNECTION** out) = 0;   // counted
    virtual HRESULT StartListening(int32_t idleTimeOut) = 0;                 // in ms; 0 for none
    virtual HRESULT StopListening() = 0;
    virtual HRESULT CloseAllConnections() = 0;
    virtual HRESULT GetUserValue(void** out) = 0;
    virtual HRESULT SetUserValue(void* value) = 0;
    virtual HRESULT CreateSession(ob_session_object** out) = 0;   // counted; with a thread of its own
    virtual int32_t OpenConnection(SMI_DRIVER_CONNECTION* driver) = 0;
    virtual HRESULT RemoveConnection(SMI_CONNECTION* connection) = 0;
    virtual void ClientLetIn(SMI_CONNECTION* connection) = 0;   // by the connection

protected:
    ~SMI_LISTENER() = default;
};
