// The "scrollbar" control: a scroll bar that is a window of its own. Drawing and mouse are those of a window's bars.

#include "toolkit/controls/control.h"
#include "toolkit/input.h"
#include "toolkit/windows/classes.h"
#include "toolkit/windows/scroll_bars.h"

using namespace platform;
using namespace platform::controls;

namespace {

// What the parent is told for a key; -1 for other keys.
int32_t requestOf(uintptr_t key) {
    switch (key) {
    // Keys of both directions share a case, because the codes for left and right have the same
    // values as those for up and down.
    case VK_UP:
    case VK_LEFT: return SB_LINEUP;
    case VK_DOWN:
    case VK_RIGHT: return SB_LINEDOWN;
    case VK_PRIOR: return SB_PAGEUP;
    case VK_NEXT: return SB_PAGEDOWN;
    case VK_HOME: return SB_TOP;
    case VK_END: return SB_BOTTOM;
    default: return -1;
    }
}

void tellParent(HWND window, int32_t request) {
    const uint32_t message = styleOf(window) & SBS_VERT ? WM_VSCROLL : WM_HSCROLL;
    // The bar's handle goes along so that the parent can tell which control is speaking. The bar
    // does not move itself for a key; that is left to the parent.
    SendMessageA(GetParent(window), message, halves(request, 0), static_cast<intptr_t>(window));
}

intptr_t scrollBarProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_PAINT: {
        const Painting context(window, static_cast<HDC>(word), 0);
        windows::paintScrollBar(window, SB_CTL);
        return 0;
    }
    case WM_ERASEBKGND: return 1;
    case WM_GETDLGCODE: return DLGC_WANTARROWS;
    case WM_ENABLE: InvalidateRect(window, nullptr, 0); return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        // Only a bar that is a tab stop takes the focus on a click, and if it cannot get it, the
        // click ends here.
        if (styleOf(window) & WS_TABSTOP && !takeFocus(window)) return 0;
        windows::trackScrollBar(window, SB_CTL, mapped(pointOf(value), window, 0));
        return 0;
    case WM_MOUSEMOVE: windows::pointAtScrollBar(window, SB_CTL, mapped(pointOf(value), window, 0)); return 0;
    case WM_MOUSELEAVE: windows::leaveScrollBar(window, SB_CTL); return 0;
    case WM_KEYDOWN:
    case WM_KEYUP:
        // Pressing sends the key's request, releasing the same key sends SB_ENDSCROLL. Keys
        // without a request give -1 and tell the parent nothing, and in either case the message
        // goes on to DefWindowProcA.
        if (const int32_t request = requestOf(word); request >= 0)
            tellParent(window, message == WM_KEYDOWN ? request : SB_ENDSCROLL);
        [[fallthrough]];
    default: return DefWindowProcA(window, message, word, value);
    }
}

const windows::SystemClasses scroll_bar_class([] { registerControl("scrollbar", scrollBarProcedure, 0); });

}   // namespace
