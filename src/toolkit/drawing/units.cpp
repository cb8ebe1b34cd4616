// From logical units to pixels and back.
//
// pixel = (logical - window origin) * viewport extent / window extent + viewport origin, for each axis. The metric and
// English modes are fixed extents, with an upward y axis; the others let the program set them.

#include "toolkit/drawing/target.h"
#include "toolkit/recordings/call.h"
#include "toolkit/screen.h"

namespace platform::drawing {

namespace {

// Keeps the mapping between logical units and pixels, and converts points, boxes and lengths with
// it. The setters pass their call on to be recorded and then change the mode, origins or extents
// of the context; toPixels and toLogical send each axis through mapped, with window and viewport
// exchanged for the way back. While a context records, scales and origins are left out and only
// the direction of the axes counts. Extents are divisors, so the setters here let none become
// zero.
constexpr int64_t farthest = 1 << 26;

int32_t mapped(int64_t value, int64_t from, int64_t times, int64_t divisor, int64_t to) {
    int64_t result = value - from;
    if (times != divisor) {   // to the nearest, halves upward; a product of three factors needs more than 64 bits
        // The rounding below needs a positive divisor, so the sign moves to the other factor.
        if (divisor < 0) {
            divisor = -divisor;
            times = -times;
        }
        // Adding half a divisor and rounding down gives the nearest number. Division cuts toward
        // zero, so a negative remainder takes one more off: -5 * 1 / 4 has doubled = -6, and -6 /
        // 8 is 0 with the remainder -6, hence -1.
        const __int128 doubled = static_cast<__int128>(2 * result) * times + divisor;
        result = static_cast<int64_t>(doubled / (2 * divisor)) - (doubled % (2 * divisor) < 0);
    }
    // Each part is held within 2^26, so the sum stays within 2^27 and fits in 32 bits.
    return static_cast<int32_t>(std::clamp(result, -farthest, farthest) + std::clamp(to, -farthest, farthest));
}

int32_t lengthOf(int32_t length, int32_t times, int32_t divisor) {
    // A mirrored axis gives a negative result, but a length has no direction.
    return std::abs(mapped(length, 0, times, divisor, 0));
}

int64_t unitsPerInch(int32_t mode) {
    switch (mode) {
    case MM_LOMETRIC:
    // The isotropic mode begins with the units of MM_LOMETRIC, tenths of a millimetre, until the
    // program sets its own.
    case MM_ISOTROPIC: return 254;
    case MM_HIMETRIC: return 2540;
    case MM_LOENGLISH: return 100;
    case MM_HIENGLISH: return 1000;
    case MM_TWIPS: return 1440;
    // Zero tells SetMapMode that the mode has no units of a fixed size.
    default: return 0;
    }
}

// In the isotropic mode a unit is as long in both directions: the longer side of the viewport shrinks.
void evenOut(State& state) {
    if (state.mapMode != MM_ISOTROPIC) return;
    // Pixels per unit on each axis, without the sign, so that a mirrored axis compares by its
    // size.
    const double wide = std::abs(double(state.viewportExtent.cx) / state.windowExtent.cx),
                 high = std::abs(double(state.viewportExtent.cy) / state.windowExtent.cy);
    const auto shrunk = [](int32_t length, double factor) {
        const auto result = static_cast<int32_t>(length * factor + (length < 0 ? -0.5 : 0.5));
        // An extent mustn't shrink to zero, as toLogical divides by it; the smallest keeps the
        // sign and with it the direction.
        return result ? result : length < 0 ? -1 : 1;
    };
    // A viewport of 200 x 100 over a window of 100 x 100 has the scales 2 and 1, so its width
    // becomes 200 * 1 / 2 = 100.
    if (wide > high) state.viewportExtent.cx = shrunk(state.viewportExtent.cx, high / wide);
    if (high > wide) state.viewportExtent.cy = shrunk(state.viewportExtent.cy, wide / high);
}

int32_t setOrigin(HDC handle, POINT Context::*origin, POINT to, POINT* before, Call call) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    context->records(call, {to.y, to.x});
    const POINT old = std::exchange(context->*origin, to);
    if (before) *before = old;
    return 1;
}

int32_t setExtent(HDC handle, SIZE Context::*extent, SIZE to, SIZE* before, Call call) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    context->records(call, {to.cy, to.cx});   // also without effect here: the player may have another mode
    const SIZE old = context->*extent;
    // Filled in before the checks, so the caller gets the old extent even when nothing changes or
    // the new one is refused.
    if (before) *before = old;
    if (context->mapMode != MM_ISOTROPIC && context->mapMode != MM_ANISOTROPIC) return 1;   // theirs are fixed
    if (!to.cx || !to.cy) return refuse(ERROR_INVALID_PARAMETER);
    context->*extent = to;
    // This only ever shrinks the viewport. A window extent that is set later works on the viewport
    // as already shrunk, so in the isotropic mode the order of the two calls matters.
    evenOut(*context);
    return 1;
}

// In a metafile a pixel is a logical unit. Pixels count downward, whatever the axis does.
POINT unscaled(const State& state, POINT point) {
    // The value has 64 bits here so that the lowest 32-bit number can be negated too.
    const auto turned = [](int64_t value, bool isTurned) {
        return static_cast<int32_t>(std::clamp(isTurned ? -value : value, -farthest, farthest));
    };
    // An axis is turned when just one of its two extents is negative; two negative ones cancel
    // out. In the metric modes y = 10 becomes -10.
    return {turned(point.x, (state.viewportExtent.cx < 0) != (state.windowExtent.cx < 0)),
            turned(point.y, (state.viewportExtent.cy < 0) != (state.windowExtent.cy < 0))};
}

}   // namespace

POINT Context::toPixels(POINT point) const {
    if (recording) return unscaled(*this, point);
    return {mapped(point.x, windowOrigin.x, viewportExtent.cx, windowExtent.cx, viewportOrigin.x),
            mapped(point.y, windowOrigin.y, viewportExtent.cy, windowExtent.cy, viewportOrigin.y)};
}

POINT Context::toLogical(POINT point) const {
    // The same function serves both ways, since turning an axis twice restores it.
    if (recording) return unscaled(*this, point);
    // Rounding can lose units on the way there and back: with 254 units to 96 pixels, 1 becomes
    // pixel 0 and returns as 0.
    return {mapped(point.x, viewportOrigin.x, windowExtent.cx, viewportExtent.cx, windowOrigin.x),
            mapped(point.y, viewportOrigin.y, windowExtent.cy, viewportExtent.cy, windowOrigin.y)};
}

RECT Context::toPixels(const RECT& rectangle) const {
    const POINT a = toPixels(POINT{rectangle.left, rectangle.top}),
                b = toPixels(POINT{rectangle.right, rectangle.bottom});
    // A mirrored axis exchanges the corners, so they are sorted again to keep left <= right and
    // top <= bottom.
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

int32_t Context::widthInPixels(int32_t width) const {
    // The factor 1 / 1 leaves the size alone but still drops the sign and applies the limit.
    return recording ? lengthOf(width, 1, 1) : lengthOf(width, viewportExtent.cx, windowExtent.cx);
}

int32_t Context::heightInPixels(int32_t height) const {
    return recording ? lengthOf(height, 1, 1) : lengthOf(height, viewportExtent.cy, windowExtent.cy);
}

int32_t Context::pixelsPerInch() const {
    return target ? target->pixelsPerInch : screen_pixels_per_inch;
}

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t SetMapMode(HDC handle, int32_t mode) {
    Context* context = contextOf(handle);
    if (!context) return 0;
    if (mode < MM_TEXT || mode > MM_ANISOTROPIC) return platform::refuse(ERROR_INVALID_PARAMETER);
    context->records(Call::set_map_mode, {mode});
    const int32_t before = std::exchange(context->mapMode, mode);
    if (const auto units = static_cast<int32_t>(unitsPerInch(mode))) {
        context->windowExtent = {units, units};
        // The negative height makes y go upward: at 96 pixels per inch in MM_LOMETRIC, y = 254 is
        // 96 pixels above the origin.
        context->viewportExtent = {context->pixelsPerInch(), -context->pixelsPerInch()};
    } else if (mode == MM_TEXT) {
        context->windowExtent = context->viewportExtent = {1, 1};
    }
    return before;
}

int32_t SetWindowOrgEx(HDC context, int32_t x, int32_t y, POINT* before) {
    return setOrigin(context, &Context::windowOrigin, {x, y}, before, Call::set_window_origin);
}

int32_t SetViewportOrgEx(HDC context, int32_t x, int32_t y, POINT* before) {
    return setOrigin(context, &Context::viewportOrigin, {x, y}, before, Call::set_viewport_origin);
}

int32_t SetWindowExtEx(HDC context, int32_t x, int32_t y, SIZE* before) {
    return setExtent(context, &Context::windowExtent, {x, y}, before, Call::set_window_extent);
}

int32_t SetViewportExtEx(HDC context, int32_t x, int32_t y, SIZE* before) {
    return setExtent(context, &Context::viewportExtent, {x, y}, before, Call::set_viewport_extent);
}

int32_t GetViewportOrgEx(HDC handle, POINT* origin) {
    const Context* context = contextOf(handle);
    if (!context || !origin) return 0;
    *origin = context->viewportOrigin;
    return 1;
}

int32_t LPtoDP(HDC handle, POINT* points, int32_t count) {
    const Context* context = contextOf(handle);
    if (!context || !points) return 0;
    // Converts in place; a count of zero or less changes nothing and still succeeds.
    for (int32_t i = 0; i < count; ++i) points[i] = context->toPixels(points[i]);
    return 1;
}

int32_t DPtoLP(HDC handle, POINT* points, int32_t count) {
    const Context* context = contextOf(handle);
    if (!context || !points) return 0;
    for (int32_t i = 0; i < count; ++i) points[i] = context->toLogical(points[i]);
    return 1;
}
