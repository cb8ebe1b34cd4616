// What the system tells about itself by `SystemParametersInfoA`: fonts and measures of frames, the work area, the wheel.

#pragma once

#include "toolkit/font.h"

inline constexpr uint32_t SPI_GETNONCLIENTMETRICS = 41, SPI_GETWORKAREA = 48, SPI_GETWHEELSCROLLLINES = 104;

struct NONCLIENTMETRICSA {
    uint32_t size = sizeof(NONCLIENTMETRICSA);   // set by the caller
    int32_t borderWidth, scrollWidth, scrollHeight, captionWidth, captionHeight;
    LOGFONTA captionFont;
    int32_t smallCaptionWidth, smallCaptionHeight;
    LOGFONTA smallCaptionFont;
    int32_t menuWidth, menuHeight;
    LOGFONTA menuFont, statusFont, messageFont;
};
static_assert(sizeof(NONCLIENTMETRICSA) == 340);

// `value` is a NONCLIENTMETRICSA, a RECT or a uint32_t. 0 for another question or a record of another size.
int32_t SystemParametersInfoA(uint32_t question, uint32_t size, void* value, uint32_t flags);
