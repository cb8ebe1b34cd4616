/*
 * Paints spans, boxes and regions by first reducing paint and operation to two masks, so that the
 * loops over pixels need only an AND and an XOR. A context with a target hands it the region, cut
 * to what is paintable, and is done. Otherwise the shapes are moved by the context's origin into
 * the picture, cut to the paintable rectangles and written line by line by a Filler. What was
 * written is then reported to the picture through `changed`.
 */
#include "toolkit/drawing/fill.h"

#include <algorithm>

#include "toolkit/drawing/target.h"

namespace platform::drawing {

namespace {

// What an operation does to a pixel once the paint is known.
struct Mix {
    uint32_t kept, flipped;
};

// Works out the result for a pixel of zeros and for one of ones; where the two agree, the old
// pixel has no say. For `just_paint`, 12, both are the paint, so `kept` is 0 and `flipped` the
// paint. For 6, an exclusive or, they are opposites, so `kept` is all ones.
Mix mixOf(uint32_t paint, int32_t operation) {
    const auto bits = [=](int32_t pixel) {   // the result, where the pixel has only zeros or only ones
        return ((operation >> (2 + pixel) & 1) ? paint : 0) | ((operation >> pixel & 1) ? ~paint : 0);
    };
    return {bits(0) ^ bits(1), bits(0)};
}

void mixRow(uint32_t* from, uint32_t* to, Mix mix) {
    if (!mix.kept)
        std::fill(from, to, mix.flipped);
    else
        for (; from < to; ++from) *from = (*from & mix.kept) ^ mix.flipped;
}

class Filler {
public:
    Filler(const Picture& picture, const Paint& paint, int32_t operation)
        : picture_(picture), paint_(paint), plain_(mixOf(paint.color, operation)) {
        // A set bit in `gaps` leaves its pixel alone, since AND with ones and XOR with 0 change
        // nothing.
        for (int32_t i = 0; paint.pattern && i < 64; ++i)
            pattern_[i] = paint.gaps >> i & 1 ? Mix{~0u, 0} : mixOf(paint.pattern[i], operation);
    }

    // A line of pixels at 96 dots per inch, which all lie in the picture.
    void fill(int32_t y, int32_t left, int32_t right) const {
        const int32_t scale = picture_.scale;
        for (int32_t line = y * scale; line < (y + 1) * scale; ++line) {
            uint32_t* row = picture_.row(line);
            if (!paint_.pattern)
                mixRow(row + left * scale, row + right * scale, plain_);
            else
                fillPattern(row, y, left, right);
        }
    }

private:
    void fillPattern(uint32_t* row, int32_t y, int32_t left, int32_t right) const {
        // The mask also wraps differences below zero: -1 gives row 7, so the pattern continues
        // evenly above and left of its origin.
        const Mix* mixes = pattern_ + ((y - paint_.origin.y) & 7) * 8;
        const int32_t scale = picture_.scale;
        if (scale == 1) {   // eight at once, from the span's beginning on
            Mix turned[8];
            // Entry 0 now belongs to `left`. Steps of eight keep that so, and the last few pixels
            // can therefore start from entry 0 again.
            for (int32_t i = 0; i < 8; ++i) turned[i] = mixes[(left + i - paint_.origin.x) & 7];
            for (; left + 8 <= right; left += 8)
                for (int32_t i = 0; i < 8; ++i) row[left + i] = (row[left + i] & turned[i].kept) ^ turned[i].flipped;
            for (int32_t i = 0; left < right; ++left, ++i) row[left] = (row[left] & turned[i].kept) ^ turned[i].flipped;
            return;
        }
        for (int32_t x = left; x < right; ++x)
            mixRow(row + x * scale, row + (x + 1) * scale, mixes[(x - paint_.origin.x) & 7]);
    }

    const Picture& picture_;
    const Paint& paint_;
    const Mix plain_;
    Mix pattern_[64];
};

void fillTarget(Context& context, Region region, const Paint& paint, int32_t operation) {
    region.keep(context.paintable());
    if (!region.isEmpty()) context.target->fill(context, region, paint, operation);
}

}   // namespace

void fillSpans(Context& context, std::span<const Span> spans, const Paint& paint, int32_t operation) {
    if (context.target) return fillTarget(context, regionOf(spans), paint, operation);
    if (!context.picture || spans.empty()) return;
    const auto boxes = context.paintable().rectangles();
    if (boxes.empty()) return;
    const Filler filler(*context.picture, paint, operation);
    RECT touched;
    for (const Span& span : spans) {
        const int32_t y = span.y + context.origin.y;
        auto box = boxes.begin();
        // Skips the rectangles that end above this line. Both the search and the loop's early end
        // rely on rectangles ordered from the top.
        if (boxes.size() > 1)
            box = std::partition_point(boxes.begin(), boxes.end(), [=](const RECT& box) { return box.bottom <= y; });
        for (; box != boxes.end() && box->top <= y; ++box) {
            // Matters for a single rectangle, for which there was no search.
            if (box->bottom <= y) continue;
            const int32_t left = std::max(span.left + context.origin.x, box->left),
                          right = std::min(span.right + context.origin.x, box->right);
            if (left >= right) continue;
            filler.fill(y, left, right);
            touched = touched.with({left, y, right, y + 1});
        }
    }
    if (!touched.isEmpty()) context.picture->changed(touched);
}

void fillBox(Context& context, const RECT& box, const Paint& paint, int32_t operation) {
    if (context.target) return fillTarget(context, Region(box), paint, operation);
    if (!context.picture) return;
    const RECT wanted = box.movedBy(context.origin.x, context.origin.y);
    const Region& paintable = context.paintable();
    // Leaves before a Filler works out up to 64 mixes for nothing.
    if (paintable.box().within(wanted).isEmpty()) return;
    const Filler filler(*context.picture, paint, operation);
    for (const RECT& open : paintable.rectangles()) {
        const RECT part = open.within(wanted);
        for (int32_t y = part.top; y < part.bottom; ++y) filler.fill(y, part.left, part.right);
        if (!part.isEmpty()) context.picture->changed(part);
    }
}

void fillRegion(Context& context, const Region& region, const Paint& paint, int32_t operation) {
    if (context.target) return fillTarget(context, region, paint, operation);
    for (const RECT& box : region.rectangles()) fillBox(context, box, paint, operation);
}

}   // namespace platform::drawing
