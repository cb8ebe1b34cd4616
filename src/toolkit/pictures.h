// Pictures by number: those of the system, and those that a module has as resources.
//
// The build packs each file `pictures/bitmaps/N.bmp`, `pictures/icons/N.ico` and `pictures/cursors/N.cur`, in any folder of
// the sources, as resource N. A number stands in place of a name: `atomName`. Without a module it is one of the system's:
// OBM_ in drawing.h, IDI_ there, IDC_ in input.h.
//
// What is loaded of a module belongs to the caller; icons and cursors of the system stay the system's. 0 when there is none.

#pragma once

#include "toolkit/drawing.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

HBITMAP LoadBitmapA(HMODULE module, const char* name);
HICON LoadIconA(HMODULE module, const char* name, int32_t width = 0, int32_t height = 0);   // 0: the usual size
HCURSOR LoadCursorA(HMODULE module, const char* name);

HCURSOR LoadCursorFromFileA(const char* file);   // .cur or .ani
// The icon of a .ico file, which has one alone: number 0. How many were found.
uint32_t ExtractIconExA(const char* file, int32_t index, HICON* large /* or null */, HICON* small /* or null */);
namespace platform {

// An icon of the module to be drawn in that size, and one on a ground, as a bitmap. Both are sharp on a dense screen, if the file has
// the icon larger, too. The caller destroys them.
HICON iconForSize(HMODULE module, const char* name, int32_t width, int32_t height);
HBITMAP bitmapOfIcon(HMODULE module, const char* name, int32_t width, int32_t height, COLORREF ground);

}   // namespace platform

#pragma GCC visibility pop
