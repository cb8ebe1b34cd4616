// Pictures of check boxes and radio buttons, for lists and for printing.
//
// The bitmaps 23, 25, 26 and 27 are drawn in colours that stand for parts of the box. Each part gets its colour for the state.

#include "controls/bitmap_colors.h"
#include "controls/look/control_look.h"
#include "foundation/process/attach.h"
#include "toolkit/pictures.h"

namespace {

constexpr uint32_t sunken_radio = 23, sunken_check = 25, flat_check = 26, flat_radio = 27;

// What the colours of the bitmaps stand for.
constexpr COLORREF dark_edge = 0x000000, outside = 0x000080, shadow = 0x808080, light_edge = 0xC0C0C0, mark = 0x0000FF,
                   interior = 0x00FFFF, other_interior = 0xFFFFFF, highlight = 0xFFFF00;

}   // namespace

HBITMAP GetCheckBitmap(HDC, uint16_t type, uint16_t state, int32_t, int32_t isSunken) {
    if (type != check_box_picture && type != radio_button_picture) return 0;
    const uint32_t number =
        type == check_box_picture ? (isSunken ? sunken_check : flat_check) : (isSunken ? sunken_radio : flat_radio);
    const HBITMAP bitmap = LoadBitmapA(process::libraryModule(), platform::atomName(static_cast<uint16_t>(number)));
    if (!bitmap) return 0;
    const bool isOn = state == 1, isBetween = state == 2;
    bitmap_colors::exchange(bitmap, [&](int32_t, COLORREF part) -> COLORREF {
        switch (part) {
        case dark_edge: return GetSysColor(COLOR_3DDKSHADOW);
        case shadow: return GetSysColor(COLOR_BTNSHADOW);
        case light_edge: return GetSysColor(COLOR_3DLIGHT);
        case highlight: return GetSysColor(COLOR_BTNHIGHLIGHT);
        case mark:
            if (isOn) return GetSysColor(COLOR_WINDOWTEXT);
            return isSunken ? GetSysColor(isBetween ? COLOR_BTNSHADOW : COLOR_WINDOW) : outside;
        case interior:
            if (isBetween) return GetSysColor(COLOR_BTNHIGHLIGHT);
            return isSunken ? GetSysColor(COLOR_WINDOW) : outside;
        case other_interior: return GetSysColor(isBetween ? COLOR_BTNHIGHLIGHT : COLOR_WINDOW);
        default: return part;
        }
    });
    return bitmap;
}
