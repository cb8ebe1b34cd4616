// Web pages are not served yet.

#include "distrib/connections/session_service.h"

HRESULT executeWebRequest(SMIMSG*, uint8_t, DataIter*, SMI_CONNECTION*) {
    return E_NOTIMPL;
}
