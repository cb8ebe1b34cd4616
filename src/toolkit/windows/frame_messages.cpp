// What a window does with the messages of its frame and of painting when its own procedure leaves them to the system.

#include <utility>

#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/menu.h"
#include "toolkit/menus/menu_bar.h"
#include "toolkit/message.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/input.h"
#include "toolkit/windows/mouse_loop.h"
#include "toolkit/windows/move_and_size.h"
#include "toolkit/windows/painting.h"
#include "toolkit/windows/scroll_bars.h"

namespace platform::windows {

namespace {

intptr_t computeClient(HWND window, RECT* place) {   // the window's place becomes that of its client area
    const RECT client = frameInSize(window, {place->width(), place->height()}).client;
    *place = client.movedBy(place->left, place->top);
    return 0;
}

intptr_t hitTest(HWND window, POINT point) {
    const RECT place = platform::windowPlace(window);
    return frameOf(window).hit({point.x - place.left, point.y - place.top}, styleOf(window) & WS_THICKFRAME);
}

intptr_t eraseBackground(HWND handle, HDC context) {
    HBRUSH brush = 0;
    {
        Locked guard(tables_lock);
        if (const Window* window = find(handle)) brush = window->windowClass->values.background;
    }
    if (!brush) return 0;
    RECT client = platform::clientArea(handle);
    return FillRect(context, &client, brush);
}

intptr_t setRedraw(HWND handle, bool redraw) {
    return withinMemory(0, [&] {
        Locked guard(tables_lock);
        if (Window* window = find(handle)) freeze(*window, !redraw);
        return 0;
    });
}

intptr_t activateCaption(HWND handle, bool active) {
    const bool changed = withinMemory(false, [&] {
        Locked guard(tables_lock);
        Window* window = find(handle);
        return window && std::exchange(paintOf(*window).captionActive, active) != active;
    });
    if (changed) paintCaption(handle);
    return 1;
}

// A button of the caption is held down; it acts when it is released there.
void pressButton(HWND window, int32_t part, uint32_t command) {
    POINT pointer{};
    const bool released = withMouse(window, [&](const MSG& message, POINT at) {
        pointer = at;
        return message.message != WM_LBUTTONUP;
    });
    if (released && hitTest(window, pointer) == part)
        SendMessageA(window, WM_SYSCOMMAND, command, static_cast<intptr_t>(halves(pointer.x, pointer.y)));
}

void openSystemMenu(HWND window) {
    const RECT place = platform::windowPlace(window);
    const Frame frame = frameOf(window);
    const RECT from = (frame.icon.isEmpty() ? frame.caption : frame.icon).movedBy(place.left, place.top);
    const int32_t command = TrackPopupMenu(GetSystemMenu(window), TPM_RETURNCMD, from.left, from.bottom, window, &from);
    if (command) SendMessageA(window, WM_SYSCOMMAND, static_cast<uintptr_t>(command), 0);
}

intptr_t pressFrame(HWND window, int32_t part, intptr_t value) {
    const uint32_t style = styleOf(window);
    const auto command = [&](uint32_t number) { SendMessageA(window, WM_SYSCOMMAND, number, value); };
    switch (part) {
    case HTCAPTION: command(SC_MOVE | HTCAPTION); break;
    case HTCLOSE: pressButton(window, part, SC_CLOSE); break;
    case HTMAXBUTTON:
        if (style & WS_MAXIMIZEBOX) pressButton(window, part, style & WS_MAXIMIZE ? SC_RESTORE : SC_MAXIMIZE);
        break;
    case HTMINBUTTON:
        if (style & WS_MINIMIZEBOX) pressButton(window, part, style & WS_MINIMIZE ? SC_RESTORE : SC_MINIMIZE);
        break;
    case HTSYSMENU: openSystemMenu(window); break;
    case HTMENU: pressMenuBar(window, pointOf(value)); break;
    case HTHSCROLL: command(SC_HSCROLL | HTHSCROLL); break;
    case HTVSCROLL: command(SC_VSCROLL | HTVSCROLL); break;
    default:
        if (part >= HTLEFT && part <= HTBOTTOMRIGHT)
            command(SC_SIZE | static_cast<uint32_t>(part - HTLEFT + WMSZ_LEFT));
    }
    return 0;
}

intptr_t doublePressFrame(HWND window, int32_t part, intptr_t value) {
    const uint32_t style = styleOf(window);
    if (part == HTSYSMENU) return SendMessageA(window, WM_SYSCOMMAND, SC_CLOSE, value);
    if (part != HTCAPTION) return pressFrame(window, part, value);
    if (style & (WS_MINIMIZE | WS_MAXIMIZE)) return SendMessageA(window, WM_SYSCOMMAND, SC_RESTORE, value);
    return style & WS_MAXIMIZEBOX ? SendMessageA(window, WM_SYSCOMMAND, SC_MAXIMIZE, value) : 0;
}

intptr_t systemCommand(HWND window, uint32_t command, intptr_t value) {
    constexpr uint32_t own_bits = 0xF;
    switch (command & ~own_bits) {
    case SC_MOVE: moveByPerson(window, command & own_bits ? move_by_mouse : move_by_keys); break;
    case SC_SIZE: sizeByPerson(window, command & own_bits); break;
    case SC_HSCROLL: trackScrollBar(window, SB_HORZ, pointOf(value)); break;
    case SC_VSCROLL: trackScrollBar(window, SB_VERT, pointOf(value)); break;
    case SC_MINIMIZE: ShowWindow(window, SW_MINIMIZE); break;
    case SC_MAXIMIZE: ShowWindow(window, SW_SHOWMAXIMIZED); break;
    case SC_KEYMENU:
        if (value == VK_SPACE)
            openSystemMenu(window);
        else
            enterMenuBar(window, static_cast<uint32_t>(value));
        break;
    case SC_RESTORE: ShowWindow(window, SW_RESTORE); break;
    case SC_CLOSE: return menus::mayClose(window) ? SendMessageA(window, WM_CLOSE, 0, 0) : 0;
    default: break;
    }
    return 0;
}

}   // namespace

bool isFrameMessage(uint32_t message) {
    switch (message) {
    case WM_NCCALCSIZE:
    case WM_NCPAINT:
    case WM_NCACTIVATE:
    case WM_NCHITTEST:
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONDBLCLK:
    case WM_NCMOUSEMOVE:
    case WM_NCMOUSELEAVE:
    case WM_SYSCOMMAND:
    case WM_ERASEBKGND:
    case WM_ICONERASEBKGND:
    case WM_PAINT:
    case WM_SETREDRAW: return true;
    default: return false;
    }
}

intptr_t handleFrameMessage(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_NCCALCSIZE: return computeClient(window, reinterpret_cast<RECT*>(value));
    case WM_NCPAINT: paintFrame(window); return 0;
    case WM_NCACTIVATE: return activateCaption(window, word != 0);
    case WM_NCHITTEST: return hitTest(window, pointOf(value));
    case WM_NCLBUTTONDOWN: return pressFrame(window, static_cast<int32_t>(word), value);
    case WM_NCLBUTTONDBLCLK: return doublePressFrame(window, static_cast<int32_t>(word), value);
    case WM_NCMOUSEMOVE:
        if (word == HTVSCROLL || word == HTHSCROLL)
            pointAtScrollBar(window, word == HTVSCROLL ? SB_VERT : SB_HORZ, pointOf(value));
        return 0;
    case WM_NCMOUSELEAVE:
        for (const int32_t bar : {SB_HORZ, SB_VERT}) leaveScrollBar(window, bar);
        return 0;
    case WM_SYSCOMMAND: return systemCommand(window, static_cast<uint32_t>(word), value);
    case WM_ERASEBKGND:
    case WM_ICONERASEBKGND: return eraseBackground(window, static_cast<HDC>(word));
    case WM_SETREDRAW: return setRedraw(window, word != 0);
    case WM_PAINT: {
        PAINTSTRUCT paint;
        if (BeginPaint(window, &paint)) EndPaint(window, &paint);
        return 0;
    }
    default: return 0;
    }
}

}   // namespace platform::windows
