// What is declared for connections and isn't written yet.

#include "distrib/connections/distributed_connection.h"
#include "distrib/connections/distributed_listener.h"
#include "distrib/connections/session_service.h"

MakeServerConnection* makeAppServerConnection = nullptr;

DKZ_CONNECT_OBJECT* makeConnectObject(ob_session_object*, ob_obinst*) {
    return nullptr;
}
DKZ_Connection* makeClientConnection(ob_session_object*, DKZ_CONNECT_OBJECT*, ob_obinst*) {
    return nullptr;
}
DKZ_Connection* makeServerConnection(ob_session_object*, SMI_CONNECTION*, uint32_t) {
    return nullptr;
}
DKZ_LISTENER* makeDistributedListener(ob_session_object*) {
    return nullptr;
}
HRESULT RegisterSessionServiceFactory(SMI_SERVICE_MANAGER*) {
    return E_NOTIMPL;
}
SessionService* sessionServiceOf(SMI_CONNECTION*) {
    return nullptr;
}
HRESULT executeWebRequest(SMIMSG*, uint8_t, DataIter*, SMI_CONNECTION*) {
    return E_NOTIMPL;
}
