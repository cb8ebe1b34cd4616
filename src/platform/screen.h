// The screen, as far as programs ask for its measures. Without a display they get those of a usual one, so that what is
// laid out or stored in units of the screen comes out the same on every machine.

#pragma once

#include <cstdint>

namespace platform {

inline constexpr int32_t screen_width = 1024, screen_height = 768;   // in pixels
inline constexpr int32_t screen_pixels_per_inch = 96;                // in both directions
inline constexpr int32_t screen_color_bits = 24;

}   // namespace platform
