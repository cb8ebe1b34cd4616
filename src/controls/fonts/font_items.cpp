// The items of a font list, drawn for its dialog: the face's name behind a sign that tells what it is for.

#include <strings.h>

#include <string>

#include "controls/bitmap_colors.h"
#include "controls/fonts/fonts.h"
#include "foundation/process/attach.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/message.h"
#include "toolkit/pictures.h"

namespace {

// The sign begins one pixel from the left and ends at 13, which leaves two pixels before the text.
constexpr int32_t sign_size = 12, text_inset = 15;
constexpr uint16_t scalable_sign = 6, printer_sign = 7;   // bitmaps in black on white

void drawSign(HDC context, POINT corner, uint16_t number, COLORREF ground, COLORREF ink) {
    const HBITMAP sign = LoadBitmapA(process::libraryModule(), platform::atomName(number));
    // Black dots take the text's colour and all others the ground's, so the sign also suits a
    // selected row. This has to come before the copying, which takes the dots as they are.
    bitmap_colors::exchange(sign, [&](int32_t, COLORREF color) { return color ? ground : ink; });
    BitBlt(context, corner.x, corner.y, sign_size, sign_size, platform::OnBitmap(sign), 0, 0, SRCCOPY);
    DeleteObject(sign);
}

}   // namespace

// Room for 30 average letters: with 7 pixels each, the item is 210 wide.
void shFontMeasureItem(MEASUREITEMSTRUCT* item, int32_t averageWidth, int32_t height) {
    constexpr int32_t letters = 30;
    item->width = static_cast<uint32_t>(letters * averageWidth);
    item->height = static_cast<uint32_t>(height);
}

int32_t shFontDrawItem(SH_FONTLIST* list, const DRAWITEMSTRUCT* item) {
    const auto place = static_cast<int32_t>(item->itemId);
    // An empty list sends -1 to have its focus drawn. That comes back unchanged, and nothing is
    // painted.
    if (place < 0) return place;
    return withinMemory(0, [&] {
        const bool isSelected = item->state & ODS_SELECTED;
        const int32_t ground = isSelected ? COLOR_HIGHLIGHT : COLOR_WINDOW;
        const COLORREF ink = GetSysColor(isSelected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT);
        const RECT& box = item->place;
        const std::string text = platform::controls::textOfItem(item->window, place, item->controlType == ODT_COMBOBOX);
        FillRect(item->context, &box, GetSysColorBrush(ground));
        // The dialog's context gets its own colours and mode back after the text.
        const int32_t saved = SaveDC(item->context);
        SetBkMode(item->context, TRANSPARENT);
        SetTextColor(item->context, ink);
        RECT line{box.left + text_inset, box.top, box.right, box.bottom};
        DrawTextA(item->context, text.c_str(), -1, &line, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
        RestoreDC(item->context, saved);

        // The face is looked up by the item's text and not by its place, since a sorted control
        // may have another order than the list. A text without a face is still drawn, just with no
        // sign.
        const SH_FONTFACE* face = list->first;
        while (face && strcasecmp(face->name, text.c_str()) != 0) face = face->next;
        if (face && (face->kind == face_true_type || face->kind == face_of_printer))
            drawSign(item->context, {box.left + 1, box.top + (box.height() - sign_size) / 2},
                     face->kind == face_true_type ? scalable_sign : printer_sign, GetSysColor(ground), ink);
        if (item->state & ODS_FOCUS) DrawFocusRect(item->context, &box);
        return 0;
    });
}
