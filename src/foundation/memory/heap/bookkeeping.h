// Memory for the heap's own records, which are never freed.

#pragma once

#include <cstdint>

namespace heap {

// Zeros, in whole cache lines so that two threads' records don't share one; null when there is no memory.
void* allocateForGood(uint32_t size);

}   // namespace heap
