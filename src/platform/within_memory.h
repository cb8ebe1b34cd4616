// No exception leaves a service of the platform, an object or an exported function: running out of memory is a failure
// like any other. Whatever builds texts or lists there does it within this, or is a try block as a whole. A test looks
// for functions that forget it (tests/exceptions/).

#pragma once

#include <exception>

#include "platform/types.h"

// Returns what `work` returns; when memory runs out in it, `failure`, and sets the last error.
template <class Result, class Work>
Result withinMemory(Result failure, Work work) {
    try {
        return work();
    } catch (const std::exception&) {   // also texts that are longer than any memory, and locks that can't be had
    }
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return failure;
}
