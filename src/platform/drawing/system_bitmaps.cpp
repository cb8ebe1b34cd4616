// Bitmaps that the system has for programs which draw its controls themselves.

#include "platform/drawing/objects.h"
#include "platform/window.h"

namespace {

constexpr int32_t box_side = 13, grip_side = 16;

void fill(HDC context, const RECT& box, int32_t color) {
    FillRect(context, &box, GetSysColorBrush(color));
}

void drawCheckBoxes(HDC context) {
    constexpr uint32_t rows[] = {DFCS_BUTTONCHECK, DFCS_BUTTONRADIO, DFCS_BUTTON3STATE};
    constexpr uint32_t columns[] = {0, DFCS_CHECKED, DFCS_PUSHED, DFCS_CHECKED | DFCS_PUSHED};
    for (int32_t row = 0; row < 3; ++row)
        for (int32_t column = 0; column < 4; ++column) {
            const RECT box = RECT{0, 0, box_side, box_side}.movedBy(column * box_side, row * box_side);
            DrawFrameControl(context, &box, DFC_BUTTON, rows[row] | columns[column]);
        }
}

void drawGrip(HDC context) {
    const RECT all{0, 0, grip_side, grip_side};
    DrawFrameControl(context, &all, DFC_SCROLL, DFCS_SCROLLSIZEGRIP);
}

}   // namespace

HBITMAP platform::systemBitmap(uint32_t number) {
    const bool boxes = number == OBM_CHECKBOXES;
    if (!boxes && number != OBM_SIZE) return static_cast<HBITMAP>(refuse(ERROR_INVALID_PARAMETER));
    const RECT all{0, 0, boxes ? 4 * box_side : grip_side, boxes ? 3 * box_side : grip_side};
    const HBITMAP bitmap = CreateBitmap(all.right, all.bottom, 1, 24, nullptr);
    const HDC context = CreateCompatibleDC(0);
    const HGDIOBJ before = SelectObject(context, bitmap);
    if (before) {
        fill(context, all, COLOR_BTNFACE);
        (boxes ? drawCheckBoxes : drawGrip)(context);
        SelectObject(context, before);
    }
    DeleteDC(context);
    return bitmap;
}
