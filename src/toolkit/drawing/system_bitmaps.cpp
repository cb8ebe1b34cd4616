// Bitmaps that the system has for programs which draw its controls themselves.

#include "toolkit/contexts.h"
#include "toolkit/drawing/objects.h"
#include "toolkit/look.h"
#include "toolkit/window.h"

namespace {

// Makes a new bitmap for each request and keeps no handle to it afterwards. systemBitmap picks a
// size and a drawing function by number; draw then creates a bitmap of 24 bits per pixel, fills it
// with the button face colour and lets the function paint on it through a context that ends with
// that call. OBM_COMBO takes another way, from a fixed table with one bit per pixel.
constexpr int32_t box_side = 13, grip_side = 16;

void drawCheckBoxes(HDC context) {
    constexpr uint32_t rows[] = {DFCS_BUTTONCHECK, DFCS_BUTTONRADIO, DFCS_BUTTON3STATE};
    constexpr uint32_t columns[] = {0, DFCS_CHECKED, DFCS_PUSHED, DFCS_CHECKED | DFCS_PUSHED};
    for (int32_t row = 0; row < 3; ++row)
        for (int32_t column = 0; column < 4; ++column) {
            // The boxes lie edge to edge in a grid of 13 pixels: row 1, column 2 is the pushed
            // radio button, at (26, 13).
            const RECT box = RECT{0, 0, box_side, box_side}.movedBy(column * box_side, row * box_side);
            DrawFrameControl(context, &box, DFC_BUTTON, rows[row] | columns[column]);
        }
}

void drawGrip(HDC context) {
    const RECT all{0, 0, grip_side, grip_side};
    DrawFrameControl(context, &all, DFC_SCROLL, DFCS_SCROLLSIZEGRIP);
}

uint32_t arrowOf(uint32_t number) {
    switch (number) {
    case OBM_LFARROW: return DFCS_SCROLLLEFT;
    case OBM_LFARROWD: return DFCS_SCROLLLEFT | DFCS_PUSHED;
    case OBM_RGARROW: return DFCS_SCROLLRIGHT;
    case OBM_RGARROWD: return DFCS_SCROLLRIGHT | DFCS_PUSHED;
    case OBM_DNARROW: return DFCS_SCROLLDOWN;
    case OBM_DNARROWD: return DFCS_SCROLLDOWN | DFCS_PUSHED;
    case OBM_UPARROW: return DFCS_SCROLLUP;
    // systemBitmap passes only the eight arrow numbers, so of those just OBM_UPARROWD comes here.
    default: return DFCS_SCROLLUP | DFCS_PUSHED;
    }
}

template <class Draw>
HBITMAP draw(SIZE size, Draw drawOn) {
    const HBITMAP bitmap = CreateBitmap(size.cx, size.cy, 1, 24, nullptr);
    const platform::OnBitmap context(bitmap);
    const RECT all{0, 0, size.cx, size.cy};
    // The ground has to come first: where a control leaves pixels free, the button face must show.
    platform::fillInSystemColor(context, all, COLOR_BTNFACE);
    drawOn(context, all);
    return bitmap;
}

}   // namespace

HBITMAP platform::systemBitmap(uint32_t number) {
    constexpr uint8_t drop_down[] = {0xFF, 0, 0x83, 0,
                                     0xC7, 0, 0xEF, 0};   // seven pixels in a row, which has two bytes
    switch (number) {
    case OBM_COMBO: return CreateBitmap(7, 4, 1, 1, drop_down);
    case OBM_CHECKBOXES:
        return draw({4 * box_side, 3 * box_side}, [](HDC context, const RECT&) { drawCheckBoxes(context); });
    case OBM_SIZE: return draw({grip_side, grip_side}, [](HDC context, const RECT&) { drawGrip(context); });
    case OBM_LFARROW:
    case OBM_LFARROWD:
    case OBM_RGARROW:
    case OBM_RGARROWD:
    case OBM_DNARROW:
    case OBM_DNARROWD:
    case OBM_UPARROW:
    case OBM_UPARROWD:
        // The size is asked for at each call, so the arrow follows the present scroll bar metrics.
        return draw(
            {GetSystemMetrics(SM_CXVSCROLL), GetSystemMetrics(SM_CYVSCROLL)},
            [=](HDC context, const RECT& all) { DrawFrameControl(context, &all, DFC_SCROLL, arrowOf(number)); });
    default: return static_cast<HBITMAP>(refuse(ERROR_INVALID_PARAMETER));
    }
}
