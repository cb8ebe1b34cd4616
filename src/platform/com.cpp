#include "platform/com.h"

#include <sys/random.h>

HRESULT CoCreateGuid(GUID* out) {
    if (getrandom(out, sizeof *out, 0) != sizeof *out) {
        *out = {};
        return E_FAIL;
    }
    // The bits that mark an id as a random one.
    out->data3 = static_cast<uint16_t>((out->data3 & 0x0FFF) | 0x4000);
    out->data4[0] = static_cast<uint8_t>((out->data4[0] & 0x3F) | 0x80);
    return S_OK;
}
