/*
 * Converts between pixels and layout units, across and down separately, by whole-number fractions
 * of the screen's resolution; an unknown kind gives 0.
 */
#include "toolkit/layout_units.h"

#include "toolkit/screen.h"

namespace {

int32_t scaled(int64_t value, int64_t factor, int64_t divisor) {
    // Adds half a divisor away from zero, as division cuts toward it: 5 / 2 gives 3, and -5 / 2
    // gives -3. The 64-bit product leaves room before the cast.
    const int64_t half = value < 0 ? -divisor : divisor;
    return static_cast<int32_t>((value * factor * 2 + half) / (divisor * 2));
}

}   // namespace

int32_t FN_ConvertUnits(int32_t value, int32_t kind) {
    constexpr int32_t resolution = platform::screen_pixels_per_inch;
    switch (kind) {
    case horizontal_pixels_to_units: return scaled(value, 3072, 7 * resolution);
    case vertical_pixels_to_units: return scaled(value, 384, resolution);
    case horizontal_units_to_pixels: return scaled(value, 7 * resolution, 3072);
    case vertical_units_to_pixels: return scaled(value, resolution, 384);
    default: return 0;
    }
}
