// The caret, while its window is painted: it is kept away from the pixels until they are done.

#pragma once

#include "platform/types.h"

namespace platform::windows {

void takeCaretAway(HWND window);   // nothing happens when another window has it
void putCaretBack(HWND window);

}   // namespace platform::windows
