// Fonts that stand for others, lists of fonts and sizes, and what dialogs share.

#include "controls/fonts/fonts.h"

#include <filesystem>
#include <fstream>

#include "../drawing/canvas.h"
#include "control_fixture.h"
#include "controls/bitmap_colors.h"
#include "controls/dialog_helpers.h"

namespace {

// Creates real list and combo boxes as children of the fixture's parent window, lets the helpers
// fill them, and then asks the controls themselves what they hold.
class Fonts : public ControlTest {
protected:
    HWND control(const char* type, uint32_t style) const {
        return CreateWindowExA(0, type, "", WS_CHILD | WS_VISIBLE | style, 0, 0, 200, 200, parent, 1, nullptr, nullptr);
    }
    // Without a selection LB_GETCURSEL gives a negative number and the answer is an empty text.
    // LB_GETTEXT isn't told the size of the buffer, so an item must fit into 100 bytes with its
    // final zero.
    static std::string chosen(HWND control) {
        char text[100] = "";
        const intptr_t item = SendMessageA(control, LB_GETCURSEL, 0, 0);
        if (item >= 0)
            SendMessageA(control, LB_GETTEXT, static_cast<uintptr_t>(item), reinterpret_cast<intptr_t>(text));
        return text;
    }
};

TEST_F(Fonts, AreListedWithTheirSizes) {
    STG_CONTEXT* storage = kzstg_begin(0);
    SH_FONTLIST* list = shFontNew(storage, nullptr, 8, 16, fonts_of_screen | fonts_of_printer);
    ASSERT_GT(list->count, 3);
    const HWND faces = control("listbox", LBS_HASSTRINGS), sizes = control("listbox", LBS_HASSTRINGS);
    // The name is found without regard to case, and the list box then shows the font's own
    // spelling.
    shFontSetCurrent(list, "times new roman");
    shFontLoadFaces(list, faces);
    EXPECT_EQ(SendMessageA(faces, LB_GETCOUNT, 0, 0), list->count);
    EXPECT_EQ(chosen(faces), "Times New Roman");
    // Loading the sizes of a font also makes it the current one, which is checked through
    // list->current below.
    shFontLoadPoints(list, "Arial", sizes);
    EXPECT_EQ(SendMessageA(sizes, LB_GETCOUNT, 0, 0), 16);
    EXPECT_STREQ(list->current->name, "Arial");
    SH_FONTFACE face;
    EXPECT_EQ(shGetFontInfoByFaceName("courier new", fonts_of_screen, &face), 1);
    EXPECT_EQ(shGetFontInfoByFaceName("No such font", fonts_of_screen, &face), 0);
    // Without a flag for screen or printer there is nowhere to look, so even a font that exists
    // isn't found.
    EXPECT_EQ(shGetFontInfoByFaceName("courier new", 0, &face), 0);
    EXPECT_EQ(shFontSetCurrent(list, nullptr), list->current);
    const HWND points = control("combobox", CBS_DROPDOWN | CBS_HASSTRINGS);
    // The text is set before the sizes are loaded, because filling the list must leave alone what
    // stands in the edit field.
    SetWindowTextA(points, "13");
    list->itemHeight = 10;
    shFontLoadPoints(list, "Arial", points);
    RECT open{};
    SendMessageA(points, CB_GETDROPPEDCONTROLRECT, 0, reinterpret_cast<intptr_t>(&open));
    EXPECT_NEAR(open.height(), 12 * 10, 13);   // it ends with a whole item
    char text[10] = "";
    GetWindowTextA(points, text, sizeof text);
    EXPECT_STREQ(text, "13");
    // The list was made with this storage, so it is deleted before the storage is ended.
    shFontDelete(list);
    kzstg_end(storage);
    LOGFONTA font;
    // A negative height is that of the characters in pixels. At 96 pixels to the inch, 16 * 72 /
    // 96 gives 12 points.
    font.height = -16;
    std::snprintf(font.face, sizeof font.face, "Arial");
    EXPECT_EQ(shFontLogfontToPoint(0, &font), 12);
}

TEST_F(Fonts, DialogsKeepARecordAndTheirPlace) {
    int32_t record = 0;
    EXPECT_EQ(shPropGet(parent), nullptr);
    EXPECT_EQ(shPropSet(parent, &record), &record);
    // The record is dropped on WM_NCDESTROY, the last message a window gets; other messages, such
    // as WM_PAINT here, must leave it in place.
    shPropRelease(parent, WM_PAINT);
    EXPECT_EQ(shPropGet(parent), &record);
    shPropRelease(parent, WM_NCDESTROY);
    EXPECT_EQ(shPropGet(parent), nullptr);
    shCenterWindow(parent);
    RECT box;
    GetWindowRect(parent, &box);
    EXPECT_EQ(box.left, (GetSystemMetrics(SM_CXSCREEN) - box.width()) / 2);
    const HWND list = control("listbox", LBS_HASSTRINGS | WS_HSCROLL);
    SendMessageA(list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>("Größe"));
    // The whole text has to match, though not its case: "größe" is item 0, while the mere
    // beginning "Größ" gives -1.
    EXPECT_EQ(shIsStringInListBox(list, "größe", 0, 0), 0);
    EXPECT_EQ(shIsStringInListBox(list, "Größ", 0, 0), -1);
    shSetListHorzExt(nullptr, list);
    EXPECT_GT(SendMessageA(list, LB_GETHORIZONTALEXTENT, 0, 0), 30);
}

TEST_F(Fonts, BitmapsTakeTheColoursOfTheSystem) {
    const Canvas canvas(2, 1);
    const COLORREF from = 0x01FFFFFF, to = 0x808080;   // a custom colour counts as what it looks like
    shBitmapColorMap(nullptr, nullptr, canvas.bitmap, &from, &to, 1);
    EXPECT_EQ(canvas.at(0, 0), to);
    // The first pixel is already 0x808080 from the mapping above. With this one in light grey, a
    // single call has to replace both shades.
    SetPixel(canvas.context, 1, 0, 0xC0C0C0);
    shBitmapColorMap3D(nullptr, nullptr, canvas.bitmap);
    EXPECT_EQ(canvas.at(0, 0), GetSysColor(COLOR_BTNSHADOW));
    EXPECT_EQ(canvas.at(1, 0), GetSysColor(COLOR_BTNFACE));
}

}   // namespace
