// A pixel is covered by as much as it lies within half the pen's width of the nearest stroke. With a few strokes in a box
// of some hundred pixels that is quick, and needs no text library or path.

#include "toolkit/windows/strokes.h"

#include <algorithm>
#include <cmath>

#include "platform/within_memory.h"
#include "toolkit/drawing/copy.h"

namespace platform::windows {

namespace {

// Draws strokes by measuring how far the middle of each pixel lies from the nearest one.
// `drawStrokes` turns pixels into units around the middle of the box and the distance into a
// coverage from 0 to 1. It blends into a picture directly, but for a target fills a picture of its
// own with shares and hands that to `copyPixels`. `distance` measures to a circle's rim, or to the
// nearest point between a line's ends, which makes them round: from 0,0 to 4,0 the point 6,0 has
// part 1.5, cut to 1, and distance 2.
float distance(float x, float y, const Stroke& stroke) {
    if (stroke.radius > 0) return std::abs(std::hypot(x - stroke.fromX, y - stroke.fromY) - stroke.radius);
    const float alongX = stroke.toX - stroke.fromX, alongY = stroke.toY - stroke.fromY;
    const float length = alongX * alongX + alongY * alongY;
    const float part = length == 0 ? 0 : ((x - stroke.fromX) * alongX + (y - stroke.fromY) * alongY) / length;
    const float nearest = std::clamp(part, 0.0f, 1.0f);
    return std::hypot(x - stroke.fromX - nearest * alongX, y - stroke.fromY - nearest * alongY);
}

// Shares add up to 256, so full coverage gives exactly the upper colour; half of 255 over 0 gives
// 127. The top byte comes out as 0.
uint32_t blended(uint32_t below, uint32_t above, float coverage) {
    const auto share = static_cast<uint32_t>(coverage * 256);
    uint32_t result = 0;
    for (int32_t shift = 0; shift < 24; shift += 8) {
        const uint32_t one = below >> shift & 0xFF, other = above >> shift & 0xFF;
        result |= ((one * (256 - share) + other * share) >> 8) << shift;
    }
    return result;
}

}   // namespace

void drawStrokes(HDC handle, const RECT& box, std::span<const Stroke> strokes, float width, COLORREF color) {
    drawing::Context* context = drawing::contextOf(handle);
    if (!context || (!context->picture && !context->target)) return;
    const int32_t pixelScale = context->picture ? context->picture->scale : 1;
    const RECT place = context->toPixels(box).movedBy(context->origin.x, context->origin.y);
    const float scale = static_cast<float>(pixelScale);
    // Lines of one pixel are sharp when their middle is that of a pixel.
    const auto middleOf = [&](int32_t from, int32_t to) {
        // Twice the middle, in device pixels. From 10 to 20 at scale 1 it is 30, made odd to 31,
        // so the middle is 15.5.
        const int32_t sum = (from + to) * pixelScale;
        return static_cast<float>(pixelScale % 2 ? sum | 1 : sum) / 2 / scale;
    };
    // On a page the context's units count: its pixels are too small to be seen.
    const float unit =
        context->target && box.width() > 0 ? static_cast<float>(place.width()) / static_cast<float>(box.width()) : 1;
    const float middleX = middleOf(place.left, place.right), middleY = middleOf(place.top, place.bottom);
    const auto coverageAt = [&](int32_t x, int32_t y) {
        const float fromX = ((static_cast<float>(x) + 0.5f) / scale - middleX) / unit,
                    fromY = ((static_cast<float>(y) + 0.5f) / scale - middleY) / unit;
        // Strokes farther away than the pen's width need not be told apart.
        float nearest = width;
        for (const Stroke& stroke : strokes) nearest = std::min(nearest, distance(fromX, fromY, stroke));
        // The edge fades over one device pixel: at scale and unit 1 a pen of width 2 covers fully
        // at distance 0.5, half at 1 and not at all at 1.5.
        return std::clamp((width / 2 - nearest) * unit * scale + 0.5f, 0.0f, 1.0f);
    };
    const uint32_t pixel = drawing::pixelOf(*context, color);
    if (context->target) {   // mixes by itself
        withinMemory(0, [&] {
            const auto covering = drawing::Picture::make(place.width(), place.height(), 1);
            if (!covering) return 0;
            for (int32_t y = 0; y < covering->height; ++y)
                for (int32_t x = 0; x < covering->width; ++x)
                    covering->row(y)[x] =
                        static_cast<uint32_t>(coverageAt(place.left + x, place.top + y) * 255) << 24 | pixel;
            drawing::copyPixels(*context, place, {covering, {0, 0, covering->width, covering->height}},
                                {.hasShares = true});
            return 1;
        });
        return;
    }
    drawing::Picture& picture = *context->picture;
    for (const RECT& free : context->paintable().rectangles()) {
        const RECT part = place.within(free);
        if (part.isEmpty()) continue;
        // Rectangles are in unscaled pixels: at scale 2 a part from 10 to 12 means rows 20 to 23.
        for (int32_t y = part.top * pixelScale; y < part.bottom * pixelScale; ++y) {
            uint32_t* row = picture.row(y);
            for (int32_t x = part.left * pixelScale; x < part.right * pixelScale; ++x) {
                float coverage = coverageAt(x, y);
                if (picture.twoColors) coverage = coverage < 0.5f ? 0 : 1;
                // Pixels out of reach are left alone, since `blended` would clear their top byte.
                if (coverage > 0) row[x] = blended(row[x], pixel, coverage);
            }
        }
        picture.changed(part);
    }
}

}   // namespace platform::windows
