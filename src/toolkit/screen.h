// The screen, as far as programs ask for its measures. Without a display they get those of a usual one, so that what is
// laid out or stored in units of the screen comes out the same on every machine.

#pragma once

#include <cstdint>

namespace platform {

inline constexpr int32_t screen_width = 1024, screen_height = 768;   // in pixels
inline constexpr int32_t screen_pixels_per_inch = 96;                // in both directions
inline constexpr int32_t screen_color_bits = 24;

}   // namespace platform

// A measure in other units, rounded, halves away from 0; -1 when the result has no room, or for units of 0.
constexpr int32_t MulDiv(int32_t measure, int32_t to, int32_t from) {
    if (from == 0) return -1;
    const int64_t product = int64_t{measure} * to, divisor = from, half = (divisor < 0 ? -divisor : divisor) / 2;
    const int64_t result = (product < 0 ? product - half : product + half) / divisor;
    return result < INT32_MIN || result > INT32_MAX ? -1 : static_cast<int32_t>(result);
}
