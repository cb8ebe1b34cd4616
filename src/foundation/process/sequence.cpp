#include "foundation/process/sequence.h"

#include <atomic>

uint32_t sh_get_next_sequence_number() {
    static std::atomic<uint32_t> next{1};
    return next.fetch_add(1, std::memory_order_relaxed);
}
