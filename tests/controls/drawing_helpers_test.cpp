// Texts that are shortened to fit, and the modes of input methods.

#include "controls/drawing_helpers.h"

#include <cstring>

#include "control_fixture.h"
#include "controls/input_modes.h"
#include "toolkit/font.h"

namespace {

// Checks three sets of drawing and input helpers: texts shortened in place to a given width, fills
// and edges read back pixel by pixel, and input modes set on a window and read again. The first
// two need no window of their own; the last uses the fixture's parent.
TEST(FittingText, KeepsTheNameOfAFileAndWholeCharacters) {
    // The number is both the width, in average characters of this text, and the expected result.
    // It is what fits and not the new length: the second row gives 24 for a text of 23.
    struct {
        const char *text, *shortened;
        size_t characters;
    } const rows[] = {
        {"short", "short", 5},
        {"C:\\Daten\\Kunden\\Bestellungen.kzl", "C:\\...\\Bestellungen.kzl", 24},
        {"C:\\Daten\\Kunden\\Bestellungen.kzl", "C:\\Daten\\...\\Bestellungen.kzl", 30},
        {"no path at all", "no p...all", 10},
        {"abcdef", "..", 2},
    };
    const HDC context = GetDC(0);
    for (const auto& row : rows) {
        char text[100];
        std::snprintf(text, sizeof text, "%s", row.text);
        SIZE size{};
        GetTextExtentPoint32A(context, text, static_cast<int32_t>(std::strlen(text)), &size);
        const int32_t average = size.cx / static_cast<int32_t>(std::strlen(text));
        EXPECT_EQ(osFitTextArea(context, average * static_cast<int32_t>(row.characters), text), row.characters);
        EXPECT_STREQ(text, row.shortened);
    }
    // Twelve letters in 24 bytes, with room for eight: three, the dots and two. A cut at any odd
    // byte would split a letter.
    char umlauts[] = "äöüßäöüßäöüß";
    SIZE size{};
    GetTextExtentPoint32A(context, umlauts, -1 + sizeof umlauts, &size);
    osFitTextArea(context, size.cx / 12 * 8, umlauts);
    EXPECT_STREQ(umlauts, "äöü...üß");
    ReleaseDC(0, context);
}

TEST(Edges, AreSingleLinesOnTheChosenSides) {
    const HBITMAP bitmap = CreateBitmap(6, 6, 1, 32, nullptr);
    const HDC context = CreateCompatibleDC(0);
    SelectObject(context, bitmap);
    const RECT all{0, 0, 6, 6};
    osDrawMiddle(context, &all, 0, in_white, 0);
    osDrawEdge2D(context, &all, COLOR_HIGHLIGHT, in_system_color | BF_LEFT | BF_BOTTOM);
    // The inset of 2 leaves the pixel at 1, 1 white and colors the one at 2, 3.
    osDrawMiddle(context, &all, 0x0000FF, BF_RECT, 2);
    EXPECT_EQ(GetPixel(context, 0, 2), GetSysColor(COLOR_HIGHLIGHT));
    EXPECT_EQ(GetPixel(context, 3, 5), GetSysColor(COLOR_HIGHLIGHT));
    EXPECT_EQ(GetPixel(context, 5, 2), 0xFFFFFFu);
    EXPECT_EQ(GetPixel(context, 1, 1), 0xFFFFFFu);
    EXPECT_EQ(GetPixel(context, 2, 3), 0x0000FFu);
    DeleteDC(context);
    DeleteObject(bitmap);
}

class InputModes : public ControlTest {
protected:
    // The input method outlives the window, so it is switched off for the tests that follow.
    ~InputModes() override { testing_platform::setInputMethod(false); }
};

TEST_F(InputModes, AreReadBackAsTheyWereSet) {
    EXPECT_EQ(SetIMEModeToIMM(parent, 4), 0);
    EXPECT_EQ(GetIMEModeFromIMM(parent), 3);

    testing_platform::setInputMethod(true, "nihongo");
    EXPECT_EQ(GetIMEModeFromIMM(parent), 2);
    for (int32_t mode = 4; mode <= 11; ++mode) {
        EXPECT_EQ(SetIMEModeToIMM(parent, mode), 1);
        EXPECT_EQ(GetIMEModeFromIMM(parent), mode);
    }
    EXPECT_EQ(SetIMEModeToIMM(parent, 1), 0);   // it is open already
    EXPECT_EQ(SetIMEModeToIMM(parent, 2), 1);
    // A mode past 11 is refused and leaves the earlier 2 in place.
    EXPECT_EQ(SetIMEModeToIMM(parent, 12), 0);
    EXPECT_EQ(GetIMEModeFromIMM(parent), 2);
    // Just four bytes are written and no end mark, so the question marks behind them stay.
    char reading[] = "????????";
    EXPECT_EQ(GetComposionString(parent, reading, 4), 4);
    EXPECT_STREQ(reading, "niho????");
}

}   // namespace
