// What answers for a script's `Connection`: one interface, whether it is connected or not, and whatever to.
//
// The script's object begins with a `DKZ_CONNECT_OBJECT`, which has settings, traces and the last error, and is connected to nobody.
// `Connect` makes a live connection by the driver's name and puts that in its place. The live one keeps the first, so settings and
// error survive.

#pragma once

#include "distrib/connections/settings.h"
#include "distrib/transport/errors.h"
#include "distrib/transport/property_list.h"
#include "distrib/transport/trace_options.h"
#include "objmgr/instances/instance.h"
#include "sessions/session_object.h"

struct IDkzConnection : DkzSettings {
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

// The connection object. What a live connection shares with it belongs to it.
struct DKZ_CONNECT_OBJECT : IDkzConnection {
    virtual SMI_PROPERTY_LIST* properties() = 0;
    virtual SMI_ERROR_INFO* errorInfo() = 0;
    virtual TraceOptions* traceOptions() = 0;

protected:
    ~DKZ_CONNECT_OBJECT() = default;
};

// Without a reference. The component host has no script's object: then the second is null.
DKZ_CONNECT_OBJECT* makeConnectObject(ob_session_object* session, ob_obinst* scriptInstance);

// The connection to an application server, for the drivers "Corvane" and "Corvane_DKZ": `src/appserver` puts its maker here when the
// library is loaded. Without a reference; null when there is no memory.
using MakeServerConnection = IDkzConnection*(ob_session_object* session, DKZ_CONNECT_OBJECT* settings,
                                             ob_obinst* scriptInstance);
extern MakeServerConnection* makeAppServerConnection;
