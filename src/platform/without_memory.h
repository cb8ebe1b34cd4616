// What keeps the platform's services answering when memory runs out: no exception leaves them.

#pragma once

#include <new>

#include "platform/types.h"

// Does the work; when there is no memory for it, sets the error and gives 0, which says that nothing was done.
template <class Work>
auto zeroWithoutMemory(Work work) -> decltype(work()) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return {};
    }
}

// The process's one object of a kind, made at its first use in memory of its own. It is never destroyed, since
// threads may outlive the end of `main`.
template <class Kind>
Kind& lasting() {
    alignas(Kind) static unsigned char place[sizeof(Kind)];
    static Kind& only = *new (place) Kind;
    return only;
}
