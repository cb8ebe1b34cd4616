// The edges of child windows, which show the focus: usual, disabled or read-only, focused, with a value that was refused.

#include <utility>

#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/look.h"
#include "toolkit/message.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/paint_state.h"
#include "toolkit/windows/thread_state.h"

namespace platform {

using namespace windows;

void setEdgeLook(HWND handle, EdgeLook look) {
    const bool changed = withinMemory(false, [&] {
        Locked guard(tables_lock);
        Window* window = find(handle);
        if (!window || (!window->paint && look == EdgeLook::usual)) return false;
        return std::exchange(paintOf(*window).edgeLook, look) != look;
    });
    if (!changed) return;
    showEdge(handle);
    InvalidateRect(handle, nullptr, 0);   // a control may draw its edge itself
}

EdgeLook edgeLookOf(HWND handle) {
    Locked guard(tables_lock);
    const Window* window = find(handle);
    const EdgeLook chosen = window && window->paint ? window->paint->edgeLook : EdgeLook::usual;
    const bool showsFocus = window && window->parent && chosen != EdgeLook::wrong && chosen != EdgeLook::around_windows;
    return showsFocus && thread_state.focus == handle ? EdgeLook::focused : chosen;
}

void drawFieldEdge(HDC context, const RECT& box, int32_t width, EdgeLook look, bool enabled) {
    int32_t outer = COLOR_BTNSHADOW, inner = COLOR_WINDOW;
    if (!enabled || look == EdgeLook::quiet) {
        outer = COLOR_3DLIGHT;
        inner = COLOR_BTNFACE;
    } else if (look == EdgeLook::around_windows) {
        outer = COLOR_3DLIGHT;
        inner = COLOR_APPWORKSPACE;
    } else if (look != EdgeLook::usual) {
        outer = inner = look == EdgeLook::wrong ? wrong_shade : COLOR_HIGHLIGHT;
    }
    RECT ring = box;
    for (int32_t each = 0; each < width; ++each, ring = ring.grownBy(-1, -1))
        FrameRect(context, &ring, GetSysColorBrush(each == 0 ? outer : each == 1 ? inner : COLOR_BTNFACE));
}

void windows::showEdge(HWND handle) {
    {
        Locked guard(tables_lock);
        const Window* window = find(handle);
        const bool hasEdge = window && (window->extendedStyle & WS_EX_CLIENTEDGE ||
                                        (window->style & WS_BORDER && (window->style & WS_CAPTION) != WS_CAPTION));
        if (!hasEdge || !window->parent || !isShown(*window)) return;
    }
    SendMessageA(handle, WM_NCPAINT, 1, 0);
}

}   // namespace platform
