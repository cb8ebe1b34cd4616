// Copying rectangles of pixels, at any size and by any ternary raster operation.

#pragma once

#include "toolkit/drawing/context.h"

namespace platform::drawing {

struct Origin {   // a rectangle of a picture, in its pixels; turned over when its edges are exchanged
    std::shared_ptr<Picture> picture;
    RECT box;
};

struct Copying {
    uint8_t code = SRCCOPY >> 16 & 0xFF;   // bit (4 * pattern + 2 * source + destination) is the result
    bool toBackColor = false;   // a picture in many colours becomes one of two: white where it has this colour
    uint32_t backPixel = 0;
    bool hasShares = false;   // for targets: a pixel's highest byte says how much it covers what is below
};

// `box` is in pixels of the context; it is turned over in the same way. Pixels without a source stay as they are.
void copyPixels(Context& context, const RECT& box, const Origin& origin, const Copying& copying);

inline constexpr bool needsSource(uint32_t operation) {
    const uint32_t code = operation >> 16;
    return ((code >> 2 ^ code) & 0x33) != 0;
}

}   // namespace platform::drawing
