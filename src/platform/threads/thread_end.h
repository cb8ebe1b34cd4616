// Clears what a thread leaves behind. Called on that thread as it ends, before its handle is signalled.

#pragma once

#include <cstdint>

namespace platform {

void abandonMutexes(uint32_t thread);   // those that it still holds; the next wait learns of it
void closeQueue();                      // messages, timers and windows; whoever waits for an answer gets 0
void forgetWindows(uint32_t thread);    // a part of closing the queue; their procedures are not called any more

}   // namespace platform
