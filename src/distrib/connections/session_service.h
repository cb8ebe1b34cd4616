// The service number 0 of every connection: binds it to a session, and lets requests run there.
//
// At the client that is the script's own session; at the server one that is made for the client. Light requests are answered on the
// transport's thread, those that touch objects on the session's. Nothing is served before the application's event `ConnectionBegin`
// has let the client in.

#pragma once

#include "distrib/transport/service_manager.h"

struct DKZ_RemoteSession;

struct SessionService : SMI_SERVICE {
    virtual void SetRemoteSession(DKZ_RemoteSession* handle) = 0;   // of a client's connection; not counted

protected:
    ~SessionService() = default;
};

HRESULT RegisterSessionServiceFactory(SMI_SERVICE_MANAGER* manager);   // once; before connections are made
SessionService* sessionServiceOf(SMI_CONNECTION* connection);          // not counted

// A request that carries out one call of another kind: a web page (`distrib/web/`).
HRESULT executeWebRequest(SMIMSG* request, uint8_t version, DataIter* arguments, SMI_CONNECTION* connection);
