// Icons and cursors: a picture with a mask of the pixels that stay as they are, or with a share for each pixel.

#pragma once

#include <vector>

#include "toolkit/drawing/objects.h"

namespace platform::drawing {

struct Icon : Thing {
    static constexpr uint32_t its_kind = kind_icon;
    Icon(int32_t width, int32_t height)
        : Thing(its_kind),
          width(width),
          height(height),
          pixels(static_cast<size_t>(width) * static_cast<size_t>(height)),
          keeps(pixels.size()) {}

    const int32_t width, height;
    bool isCursor = false, twoColors = false;
    bool hasShares = false;   // a pixel's highest byte says how much it covers what is below, and `keeps` nothing
    uint32_t hotX = 0, hotY = 0;
    uint32_t number = 0;            // IDI_ or IDC_ of one that belongs to the system
    std::vector<uint32_t> pixels;   // rows from the top; exchanged with what is below, where that stays
    std::vector<uint8_t> keeps;     // 1 where what is below stays
};

// The pixels with their share in the highest byte, for the display. What inverts the pixels below becomes black.
std::vector<uint32_t> coveringPixels(const Icon& icon);

// What the system's own icons and pointers look like; null for an unknown number.
std::unique_ptr<Icon> paintSystemIcon(uint32_t number);
std::unique_ptr<Icon> paintSystemCursor(uint32_t number);

}   // namespace platform::drawing
