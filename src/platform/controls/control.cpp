#include "platform/controls/control.h"

#include "platform/font.h"

namespace platform::controls {

std::string textOf(HWND window) {
    std::string text(static_cast<size_t>(GetWindowTextLengthA(window)), '\0');
    text.resize(static_cast<size_t>(GetWindowTextA(window, text.data(), static_cast<int32_t>(text.size()) + 1)));
    return text;
}

void drawLabel(HWND window, HDC context, const std::string& text, RECT place, uint32_t format) {
    SetBkMode(context, TRANSPARENT);
    if (!IsWindowEnabled(window)) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
    DrawTextA(context, text.c_str(), static_cast<int32_t>(text.size()), &place, format);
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
