// The handle of the session at the other end: what proxies call through, and what ends them when the connection does.

#pragma once

#include "distrib/connections/distributed_connection.h"

struct RemoteSession : DKZ_RemoteSession {
    virtual void detach() = 0;   // the connection ends; proxies may hold the handle a little longer

protected:
    ~RemoteSession() = default;
};

// Without a reference; null when there is no memory.
RemoteSession* makeRemoteSession(DKZ_Connection* owner, ob_session_object* session, SMI_CONNECTION* connection,
                                 uint32_t sessionId);
