#include "objmgr/session/request.h"

#include <cstdio>

#include "objmgr/session/session.h"

// "{01234567-89AB-CDEF-0123-456789ABCDEF}". A text that is none leaves the id as it was.
void Request::setChainIdText(const char* text) {
    unsigned int parts[11];
    if (std::sscanf(text, "{%8x-%4x-%4x-%2x%2x-%2x%2x%2x%2x%2x%2x}", &parts[0], &parts[1], &parts[2], &parts[3],
                    &parts[4], &parts[5], &parts[6], &parts[7], &parts[8], &parts[9], &parts[10]) != 11)
        return;
    chainId_.data1 = parts[0];
    chainId_.data2 = static_cast<uint16_t>(parts[1]);
    chainId_.data3 = static_cast<uint16_t>(parts[2]);
    for (int i = 0; i < 8; ++i) chainId_.data4[i] = static_cast<uint8_t>(parts[3 + i]);
}

HRESULT ob_add_request(obThis* session, ob_request* request) {
    return session->request_queue ? session->request_queue->add(request) : E_FAIL;
}
