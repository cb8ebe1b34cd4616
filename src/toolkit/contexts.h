// Contexts, and what is selected in them, for the length of a block.

#pragma once

#include <string_view>

#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/window.h"

namespace platform {

class WithObject {   // a font, a pen, a brush or a bitmap in a context
public:
    WithObject(HDC context, HGDIOBJ object) : context_(context), before_(SelectObject(context, object)) {}
    ~WithObject() { SelectObject(context_, before_); }
    WithObject& operator=(WithObject&&) = delete;

private:
    HDC context_;
    HGDIOBJ before_;
};

class WindowContext {   // of the client area; without a window, of the screen
public:
    explicit WindowContext(HWND window = 0) : context_(GetDC(window)) {}
    ~WindowContext() { ReleaseDC(0, context_); }
    WindowContext& operator=(WindowContext&&) = delete;
    operator HDC() const { return context_; }

private:
    HDC context_;
};

class Measuring : public WindowContext {   // with a font; 0 is the usual one
public:
    Measuring(HWND window, HFONT font)
        : WindowContext(window), font_(*this, font ? font : GetStockObject(SYSTEM_FONT)) {}

private:
    WithObject font_;
};

class OnBitmap {   // something is drawn there, or read
public:
    OnBitmap(HDC like, HBITMAP bitmap) : context_(CreateCompatibleDC(like)), before_(SelectObject(context_, bitmap)) {
        SetStretchBltMode(context_, COLORONCOLOR);
    }
    explicit OnBitmap(HBITMAP bitmap) : OnBitmap(0, bitmap) {}
    ~OnBitmap() {
        SelectObject(context_, before_);
        DeleteDC(context_);
    }
    OnBitmap& operator=(OnBitmap&&) = delete;
    operator HDC() const { return context_; }

private:
    HDC context_;
    HGDIOBJ before_;
};

inline SIZE sizeOfLine(HDC context, std::string_view text) {
    SIZE size;
    GetTextExtentPoint32A(context, text.data(), static_cast<int32_t>(text.size()), &size);
    return size;
}

inline TEXTMETRICA metricsOf(HDC context) {
    TEXTMETRICA metrics{};
    GetTextMetricsA(context, &metrics);
    return metrics;
}

}   // namespace platform
