/*
 * Recolours a bitmap of at most sixteen distinct colours by reading it as a 4-bit picture,
 * changing the colour table and writing the same pixel indices back. The exported functions differ
 * in the callback they hand to exchange, which asks it once for each table entry. A bitmap with
 * more colours, or one that GetObjectA cannot describe, is left as it is.
 */
#include "controls/bitmap_colors.h"

#include <algorithm>
#include <vector>

#include "platform/within_memory.h"
#include "toolkit/window.h"

namespace {

// Pictures in full colours are no signs of buttons, and sixteen colours would spoil them.
bool hasSixteenColors(HBITMAP bitmap, const BITMAP& measures) {
    // Four bits or fewer cannot tell more than sixteen colours apart, so no pixel has to be read.
    if (measures.bitsPerPixel <= 4) return true;
    std::vector<uint32_t> pixels(static_cast<size_t>(measures.width) * static_cast<size_t>(measures.height)), colors;
    // At 32 bits a row needs no padding, so one uint32_t for each pixel is exactly the room
    // GetDIBits fills.
    BITMAPINFOHEADER header{sizeof(BITMAPINFOHEADER), measures.width, measures.height, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    GetDIBits(bitmap, pixels.data(), &header);
    for (const uint32_t pixel : pixels) {
        if (std::ranges::find(colors, pixel) != colors.end()) continue;
        // The seventeenth distinct colour ends the search, which also keeps the list that is
        // searched for each pixel short.
        if (colors.size() == 16) return false;
        colors.push_back(pixel);
    }
    return true;
}

}   // namespace

void bitmap_colors::exchange(HBITMAP bitmap, Exchange exchanged, void* own) {
    withinMemory(0, [&] {
        BITMAP measures{};
        if (!GetObjectA(bitmap, sizeof measures, &measures) || !hasSixteenColors(bitmap, measures)) return 0;
        struct {
            BITMAPINFOHEADER header;
            uint8_t colors[16][4];   // blue, green, red
        } info{{sizeof(BITMAPINFOHEADER), measures.width, measures.height, 1, 4, BI_RGB, 0, 0, 0, 0, 0}, {}};
        // Rows are padded to 32 bits: a width of 10 needs 40 bits, and (40 + 31) / 32 * 4 gives 8
        // bytes.
        std::vector<uint8_t> pixels(static_cast<size_t>((measures.width * 4 + 31) / 32 * 4 * measures.height));
        GetDIBits(bitmap, pixels.data(), &info.header);
        for (int32_t i = 0; i < 16; ++i) {
            uint8_t* color = info.colors[i];
            // The table keeps blue first but a COLORREF has red in its low byte, so the bytes are
            // turned round here and back again below.
            const COLORREF changed = exchanged(own, i, RGB(color[2], color[1], color[0]));
            color[0] = static_cast<uint8_t>(changed >> 16);
            color[1] = static_cast<uint8_t>(changed >> 8);
            color[2] = static_cast<uint8_t>(changed);
        }
        SetDIBits(bitmap, pixels.data(), &info);
        return 0;
    });
}

void shBitmapColorSet(STG_CONTEXT*, STG_POOL*, HBITMAP bitmap, int32_t index, COLORREF color) {
    // An index outside 0 to 15 matches no place, and each colour comes back as it was.
    bitmap_colors::exchange(bitmap, [&](int32_t place, COLORREF old) { return place == index ? color : old; });
}
void shBitmapColor(STG_CONTEXT* context, STG_POOL* pool, HBITMAP bitmap, int32_t index, int32_t systemColor) {
    shBitmapColorSet(context, pool, bitmap, index, GetSysColor(systemColor));
}
void shBitmapColorMap(STG_CONTEXT*, STG_POOL*, HBITMAP bitmap, const COLORREF* from, const COLORREF* to,
                      int32_t count) {
    // The mask compares only the three colour bytes, so a differing top byte does not prevent a
    // match.
    bitmap_colors::exchange(bitmap, [&](int32_t, COLORREF color) {
        for (int32_t i = 0; i < count; ++i)
            if (((color ^ from[i]) & 0xFFFFFF) == 0) color = to[i];
        return color;
    });
}
void shBitmapColorMap3D(STG_CONTEXT* context, STG_POOL* pool, HBITMAP bitmap) {
    const COLORREF from[] = {0x808080, 0xC0C0C0, 0xDFDFDF},
                   to[] = {GetSysColor(COLOR_BTNSHADOW), GetSysColor(COLOR_BTNFACE), GetSysColor(COLOR_BTNHIGHLIGHT)};
    shBitmapColorMap(context, pool, bitmap, from, to, 3);
}
