// What creation and input both tell the windows around.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

namespace platform::windows {

// WM_PARENTNOTIFY to all windows above: a child begins (WM_CREATE), ends (WM_DESTROY), or the mouse is pressed at a point of
// the screen.
void tellParents(HWND window, uint32_t message, POINT point = {});

}   // namespace platform::windows
