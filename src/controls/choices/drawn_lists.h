// Combo boxes from which people choose a colour, a pattern or a line, and see it there.
//
// They are drawn by their dialog, which hands WM_MEASUREITEM and WM_DRAWITEM on, and have values in place of texts.

#pragma once

#include "controls/choices/colors.h"
#include "foundation/memory/storage.h"
#include "toolkit/controls.h"
#include "toolkit/list_controls.h"

KZ_API void shInitColorCombo(STG_CONTEXT* context, HWND combo, uint32_t color, int32_t withTransparent);
KZ_API int32_t shSelectColorCombo(STG_CONTEXT* context, HWND combo, uint32_t color);   // its place, or CB_ERR
KZ_API void shMeasureColorCombo(HWND dialog, MEASUREITEMSTRUCT* item);
KZ_API void shDrawColorCombo(const DRAWITEMSTRUCT* item);

// 0 to 5: horizontal, rising, vertical, crossed, falling and crossed slanting lines; 6 is no pattern.
KZ_API void shInitFillCombo(HWND combo, int32_t value);
KZ_API void shMeasureFillCombo(HWND dialog, MEASUREITEMSTRUCT* item);
KZ_API void shDrawFillCombo(const DRAWITEMSTRUCT* item);

// 0 is none, 1 to 5 are PS_ styles in their order, from 6 on solid lines of 2 to 10 pixels.
KZ_API void shInitLineCombo(HWND combo, int32_t value, int32_t withNone, int32_t withWidths);
KZ_API void shMeasureLineCombo(HWND dialog, MEASUREITEMSTRUCT* item);
KZ_API void shDrawLineCombo(const DRAWITEMSTRUCT* item);
