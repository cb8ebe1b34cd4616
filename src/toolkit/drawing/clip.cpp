// What a context may draw on: what is visible, within the clip region that the program selected.
//
// The clip region counts from the context's own pixel (0, 0). Regions are in pixels and have no units.

#include "toolkit/drawing/regions.h"

#include "platform/within_memory.h"
#include "toolkit/recordings/recording.h"

namespace platform::drawing {

// The reference points into the context and holds only until clipChanged drops the region. Whoever
// changes clip, origin or visible must call that, or drawing goes on under the old region.
const Region& Context::paintable() {
    if (!paintable_) {
        paintable_ = visible;
        if (clip) {
            // A copy is moved, because the clip region itself must go on counting from the
            // context's pixel. With the origin at x = 100, a clip from 0 to 10 becomes 100 to 110.
            Region own = *clip;
            own.move(origin.x, origin.y);
            paintable_->keep(own);
        }
    }
    return *paintable_;
}

// Emptiness is asked first, so that an empty region is never told as a simple one.
int32_t kindOf(const Region& region) {
    return region.isEmpty() ? NULLREGION : region.isRectangle() ? SIMPLEREGION : COMPLEXREGION;
}

namespace {

// Far beyond any usual picture, yet only a 32nd of the range of int32_t, which leaves room to move
// the region without overflow.
constexpr int32_t far_away = 1 << 26;

// Changes the clip region, which without one starts as everything there is. A metafile has none: its player will.
template <class Step>
int32_t changeClip(HDC handle, Call call, std::initializer_list<int32_t> parameters, Step step) {
    Context* context = contextOf(handle);
    if (!context) return ERROR_REGION;
    // When a metafile takes the call, the context's own clip stays as it was.
    if (context->records(call, parameters)) return SIMPLEREGION;
    return withinMemory(ERROR_REGION, [&] {
        // The step works on a copy that is stored only once it is done, so an exception on the way
        // leaves the old clip in place.
        Region changed = context->clip ? *context->clip : Region(RECT{-far_away, -far_away, far_away, far_away});
        step(*context, changed);
        context->clip = std::move(changed);
        context->clipChanged();
        return kindOf(context->paintable());
    });
}

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t SelectClipRgn(HDC handle, HRGN region) {
    Context* context = contextOf(handle);
    if (!context) return ERROR_REGION;
    // A null handle takes the clip away, while a handle that is no region is an error and changes
    // nothing.
    const auto* chosen = region ? findAs<RegionThing>(region) : nullptr;
    if (region && !chosen) return ERROR_REGION;
    if (context->recording) {
        context->recording->selectClip(*context, chosen ? &chosen->region : nullptr);
        return SIMPLEREGION;
    }
    return withinMemory(ERROR_REGION, [&] {
        // The context gets a copy, so later changes to the program's region don't reach it.
        context->clip = chosen ? std::optional(chosen->region) : std::nullopt;
        context->clipChanged();
        // The answer is the kind of the chosen region alone, not of what remains visible within
        // it, which changeClip tells.
        return kindOf(chosen ? chosen->region : context->visible);
    });
}

int32_t GetClipBox(HDC handle, RECT* box) {
    Context* context = contextOf(handle);
    if (!context || !box) return ERROR_REGION;
    return withinMemory(ERROR_REGION, [&] {
        const Region& paintable = context->paintable();
        // The paintable region is in coordinates of the picture, so the origin is taken off before
        // the corners become logical units. They aren't put in order afterwards: with an axis that
        // runs the other way, top may exceed bottom.
        const RECT pixels = paintable.box().movedBy(-context->origin.x, -context->origin.y);
        const POINT from = context->toLogical(POINT{pixels.left, pixels.top}),
                    to = context->toLogical(POINT{pixels.right, pixels.bottom});
        *box = paintable.isEmpty() ? RECT{} : RECT{from.x, from.y, to.x, to.y};
        return kindOf(paintable);
    });
}

int32_t IntersectClipRect(HDC handle, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    return changeClip(handle, Call::intersect_clip, {bottom, right, top, left},
                      [=](const Context& context, Region& clip) {
                          // The clip is kept in the context's pixels, so later changes of the
                          // mapping don't move it.
                          clip.keep(context.toPixels(RECT{left, top, right, bottom}));
                      });
}

int32_t ExcludeClipRect(HDC handle, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    return changeClip(handle, Call::exclude_clip, {bottom, right, top, left},
                      [=](const Context& context, Region& clip) {
                          // Without a clip region this cuts a hole into the far-reaching square
                          // that changeClip begins with.
                          clip.remove(context.toPixels(RECT{left, top, right, bottom}));
                      });
}

int32_t OffsetClipRgn(HDC handle, int32_t x, int32_t y) {
    const Context* context = contextOf(handle);
    if (!context) return ERROR_REGION;
    // Without a clip there is nothing to move, and changeClip would make a square out of nothing
    // and shift its edges. A metafile still gets the call.
    if (!context->clip && !context->recording) return kindOf(context->visible);
    return changeClip(handle, Call::offset_clip, {y, x}, [=](const Context& context, Region& clip) {
        // toPixels converts points, not distances, so the distance is the difference of two
        // converted points, in which the origins cancel out. At 2 pixels to a unit, x = 5 moves
        // the clip by 10.
        const POINT zero = context.toPixels(context.windowOrigin);
        const POINT moved = context.toPixels(POINT{context.windowOrigin.x + x, context.windowOrigin.y + y});
        clip.move(moved.x - zero.x, moved.y - zero.y);
    });
}
