// Draws the frames of windows: border, caption with its buttons, edge, scroll bars.

#include <string>

#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/look.h"
#include "toolkit/menu.h"
#include "toolkit/menus/menu_bar.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/scroll_bars.h"
#include "toolkit/windows/window_contexts.h"

namespace platform::windows {

namespace {

struct Shown {   // what a frame shows beside its parts
    std::string title;
    uint32_t style = 0, extendedStyle = 0;
    bool active = false, outerFrame = false;
    HICON icon = 0;
    std::array<ScrollBar, 3> bars{};
    bool closable = true;
    EdgeLook edgeLook = EdgeLook::usual;
};

Shown shownBy(HWND handle) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window) return {};
    const PaintState& state = paintOf(*window);
    const HICON icon = iconOf(*window);
    return {window->title, window->style, window->extendedStyle, state.captionActive, hasOuterFrame(*window), icon,
            state.bars,    true};
}

void drawBorder(HDC context, const Frame& frame, const Shown& shown) {
    const bool caption = !frame.caption.isEmpty();
    const int32_t line = caption && shown.active ? COLOR_ACTIVECAPTION : COLOR_BTNSHADOW;
    RECT box = frame.window;
    if (shown.style & WS_MINIMIZE) fillInSystemColor(context, box, COLOR_BTNFACE);
    if (!caption && shown.style & WS_CHILD) {   // where there is an edge as well, that one shows the focus
        const EdgeLook look = frame.edge ? EdgeLook::usual : shown.edgeLook;
        return drawFieldEdge(context, box, frame.border, look, !(shown.style & WS_DISABLED));
    }
    for (int32_t ring = 0; ring < frame.border; ++ring, box = box.grownBy(-1, -1))
        FrameRect(context, &box, GetSysColorBrush(ring == 0 ? line : COLOR_BTNFACE));
}

void drawCaption(HDC context, Frame frame, const Shown& shown) {
    if (frame.caption.isEmpty()) return;
    // The caption's colour reaches up to the border's outer line, and what stands in it to the middle of that.
    for (RECT* part : {&frame.caption, &frame.icon, &frame.close, &frame.maximize, &frame.minimize})
        if (!part->isEmpty()) part->top = 1;
    fillInSystemColor(context, {1, 1, frame.window.right - 1, frame.caption.bottom},
                      shown.active ? COLOR_ACTIVECAPTION : COLOR_INACTIVECAPTION);
    const uint32_t look = shown.active ? DFCS_FLAT : 0;
    const auto button = [&](const RECT& box, uint32_t sign, bool enabled = true) {
        if (!box.isEmpty()) DrawFrameControl(context, &box, DFC_CAPTION, sign | look | (enabled ? 0 : DFCS_INACTIVE));
    };
    button(frame.close, DFCS_CAPTIONCLOSE, shown.closable);
    button(frame.maximize, shown.style & WS_MAXIMIZE ? DFCS_CAPTIONRESTORE : DFCS_CAPTIONMAX,
           shown.style & WS_MAXIMIZEBOX);
    button(frame.minimize, shown.style & WS_MINIMIZE ? DFCS_CAPTIONRESTORE : DFCS_CAPTIONMIN,
           shown.style & WS_MINIMIZEBOX);

    RECT text = frame.caption;
    text.left += 4;
    if (!frame.icon.isEmpty()) {
        const int32_t size = GetSystemMetrics(SM_CXSMICON);
        DrawIcon(context, frame.icon.left + (frame.icon.width() - size) / 2,
                 frame.icon.top + (frame.icon.height() - size) / 2, shown.icon, size, size);
        text.left = frame.icon.right + 2;
    }
    for (const RECT* right : {&frame.close, &frame.minimize})
        if (!right->isEmpty()) text.right = std::min(text.right, right->left);
    if (shown.title.empty() || text.isEmpty()) return;
    const WithObject font(context, messageFont());
    SetBkMode(context, TRANSPARENT);
    SetTextColor(context, GetSysColor(shown.active ? COLOR_CAPTIONTEXT : COLOR_INACTIVECAPTIONTEXT));
    DrawTextA(context, shown.title.c_str(), -1, &text, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX);
}

template <class Draw>
void withFrame(HWND window, Draw draw) {
    withinMemory(0, [&] {
        const Frame frame = frameOf(window);
        if (frame.window == frame.client) return 0;
        const HDC context = openWindowContext(window, {.frame = true});
        if (!context) return 0;
        Shown shown = shownBy(window);
        shown.closable = menus::mayClose(window);
        draw(context, frame, shown);
        return closeWindowContext(context);
    });
}

}   // namespace

void paintFrame(HWND window) {
    const EdgeLook edge = edgeLookOf(window);
    withFrame(window, [&](HDC context, const Frame& frame, Shown& shown) {
        shown.edgeLook = edge;
        if (!shown.outerFrame) {
            drawBorder(context, frame, shown);
            drawCaption(context, frame, shown);
        }
        if (!frame.menu.isEmpty()) paintMenuBar(window, context, frame.menu);
        if (frame.edge) {
            RECT around = frame.client;
            for (const RECT* bar : {&frame.horizontal, &frame.vertical}) around = around.with(*bar);
            drawFieldEdge(context, around.grownBy(frame.edge, frame.edge), frame.edge, shown.edgeLook,
                          !(shown.style & WS_DISABLED));
        }
        if (!frame.horizontal.isEmpty()) drawScrollBar(context, frame.horizontal, false, shown.bars[SB_HORZ]);
        if (!frame.vertical.isEmpty()) drawScrollBar(context, frame.vertical, true, shown.bars[SB_VERT]);
        fillInSystemColor(context, frame.corner, COLOR_SCROLLBAR);
    });
}

void paintOuterFrame(HWND window, HDC context) {
    const Frame frame = frameOf(window);
    Shown shown = shownBy(window);
    shown.closable = menus::mayClose(window);
    drawBorder(context, frame, shown);
    drawCaption(context, frame, shown);
}

void paintCaption(HWND window) {
    withFrame(window, [&](HDC context, const Frame& frame, const Shown& shown) {
        if (shown.outerFrame || frame.caption.isEmpty()) return;
        drawBorder(context, frame, shown);
        drawCaption(context, frame, shown);
    });
}

}   // namespace platform::windows
