// The small parts of frames and controls: buttons, arrows, check marks. They are flat, in the system's colours, and drawn
// from strokes, so that they are smooth at every scale.

#include <span>

#include "platform/drawing.h"
#include "platform/window.h"
#include "platform/windows/strokes.h"

using platform::windows::drawStrokes;
using platform::windows::Stroke;

namespace {

// The brush belongs to the system, so it is not deleted here.
void fill(HDC context, const RECT& box, int32_t color) {
    FillRect(context, &box, GetSysColorBrush(color));
}

void frame(HDC context, const RECT& box, int32_t color) {
    FrameRect(context, &box, GetSysColorBrush(color));
}

// A stroke runs from its first point to its second, around a middle at 0, 0. Smaller y is higher:
// the tip of up_sign is at -2.
constexpr Stroke close_sign[] = {{-4, -4, 4, 4}, {-4, 4, 4, -4}};
constexpr Stroke minimize_sign[] = {{-4, 0.5f, 4, 0.5f}};
constexpr Stroke maximize_sign[] = {{-4, -4, 4, -4}, {4, -4, 4, 4}, {4, 4, -4, 4}, {-4, 4, -4, -4}};
// The first four strokes are the window in front, a whole square. The last two are the top and
// right edges of the one behind it, as the rest is covered.
constexpr Stroke restore_sign[] = {{-4, -2, 2, -2}, {2, -2, 2, 4},   {2, 4, -4, 4},
                                   {-4, 4, -4, -2}, {-2, -4, 4, -4}, {4, -4, 4, 2}};
constexpr Stroke up_sign[] = {{-3.5f, 1.5f, 0, -2}, {0, -2, 3.5f, 1.5f}};
constexpr Stroke down_sign[] = {{-3.5f, -1.5f, 0, 2}, {0, 2, 3.5f, -1.5f}};
constexpr Stroke left_sign[] = {{1.5f, -3.5f, -2, 0}, {-2, 0, 1.5f, 3.5f}};
constexpr Stroke right_sign[] = {{-1.5f, -3.5f, 2, 0}, {2, 0, -1.5f, 3.5f}};
constexpr Stroke check_sign[] = {{-3.5f, 0, -1, 2.5f}, {-1, 2.5f, 3.5f, -2.5f}};
// A stroke without length: its width alone gives the dot its size.
constexpr Stroke dot_sign[] = {{0, 0, 0, 0}};

void drawCaptionButton(HDC context, const RECT& box, uint32_t state) {
    // The order is that of the DFCS_CAPTION values, from close as 0 to restore as 3, since the low
    // two bits of the state are the index.
    const std::span<const Stroke> signs[] = {close_sign, minimize_sign, maximize_sign, restore_sign};
    const bool pushed = state & DFCS_PUSHED;
    // A flat button that isn't pushed keeps the background that the caller has drawn, such as the
    // title bar.
    if (!(state & DFCS_FLAT) || pushed) fill(context, box, pushed ? COLOR_BTNSHADOW : COLOR_BTNFACE);
    // Inactive is asked first, so a flat button that is inactive gets the grey too.
    const int32_t color = state & DFCS_INACTIVE ? COLOR_GRAYTEXT
                          : state & DFCS_FLAT   ? COLOR_CAPTIONTEXT
                                                : COLOR_BTNTEXT;
    drawStrokes(context, box, signs[state & 3], 1.2f, GetSysColor(color));
}

void drawMenuSign(HDC context, const RECT& box, uint32_t state) {
    const std::span<const Stroke> signs[] = {right_sign, check_sign, dot_sign};
    const uint32_t sign = state & 3;
    // Two bits can also give 3, which would read past the three signs. Nothing is drawn then,
    // though DrawFrameControl still answers 1.
    if (sign > DFCS_MENUBULLET) return;
    drawStrokes(context, box, signs[sign], sign == DFCS_MENUBULLET ? 5 : 1.5f,
                GetSysColor(state & DFCS_INACTIVE ? COLOR_GRAYTEXT : COLOR_MENUTEXT));
}

void drawArrowButton(HDC context, const RECT& box, uint32_t state) {
    // In the order of the DFCS_SCROLL values. The combo box's button is 5, whose low two bits are
    // 1, so it gets the arrow down.
    const std::span<const Stroke> signs[] = {up_sign, down_sign, left_sign, right_sign};
    fill(context, box, state & DFCS_PUSHED ? COLOR_BTNSHADOW : COLOR_SCROLLBAR);
    drawStrokes(context, box, signs[state & 3], 1.5f,
                state & DFCS_INACTIVE ? GetSysColor(COLOR_BTNSHADOW) : RGB(80, 80, 80));
}

void drawCheckBox(HDC context, const RECT& box, uint32_t state) {
    // Mixed matters only together with checked: the box then stays open with a small square in it.
    // Without checked it is drawn as an empty box.
    const bool inactive = state & DFCS_INACTIVE, checked = state & DFCS_CHECKED, mixed = state & DFCS_BUTTON3STATE;
    const int32_t line = inactive ? COLOR_BTNSHADOW : COLOR_WINDOWFRAME;
    // A plain check mark lies on a filled box without a frame. Inactive goes before pushed in the
    // choice of colour, here and below.
    if (checked && !mixed) {
        fill(context, box, inactive ? COLOR_BTNSHADOW : state & DFCS_PUSHED ? COLOR_3DDKSHADOW : COLOR_HIGHLIGHT);
        drawStrokes(context, box, check_sign, 1.6f, GetSysColor(COLOR_HIGHLIGHTTEXT));
        return;
    }
    fill(context, box, inactive ? COLOR_BTNFACE : state & DFCS_PUSHED ? COLOR_3DLIGHT : COLOR_WINDOW);
    frame(context, box, line);
    if (checked) fill(context, box.grownBy(-3, -3), inactive ? COLOR_BTNSHADOW : COLOR_HIGHLIGHT);
}

void drawRadioButton(HDC context, const RECT& box, uint32_t state) {
    const bool inactive = state & DFCS_INACTIVE;
    const float size = static_cast<float>(std::min(box.width(), box.height()));
    const int32_t inside = inactive ? COLOR_BTNFACE : state & DFCS_PUSHED ? COLOR_3DLIGHT : COLOR_WINDOW;
    const int32_t line = inactive ? COLOR_BTNSHADOW : state & DFCS_CHECKED ? COLOR_HIGHLIGHT : COLOR_WINDOWFRAME;
    // Two dots, one over the other, so this order matters: the second leaves only a ring of the
    // first. With a size of 20 the inner one is 18 wide when unchecked, a ring of 1, and 9 when
    // checked, a thick ring in the highlight colour. The corners of the box are not filled, so the
    // caller's background shows there.
    drawStrokes(context, box, dot_sign, size, GetSysColor(line));
    drawStrokes(context, box, dot_sign, state & DFCS_CHECKED ? size * 0.45f : size - 2, GetSysColor(inside));
}

void drawPushButton(HDC context, const RECT& box, uint32_t state) {
    // A button that stays down, as checked, looks the same as one being pushed.
    const bool pushed = state & (DFCS_PUSHED | DFCS_CHECKED);
    fill(context, box, pushed ? COLOR_3DLIGHT : state & DFCS_INACTIVE ? COLOR_BTNFACE : COLOR_WINDOW);
    // Inactive comes first here, but pushed does in the fill above. A button that is both has fill
    // and frame in the same colour, so no edge is seen. The label is left to the caller.
    frame(context, box, state & DFCS_INACTIVE ? COLOR_3DLIGHT : pushed ? COLOR_HIGHLIGHT : COLOR_BTNSHADOW);
}

}   // namespace

int32_t DrawFrameControl(HDC context, const RECT* rectangle, uint32_t kind, uint32_t state) {
    if (!rectangle) return 0;
    switch (kind) {
    case DFC_CAPTION: drawCaptionButton(context, *rectangle, state); return 1;
    case DFC_MENU: drawMenuSign(context, *rectangle, state); return 1;
    case DFC_SCROLL: drawArrowButton(context, *rectangle, state); return 1;
    case DFC_BUTTON:
        // The check box is what remains, because DFCS_BUTTONCHECK is 0 and has no bit to test. The
        // box with three states gets there as well.
        if (state & DFCS_BUTTONPUSH)
            drawPushButton(context, *rectangle, state);
        else if (state & DFCS_BUTTONRADIO)
            drawRadioButton(context, *rectangle, state);
        else
            drawCheckBox(context, *rectangle, state);
        return 1;
    default: return 0;
    }
}
