// A context for the time in which something is drawn on a bitmap, or read from it.

#pragma once

#include "toolkit/drawing.h"

class OnBitmap {
public:
    OnBitmap(HDC like, HBITMAP bitmap) : context_(CreateCompatibleDC(like)), before_(SelectObject(context_, bitmap)) {
        SetStretchBltMode(context_, COLORONCOLOR);
    }
    explicit OnBitmap(HBITMAP bitmap) : OnBitmap(0, bitmap) {}
    ~OnBitmap() {
        SelectObject(context_, before_);
        DeleteDC(context_);
    }
    OnBitmap(const OnBitmap&) = delete;
    OnBitmap& operator=(const OnBitmap&) = delete;
    operator HDC() const { return context_; }

private:
    HDC context_;
    HGDIOBJ before_;
};
