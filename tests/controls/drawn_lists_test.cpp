// Lists of colours, patterns, lines and fonts, which their dialog draws.

#include "controls/choices/drawn_lists.h"

#include "control_fixture.h"
#include "controls/dialog_helpers.h"
#include "controls/fonts/fonts.h"
#include "foundation/memory/storage.h"

namespace {

class DrawnListTest : public ControlTest {
protected:
    HWND combo(void (*measure)(HWND, MEASUREITEMSTRUCT*), void (*draw)(const DRAWITEMSTRUCT*), int32_t y = 10) {
        own = [=, this](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
            if (message == WM_MEASUREITEM) measure(parent, reinterpret_cast<MEASUREITEMSTRUCT*>(value));
            if (message == WM_DRAWITEM) draw(reinterpret_cast<const DRAWITEMSTRUCT*>(value));
            return message == WM_MEASUREITEM || message == WM_DRAWITEM;
        };
        return make("combobox", CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED, {10, y, 210, y + 200});
    }
    intptr_t chosen() const { return send(CB_GETITEMDATA, send(CB_GETCURSEL)); }
};

TEST_F(DrawnListTest, ColoursAreFoundByWhatTheyMean) {
    combo(shMeasureColorCombo, shDrawColorCombo);
    shInitColorCombo(nullptr, control, 0x00FFFF, 0);
    EXPECT_EQ(send(CB_GETCOUNT), 65);
    EXPECT_EQ(chosen(), 0x00FFFF);
    shSelectColorCombo(nullptr, control, 0x40FFFFFF);
    EXPECT_EQ(chosen(), color_window);
    EXPECT_EQ(shSelectColorCombo(nullptr, control, color_transparent), CB_ERR);

    shSetCustomColor(2, 0x0000FF);
    send(CB_RESETCONTENT);
    shInitColorCombo(nullptr, control, color_custom | 0x0000FF, 1);
    EXPECT_EQ(send(CB_GETCURSEL), 22);
    EXPECT_EQ(pixelAt(10 + 10, 10 + 10), 0xFF0000u);   // its swatch
    EXPECT_NE(shSelectColorCombo(nullptr, control, color_transparent), CB_ERR);
}

TEST(ColorNumbers, BecomeColours) {
    struct {
        uint32_t number;
        COLORREF color;
    } const rows[] = {
        {0x123456, 0x123456},
        {color_custom | 0x123456, 0x123456},
        {color_window | 0x123456, GetSysColor(COLOR_WINDOW)},
        {color_of_system + COLOR_HIGHLIGHT, GetSysColor(COLOR_HIGHLIGHT)},
        {color_of_system + 129, 0x0000FF},
        {color_of_system + 200, 0xFFFFFF},
        {no_color, 0xFFFFFF},
    };
    for (const auto& row : rows) EXPECT_EQ(FN_ResGetColor(row.number), row.color) << row.number;
}

TEST_F(DrawnListTest, PatternsAndLinesAreDrawn) {
    combo(shMeasureFillCombo, shDrawFillCombo);
    shInitFillCombo(control, 3);
    EXPECT_EQ(send(CB_GETCOUNT), 7);
    EXPECT_EQ(chosen(), 3);
    const auto ink = [&] {
        int32_t dark = 0;
        for (int32_t y = 16; y < 26; ++y)
            for (int32_t x = 20; x < 180; ++x) dark += pixelAt(x, y) == 0;
        return dark;
    };
    EXPECT_GT(ink(), 100);
    send(CB_SETCURSEL, 6);
    EXPECT_LT(ink(), 10);

    DestroyWindow(control);
    combo(shMeasureLineCombo, shDrawLineCombo);
    shInitLineCombo(control, 8, 0, 1);
    EXPECT_EQ(send(CB_GETCOUNT), 14);
    EXPECT_EQ(chosen(), 8);
    EXPECT_GT(ink(), 4 * 150);
}

TEST_F(DrawnListTest, FontsHaveASignBeforeTheirName) {
    STG_CONTEXT* context = kzstg_begin(0);
    SH_FONTLIST* list = shFontNew(context, nullptr, 6, 16, fonts_of_screen);
    own = [&](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
        if (message == WM_MEASUREITEM) shFontMeasureItem(reinterpret_cast<MEASUREITEMSTRUCT*>(value), 6, 16);
        if (message == WM_DRAWITEM) shFontDrawItem(list, reinterpret_cast<const DRAWITEMSTRUCT*>(value));
        return message == WM_MEASUREITEM || message == WM_DRAWITEM;
    };
    make("listbox", LBS_OWNERDRAWFIXED | LBS_HASSTRINGS | LBS_NOINTEGRALHEIGHT);
    shFontLoadFaces(list, control);
    send(LB_INSERTSTRING, 0, "no font");
    send(LB_SETTOPINDEX, 0);
    const auto hasSign = [&](int32_t item) {
        for (int32_t y = 10 + item * 16; y < 26 + item * 16; ++y)
            for (int32_t x = 11; x < 23; ++x)
                if (pixelAt(x, y) == 0) return true;
        return false;
    };
    EXPECT_FALSE(hasSign(0));
    EXPECT_TRUE(hasSign(2));
    DestroyWindow(control);
    shFontDelete(list);
    kzstg_end(context);
}

}   // namespace
