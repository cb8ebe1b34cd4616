// The listening end: lets clients in by the driver that its properties name, and knows all their connections.

#pragma once

#include <vector>

#include "distrib/transport/connection.h"

struct SMI_LISTENER : SMI_ENDPOINT {
    virtual const transport::SharedSettings& settings() = 0;
    using Connections = std::vector<platform::Counted<SMI_CONNECTION>>;
    virtual Connections connections() = 0;                                   // the newest first; none without memory
    virtual HRESULT FindConnection(uint32_t id, SMI_CONNECTION** out) = 0;   // counted
    virtual HRESULT StartListening(int32_t idleTimeOut) = 0;                 // in ms; 0 for none
    virtual HRESULT StopListening() = 0;
    virtual HRESULT CloseAllConnections() = 0;
    virtual platform::Counted<IUnknown> owner() = 0;              // who listens by it; from any thread
    virtual void setOwner(IUnknown* owner) = 0;                   // held until another one comes, or null
    virtual HRESULT CreateSession(ob_session_object** out) = 0;   // counted; with a thread of its own
    virtual int32_t OpenConnection(SMI_DRIVER_CONNECTION* driver) = 0;
    virtual HRESULT RemoveConnection(SMI_CONNECTION* connection) = 0;
    virtual void ClientLetIn(SMI_CONNECTION* connection) = 0;   // by the connection

protected:
    ~SMI_LISTENER() = default;
};
