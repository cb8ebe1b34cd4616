// Where the mouse is, who has it, and what it looks like.

#include <atomic>

#include "platform/thread.h"
#include "toolkit/input.h"
#include "toolkit/menus/menu_loop.h"
#include "toolkit/message.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/windows/input.h"
#include "toolkit/windows/showing.h"
#include "toolkit/windows/tree.h"

namespace platform::windows {

// One per thread, so the capture and the cursor below need no lock and stay apart from those of
// other threads.
constinit thread_local ThreadState thread_state;

namespace {

// Shared by all threads. As a single atomic value it can't be read with one point's x and
// another's y; nothing else is published along with it, so relaxed order is enough.
std::atomic<POINT> place{POINT{}};

}   // namespace

POINT pointer() {
    return place.load(std::memory_order_relaxed);
}

void movePointer(POINT point) {
    place.store(point, std::memory_order_relaxed);
}

}   // namespace platform::windows

using namespace platform::windows;

int32_t GetCursorPos(POINT* point) {
    *point = platform::pointerPlace();
    return 1;
}

POINT platform::pointerPlace() {
    return isClicking() ? asPressed(pointer()) : asDropped(pointer());
}

int32_t SetCursorPos(int32_t x, int32_t y) {
    movePointer({x, y});
    return 1;
}

HWND platform::windowSeenAt(POINT point) {
    const std::vector<HWND> found = thread_state.seen ? windowsAt(point, thread_state.seen) : std::vector<HWND>();
    return found.empty() ? 0 : found.front();
}

HWND SetCapture(HWND window) {
    const HWND before = thread_state.capture;
    // A window of another thread is refused before anything changes, and 0 comes back just as when
    // nobody had the mouse.
    if (window && GetWindowThreadId(window) != GetCurrentThreadId()) return 0;
    thread_state.capture = window;
    // The new holder is already stored here, so a handler of this message that asks GetCapture
    // sees it. Setting the same window again sends nothing.
    if (before && before != window) {
        if (platform::menus::MenuLoop* const menu = platform::menus::running()) menu->hide();
        SendMessageA(before, WM_CAPTURECHANGED, 0, window);
    }
    return before;
}

int32_t ReleaseCapture() {
    SetCapture(0);
    return 1;
}

HWND GetCapture() {
    return thread_state.capture;
}

void platform::endDragFrom(HWND window) {
    if (thread_state.capture == window) PostMessageA(window, WM_CANCELMODE, 0, 0);
}

namespace {

// Runs the change and compares the cursor from before and after, taken as 0 while the level is
// negative. With a cursor set and a window pointed at, going from level 0 to -1 calls showPointer;
// going on to -2 doesn't.
template <class Change>
void changeShape(Change change) {
    const HCURSOR before = thread_state.cursorLevel < 0 ? 0 : thread_state.cursor;
    change();
    const HCURSOR now = thread_state.cursorLevel < 0 ? 0 : thread_state.cursor;
    if (now != before && thread_state.pointed) showPointer(thread_state.pointed);
}

}   // namespace

HCURSOR SetCursor(HCURSOR cursor) {
    const HCURSOR before = thread_state.cursor;
    changeShape([=] { thread_state.cursor = cursor; });
    return before;
}

HCURSOR GetCursor() {
    return thread_state.cursor;
}

int32_t ShowCursor(int32_t show) {
    changeShape([=] { thread_state.cursorLevel += show ? 1 : -1; });
    return thread_state.cursorLevel;
}
