// Edges, filled middles, and texts that are shortened to fit: for controls that are drawn by hand.
//
// Sides: BF_ of drawing.h. A colour is one of RGB, unless `how` says otherwise.

#pragma once

#include "foundation/export.h"
#include "toolkit/drawing.h"

inline constexpr uint32_t in_black = 0x10, in_white = 0x20, in_system_color = 0x40;   // the colour is its index

KZ_API COLORREF osGetSysColor(int32_t index);
// The sides that are named are moved in by `inset`.
KZ_API void osDrawMiddle(HDC context, const RECT* rectangle, COLORREF color, uint32_t how, int32_t inset);
KZ_API void osDrawEdge2D(HDC context, const RECT* rectangle, COLORREF color, uint32_t how);    // one line on each side
KZ_API void osDrawEdge3D(HDC context, const RECT* rectangle, uint32_t edge, uint32_t sides);   // as `DrawEdge` does

// How many characters fit. A longer text is shortened in place to at most as many: a path in its middle, keeping whole names.
KZ_API int32_t osFitTextArea(HDC context, int32_t width, char* text);
KZ_API int32_t osFitTextCtrl(HWND window, char* text);   // in the window's width and font
