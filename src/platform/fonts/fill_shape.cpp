/*
 * Draws a glyph-like coverage mask in one colour onto a picture, blending each pixel by its
 * coverage byte and touching nothing outside the clip rectangle.
 */
#include "platform/fonts/fill_shape.h"

#include <algorithm>

namespace platform::drawing {

namespace {

// Red and blue are mixed at once, with room between them, then green.
uint32_t mixed(uint32_t below, uint32_t above, uint32_t covered) {
    // Stretches 255 to 256, so full coverage replaces the old colour exactly; 127 stays 127 and
    // 128 becomes 129.
    const uint32_t part = covered + (covered >> 7);   // 0 to 256
    const uint32_t redBlue = (below & 0xFF00FF) * (256 - part) + (above & 0xFF00FF) * part,
                   green = (below & 0xFF00) * (256 - part) + (above & 0xFF00) * part;
    return (redBlue >> 8 & 0xFF00FF) | (green >> 8 & 0xFF00);
}

}   // namespace

void fillShape(const Picture& picture, const Shape& shape, int32_t x, int32_t y, const RECT& clip, uint32_t pixel) {
    x += shape.left;
    y += shape.top;
    const int32_t left = std::max(clip.left, x), right = std::min(clip.right, x + shape.width);
    const int32_t top = std::max(clip.top, y), bottom = std::min(clip.bottom, y + shape.height);
    for (int32_t line = top; line < bottom; ++line) {
        uint32_t* row = picture.row(line);
        // Moved back by `x` so that the picture's column indexes it: with `x` 10, column 10 reads
        // the row's first byte.
        const uint8_t* coverage = shape.coverage.data() + static_cast<ptrdiff_t>(line - y) * shape.width - x;
        for (int32_t i = left; i < right; ++i)
            if (coverage[i]) row[i] = mixed(row[i], pixel, coverage[i]);
    }
}

}   // namespace platform::drawing
