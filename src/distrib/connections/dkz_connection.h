// What answers for a script's `Connection`: one interface, whether it is connected or not, and whatever to.
//
// The script's object begins with a connection object, which is connected to nobody. `Connect` makes a live connection by the driver's
// name and puts that in its place. They share settings, traces and the last error.

#pragma once

#include "distrib/transport/settings.h"
#include "objmgr/instances/instance.h"
#include "sessions/session_object.h"

struct IDkzConnection : IUnknown {   // counted
    virtual const transport::SharedSettings& settings() = 0;
    HRESULT SetError(HRESULT code, ...);   // and what the code's text is filled with. Returns S_OK

    virtual HRESULT Connect() = 0;
    virtual HRESULT Disconnect() = 0;
    // An object of the class over there; here it has that class or, when this session doesn't know it, the second.
    virtual HRESULT CreateInstance(const char* className, const char* asClassName, ob_obinst** out,
                                   int32_t asksServer) = 0;
    virtual HRESULT CreateInstanceFromProxy(ob_obinst* proxy) = 0;
    virtual HRESULT Lookup(const char* component, const char* asClassName, ob_obinst** out, int32_t reserved) = 0;
    virtual HRESULT IsConnected(int32_t* out) = 0;
    virtual HRESULT Close() = 0;
    virtual void Abandon() {}   // ends it as if this process had died, so that the server takes back what it was to do

protected:
    ~IDkzConnection() = default;
};

// The connection object, without a reference. Throws without memory.
IDkzConnection* makeConnectObject(ob_session_object* session, ob_obinst* scriptInstance);

// The connection to an application server, for the drivers "Corvane" and "Corvane_DKZ": `src/appserver` puts its maker here when the
// library is loaded. Without a reference; null when there is no memory.
using MakeServerConnection = IDkzConnection*(ob_session_object* session, IDkzConnection* opener,
                                             ob_obinst* scriptInstance);
extern MakeServerConnection* makeAppServerConnection;
