// A memory context with a bitmap, whose pixels tests read as text: a letter for each colour.

#pragma once

#include <gtest/gtest.h>

#include <string>

#include "toolkit/drawing.h"
#include "toolkit/drawing/objects.h"

class Canvas {
public:
    Canvas(int32_t width, int32_t height, COLORREF background = 0xFFFFFF) : Canvas(width, height, 24, background) {}
    Canvas(int32_t width, int32_t height, uint32_t depth, COLORREF background)
        : context(CreateCompatibleDC(0)),
          bitmap(CreateBitmap(width, height, 1, depth, nullptr)),
          width_(width),
          height_(height) {
        before_ = SelectObject(context, bitmap);
        const HBRUSH brush = CreateSolidBrush(background);
        const RECT all{0, 0, width, height};
        FillRect(context, &all, brush);
        DeleteObject(brush);
    }
    ~Canvas() {
        SelectObject(context, before_);
        DeleteObject(bitmap);
        DeleteDC(context);
    }
    Canvas& operator=(Canvas&&) = delete;

    COLORREF at(int32_t x, int32_t y) const { return GetPixel(context, x, y); }

    // Rows with "." for white, "#" for black, letters for other colours, and "?" for all that have none.
    std::string text() const {
        std::string rows;
        for (int32_t y = 0; y < height_; ++y) {
            for (int32_t x = 0; x < width_; ++x) rows += letter(at(x, y));
            rows += '\n';
        }
        return rows;
    }
    static char letter(COLORREF color) {
        switch (color) {
        case 0xFFFFFF: return '.';
        case 0: return '#';
        case 0x0000FF: return 'r';
        case 0x00FF00: return 'g';
        case 0xFF0000: return 'b';
        case 0x00FFFF: return 'y';
        default: return '?';
        }
    }

    const HDC context;
    const HBITMAP bitmap;

private:
    HGDIOBJ before_ = 0;
    const int32_t width_, height_;
};

// Selects an object and, at the end of the block, the one before, and deletes it.
class Selected {
public:
    Selected(HDC context, HGDIOBJ object)
        : context_(context), object_(object), before_(SelectObject(context, object)) {}
    ~Selected() {
        SelectObject(context_, before_);
        DeleteObject(object_);
    }
    Selected& operator=(Selected&&) = delete;

private:
    HDC context_;
    HGDIOBJ object_, before_;
};
