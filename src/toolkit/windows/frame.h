// Where the parts of a window's frame are.
//
// From outside inwards: the border, the caption, the menu bar, the edge around the client area, the scroll bars. A child
// window draws all of that itself. The window manager draws border and caption of a top-level window with a caption, in
// whatever sizes; its rectangle still counts them as given here, so that programs compute the same everywhere.

#pragma once

#include "toolkit/windows/window_record.h"

namespace platform::windows {

struct Frame {            // empty rectangles for what a window does not have; all count from its upper left corner
    int32_t border = 0;   // thickness
    int32_t edge = 0;     // of the sunken edge
    RECT window, caption, icon, close, maximize, minimize, menu, horizontal, vertical, corner, client;

    int32_t hit(POINT point, bool sizable) const;   // HT_
};

Frame frameOf(uint32_t style, uint32_t extendedStyle, SIZE size, int32_t menuHeight);
Frame frameOf(HWND window);                  // these take the lock for themselves
Frame frameInSize(HWND window, SIZE size);   // as it would be in another size
HICON iconOf(const Window& window);          // in its caption; 0: the title begins there

// A caption that the window manager draws.
inline bool hasOuterFrame(const Window& window) {
    return !window.parent && !(window.style & WS_CHILD) && (window.style & WS_CAPTION) == WS_CAPTION;
}

void paintFrame(HWND window);
void paintCaption(HWND window);
void showEdge(HWND window);   // of a child window, after its look has changed
// Border and caption of a top-level window as the layer would draw them; the context begins at the window's corner.
void paintOuterFrame(HWND window, HDC context);

}   // namespace platform::windows
