// Colours by name: what scripts keep as a colour's number, and the 66 that people may choose from.
//
// A number is a colour of RGB, or begins with a bit that says whose colour it is: the system's, one that the person has mixed,
// or none at all.

#pragma once

#include <span>

#include "foundation/export.h"
#include "toolkit/drawing.h"

inline constexpr uint32_t color_custom = 0x01000000, color_window_text = 0x02000000, color_button_face = 0x04000000,
                          color_of_system = 0x08000000,   // with its index; those of links begin at 128
    color_workspace = 0x10000000, color_transparent = 0x20000000, color_window = 0x40000000;
inline constexpr uint32_t no_color = color_transparent | 0xFFFFFF;   // as people choose it

KZ_API COLORREF FN_ResGetColor(uint32_t color);   // as RGB

namespace choices {

struct NamedColor {
    uint32_t color;
    uint16_t name;   // its text's number
};
inline constexpr size_t color_count = 66;
std::span<const NamedColor, color_count> namedColors();

// With the person's own colours, as they are now.
uint32_t colorAt(size_t index);

}   // namespace choices
