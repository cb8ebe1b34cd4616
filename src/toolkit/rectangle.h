// Points, sizes and rectangles on the screen, in pixels at 96 dots per inch.
//
// A rectangle holds the pixels from `left` and `top` up to, but without, `right` and `bottom`. One whose right or bottom
// edge does not lie after the other holds nothing.

#pragma once

#include <algorithm>
#include <cstdint>

struct POINT {
    int32_t x = 0, y = 0;
    bool operator==(const POINT&) const = default;
};

struct SIZE {
    int32_t cx = 0, cy = 0;
    bool operator==(const SIZE&) const = default;
};

struct RECT {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const RECT&) const = default;

    int32_t width() const { return right - left; }
    int32_t height() const { return bottom - top; }
    bool isEmpty() const { return left >= right || top >= bottom; }
    bool contains(POINT point) const {
        return left <= point.x && point.x < right && top <= point.y && point.y < bottom;
    }
    RECT movedBy(int32_t x, int32_t y) const { return {left + x, top + y, right + x, bottom + y}; }
    RECT grownBy(int32_t x, int32_t y) const { return {left - x, top - y, right + x, bottom + y}; }   // or shrunk
    RECT within(const RECT& other) const {   // what both hold; all 0 when that is nothing
        RECT both{std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                  std::min(bottom, other.bottom)};
        return both.isEmpty() ? RECT{} : both;
    }
    RECT with(const RECT& other) const {   // the smallest that holds both
        if (isEmpty()) return other.isEmpty() ? RECT{} : other;
        if (other.isEmpty()) return *this;
        return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                std::max(bottom, other.bottom)};
    }
};
static_assert(sizeof(RECT) == 16 && sizeof(POINT) == 8);
