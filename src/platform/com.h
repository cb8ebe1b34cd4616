// Reference-counted interfaces. Their frame stands with the headers for programs and modules of others.

#pragma once

#include "platform/within_memory.h"
#include "velmorandine/com.h"

HRESULT CoCreateGuid(GUID* out);   // a random id; E_FAIL and all zero when none can be made

template <class Work>
HRESULT withinMemory(Work work) {
    return withinMemory(E_OUTOFMEMORY, work);
}
