#include "appserver/connection/connection.h"

#include "appserver/connection/client_session.h"

// None of this is built yet.

CorvConnection* makeCorvConnection(ob_session_object*, DKZ_CONNECT_OBJECT*, ob_obinst*, ob_obinst*) {
    return nullptr;
}

CorvClientSession* makeClientSession(CorvConnection*) {
    return nullptr;
}

HRESULT CorvConnection_Create(ob_session_object*, CorvConnection** out, CorvClientSession** outSession, ob_obinst*) {
    *out = nullptr;
    *outSession = nullptr;
    return E_NOTIMPL;
}

HRESULT CorvConnection_CreateInstanceInServer(ob_session_object*, const char*, const char*, ob_obinst** out) {
    *out = nullptr;
    return E_NOTIMPL;
}

HRESULT CorvConnection_LookupInServer(ob_session_object*, const char*, const char*, ob_obinst** out, const char*) {
    *out = nullptr;
    return E_NOTIMPL;
}
