// A maximised sheet has no caption. Its buttons stand at the end of the frame's menu bar instead; they are no entries of
// the menu.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

namespace platform::sheets {

void showButtonsOf(HWND frame, HWND sheet);   // 0: none
void paintMenuButtons(HWND frame, HDC context, const RECT& bar);
bool pressMenuButton(HWND frame, POINT point);   // on the screen; false when there is none

}   // namespace platform::sheets
