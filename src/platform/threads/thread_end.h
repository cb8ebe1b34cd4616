// Clears what a thread leaves behind. Called on that thread as it ends, before its handle is signalled.

#pragma once

#include <cstdint>

namespace platform {

void abandonMutexes(uint32_t thread);   // that the thread holds; the next wait for one returns WAIT_ABANDONED_0

}   // namespace platform
