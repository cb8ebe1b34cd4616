// Clears what a thread leaves behind. Called on that thread as it ends, before its handle is signalled.

#pragma once

#include <cstdint>

namespace platform {

void abandonMutexes(uint32_t thread);   // that the thread holds; the next wait for one returns WAIT_ABANDONED_0
void closeQueue();                      // messages, timers and windows; whoever waits for an answer gets 0
void forgetWindows(uint32_t thread);    // called by `closeQueue`; the windows' procedures are not called any more

}   // namespace platform
