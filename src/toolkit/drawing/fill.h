// Filling spans, whose pixels mix with a paint by any operation that needs no source.
//
// For a given paint, what becomes of a pixel is `pixel & kept ^ flipped`: that covers every operation on two operands. So
// one short loop does all of them, and a plain colour is only its fastest case.

#pragma once

#include <span>

#include "platform/within_memory.h"
#include "toolkit/drawing/context.h"

namespace platform::drawing {

// The operations from R2_BLACK to R2_WHITE, counted from 0: bit (2 * paint + pixel) of the number is the result.
inline constexpr int32_t just_paint = R2_COPYPEN - 1;

struct Span {   // in pixels of the context, from `left` up to but without `right`
    int32_t y, left, right;
};

// Both keep to the paintable region. No pixel may lie in two spans, or it is mixed twice.
void fillSpans(Context& context, std::span<const Span> spans, const Paint& paint, int32_t operation);
void fillBox(Context& context, const RECT& box, const Paint& paint, int32_t operation);
void fillRegion(Context& context, const Region& region, const Paint& paint, int32_t operation);

template <class Step>
int32_t drawOn(HDC handle, Step step) {   // the answer of a function that draws by this step
    Context* context = contextOf(handle);
    return context ? withinMemory(0, [&] { return step(*context), 1; }) : 0;
}

}   // namespace platform::drawing
