// Text in lines that fit: upright with justified margins, or turned by the font's direction and shrunk until it fits.

#pragma once

#include "foundation/export.h"
#include "toolkit/font.h"

inline constexpr uint32_t wrapped_center = 0x1, wrapped_right = 0x2, wrapped_without_end = 0x100,
                          wrapped_even_lines = 0x200, wrapped_measure = 0x400, wrapped_justify = 0x1000;
// The height that was used in the low 32 bits, the rectangle's top in the high ones. `clip` is in pixels, or 0.
KZ_API int64_t shWinDrawText(HDC context, const char* text, int32_t unused, const RECT* rectangle, uint32_t flags,
                             HRGN clip);

// Where lines begin, and the point about which they are turned: across and down.
inline constexpr uint32_t turned_left = 0x2, turned_center = 0x4, turned_right = 0x8, about_center = 0x40,
                          about_left = 0x80, about_right = 0x100, about_bottom = 0x200, about_middle = 0x400,
                          about_top = 0x800, turned_shrink = 0x1000;
// How many lines there was room for. Measured is on a context of its own, such as the screen's for a recording.
KZ_API int32_t shDrawText(HDC context, const char* text, const RECT* rectangle, const LOGFONTA* font, uint32_t flags,
                          HDC measuring);
