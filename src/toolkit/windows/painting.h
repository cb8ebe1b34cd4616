// How changes of the tree become something to paint.
//
// Whoever moves, sizes, shows, hides or reorders a window makes a `VisibleChange` before and finishes it after. What can be
// kept is copied, the rest becomes part of the update regions of the window and of those that it covered.

#pragma once

#include <vector>

#include "toolkit/drawing/region.h"
#include "toolkit/windows/window_record.h"

namespace platform::windows {

class VisibleChange {
public:
    explicit VisibleChange(HWND window);                // takes the lock for itself, as `finish` does
    void finish(bool keepPixels, bool redraw = true);   // without `redraw` nothing is copied, nor has to be painted

private:
    HWND window_, parent_ = 0, top_ = 0;
    RECT place_{}, client_{};   // before the change, in the top-level window's picture
    drawing::Region visible_;   // what was to be seen of it there
};

// Under the lock, after a change of styles: which pixels a window has is remembered until something changes.
void forgetVisible();

// Whether any window waits to be painted, perhaps one of another thread. Takes no lock.
bool somethingToPaint();
// The next window of the thread that waits to be painted, children after their parents; 0 for none. It may be limited to
// one window with its children.
HWND nextToPaint(uint32_t thread, HWND within);
// All windows in one, and itself, that wait to be painted, parents before their children. Each round of painting at once
// has a number, and what was painted in it already is left out.
std::vector<HWND> waitingIn(HWND within, uint32_t round);

// What `DefWindowProcA` does for the frame: WM_NCCALCSIZE, WM_NCPAINT, WM_NCACTIVATE, WM_NCHITTEST, the frame's mouse
// messages, WM_SYSCOMMAND of moving, sizing and scrolling, WM_ERASEBKGND, WM_PAINT, WM_SETREDRAW.
bool isFrameMessage(uint32_t message);
intptr_t handleFrameMessage(HWND window, uint32_t message, uintptr_t word, intptr_t value);

}   // namespace platform::windows
