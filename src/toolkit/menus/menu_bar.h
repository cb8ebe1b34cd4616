// The bar of a window's menu, within its frame, and the system menu.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

namespace platform::menus {

RECT barOnScreen(HWND window);   // empty without one
void redrawBar(HWND window);
HMENU systemMenuOf(HWND window);   // 0 when nobody asked for it yet
bool mayClose(HWND window);        // false when the system menu's command for it is disabled

}   // namespace platform::menus
