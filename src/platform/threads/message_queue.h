// The queue of one thread, as the rest of the platform layer sees it; its use is message.h.

#pragma once

#include "platform/message.h"
#include "platform/threads/waitable.h"

namespace platform {

// Signalled while the calling thread has a message or a due timer. Good for one wait. Makes the queue; null,
// with the error set, when there is no memory for it.
Waitable* anyMessage();

// The window is gone, and with it the messages and timers that were meant for it.
void forgetWindow(uint32_t thread, HWND window);

}   // namespace platform
