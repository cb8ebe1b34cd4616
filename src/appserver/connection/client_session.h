// A client's session at an application server, and the link through which its proxies call.

#pragma once

#include "appserver/client_library/stream.h"
#include "appserver/connection/connection.h"

struct CorvClientSession : CorvSessionLink {
    // When it fails: `smi_refused` for a wrong login, `smi_not_found` for a server that doesn't answer, else `smi_not_connected`.
    virtual HRESULT connectToManager(const char* location, const char* userName, const char* password) = 0;
    virtual bool isThere() = 0;   // the server still knows it
    // What the server has under that name, or an exception (client_library/exceptions.h).
    virtual CorvObjectRef* lookup(const char* name) = 0;
    // A script's object for a reference, which it takes over, also when it fails. The class is the first that this session knows.
    virtual HRESULT makeProxy(CorvObjectRef* object, const char* className, const char* asClassName,
                              ob_obinst** out) = 0;

protected:
    ~CorvClientSession() = default;
};

CorvClientSession* makeClientSession(CorvConnection* connection);   // without a reference; null without memory
