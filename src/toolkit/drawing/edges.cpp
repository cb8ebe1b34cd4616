// Edges: one or two lines on the chosen sides, in the system's colours. They are flat: raised and sunken ones differ only in
// what lies inside their line, and what merely divides has a single soft line.

#include "toolkit/drawing/fill.h"
#include "toolkit/window.h"

namespace platform::drawing {

namespace {

void fill(Context& context, const RECT& box, int32_t systemColor) {
    Paint paint;
    paint.color = pixelOf(context, GetSysColor(systemColor));
    fillBox(context, box, paint, just_paint);
}

constexpr int32_t nothing = -1;   // the line's place stays as it is

struct Lines {   // their system colours, alike on all sides
    int32_t outer, inner;
};

Lines linesOf(uint32_t edge, uint32_t flags) {
    const bool hasOuter = edge & (BDR_RAISEDOUTER | BDR_SUNKENOUTER),
               hasInner = edge & (BDR_RAISEDINNER | BDR_SUNKENINNER);
    if (flags & BF_MONO) return {COLOR_WINDOWFRAME, COLOR_WINDOW};
    if (flags & BF_FLAT) return {COLOR_BTNSHADOW, COLOR_BTNFACE};
    if (!hasOuter) return {nothing, COLOR_3DLIGHT};
    const bool isRaised = edge & BDR_RAISEDOUTER;
    if (hasInner && isRaised != !(edge & BDR_SUNKENINNER)) return {COLOR_3DLIGHT, nothing};   // a groove or a ridge
    return {COLOR_BTNSHADOW, isRaised ? COLOR_BTNFACE : COLOR_WINDOW};
}

// Draws the chosen sides and takes them off the box.
void drawSides(Context& context, RECT& box, int32_t color, uint32_t sides) {
    if (box.isEmpty()) return;
    const RECT whole = box;
    box = {whole.left + ((sides & BF_LEFT) != 0), whole.top + ((sides & BF_TOP) != 0),
           whole.right - ((sides & BF_RIGHT) != 0), whole.bottom - ((sides & BF_BOTTOM) != 0)};
    if (color == nothing) return;
    if (sides & BF_LEFT) fill(context, {whole.left, whole.top, box.left, whole.bottom}, color);
    if (sides & BF_TOP) fill(context, {whole.left, whole.top, whole.right, box.top}, color);
    if (sides & BF_RIGHT) fill(context, {box.right, whole.top, whole.right, whole.bottom}, color);
    if (sides & BF_BOTTOM) fill(context, {whole.left, box.bottom, whole.right, whole.bottom}, color);
}

RECT drawEdge(Context& context, RECT box, uint32_t edge, uint32_t flags) {
    const Lines lines = linesOf(edge, flags);
    if (edge & (BDR_RAISEDOUTER | BDR_SUNKENOUTER)) drawSides(context, box, lines.outer, flags);
    if (edge & (BDR_RAISEDINNER | BDR_SUNKENINNER)) drawSides(context, box, lines.inner, flags);
    if (flags & BF_MIDDLE) fill(context, box, flags & BF_MONO ? COLOR_WINDOW : COLOR_BTNFACE);
    return box;
}

}   // namespace

}   // namespace platform::drawing

using namespace platform::drawing;

int32_t DrawEdge(HDC handle, RECT* rectangle, uint32_t edge, uint32_t flags) {
    if (!rectangle) return 0;
    return drawOn(handle, [&](Context& context) {
        const RECT box = context.toPixels(*rectangle), inside = drawEdge(context, box, edge, flags);
        if (!(flags & BF_ADJUST)) return;
        const POINT from = context.toLogical(POINT{inside.left, inside.top}),
                    to = context.toLogical(POINT{inside.right, inside.bottom});
        *rectangle = {from.x, from.y, to.x, to.y};
    });
}
