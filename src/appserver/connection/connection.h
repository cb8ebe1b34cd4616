// The connection to an application server: what stands behind a script's `Connection` whose driver is "Corvane".
//
// It shares its settings with the connection object that made it (distrib/connections). Some are made without a script's `Connection`: for
// the broker's object, for questions of secured connections, and for hosted components.

#pragma once

#include <string>

#include "appserver/client_library/stream.h"
#include "appserver/session_link.h"
#include "distrib/connections/dkz_connection.h"

struct CorvClientSession;

struct CorvConnection : IDkzConnection {
    virtual ob_session_object* getSession() = 0;
    virtual CorvClientSession* getClientSession() = 0;   // null while it isn't connected
    virtual std::string location() = 0;                  // of the server; empty while it isn't connected
    virtual void sessionEnds(CorvClientSession* session) = 0;
    virtual HRESULT executeRequest(ob_request* request) = 0;
    // A call has ended with that error. The script's event Error may give a result in its place; else the exception is thrown in the
    // session. The result is `ob_retry` when the script wants the call to be made once more; the caller counts how often that has failed.
    virtual HRESULT raiseErrorEvent(RT_ERROR_STRUCT* error, int32_t& failures, OB_DATA_NODE* result, int32_t raise,
                                    ob_obinst* exception) = 0;

protected:
    ~CorvConnection() = default;
};

CorvConnection* makeCorvConnection(ob_session_object* session);   // without a reference; null without memory
// One that is connected to nobody, for proxies of references that were had elsewhere. Each with one reference. The owner, an object of the
// broker's class, may be null.
HRESULT CorvConnection_Create(ob_session_object* session, CorvConnection** out, CorvClientSession** outSession,
                              ob_obinst* owner);

// Within a server, as the user whose call runs. The object belongs to nobody yet.
HRESULT CorvConnection_CreateInstanceInServer(ob_session_object* session, const char* componentName,
                                              const char* className, ob_obinst** out);
HRESULT CorvConnection_LookupInServer(ob_session_object* session, const char* className, const char* componentName,
                                      ob_obinst** out, const char* homeInterface /* or null */);
