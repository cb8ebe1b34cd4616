// The bar of a window's menu, within its frame.

#pragma once

#include "platform/rectangle.h"
#include "platform/types.h"

namespace platform::menus {

RECT barOnScreen(HWND window);   // empty without one
void redrawBar(HWND window);
HMENU systemMenuOf(HWND window);   // 0 when nobody asked for it yet

}   // namespace platform::menus
