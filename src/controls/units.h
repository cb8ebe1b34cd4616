// Measures that people type, in the units that tools show, and how far the wheel scrolls.

#pragma once

#include "foundation/export.h"
#include "toolkit/window.h"

enum SH_UNIT : int32_t { unit_centimetres = 0, unit_inches = 1, unit_display = 8, unit_error = 999 };

// From display units to the person's measure and back: the result is the unit of what is written. `isAcross` tells the direction.
KZ_API int32_t shKZUnitConvert(const char* text, char* output, int32_t size, int32_t unit, int32_t isAcross,
                               HWND window);

KZ_API int32_t shMouseWheelScrollLines();   // for each notch; -1 when it isn't known
KZ_API int32_t shMouseWheelPresent();
