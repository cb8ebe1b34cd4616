// Computes the parts of a frame from a window's styles and size, and finds the part under a point.

#include "toolkit/windows/frame.h"

#include "toolkit/menu.h"
#include "toolkit/windows/paint_state.h"

namespace platform::windows {

namespace {

constexpr int32_t frame_corner = 16;   // how far along an edge one still sizes in both directions

int32_t borderOf(uint32_t style, uint32_t extendedStyle) {
    const bool dialog = extendedStyle & WS_EX_DLGMODALFRAME;
    int32_t thickness = 0;
    if (dialog || style & (WS_THICKFRAME | WS_DLGFRAME))
        thickness = style & WS_THICKFRAME ? 3 : 2;
    else if (extendedStyle & WS_EX_STATICEDGE)
        thickness = 1;
    return thickness + (dialog || style & (WS_BORDER | WS_DLGFRAME) ? 1 : 0);
}

int32_t captionHeight(uint32_t extendedStyle) {
    return GetSystemMetrics(extendedStyle & WS_EX_TOOLWINDOW ? SM_CYSMCAPTION : SM_CYCAPTION);
}

RECT takeFrom(RECT& rest, int32_t RECT::*side, int32_t amount) {   // a strip at one side
    RECT strip = rest;
    rest.*side += amount;
    if (side == &RECT::top) strip.bottom = rest.top;
    if (side == &RECT::bottom) strip.top = rest.bottom;
    if (side == &RECT::left) strip.right = rest.left;
    if (side == &RECT::right) strip.left = rest.right;
    return strip;
}

void placeInCaption(Frame& frame, uint32_t style, uint32_t extendedStyle) {
    if (!(style & WS_SYSMENU)) return;
    RECT rest = frame.caption;
    const bool tool = extendedStyle & WS_EX_TOOLWINDOW;
    const int32_t width = rest.height() + (tool ? 0 : 6);
    frame.close = takeFrom(rest, &RECT::right, -width);
    if (tool) return;
    if (style & (WS_MAXIMIZEBOX | WS_MINIMIZEBOX)) {
        frame.maximize = takeFrom(rest, &RECT::right, -width);
        frame.minimize = takeFrom(rest, &RECT::right, -width);
    }
    if (rest.width() > width && !(extendedStyle & WS_EX_DLGMODALFRAME))
        frame.icon = takeFrom(rest, &RECT::left, rest.height());
}

}   // namespace

Frame frameOf(uint32_t style, uint32_t extendedStyle, SIZE size, int32_t menuHeight) {
    if (style & WS_MAXIMIZE &&
        extendedStyle & WS_EX_MDICHILD) {   // the frame around the sheet shows its title and buttons
        style &= ~(WS_CAPTION | WS_THICKFRAME);
        extendedStyle &= ~(WS_EX_DLGMODALFRAME | WS_EX_STATICEDGE);
    }
    Frame frame;
    frame.window = {0, 0, size.cx, size.cy};
    frame.border = borderOf(style, extendedStyle);
    RECT rest = frame.window.grownBy(-frame.border, -frame.border);
    if ((style & WS_CAPTION) == WS_CAPTION) {
        frame.caption = takeFrom(rest, &RECT::top, captionHeight(extendedStyle));
        placeInCaption(frame, style, extendedStyle);
    }
    if (style & WS_MINIMIZE) {
        frame.client = {rest.left, rest.top, rest.left, rest.top};
        return frame;
    }
    if (menuHeight > 0) frame.menu = takeFrom(rest, &RECT::top, menuHeight);
    if (extendedStyle & WS_EX_CLIENTEDGE) {
        frame.edge = GetSystemMetrics(SM_CXEDGE);
        if (rest.width() >= 2 * frame.edge && rest.height() >= 2 * frame.edge)
            rest = rest.grownBy(-frame.edge, -frame.edge);
        else
            frame.edge = 0;
    }
    const int32_t high = GetSystemMetrics(SM_CYHSCROLL), wide = GetSystemMetrics(SM_CXVSCROLL);
    if (style & WS_HSCROLL && rest.height() > high) frame.horizontal = takeFrom(rest, &RECT::bottom, -high);
    if (style & WS_VSCROLL && rest.width() >= wide)
        frame.vertical = takeFrom(rest, extendedStyle & WS_EX_LEFTSCROLLBAR ? &RECT::left : &RECT::right,
                                  extendedStyle & WS_EX_LEFTSCROLLBAR ? wide : -wide);
    if (!frame.horizontal.isEmpty() && !frame.vertical.isEmpty()) {
        frame.corner = {frame.vertical.left, frame.horizontal.top, frame.vertical.right, frame.horizontal.bottom};
        frame.horizontal.left = rest.left;
        frame.horizontal.right = rest.right;
    }
    rest.right = std::max(rest.left, rest.right);
    rest.bottom = std::max(rest.top, rest.bottom);
    frame.client = rest;
    return frame;
}

Frame frameInSize(HWND handle, SIZE size) {
    uint32_t style, extendedStyle;
    bool icon;
    {
        Locked guard(tables_lock);
        const Window* window = find(handle);
        if (!window) return {};
        style = window->style;
        extendedStyle = window->extendedStyle;
        icon = iconOf(*window) != 0;
    }
    const int32_t inside = size.cx - 2 * borderOf(style, extendedStyle);
    Frame frame = frameOf(style, extendedStyle, size, style & WS_CHILD ? 0 : menuBarHeight(handle, inside));
    if (!icon) frame.icon = {};
    return frame;
}

HICON iconOf(const Window& window) {
    return window.smallIcon ? window.smallIcon : window.icon ? window.icon : window.windowClass->values.icon;
}

Frame frameOf(HWND handle) {
    SIZE size;
    {
        Locked guard(tables_lock);
        if (const Window* window = find(handle)) size = {window->place.width(), window->place.height()};
    }
    return frameInSize(handle, size);
}

int32_t Frame::hit(POINT point, bool sizable) const {
    if (!window.contains(point)) return HTNOWHERE;
    if (client.contains(point)) return HTCLIENT;
    const RECT inside = window.grownBy(-border, -border);
    if (!inside.contains(point)) {
        if (!sizable) return HTBORDER;
        const int32_t near = border + frame_corner;
        const bool left = point.x < near, right = point.x >= window.right - near, top = point.y < near,
                   bottom = point.y >= window.bottom - near;
        if (top) return left ? HTTOPLEFT : right ? HTTOPRIGHT : HTTOP;
        if (bottom) return left ? HTBOTTOMLEFT : right ? HTBOTTOMRIGHT : HTBOTTOM;
        return left ? HTLEFT : HTRIGHT;
    }
    const std::pair<const RECT&, int32_t> parts[] = {
        {close, HTCLOSE},     {maximize, HTMAXBUTTON}, {minimize, HTMINBUTTON}, {icon, HTSYSMENU},
        {caption, HTCAPTION}, {menu, HTMENU},          {horizontal, HTHSCROLL}, {vertical, HTVSCROLL}};
    for (const auto& [part, answer] : parts)
        if (part.contains(point)) return answer;
    return HTBORDER;
}

RECT shownPart(const Window& top) {
    if (!hasOuterFrame(top)) return top.place;
    const int32_t border = borderOf(top.style, top.extendedStyle);
    RECT inside = top.place.grownBy(-border, -border);
    inside.top += captionHeight(top.extendedStyle);
    inside.right = std::max(inside.left, inside.right);
    inside.bottom = std::max(inside.top, inside.bottom);
    return inside;
}

}   // namespace platform::windows

int32_t AdjustWindowRectEx(RECT* client, uint32_t style, int32_t menu, uint32_t extendedStyle) {
    using namespace platform::windows;
    // The frame around an inside of any size: that of a large window without scroll bars.
    constexpr int32_t size = 10000;
    const Frame frame = frameOf(style & ~(WS_HSCROLL | WS_VSCROLL | WS_MINIMIZE), extendedStyle, {size, size},
                                menu ? GetSystemMetrics(SM_CYMENU) : 0);
    *client = {client->left - frame.client.left, client->top - frame.client.top,
               client->right + size - frame.client.right, client->bottom + size - frame.client.bottom};
    return 1;
}
