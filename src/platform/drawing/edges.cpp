// Raised and sunken edges: one or two lines on the chosen sides, in the system's colours.

#include "platform/drawing/fill.h"
#include "platform/window.h"
#include "platform/within_memory.h"

namespace platform::drawing {

namespace {

template <class Step>
int32_t draw(HDC handle, Step step) {
    Context* context = contextOf(handle);
    return context ? withinMemory(0, [&] { return step(*context), 1; }) : 0;
}

void fill(Context& context, const RECT& box, int32_t systemColor) {
    Paint paint;
    paint.color = pixelOf(context, GetSysColor(systemColor));
    fillBox(context, box, paint, just_paint);
}

struct EdgeColors {
    int32_t upper, lower;   // system colours of the left and top sides, and of the others
};

EdgeColors outerColors(uint32_t edge, uint32_t flags) {
    const bool soft = flags & BF_SOFT;
    if (flags & BF_MONO) return {COLOR_WINDOWFRAME, COLOR_WINDOWFRAME};
    if (flags & BF_FLAT) return {COLOR_BTNSHADOW, COLOR_BTNSHADOW};
    if (edge & BDR_RAISEDOUTER) return {soft ? COLOR_BTNHIGHLIGHT : COLOR_3DLIGHT, COLOR_3DDKSHADOW};
    return {soft ? COLOR_3DDKSHADOW : COLOR_BTNSHADOW, COLOR_BTNHIGHLIGHT};
}

EdgeColors innerColors(uint32_t edge, uint32_t flags) {
    const bool soft = flags & BF_SOFT;
    if (flags & BF_MONO) return {COLOR_WINDOW, COLOR_WINDOW};
    if (flags & BF_FLAT) return {COLOR_BTNFACE, COLOR_BTNFACE};
    if (edge & BDR_RAISEDINNER) return {soft ? COLOR_3DLIGHT : COLOR_BTNHIGHLIGHT, COLOR_BTNSHADOW};
    return {soft ? COLOR_BTNSHADOW : COLOR_3DDKSHADOW, COLOR_3DLIGHT};
}

// Draws the chosen sides and takes them off the box. The lower colour has the corners where both meet.
void drawSides(Context& context, RECT& box, EdgeColors colors, uint32_t sides) {
    if (box.isEmpty()) return;
    const RECT whole = box;
    if (sides & BF_LEFT) fill(context, {whole.left, whole.top, whole.left + 1, whole.bottom}, colors.upper);
    if (sides & BF_TOP) fill(context, {whole.left, whole.top, whole.right, whole.top + 1}, colors.upper);
    if (sides & BF_RIGHT) fill(context, {whole.right - 1, whole.top, whole.right, whole.bottom}, colors.lower);
    if (sides & BF_BOTTOM) fill(context, {whole.left, whole.bottom - 1, whole.right, whole.bottom}, colors.lower);
    box = {whole.left + ((sides & BF_LEFT) != 0), whole.top + ((sides & BF_TOP) != 0),
           whole.right - ((sides & BF_RIGHT) != 0), whole.bottom - ((sides & BF_BOTTOM) != 0)};
}

RECT drawEdge(Context& context, RECT box, uint32_t edge, uint32_t flags) {
    if (edge & (BDR_RAISEDOUTER | BDR_SUNKENOUTER)) drawSides(context, box, outerColors(edge, flags), flags);
    if (edge & (BDR_RAISEDINNER | BDR_SUNKENINNER)) drawSides(context, box, innerColors(edge, flags), flags);
    if (flags & BF_MIDDLE) fill(context, box, flags & BF_MONO ? COLOR_WINDOW : COLOR_BTNFACE);
    return box;
}

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t DrawEdge(HDC handle, RECT* rectangle, uint32_t edge, uint32_t flags) {
    if (!rectangle) return 0;
    return draw(handle, [&](Context& context) {
        const RECT box = context.toPixels(*rectangle), inside = drawEdge(context, box, edge, flags);
        if (!(flags & BF_ADJUST)) return;
        const POINT from = context.toLogical(POINT{inside.left, inside.top}),
                    to = context.toLogical(POINT{inside.right, inside.bottom});
        *rectangle = {from.x, from.y, to.x, to.y};
    });
}
