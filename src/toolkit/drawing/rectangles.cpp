// What is drawn with a given brush, whatever pen, brush and mixing mode are selected; and regions as programs hold them.

#include "platform/within_memory.h"
#include "toolkit/drawing/fill.h"
#include "toolkit/drawing/outlines.h"
#include "toolkit/drawing/regions.h"
#include "toolkit/drawing/tools.h"
#include "toolkit/look.h"
#include "toolkit/window.h"

namespace platform::drawing {

namespace {

// Mixing modes count from 1 and the fill functions' operations from 0, hence the subtraction here
// and wherever mixMode is passed on.
constexpr int32_t invert = R2_NOT - 1, exchange = R2_XORPEN - 1;
// About 67 million: the width between both ends is 1 << 27, so sums and differences of two such
// coordinates still fit 32 bits.
constexpr int32_t far_away = 1 << 26;
constexpr RECT everything{-far_away, -far_away, far_away, far_away};

// The four sides, of which no pixel is in two.
template <class Step>
void forSides(const RECT& box, Step step) {
    if (box.isEmpty()) return;
    // For rows 0 to 5 the lower side is row 4 and the upright ones take rows 1 to 3. A box one row
    // high gives bottom 1, which is not below its end, so the lower side is left out and the
    // upright ones come out empty. Without this an inverting step would hit the same pixels twice
    // and undo itself.
    const int32_t bottom = std::max(box.top + 1, box.bottom - 1);
    step(RECT{box.left, box.top, box.right, box.top + 1});
    if (bottom < box.bottom) step(RECT{box.left, bottom, box.right, box.bottom});
    step(RECT{box.left, box.top + 1, box.left + 1, bottom});
    if (box.width() > 1) step(RECT{box.right - 1, box.top + 1, box.right, bottom});
}

HRGN makeRounded(const RECT& box, int32_t width, int32_t height) {
    // An empty box still makes a region, an empty one, and not a zero handle.
    if (box.isEmpty()) return addRegion(Region());
    return withinMemory(0u, [&] {
        // There is no pen here: the outline width is 0 and only the inside spans are used. Corners
        // are held to the size of the box, and a negative corner counts as 0.
        Spans none, inside;
        addRounded(none, inside, {box, std::clamp(width, 0, box.width()), std::clamp(height, 0, box.height())}, 0,
                   everything);
        return addRegion(regionOf(inside));
    });
}

// Puts corners given in any order the right way round: 10, 20, 5, 8 becomes left 5, top 8, right
// 10, bottom 20. Each value is also held within far_away.
RECT ordered(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    const auto within = [](int32_t value) { return std::clamp(value, -far_away, far_away); };
    return {within(std::min(left, right)), within(std::min(top, bottom)), within(std::max(left, right)),
            within(std::max(top, bottom))};
}

}   // namespace

// Converts box by box and builds the result in one go. The constructor drops boxes that came out
// empty and merges those that overlap, so no pixel is in two of them; InvertRgn relies on that,
// since a pixel inverted twice looks untouched.
Region inPixels(const Context& context, const Region& region) {
    std::vector<RECT> boxes;
    for (const RECT& box : region.rectangles()) boxes.push_back(context.toPixels(box));
    return Region(boxes);
}

HRGN addRegion(Region region) {
    return withinMemory(0u, [&] { return add<RegionThing>(std::move(region)); });
}

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t FillRect(HDC handle, const RECT* rectangle, HBRUSH brush) {
    if (!rectangle) return 0;
    return drawOn(handle, [&](Context& context) {
        Prepared prepared;
        prepareBrush(context, brush, prepared);
        // The rectangle comes in logical units and is converted here, while the paint is used as
        // it is, whatever mixing mode the context has.
        if (prepared.draws) fillBox(context, context.toPixels(*rectangle), prepared.paint, just_paint);
    });
}

void platform::fill(HDC context, const RECT& box, COLORREF color) {
    if (box.isEmpty()) return;
    // The brush exists only for this one call and must be deleted after it, or each fill would
    // leave a handle behind.
    const HBRUSH brush = CreateSolidBrush(color);
    FillRect(context, &box, brush);
    DeleteObject(brush);
}

void platform::fillInSystemColor(HDC context, const RECT& box, int32_t index) {
    // System brushes are not the caller's to delete, so unlike in fill nothing follows.
    if (!box.isEmpty()) FillRect(context, &box, GetSysColorBrush(index));
}

int32_t FrameRect(HDC handle, const RECT* rectangle, HBRUSH brush) {
    if (!rectangle) return 0;
    return drawOn(handle, [&](Context& context) {
        Prepared prepared;
        prepareBrush(context, brush, prepared);
        if (!prepared.draws) return;
        // The sides are cut after the conversion to pixels, so the frame is one pixel thick
        // whatever the mapping of the context.
        forSides(context.toPixels(*rectangle),
                 [&](const RECT& side) { fillBox(context, side, prepared.paint, just_paint); });
    });
}

int32_t InvertRect(HDC handle, const RECT* rectangle) {
    if (!rectangle) return 0;
    // Inverting looks only at what is already there, so the paint stays empty. A second call with
    // the same rectangle restores the pixels.
    return drawOn(handle, [&](Context& context) { fillBox(context, context.toPixels(*rectangle), {}, invert); });
}

// Exchanges the selection's colour and the ground's, so it is white on a selection.
int32_t DrawFocusRect(HDC handle, const RECT* rectangle) {
    if (!rectangle) return 0;
    return drawOn(handle, [&](Context& context) {
        const bool twoColors = context.picture && context.picture->twoColors;
        Paint paint;
        // With exclusive or, this difference turns window colour into selection colour and back,
        // and drawing the same rectangle again removes it. In two colours white flips black to
        // white and white to black, where a mixed colour might not.
        paint.color = twoColors ? 0xFFFFFF : colorOf(GetSysColor(COLOR_HIGHLIGHT) ^ GetSysColor(COLOR_WINDOW));
        forSides(context.toPixels(*rectangle), [&](const RECT& side) { fillBox(context, side, paint, exchange); });
    });
}

// ---- regions -------------------------------------------------------------------------------------------------

HRGN CreateRectRgn(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    return addRegion(Region(ordered(left, top, right, bottom)));
}

HRGN CreateRectRgnIndirect(const RECT* rectangle) {
    return rectangle ? CreateRectRgn(rectangle->left, rectangle->top, rectangle->right, rectangle->bottom) : 0;
}

HRGN CreateEllipticRgn(int32_t left, int32_t top, int32_t right, int32_t bottom) {
    const RECT box = ordered(left, top, right, bottom);
    // Corners as wide and high as the whole box leave no straight sides, which makes the ellipse.
    return makeRounded(box, box.width(), box.height());
}

int32_t CombineRgn(HRGN result, HRGN first, HRGN second, int32_t mode) {
    auto* target = findAs<RegionThing>(result);
    const auto* a = findAs<RegionThing>(first);
    // A copy needs no second region: its handle is not looked at, and the first stands in for it
    // so that the check below passes.
    const auto* b = mode == RGN_COPY ? a : findAs<RegionThing>(second);
    if (!target || !a || !b) return ERROR_REGION;
    return withinMemory(ERROR_REGION, [&] {
        // Works on a copy, so the result may be the same region as either operand, and an unknown
        // mode leaves the target as it was.
        Region made = a->region;
        switch (mode) {
        case RGN_AND: made.keep(b->region); break;
        case RGN_OR: made.add(b->region); break;
        case RGN_XOR: made.toggle(b->region); break;
        case RGN_DIFF: made.remove(b->region); break;
        case RGN_COPY: break;
        default: return platform::refuse(ERROR_INVALID_PARAMETER);
        }
        target->region = std::move(made);
        return kindOf(target->region);
    });
}

int32_t OffsetRgn(HRGN handle, int32_t x, int32_t y) {
    auto* region = findAs<RegionThing>(handle);
    if (!region) return ERROR_REGION;
    region->region.move(x, y);
    return kindOf(region->region);
}

int32_t EqualRgn(HRGN first, HRGN second) {
    const auto *a = findAs<RegionThing>(first), *b = findAs<RegionThing>(second);
    // Two handles that name no region do not count as equal.
    return a && b && a->region == b->region;
}

int32_t GetRgnBox(HRGN handle, RECT* box) {
    const auto* region = findAs<RegionThing>(handle);
    if (!region || !box) return ERROR_REGION;
    *box = region->region.box();
    return kindOf(region->region);
}

int32_t PtInRegion(HRGN handle, int32_t x, int32_t y) {
    const auto* region = findAs<RegionThing>(handle);
    return region && region->region.contains({x, y});
}

int32_t FillRgn(HDC handle, HRGN region, HBRUSH brush) {
    const auto* filled = findAs<RegionThing>(region);
    if (!filled) return 0;
    return drawOn(handle, [&](Context& context) {
        Prepared prepared;
        prepareBrush(context, brush, prepared);
        if (prepared.draws) fillRegion(context, inPixels(context, filled->region), prepared.paint, just_paint);
    });
}

// The frame is what the region loses when it is moved by the frame's width and height to all sides.
int32_t FrameRgn(HDC handle, HRGN region, HBRUSH brush, int32_t width, int32_t height) {
    const auto* framed = findAs<RegionThing>(region);
    if (!framed) return 0;
    return drawOn(handle, [&](Context& context) {
        Region frame = inPixels(context, framed->region), inside = frame;
        const int32_t across = context.widthInPixels(width), down = context.heightInPixels(height);
        // A pixel is inside only if it stays in the region under all nine moves; the slanting ones
        // catch inner corners. For a box from 0 to 10 and a frame of 1 each way, 1 to 9 remains,
        // and the frame is the ring around it. At a width of 5 the moves to left and right no
        // longer meet, nothing is inside, and the frame is the whole box.
        for (const int32_t x : {-across, 0, across})
            for (const int32_t y : {-down, 0, down}) {
                Region moved = frame;
                moved.move(x, y);
                inside.keep(moved);
            }
        frame.remove(inside);
        Prepared prepared;
        prepareBrush(context, brush, prepared);
        if (prepared.draws) fillRegion(context, frame, prepared.paint, just_paint);
    });
}

int32_t InvertRgn(HDC handle, HRGN region) {
    const auto* inverted = findAs<RegionThing>(region);
    if (!inverted) return 0;
    return drawOn(handle,
                  [&](Context& context) { fillRegion(context, inPixels(context, inverted->region), {}, invert); });
}
