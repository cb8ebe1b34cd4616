// How failures become results that callers of storages and streams understand.

#pragma once

#include <new>

#include "platform/com.h"
#include "platform/types.h"

namespace compound {

// Storages have their own range of results, with the system's error numbers in it.
inline HRESULT resultOfLastError() {
    return static_cast<HRESULT>(0x80030000 | GetLastError());
}

// No exception leaves a storage or a stream: running out of memory is a result.
template <class Work>
HRESULT withinMemory(Work work) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return E_OUTOFMEMORY;
    }
}

}  // namespace compound
