// How failures become results that callers of storages and streams understand.

#pragma once

#include "platform/com.h"
#include "platform/types.h"

namespace compound {

// Storages have their own range of results, with the system's error numbers in it.
inline HRESULT resultOfLastError() {
    return static_cast<HRESULT>(0x80030000 | GetLastError());
}

}   // namespace compound
