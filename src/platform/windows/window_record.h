// The record of a window, and the tables that hold all of them.
//
// One lock guards the tables and records. It is held for moments: never while a procedure runs, and never while another
// lock of the platform layer is taken. So code that sends messages works with a window's number, and looks the record up
// again afterwards: the window may be gone.
//
// The tree is linked through the records. A top-level window has no parent; it may have an owner.

#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/lock.h"
#include "platform/rectangle.h"
#include "platform/text.h"
#include "platform/window.h"

namespace platform::windows {

struct IgnoringCase {
    using is_transparent = void;
    static const char* text(const std::string& name) { return name.c_str(); }
    static const char* text(const char* name) { return name; }
    bool operator()(const auto& a, const auto& b) const { return _stricmp(text(a), text(b)) < 0; }
};
template <class Value>
using ByName = std::map<std::string, Value, IgnoringCase>;

struct ClassRecord {
    std::string name;
    WNDCLASSA values;   // its texts are null
    uint32_t windows = 0;
};

struct PaintState;   // what waits to be painted, the scroll bars, a top-level window's picture (paint_state.h)
struct PaintStateEnd {
    void operator()(PaintState* state) const;
};

struct Window {
    HWND handle;
    ClassRecord* windowClass;
    uint32_t thread;
    WNDPROC procedure;
    std::string title;
    uint32_t style, extendedStyle;
    uint32_t id = 0;   // a child's id, or the menu of another window
    HMENU systemMenu = 0;
    HMODULE instance = nullptr;
    bool ending = false;   // WM_DESTROY was sent

    Window* parent = nullptr;   // null for a top-level window
    Window* owner = nullptr;
    Window *front = nullptr, *back = nullptr;    // the children at both ends of the z-order
    Window *above = nullptr, *below = nullptr;   // siblings next in the z-order

    RECT place;           // in the parent's client area, or on the screen
    RECT client;          // counts from the upper left corner of `place`
    RECT normalPlace;     // while it is minimised or maximised
    HWND lastFocus = 0;   // of a top-level window: who gets the focus when it is activated

    std::vector<uint8_t> extra;
    ByName<uint32_t> properties;
    std::unique_ptr<PaintState, PaintStateEnd> paint;   // null until the window is first shown or has a scroll bar

    bool isVisible() const { return style & WS_VISIBLE; }   // itself; its parents may be hidden
    Window* top() { return parent ? parent->top() : this; }
};

extern CRITICAL_SECTION tables_lock;

// All under the lock.
Window* find(HWND window);   // null, with the error set, when there is none
Window*& frontOfDesktop();   // top-level windows in their z-order
RECT placeOnScreen(const Window& window);
RECT clientOnScreen(const Window& window);

}   // namespace platform::windows
