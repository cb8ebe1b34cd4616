// The small picture of a control's class, which lists show beside its name.
//
// The registry names it under the class: a .bmp file, a comma and a number, which counts for files that hold several. A copy is kept for
// each person, as a packed bitmap: its header, its colours, its rows.

#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <vector>

#include "toolkit/drawing.h"

using KZOLE_PACKEDBITMAP = std::vector<std::byte>;   // empty for none

KZOLE_PACKEDBITMAP KZROI_GetBMPInfoFromRegistry(const std::string& classId);
uint32_t KZOLE_StoreToolboxBitmap(const std::string& classId,
                                  std::span<const std::byte> bitmap);   // 0 or an error number
std::string KZOLE_GetToolboxBitmapSpec(const std::string& classId);     // empty for none
// Of the file; the usual picture for one that has none that can be read, and nothing when there is no such file.
KZOLE_PACKEDBITMAP KZOLE_LoadToolboxBitmap(const std::string& specification);
KZOLE_PACKEDBITMAP KZROI_GetBitmapInfo(uint32_t number);   // the library's own, or else the usual picture

// Pixels in the colour of its first pixel, the lower left one, become `background`. A size other than 0 is what comes out: a larger picture is
// shrunk, a smaller one stands in the middle of light grey. 0 for damaged bytes.
HBITMAP KZOLE_BitmapFromDIB(std::span<const std::byte> bitmap, SIZE size, COLORREF background);
HBITMAP KZOLE_LoadBitmapResource(uint32_t number, SIZE size, COLORREF background);

namespace ole {

inline constexpr COLORREF around_small_pictures = RGB(0xC0, 0xC0, 0xC0);

// From the person's copy, else from the class, and then copied. 0 for a class without a picture.
HBITMAP toolboxPicture(const std::string& classId, SIZE size);
// Where the rows of a packed bitmap begin. 0 when not all of it is there.
size_t rowsOffset(std::span<const std::byte> bitmap);

}   // namespace ole
