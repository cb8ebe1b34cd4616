// Pens, brushes and palettes, and the paint that they give in a context.

#pragma once

#include <vector>

#include "toolkit/drawing/context.h"
#include "toolkit/drawing/objects.h"

namespace platform::drawing {

using Pen = Described<LOGPEN, OBJ_PEN>;

struct Brush : Described<LOGBRUSH, OBJ_BRUSH> {
    using Described::Described;

    bool twoColors = false;      // the pattern takes the colours of the context
    uint32_t pattern[64] = {};   // rows from the top
};

struct Palette : Thing {
    static constexpr uint32_t its_kind = OBJ_PAL;
    explicit Palette(std::vector<PALETTEENTRY> entries) : Thing(its_kind), entries(std::move(entries)) {}
    int32_t describe(int32_t size, void* buffer) const override;

    std::vector<PALETTEENTRY> entries;
};

// The colours of a picture with 16 or 256 that brings none of its own.
std::vector<PALETTEENTRY> standardColors(size_t count);

// A paint with the place for its pattern. Nothing is drawn when `draws` is false.
struct Prepared {
    Paint paint;
    bool draws = false;
    uint32_t pixels[64];

    Prepared() = default;
    Prepared(const Prepared&) = delete;   // the paint points to the pixels
    Prepared& operator=(const Prepared&) = delete;
};
void prepareBrush(Context& context, HBRUSH brush, Prepared& prepared);

}   // namespace platform::drawing
