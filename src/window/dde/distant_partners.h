// Partners in other processes. To each conversation with one belongs a hidden window, which stands for the distant partner: its number
// is the channel, and it posts what the other process sends. So whoever talks with it notices no difference.

#pragma once

#include "platform/types.h"

namespace dde {

void answerOtherProcesses();   // from now on they find what windows of this one serve

// A window that asks those processes when it gets a client's search, and answers it when one of them serves what is wanted. It waits for
// them no longer than that. 0 when there can't be one.
HWND askerOfOtherProcesses(uint32_t milliseconds);
bool isDistant(HWND window);

}   // namespace dde
