// Sizes of objects (hundredths of a millimetre) and of places in windows (pixels).

#pragma once

#include "toolkit/drawing.h"
#include "toolkit/window.h"

namespace ole {

inline SIZE scaled(SIZE size, bool toPixels) {
    constexpr int32_t per_inch = 2540;
    const HDC screen = GetDC(0);
    const int32_t x = GetDeviceCaps(screen, LOGPIXELSX), y = GetDeviceCaps(screen, LOGPIXELSY);
    ReleaseDC(0, screen);
    const auto convert = [&](int32_t value, int32_t dots) {
        const int64_t by = toPixels ? dots : per_inch, from = toPixels ? per_inch : dots;
        const int64_t product = value * by;
        return static_cast<int32_t>(from ? (product + (product < 0 ? -from : from) / 2) / from : 0);
    };
    return {convert(size.cx, x), convert(size.cy, y)};
}
inline SIZE pixelsOf(SIZE extent) {
    return scaled(extent, true);
}
inline SIZE extentOf(SIZE pixels) {
    return scaled(pixels, false);
}

}   // namespace ole
