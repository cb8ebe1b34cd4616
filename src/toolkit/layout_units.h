// The units in which windows and controls are placed and measured. They follow the resolution of the screen, so that a
// window has about the same size on each.

#pragma once

#include <cstdint>

#include "velmorandine/export.h"

enum FN_UNIT_CONVERSION : int32_t {
    horizontal_pixels_to_units = 1,
    vertical_pixels_to_units = 2,
    horizontal_units_to_pixels = 3,
    vertical_units_to_pixels = 4,
};

// Rounded to the nearest, halves away from zero. 0 for another kind.
KZ_API int32_t FN_ConvertUnits(int32_t value, int32_t kind);
