/*
 * Copies a bitmap and mixes its pixels, turned gray, with the button face, leaving those in the
 * ground colour as they are; a handle without a bitmap gives 0.
 */
#include "platform/within_memory.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/look.h"
#include "toolkit/window.h"

using namespace platform::drawing;

namespace {

constexpr uint32_t pixelOf(COLORREF color) {
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}

uint32_t faded(uint32_t pixel, uint32_t face) {
    constexpr uint32_t kept = 45, whole = 100;   // of the difference
    const uint32_t gray = (2 * (pixel >> 16 & 0xFF) + 5 * (pixel >> 8 & 0xFF) + (pixel & 0xFF)) / 8;
    uint32_t mixed = 0;
    // Each channel gets the same gray but its own part of the face: white over a face channel of
    // 240 becomes (255 * 45 + 240 * 55) / 100 = 246.
    for (const int shift : {16, 8, 0})
        mixed |= (gray * kept + (face >> shift & 0xFF) * (whole - kept)) / whole << shift;
    return mixed;
}

}   // namespace

HBITMAP platform::fadedPicture(HBITMAP picture, COLORREF ground) {
    return withinMemory(0u, [&]() -> HBITMAP {
        const HBITMAP copy = CopyImage(picture);
        const auto* bitmap = findAs<Bitmap>(copy);
        if (!bitmap) return 0;
        const Picture& pixels = *bitmap->picture;
        // A COLORREF has red in its lowest byte, a stored pixel in its third, so both colours are
        // turned round first.
        const uint32_t same = pixelOf(ground), face = pixelOf(GetSysColor(COLOR_BTNFACE));
        for (int32_t y = 0; y < pixels.height * pixels.scale; ++y) {
            uint32_t* row = pixels.row(y);
            for (int32_t x = 0; x < pixels.width * pixels.scale; ++x)
                if ((row[x] & white) != same) row[x] = faded(row[x] & white, face);
        }
        return copy;
    });
}
