// Raised and sunken edges, and the small parts of windows and controls: buttons, arrows, check marks.

#include "platform/drawing/fill.h"
#include "platform/drawing/outlines.h"
#include "platform/drawing/tools.h"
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

// ---- marks: drawn around the middle of a box, in a size that suits it -----------------------------------------

void fillSpansIn(Context& context, const Spans& spans, int32_t systemColor) {
    Paint paint;
    paint.color = pixelOf(context, GetSysColor(systemColor));
    fillSpans(context, spans, paint, just_paint);
}

enum class Direction { up, down, left, right };

Spans triangle(const RECT& box, Direction direction) {
    const int32_t size = std::max(2, std::min(box.width(), box.height()) / 4 + 1);   // rows, from the tip on
    const bool level = direction == Direction::left || direction == Direction::right;
    const int32_t x = (box.left + box.right - 1) / 2, y = (box.top + box.bottom - 1) / 2;
    Spans spans;
    for (int32_t row = 0; row < size; ++row) {
        const int32_t away =
            direction == Direction::up || direction == Direction::left ? row - size / 2 : size / 2 - row;
        if (level)
            for (int32_t i = -row; i <= row; ++i) spans.push_back({y + i, x + away, x + away + 1});
        else
            spans.push_back({y + away, x - row, x + row + 1});
    }
    return spans;
}

Spans checkMark(const RECT& box) {
    const int32_t size = std::clamp(std::min(box.width(), box.height()) - 2, 5, 64), third = size / 3,
                  thick = std::max(2, size / 4);
    const int32_t left = (box.left + box.right - size) / 2, bottom = (box.top + box.bottom + size) / 2 - 1 - size / 6;
    Spans spans;
    for (int32_t i = 0; i < size; ++i) {
        const int32_t low = bottom - (i < third ? third - i : i - third);
        for (int32_t y = low - thick; y < low; ++y) spans.push_back({y, left + i, left + i + 1});
    }
    return spans;
}

Spans disc(const RECT& box) {
    Spans none, inside;
    addRounded(none, inside, {box, box.width(), box.height()}, 0, box);
    return inside;
}

RECT squareIn(const RECT& box, int32_t largest) {
    const int32_t side = std::min({box.width(), box.height(), largest});
    const int32_t left = box.left + (box.width() - side) / 2, top = box.top + (box.height() - side) / 2;
    return {left, top, left + side, top + side};
}

void drawMarked(Context& context, const Spans& spans, uint32_t state) {
    if (state & DFCS_INACTIVE) {   // engraved
        Spans moved = spans;
        for (Span& span : moved) span = {span.y + 1, span.left + 1, span.right + 1};
        fillSpansIn(context, moved, COLOR_BTNHIGHLIGHT);
        fillSpansIn(context, spans, COLOR_BTNSHADOW);
    } else {
        fillSpansIn(context, spans, COLOR_BTNTEXT);
    }
}

// The face of a button; returns where its mark belongs.
RECT drawButton(Context& context, const RECT& box, uint32_t state) {
    const uint32_t flags = BF_RECT | BF_MIDDLE | BF_SOFT | (state & DFCS_FLAT);
    const RECT inside = drawEdge(context, box, state & DFCS_PUSHED ? EDGE_SUNKEN : EDGE_RAISED, flags);
    return state & DFCS_PUSHED ? inside.movedBy(1, 1) : inside;
}

void drawCaptionMark(Context& context, const RECT& place, uint32_t state) {
    const RECT box = squareIn(place, 64).grownBy(-std::max(2, std::min(place.width(), place.height()) / 5), -2);
    const int32_t side = std::max(4, std::min(box.width(), box.height()));
    const RECT mark{box.left, box.top + (box.height() - side) / 2, box.left + side,
                    box.top + (box.height() + side) / 2};
    Spans spans;
    const auto window = [&](const RECT& frame) {   // a small window with its caption
        for (int32_t y = frame.top; y < frame.bottom; ++y) {
            if (y < frame.top + 2 || y == frame.bottom - 1) {
                spans.push_back({y, frame.left, frame.right});
            } else {
                spans.push_back({y, frame.left, frame.left + 1});
                spans.push_back({y, frame.right - 1, frame.right});
            }
        }
    };
    switch (state & 0xF) {
    case DFCS_CAPTIONCLOSE:
        for (int32_t i = 0; i < side; ++i) {
            spans.push_back({mark.top + i, mark.left + i, mark.left + i + 2});
            spans.push_back({mark.top + i, mark.right - 1 - i, mark.right + 1 - i});
        }
        break;
    case DFCS_CAPTIONMIN:
        for (int32_t y = mark.bottom - 2; y < mark.bottom; ++y) spans.push_back({y, mark.left, mark.right - side / 4});
        break;
    case DFCS_CAPTIONMAX: window(mark); break;
    case DFCS_CAPTIONRESTORE:
        window({mark.left + side / 3, mark.top, mark.right, mark.bottom - side / 3});
        fillSpansIn(context, spans, COLOR_BTNTEXT);
        spans.clear();
        fill(context, {mark.left, mark.top + side / 3, mark.right - side / 3, mark.bottom}, COLOR_BTNFACE);
        window({mark.left, mark.top + side / 3, mark.right - side / 3, mark.bottom});
        break;
    }
    drawMarked(context, spans, state);
}

void drawCheckBox(Context& context, const RECT& place, uint32_t state) {
    const RECT box = squareIn(place, 13);
    const bool gray = state & (DFCS_INACTIVE | DFCS_PUSHED) || (state & DFCS_BUTTON3STATE && state & DFCS_CHECKED);
    const int32_t ground = gray ? COLOR_BTNFACE : COLOR_WINDOW;
    const int32_t mark = state & (DFCS_INACTIVE | DFCS_BUTTON3STATE) ? COLOR_BTNSHADOW : COLOR_WINDOWTEXT;
    if (state & DFCS_BUTTONRADIO) {
        fillSpansIn(context, disc(box), COLOR_BTNSHADOW);
        fillSpansIn(context, disc(box.grownBy(-1, -1)), ground);
        if (state & DFCS_CHECKED) fillSpansIn(context, disc(box.grownBy(-4, -4)), mark);
        return;
    }
    const RECT inside = drawEdge(context, box, EDGE_SUNKEN, BF_RECT | (state & DFCS_FLAT));
    fill(context, inside, ground);
    if (state & DFCS_CHECKED) fillSpansIn(context, checkMark(inside), mark);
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

int32_t DrawFrameControl(HDC handle, const RECT* rectangle, uint32_t kind, uint32_t state) {
    if (!rectangle || kind < DFC_CAPTION || kind > DFC_BUTTON) return platform::refuse(ERROR_INVALID_PARAMETER);
    return draw(handle, [&](Context& context) {
        const RECT box = context.toPixels(*rectangle);
        if (box.isEmpty()) return;
        switch (kind) {
        case DFC_CAPTION: drawCaptionMark(context, drawButton(context, box, state), state); break;
        case DFC_SCROLL: {
            constexpr Direction directions[] = {Direction::up, Direction::down, Direction::left, Direction::right};
            drawMarked(context, triangle(drawButton(context, box, state), directions[state & 3]), state);
            break;
        }
        case DFC_MENU:   // drawn on the menu's ground, in its text colour
            fillSpansIn(context,
                        (state & 3) == DFCS_MENUARROW   ? triangle(box, Direction::right)
                        : (state & 3) == DFCS_MENUCHECK ? checkMark(squareIn(box, 13))
                                                        : disc(squareIn(box, 6)),
                        state & DFCS_INACTIVE ? COLOR_GRAYTEXT : COLOR_MENUTEXT);
            break;
        case DFC_BUTTON:
            if (state & DFCS_BUTTONPUSH)
                drawButton(context, box, state);
            else
                drawCheckBox(context, box, state);
            break;
        }
    });
}
