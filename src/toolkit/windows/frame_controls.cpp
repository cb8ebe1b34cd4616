// The small parts of frames and controls: buttons, arrows, check marks. They are flat, in the system's colours, and drawn
// from strokes, so that they are smooth at every scale.

#include <span>

#include "toolkit/drawing.h"
#include "toolkit/look.h"
#include "toolkit/window.h"
#include "toolkit/windows/strokes.h"

using namespace platform;
using platform::windows::drawStrokes;
using platform::windows::Stroke;

namespace {

void frame(HDC context, const RECT& box, int32_t color) {
    FrameRect(context, &box, GetSysColorBrush(color));
}

constexpr Stroke close_sign[] = {{-4, -4, 4, 4}, {-4, 4, 4, -4}};
constexpr Stroke minimize_sign[] = {{-4, 0.5f, 4, 0.5f}};
constexpr Stroke maximize_sign[] = {{-4, -4, 4, -4}, {4, -4, 4, 4}, {4, 4, -4, 4}, {-4, 4, -4, -4}};
constexpr Stroke restore_sign[] = {{-4, -2, 2, -2}, {2, -2, 2, 4},   {2, 4, -4, 4},
                                   {-4, 4, -4, -2}, {-2, -4, 4, -4}, {4, -4, 4, 2}};
constexpr Stroke up_sign[] = {{-3.5f, 1.5f, 0, -2}, {0, -2, 3.5f, 1.5f}};
constexpr Stroke down_sign[] = {{-3.5f, -1.5f, 0, 2}, {0, 2, 3.5f, -1.5f}};
constexpr Stroke left_sign[] = {{1.5f, -3.5f, -2, 0}, {-2, 0, 1.5f, 3.5f}};
constexpr Stroke right_sign[] = {{-1.5f, -3.5f, 2, 0}, {2, 0, -1.5f, 3.5f}};
constexpr Stroke small_up_sign[] = {{-2.5f, 1, 0, -1.5f}, {0, -1.5f, 2.5f, 1}};
constexpr Stroke small_down_sign[] = {{-2.5f, -1, 0, 1.5f}, {0, 1.5f, 2.5f, -1}};
constexpr Stroke small_left_sign[] = {{1, -2.5f, -1.5f, 0}, {-1.5f, 0, 1, 2.5f}};
constexpr Stroke small_right_sign[] = {{-1, -2.5f, 1.5f, 0}, {1.5f, 0, -1, 2.5f}};
constexpr Stroke check_sign[] = {{-3.5f, 0, -1, 2.5f}, {-1, 2.5f, 3.5f, -2.5f}};
constexpr Stroke dot_sign[] = {{0, 0, 0, 0}};

// The colour for a state, of what can be used: disabled ones come first, then pressed ones, then those under the pointer.
struct Shades {
    int32_t usual, over, pressed, disabled;

    int32_t of(uint32_t state) const {
        return state & DFCS_INACTIVE ? disabled : state & DFCS_PUSHED ? pressed : state & DFCS_HOT ? over : usual;
    }
};

void drawCaptionButton(HDC context, const RECT& box, uint32_t state) {
    const std::span<const Stroke> signs[] = {close_sign, minimize_sign, maximize_sign, restore_sign};
    const int32_t color = state & DFCS_FLAT ? COLOR_CAPTIONTEXT : COLOR_INACTIVECAPTIONTEXT;
    drawStrokes(context, box, signs[state & 3], 1.2f, GetSysColor(state & DFCS_INACTIVE ? COLOR_BTNSHADOW : color));
}

void drawMenuSign(HDC context, const RECT& box, uint32_t state) {
    const std::span<const Stroke> signs[] = {right_sign, check_sign, dot_sign};
    const uint32_t sign = state & 3;
    if (sign > DFCS_MENUBULLET) return;
    const int32_t color = state & DFCS_HOT         ? COLOR_HIGHLIGHTTEXT   // on a selected item
                          : state & DFCS_INACTIVE  ? COLOR_GRAYTEXT
                          : sign == DFCS_MENUARROW ? COLOR_WINDOWFRAME
                                                   : COLOR_MENUTEXT;
    drawStrokes(context, box, signs[sign], sign == DFCS_MENUBULLET ? 5 : 1.5f, GetSysColor(color));
}

void drawSizingCorner(HDC context, const RECT& box) {   // dots below the diagonal
    constexpr int32_t rows = 3, step = 4, dot = 2;
    for (int32_t row = 0; row < rows; ++row)
        for (int32_t column = 0; column <= row; ++column) {
            const int32_t right = box.right - 2 - column * step, bottom = box.bottom - 2 - (rows - 1 - row) * step;
            fillInSystemColor(context, {right - dot, bottom - dot, right, bottom}, COLOR_BTNSHADOW);
        }
}

void drawArrowButton(HDC context, const RECT& box, uint32_t state) {
    const std::span<const Stroke> signs[] = {up_sign, down_sign, left_sign, right_sign},
                                  smallSigns[] = {small_up_sign, small_down_sign, small_left_sign, small_right_sign};
    const uint32_t kind = state & 0xF;
    if (kind == DFCS_SCROLLSIZEGRIP) return drawSizingCorner(context, box);
    const bool opensList = kind == DFCS_SCROLLCOMBOBOX, isFlat = state & DFCS_FLAT;
    const Shades ground = isFlat      ? Shades{-1, over_shade, pressed_shade, -1}
                          : opensList ? Shades{COLOR_WINDOW, over_shade, pressed_shade, COLOR_BTNFACE}
                                      : Shades{COLOR_SCROLLBAR, COLOR_SCROLLBAR, pressed_shade, COLOR_SCROLLBAR};
    if (const int32_t color = ground.of(state); color >= 0) fillInSystemColor(context, box, color);
    const uint32_t sign = opensList ? DFCS_SCROLLDOWN : kind & 3;
    drawStrokes(context, box, (isFlat && !opensList ? smallSigns : signs)[sign], 1.5f,
                GetSysColor(state & DFCS_INACTIVE ? COLOR_BTNSHADOW : COLOR_WINDOWFRAME));
}

constexpr Shades empty_ground{COLOR_WINDOW, over_shade, pressed_shade, COLOR_BTNFACE},
    empty_line{COLOR_WINDOWFRAME, COLOR_HIGHLIGHT, COLOR_HIGHLIGHT, COLOR_BTNSHADOW},
    filled{COLOR_HIGHLIGHT, dark_shade, dark_shade, COLOR_BTNSHADOW};

void drawCheckBox(HDC context, const RECT& box, uint32_t state) {
    const bool isChecked = state & DFCS_CHECKED;
    if (isChecked && !(state & DFCS_BUTTON3STATE)) {
        fillInSystemColor(context, box, filled.of(state));
        drawStrokes(context, box, check_sign, 1.6f, GetSysColor(COLOR_HIGHLIGHTTEXT));
        return;
    }
    fillInSystemColor(context, box, empty_line.of(state));   // no frame: on paper that would be as thin as its dots
    fillInSystemColor(context, box.grownBy(-1, -1), empty_ground.of(state));
    if (isChecked) fillInSystemColor(context, box.grownBy(-3, -3), filled.of(state));
}

void drawRadioButton(HDC context, const RECT& box, uint32_t state) {
    const auto size = static_cast<float>(std::min(box.width(), box.height()));
    const bool isChecked = state & DFCS_CHECKED;
    drawStrokes(context, box, dot_sign, size, GetSysColor((isChecked ? filled : empty_line).of(state)));
    drawStrokes(context, box, dot_sign, isChecked ? size * 0.45f : size - 2,
                GetSysColor(isChecked ? COLOR_WINDOW : empty_ground.of(state)));
}

void drawPushButton(HDC context, const RECT& box, uint32_t state) {
    if (state & DFCS_CHECKED) state |= DFCS_PUSHED;
    if (state & DFCS_INACTIVE) state &= ~DFCS_HOT;
    if (state & DFCS_FLAT && !(state & (DFCS_PUSHED | DFCS_HOT))) return;
    constexpr Shades line{COLOR_BTNSHADOW, COLOR_HIGHLIGHT, COLOR_HIGHLIGHT, COLOR_3DLIGHT};
    fillInSystemColor(context, box, empty_ground.of(state));
    frame(context, box, line.of(state));
}

}   // namespace

int32_t DrawFrameControl(HDC context, const RECT* rectangle, uint32_t kind, uint32_t state) {
    if (!rectangle) return 0;
    switch (kind) {
    case DFC_CAPTION: drawCaptionButton(context, *rectangle, state); return 1;
    case DFC_MENU: drawMenuSign(context, *rectangle, state); return 1;
    case DFC_SCROLL: drawArrowButton(context, *rectangle, state); return 1;
    case DFC_BUTTON:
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
