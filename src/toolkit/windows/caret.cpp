// The caret of a thread: it blinks by inverting its pixels, so that drawing it twice leaves what was there.
//
// It is drawn when the program shows it, nothing paints its window, and the blinking is at "on". Each change of one of
// these, and each move, first takes it off the window and then looks whether it is to be drawn again.

#include "toolkit/windows/caret.h"

#include <algorithm>
#include <utility>

#include "toolkit/contexts.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/window.h"

namespace platform::windows {

namespace {

struct Caret {
    HWND window = 0;
    RECT box;
    int32_t hidden = 0;      // how often the program has hidden it
    int32_t paintings = 0;   // of its window that have begun
    bool isOn = false, isDrawn = false;
    uint32_t timer = 0;
};
thread_local Caret caret;

void invert() {
    InvertRect(WindowContext(caret.window), &caret.box);
}

// Makes a change while the caret is off the window.
template <class Change>
void change(Change change) {
    if (std::exchange(caret.isDrawn, false)) invert();
    change();
    if (!caret.window || caret.hidden || caret.paintings || !caret.isOn) return;
    caret.isDrawn = true;
    invert();
}

void blink(HWND, uint32_t, uint32_t, uint32_t) {
    if (!IsWindow(caret.window)) {
        DestroyCaret();
        return;
    }
    change([] { caret.isOn = !caret.isOn; });
}

// It stays on for a whole interval after each move, and is seen while a person types.
void blinkFromNow() {
    caret.timer = SetTimer(0, caret.timer, GetCaretBlinkTime(), blink);
    caret.isOn = true;
}

}   // namespace

void takeCaretAway(HWND window) {
    if (caret.window == window && window) change([] { ++caret.paintings; });
}

void putCaretBack(HWND window) {
    if (caret.window == window && caret.paintings) change([] { --caret.paintings; });
}

}   // namespace platform::windows

using namespace platform::windows;

int32_t CreateCaret(HWND window, int32_t width, int32_t height) {
    DestroyCaret();
    if (!IsWindow(window)) return platform::refuse(ERROR_INVALID_HANDLE);
    caret.window = window;
    caret.box = {0, 0, std::max(width, 1), std::max(height, 1)};
    caret.hidden = 1;
    return 1;
}

int32_t DestroyCaret() {
    if (!caret.window) return 0;
    change([] { caret.hidden = 1; });
    if (caret.timer) KillTimer(0, caret.timer);
    caret = {};
    return 1;
}

int32_t SetCaretPos(int32_t x, int32_t y) {
    if (!caret.window) return 0;
    if (x == caret.box.left && y == caret.box.top) return 1;
    change([=] {
        caret.box = caret.box.movedBy(x - caret.box.left, y - caret.box.top);
        if (!caret.hidden) blinkFromNow();
    });
    return 1;
}

int32_t GetCaretPos(POINT* point) {
    if (!point) return 0;
    *point = {caret.box.left, caret.box.top};
    return 1;
}

int32_t ShowCaret(HWND window) {
    if (!caret.window || (window && window != caret.window)) return 0;
    if (!caret.hidden) return 1;
    change([] {
        if (--caret.hidden == 0) blinkFromNow();
    });
    return 1;
}

int32_t HideCaret(HWND window) {
    if (!caret.window || (window && window != caret.window)) return 0;
    change([] { ++caret.hidden; });
    return 1;
}
