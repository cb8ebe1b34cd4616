// Device contexts of windows, for the code that paints them. Programs use `GetDC` and `BeginPaint`.

#pragma once

#include <optional>

#include "toolkit/windows/paint_state.h"

namespace platform::windows {

struct Reach {
    bool frame = false;   // the whole window; else its client area
    Covered covered = Covered::as_styled;
    bool lockedToo = false;                   // also while nothing that others draw there shows
    std::optional<drawing::Region> limit{};   // only there; counts from the window's upper left corner
};

// All of these take the tables' lock for themselves, but for `pictureOf`.
HDC openWindowContext(HWND window, Reach reach);   // 0 on failure
int32_t closeWindowContext(HDC context);
void refreshContexts(HWND top);   // after a change of what is visible in this top-level window; 0: in any

// The picture of the window's top-level window in its present size, made when there is none yet. Null without memory.
std::shared_ptr<drawing::Picture> pictureOf(Window& window);

}   // namespace platform::windows
