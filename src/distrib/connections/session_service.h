// The service number 0 of every connection: binds it to a session, and lets requests run there.
//
// At the client that is the script's own session; at the server one that is made for the client. Light requests are answered on the
// transport's thread, those that touch objects on the session's. Nothing is served before the application's event `ConnectionBegin`
// has let the client in.

#pragma once

#include "distrib/transport/service_manager.h"

struct DKZ_Connection;
struct DKZ_RemoteSession;

struct SessionService : SMI_SERVICE {
    // These four are for a client's connection, on its session's thread. Neither is counted.
    virtual void SetRemoteSession(DKZ_RemoteSession* handle) = 0;
    virtual void SetOwner(DKZ_Connection* owner) = 0;   // who is told when the server has gone
    virtual void CarryOutLoss() = 0;                    // tells it now, if that hasn't been done yet
    virtual bool IsCalled() = 0;                        // a call of the other side is being carried out
    virtual bool HasLoss() const = 0;   // a connected client has lost its server, and the owner may not know yet

protected:
    ~SessionService() = default;
};

HRESULT RegisterSessionServiceFactory(SMI_SERVICE_MANAGER* manager);   // once; before connections are made
SessionService* sessionServiceOf(SMI_CONNECTION* connection);          // not counted

// A request that is a conversation of its own: for a web page (`distrib/web/`). It is always answered there, and the connection ended.
void executeWebRequest(SMIMSG* request, uint8_t version, DataIter* arguments, SMI_CONNECTION* connection);
