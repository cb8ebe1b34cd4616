// Pens, brushes and palettes: making them, and what they paint.

#include "toolkit/drawing/tools.h"

#include "platform/within_memory.h"
#include "toolkit/drawing/bitmap.h"
#include "toolkit/recordings/recording.h"

namespace platform::drawing {

namespace {

// Eight rows of eight pixels, the first one in the highest bit; set where the hatch has its lines.
constexpr uint64_t hatches[] = {
    0x00000000000000FF,   // horizontal
    0x0808080808080808,   // vertical
    0x8040201008040201,   // downward
    0x0102040810204080,   // upward
    0x08080808080808FF,   // cross
    0x8142241818244281,   // diagonal cross
};

// Pixels count from the highest bit, row by row. Pixel 4 shifts by 59, which is where a first row
// of 0x08 has its bit.
bool isSet(uint64_t rows, int32_t pixel) {
    return rows >> (63 - pixel) & 1;
}

HBRUSH makeBrush(const LOGBRUSH& values, const Picture* pattern) {
    return withinMemory(0u, [&] {
        auto brush = std::make_unique<Brush>(values);
        if (pattern) {
            brush->twoColors = pattern->twoColors;
            // The pixels are copied, so painting doesn't go back to the bitmap. A picture smaller
            // than 8 x 8 is repeated and a larger one cut: with a width of 3, column 5 takes
            // column 2.
            for (int32_t i = 0; i < 64; ++i)
                brush->pattern[i] = pixelAt(*pattern, i % 8 % pattern->width, i / 8 % pattern->height);
        }
        return addThing(std::move(brush));
    });
}

}   // namespace

int32_t Palette::describe(int32_t size, void* buffer) const {
    // Only the number of entries is described, not the colours. The limit of 1024 in CreatePalette
    // keeps it within 16 bits.
    const auto count = static_cast<uint16_t>(entries.size());
    return describeAs(&count, sizeof count, size, buffer);
}

void prepareBrush(Context& context, HBRUSH handle, Prepared& prepared) {
    // Clears what an earlier brush left, as the same place may be prepared again.
    prepared.paint = {};
    prepared.draws = false;
    const auto* brush = findAs<Brush>(handle);
    if (!brush || brush->values.style == BS_NULL) return;
    prepared.draws = true;
    prepared.paint.brush = handle;
    prepared.paint.color = pixelOf(context, brush->values.color);
    if (brush->values.style == BS_SOLID) return;

    // The paint borrows these pixels, so `prepared` has to live as long as the paint is used.
    prepared.paint.pattern = prepared.pixels;
    // The pattern is placed by the context and not by the shape, so neighbouring areas filled with
    // one brush fit together.
    prepared.paint.origin = {context.origin.x + context.brushOrigin.x, context.origin.y + context.brushOrigin.y};
    const uint32_t text = pixelOf(context, context.textColor), back = pixelOf(context, context.backColor);
    for (int32_t i = 0; i < 64; ++i) {
        if (brush->values.style == BS_HATCHED) {
            // The index relies on CreateBrushIndirect, which refuses hatches above HS_DIAGCROSS,
            // the last row of the table.
            const bool line = isSet(hatches[brush->values.hatch], i);
            prepared.pixels[i] = line ? prepared.paint.color : back;
            // The gaps count from the lowest bit, the opposite of the hatches: pixel 0 is bit 0
            // here and bit 63 there.
            if (!line && context.backMode == TRANSPARENT) prepared.paint.gaps |= uint64_t{1} << i;
        } else if (brush->twoColors) {
            // The colours are those of the context at this moment, so a brush has to be prepared
            // again after they change.
            prepared.pixels[i] = brush->pattern[i] ? back : text;
        } else {
            // A picture of two colours can't hold others, so the pattern is reduced for it. A
            // context may also have no picture.
            prepared.pixels[i] =
                context.picture && context.picture->twoColors ? blackOrWhite(brush->pattern[i]) : brush->pattern[i];
        }
    }
}

// The sixteen colours that every screen had; then a cube of 6 x 6 x 6 and a row of grays.
std::vector<PALETTEENTRY> standardColors(size_t count) {
    // A COLORREF has red in its lowest byte: 0x000080 is a dark red.
    constexpr COLORREF first[] = {0x000000, 0x000080, 0x008000, 0x008080, 0x800000, 0x800080, 0x808000, 0xC0C0C0,
                                  0x808080, 0x0000FF, 0x00FF00, 0x00FFFF, 0xFF0000, 0xFF00FF, 0xFFFF00, 0xFFFFFF};
    std::vector<PALETTEENTRY> colors;
    colors.reserve(count);
    for (size_t i = 0; i < count; ++i) {
        PALETTEENTRY color{};
        if (count == 2) {
            color.red = color.green = color.blue = i ? 0xFF : 0;
        } else if (i < 16) {
            color = {static_cast<uint8_t>(first[i]), static_cast<uint8_t>(first[i] >> 8),
                     static_cast<uint8_t>(first[i] >> 16), 0};
        } else if (i < 16 + 216) {
            // Red changes fastest, then green, then blue, in steps of 51 from 0 to 255. Colour 100
            // is place 84, with the steps 0, 2 and 2: (0, 102, 102).
            const size_t place = i - 16;
            color = {static_cast<uint8_t>(place % 6 * 51), static_cast<uint8_t>(place / 6 % 6 * 51),
                     static_cast<uint8_t>(place / 36 * 51), 0};
        } else {
            // With 256 colours the grays go from 10 at 232 to 240 at 255; black and white are
            // among the first sixteen.
            color.red = color.green = color.blue = static_cast<uint8_t>((i - 231) * 10);
        }
        colors.push_back(color);
    }
    return colors;
}

}   // namespace platform::drawing

using namespace platform::drawing;

HPEN CreatePenIndirect(const LOGPEN* pen) {
    if (!pen || pen->style > PS_INSIDEFRAME) return static_cast<HPEN>(platform::refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(0u, [&] { return add<Pen>(*pen); });
}

HPEN CreatePen(uint32_t style, int32_t width, COLORREF color) {
    const LOGPEN pen{style, {width, 0}, color};
    return CreatePenIndirect(&pen);
}

HBRUSH CreateBrushIndirect(const LOGBRUSH* brush) {
    // The limit on the hatch holds for BS_HATCHED alone, since the field has another meaning for
    // patterns.
    if (!brush || brush->style > BS_PATTERN || (brush->style == BS_HATCHED && brush->hatch > HS_DIAGCROSS))
        return static_cast<HBRUSH>(platform::refuse(ERROR_INVALID_PARAMETER));
    if (brush->style != BS_PATTERN) return makeBrush(*brush, nullptr);
    // For a pattern the hatch field carries the handle of a bitmap. Any other handle gives 0.
    const auto* pattern = findAs<Bitmap>(brush->hatch);
    return pattern ? makeBrush(*brush, pattern->picture.get()) : 0;
}

HBRUSH CreateSolidBrush(COLORREF color) {
    return makeBrush({BS_SOLID, color, 0}, nullptr);
}

HBRUSH CreateHatchBrush(uint32_t hatch, COLORREF color) {
    const LOGBRUSH brush{BS_HATCHED, color, hatch};
    return CreateBrushIndirect(&brush);
}

HBRUSH CreatePatternBrush(HBITMAP pattern) {
    const LOGBRUSH brush{BS_PATTERN, 0, pattern};
    return CreateBrushIndirect(&brush);
}

HPALETTE CreatePalette(const PALETTEENTRY* entries, uint32_t count) {
    if (!entries || !count || count > 1024) return static_cast<HPALETTE>(platform::refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(0u, [&] { return add<Palette>(std::vector(entries, entries + count)); });
}

HPALETTE SelectPalette(HDC handle, HPALETTE palette, int32_t) {
    Context* context = contextOf(handle);
    if (!context || !findAs<Palette>(palette)) return 0;
    if (context->recording) context->recording->select(palette);
    // The new palette is taken before the old one is let go, so that selecting the same one again
    // doesn't give up its last use in between.
    useThing(palette);
    const HPALETTE before = std::exchange(context->palette, palette);
    releaseThing(before);
    return before;
}

uint32_t RealizePalette(HDC handle) {
    if (Context* context = contextOf(handle)) context->records(Call::realize_palette, {});
    return 0;   // no colour of the screen ever changes for it
}
