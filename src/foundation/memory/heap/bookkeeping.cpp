// Records are cut one after the other from pages of their own.

#include "foundation/memory/heap/bookkeeping.h"

#include "platform/lock.h"
#include "platform/memory.h"

namespace heap {

void* allocateForGood(uint32_t size) {
    constexpr uint32_t piece_size = 65536, cache_line = 64;
    static constinit CRITICAL_SECTION lock;
    static constinit char *next, *end;

    size = (size + cache_line - 1) & ~(cache_line - 1);
    Locked locked(lock);
    if (static_cast<uint32_t>(end - next) < size) {
        next = static_cast<char*>(VirtualAlloc(nullptr, piece_size, MEM_RESERVE | MEM_COMMIT));
        end = next ? next + piece_size : nullptr;
        if (!next) return nullptr;
    }
    char* record = next;
    next += size;
    return record;
}

}   // namespace heap
