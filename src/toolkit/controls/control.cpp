#include "toolkit/controls/control.h"

#include <algorithm>

#include "platform/text.h"
#include "toolkit/font.h"
#include "toolkit/input.h"
#include "toolkit/list_controls.h"

namespace platform::controls {

int32_t requestedPosition(HWND window, int32_t bar, uintptr_t request) {
    const uint16_t half = highHalf(static_cast<intptr_t>(request));
    SCROLLINFO info{SIF_TRACKPOS, 0, 0, 0, 0, 0};
    return GetScrollInfo(window, bar, &info) && lowHalf(info.trackPosition) == half ? info.trackPosition : half;
}

bool isTransparent(HBRUSH ground) {
    LOGBRUSH brush{};
    return GetObjectA(ground, sizeof brush, &brush) && brush.style == BS_NULL;
}

HBRUSH groundFromParent(HWND window, HDC context, uint32_t message) {
    const HBRUSH answered = colorsFromParent(window, context, message);
    return answered ? answered : static_cast<HBRUSH>(DefWindowProcA(window, message, context, window));
}

HBRUSH groundOfList(HWND window, HDC context) {
    const HBRUSH ground = groundFromParent(window, context, WM_CTLCOLORLISTBOX);
    if (IsWindowEnabled(window) || ground != GetSysColorBrush(COLOR_WINDOW)) return ground;
    SetBkColor(context, GetSysColor(COLOR_BTNFACE));
    return GetSysColorBrush(COLOR_BTNFACE);
}

void fillGround(HWND window, HDC context, const RECT& place, HBRUSH ground) {
    if (!isTransparent(ground)) {
        FillRect(context, &place, ground);
        return;
    }
    const HWND parent = GetParent(window);
    POINT corner, origin;
    MapWindowPoints(window, parent, &corner, 1);
    const int32_t saved = SaveDC(context);
    IntersectClipRect(context, place.left, place.top, place.right, place.bottom);
    GetViewportOrgEx(context, &origin);
    SetViewportOrgEx(context, origin.x - corner.x, origin.y - corner.y, nullptr);
    SendMessageA(parent, WM_ERASEBKGND, context, 0);
    RestoreDC(context, saved);
}

std::string textOf(HWND window) {
    std::string text(static_cast<size_t>(GetWindowTextLengthA(window)), '\0');
    text.resize(static_cast<size_t>(GetWindowTextA(window, text.data(), static_cast<int32_t>(text.size()) + 1)));
    return text;
}

std::string textOfItem(HWND list, intptr_t item, bool isComboBox) {
    const auto index = static_cast<uintptr_t>(item);
    const intptr_t length = item < 0 ? -1 : SendMessageA(list, isComboBox ? CB_GETLBTEXTLEN : LB_GETTEXTLEN, index, 0);
    if (length <= 0) return {};
    std::string text(static_cast<size_t>(length) + 1, '\0');
    const intptr_t copied =
        SendMessageA(list, isComboBox ? CB_GETLBTEXT : LB_GETTEXT, index, reinterpret_cast<intptr_t>(text.data()));
    text.resize(static_cast<size_t>(std::clamp<intptr_t>(copied, 0, length)));
    return text;
}

uint32_t letterOf(std::string_view label) {
    for (size_t index = 0; index + 1 < label.size(); ++index) {
        if (label[index] != '&') continue;
        if (label[++index] != '&') return upperCode(characterIn(label, index).code);
    }
    return 0;
}

void drawLabel(HWND window, HDC context, const std::string& text, RECT place, uint32_t format) {
    SetBkMode(context, TRANSPARENT);
    if (!IsWindowEnabled(window)) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
    DrawTextA(context, text.c_str(), static_cast<int32_t>(text.size()), &place, format);
}

void drawByParent(HWND window, HDC context, const RECT& place, uint32_t type, uint32_t state, uint32_t action,
                  intptr_t item, uintptr_t data) {
    const DRAWITEMSTRUCT drawn{.controlType = type,
                               .controlId = static_cast<uint32_t>(GetDlgCtrlID(window)),
                               .itemId = static_cast<uint32_t>(item),
                               .action = action,
                               .state = state,
                               .window = window,
                               .context = context,
                               .place = place,
                               .itemData = data};
    SendMessageA(GetParent(window), WM_DRAWITEM, drawn.controlId, reinterpret_cast<intptr_t>(&drawn));
}

intptr_t labelProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_SETFONT:
        SetWindowLongA(window, font_word, static_cast<intptr_t>(word));
        if (value) redraw(window);
        return 0;
    case WM_GETFONT: return static_cast<intptr_t>(fontOf(window));
    case WM_SETTEXT: {
        const intptr_t done = DefWindowProcA(window, message, word, value);
        redraw(window);
        return done;
    }
    case WM_ENABLE: redraw(window); return 0;
    default: return DefWindowProcA(window, message, word, value);
    }
}

void registerControl(const char* name, WNDPROC procedure, uint32_t extraBytes, uint32_t redrawn, uint32_t cursor) {
    const WNDCLASSA control{.name = name,
                            .procedure = procedure,
                            .extraBytes = extraBytes,
                            .style = CS_GLOBALCLASS | CS_DBLCLKS | redrawn,
                            .cursor = systemCursor(cursor)};
    RegisterClassA(&control);
}

Painting::Painting(HWND window, HDC given, HFONT font)
    : window_(window), context_(given ? given : BeginPaint(window, &paint_)), isOurs_(!given) {
    fontBefore_ = SelectObject(context_, font ? font : GetStockObject(SYSTEM_FONT));
}

Painting::~Painting() {
    SelectObject(context_, fontBefore_);
    if (isOurs_) EndPaint(window_, &paint_);
}

}   // namespace platform::controls
