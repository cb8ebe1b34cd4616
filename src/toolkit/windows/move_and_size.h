// A person moves or sizes a window that draws its own frame.

#pragma once

#include "platform/types.h"

namespace platform::windows {

inline constexpr uint32_t move_by_keys = 0, move_by_mouse = 1;

void moveByPerson(HWND window, uint32_t way);
void sizeByPerson(HWND window, uint32_t edge);   // WMSZ_; 0: with the arrow keys, the first of which chooses it

}   // namespace platform::windows
