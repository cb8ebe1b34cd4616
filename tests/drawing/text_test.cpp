// Fonts and text: how wide and high texts are, where their pixels lie, and how they fill rectangles.

#include <cstring>
#include <thread>

#include "canvas.h"
#include "platform/testing.h"
#include "toolkit/font.h"
#include "toolkit/testing_screen.h"

namespace {

// A height below 0 is that of the characters, one above 0 that of the whole line. The escapement
// is in tenths of a degree and also serves as the orientation, so that the characters turn
// together with their line.
HFONT fontOf(const char* face, int32_t height, int32_t weight = FW_NORMAL, int32_t escapement = 0,
             bool underline = false) {
    return CreateFontA(height, 0, escapement, escapement, weight, 0, underline, 0, 0, 0, 0, 0, 0, face);
}

// The length is counted in bytes, not characters, and the width comes in the units of the context.
int32_t widthOf(HDC context, const char* text) {
    SIZE size;
    GetTextExtentPoint32A(context, text, static_cast<int32_t>(std::strlen(text)), &size);
    return size.cx;
}

void write(HDC context, int32_t x, int32_t y, const char* text) {
    EXPECT_TRUE(TextOutA(context, x, y, text, static_cast<int32_t>(std::strlen(text))));
}

// The smallest rectangle around all that is not white.
RECT inkOf(const Canvas& canvas, const RECT& within) {
    // Starts empty, and an empty rectangle adds nothing when it is joined with another, so the
    // first pixel found gives it its place. Without any ink it stays equal to RECT{}, which tests
    // below compare with.
    RECT ink;
    for (int32_t y = within.top; y < within.bottom; ++y)
        for (int32_t x = within.left; x < within.right; ++x)
            if (canvas.at(x, y) != 0xFFFFFF) ink = ink.with({x, y, x + 1, y + 1});
    return ink;
}

// The widths are sums of the fonts' own ones, each scaled and rounded.
TEST(Fonts, HaveTheMeasuresOfTheirTables) {
    // The sizes in points assume 96 pixels per inch: 8 points are 8 * 96 / 72 = 10.67, rounded to
    // 11, and 12 points are 16. A face that does not exist has the measures of MS Sans Serif, and
    // the case of a name does not matter.
    struct {
        const char* face;
        int32_t height, weight, lineHeight, ascent, average, width;
    } cases[] = {
        {"MS Sans Serif", -11, FW_NORMAL, 13, 10, 6, 117},   // 8 points
        {"arial", -11, FW_BOLD, 13, 10, 7, 128},
        {"Arial", -16, FW_NORMAL, 19, 15, 9, 169},   // 12 points
        {"Times New Roman", -16, FW_NORMAL, 19, 15, 9, 158},
        {"Courier New", -13, FW_NORMAL, 15, 11, 8, 184},
        {"No Such Font At All", -11, FW_NORMAL, 13, 10, 6, 117},
        {"System", 16, FW_NORMAL, 16, 13, 7, 129},
        {"System", -8, FW_NORMAL, 16, 13, 7, 129},   // never smaller
        {"Arial", 16, FW_NORMAL, 16, 13, 8, 152},    // a height above 0 is that of the line
    };
    Canvas canvas(1, 1);
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << expected.face << " " << expected.height);
        Selected font(canvas.context, fontOf(expected.face, expected.height, expected.weight));
        TEXTMETRICA metrics;
        ASSERT_TRUE(GetTextMetricsA(canvas.context, &metrics));
        EXPECT_EQ(metrics.height, expected.lineHeight);
        EXPECT_EQ(metrics.ascent, expected.ascent);
        EXPECT_EQ(metrics.averageWidth, expected.average);
        EXPECT_EQ(widthOf(canvas.context, "The quick brown fox € ü"), expected.width);
    }
    TEXTMETRICA metrics;   // of the stock system font, which a new context has
    ASSERT_TRUE(GetTextMetricsA(canvas.context, &metrics));
    // The last font of the loop has an average width of 8, so a 7 also shows that it is no longer
    // selected.
    EXPECT_EQ(metrics.averageWidth, 7);
    EXPECT_EQ(metrics.height, 16);
    Selected points(canvas.context, fontOf("Arial", -16));
    ASSERT_TRUE(GetTextMetricsA(canvas.context, &metrics));
    // The height without its internal leading is that of the characters: 16 pixels, and 16 * 72 /
    // 96 gives the 12 points back.
    EXPECT_EQ((metrics.height - metrics.internalLeading) * 72 / GetDeviceCaps(canvas.context, LOGPIXELSY), 12);
}

TEST(Fonts, AreMeasuredInTheUnitsOfTheContext) {
    Canvas canvas(1, 1);
    // One pixel is 1000 / 96 units, about 10.42. So 19 pixels become 198 units, 169 become 1760,
    // and a font of 167 units has 16 pixels.
    SetMapMode(canvas.context, MM_HIENGLISH);
    Selected font(canvas.context, fontOf("Arial", -167));   // in 0.001 inch: 16 pixels
    TEXTMETRICA metrics;
    ASSERT_TRUE(GetTextMetricsA(canvas.context, &metrics));
    EXPECT_EQ(metrics.height, 198);                                        // 19 pixels
    EXPECT_EQ(widthOf(canvas.context, "The quick brown fox € ü"), 1760);   // 169 pixels
}

TEST(Fonts, AreListedByNameAndWithTheirForms) {
    Canvas canvas(1, 1);
    std::vector<std::string> names;
    // It has to work as a plain function pointer and so cannot capture the list, which travels as
    // a number in the last argument.
    const auto collect = [](const LOGFONTA* font, const TEXTMETRICA*, uint32_t type, intptr_t value) {
        reinterpret_cast<std::vector<std::string>*>(value)->push_back(font->face +
                                                                      std::string(font->weight >= FW_BOLD ? "+" : ""));
        // Returning 0 ends the listing, and EnumFontsA passes on the last result. The 1 expected
        // below thus means that each font listed was a TrueType one.
        return type == TRUETYPE_FONTTYPE ? 1 : 0;
    };
    EXPECT_EQ(EnumFontsA(canvas.context, nullptr, collect, reinterpret_cast<intptr_t>(&names)), 1);
    // Without a face, a family is listed once, whatever number of forms it has.
    EXPECT_EQ(std::count(names.begin(), names.end(), "Arial"), 1);
    EXPECT_EQ(std::count(names.begin(), names.end(), "Times New Roman"), 1);
    names.clear();
    EnumFontsA(canvas.context, "ARIAL", collect, reinterpret_cast<intptr_t>(&names));
    // With a face, its forms are listed under their own spelling, though asked for in capitals.
    // The plus marks the bold ones; what else tells the forms apart is not recorded.
    EXPECT_EQ(names, (std::vector<std::string>{"Arial", "Arial+", "Arial", "Arial+"}));
    names.clear();
    EnumFontsA(canvas.context, "No Such Font At All", collect, reinterpret_cast<intptr_t>(&names));
    // Unlike CreateFontA, which takes another font for an unknown face, the listing stays empty.
    EXPECT_TRUE(names.empty());
}

TEST(Fonts, MeasureWholeCharacters) {
    Canvas canvas(1, 1);
    Selected font(canvas.context, fontOf("Arial", -16));
    EXPECT_EQ(widthOf(canvas.context, "あ亜"), 32);   // each stands in a square
    EXPECT_EQ(widthOf(canvas.context, "ｱ"), 8);       // but for narrow ones
    EXPECT_EQ(widthOf(canvas.context, "łŁ"), widthOf(canvas.context, "lL"));
    // One entry for each byte of the text, since the two characters take three bytes each.
    int32_t ends[6], fitting, width;
    // The text needs 32, so with room for 31 just the first character fits, and its three bytes
    // are the count.
    ASSERT_TRUE(GetTextExtentExPointA(canvas.context, "あ亜", 6, 31, &fitting, ends, nullptr));
    EXPECT_EQ(fitting, 3);   // never a part of a character
    // Takes a range of characters by their code points, here from one character to the same one,
    // and not their bytes.
    ASSERT_TRUE(GetCharWidthA(canvas.context, U'Ж', U'Ж', &width));
    EXPECT_EQ(width, widthOf(canvas.context, "Ж"));
}

TEST(TextOut, StandsWhereItsAlignmentSays) {
    // The cells follow from width 29, height 13 and ascent 10. For the centred one, 50 - 14 = 36
    // is the left edge, and its top is 10 above the base line, 40 - 10 = 30.
    struct {
        uint32_t alignment;
        RECT cell;   // of a text at (50, 40), which is 29 wide and 13 high
    } cases[] = {{TA_LEFT | TA_TOP, {50, 40, 79, 53}},
                 {TA_RIGHT | TA_BOTTOM, {21, 27, 50, 40}},
                 {TA_CENTER | TA_BASELINE, {36, 30, 65, 43}}};
    for (const auto& expected : cases) {
        Canvas canvas(100, 80);
        Selected font(canvas.context, fontOf("Arial", -11));
        // A coloured background makes the whole cell count as ink, not only the strokes of the
        // letters.
        SetBkColor(canvas.context, RGB(0, 255, 0));
        SetTextAlign(canvas.context, expected.alignment);
        write(canvas.context, 50, 40, "Illinois");
        EXPECT_EQ(inkOf(canvas, {0, 0, 100, 80}), expected.cell);
    }
    Canvas canvas(100, 80);
    Selected font(canvas.context, fontOf("Arial", -11));
    // The text now starts at the current position instead of the coordinates passed to TextOutA,
    // which are 0 here, and moves that position on by its width.
    SetTextAlign(canvas.context, TA_UPDATECP);
    MoveToEx(canvas.context, 10, 20, nullptr);
    write(canvas.context, 0, 0, "Illinois");
    POINT end;
    // MoveToEx hands back the position that it replaces: 10 + 29 = 39, with the row unchanged.
    MoveToEx(canvas.context, 0, 0, &end);
    EXPECT_EQ(end, (POINT{39, 20}));
}

// Turning a text by quarters gives the same pixels, turned.
TEST(TextOut, IsTurned) {
    constexpr int32_t side = 100;
    for (int32_t quarter = 0; quarter < 4; ++quarter) {
        SCOPED_TRACE(quarter);
        Canvas level(side, side), turned(side, side);
        // Underlined, so that the line below the text has to turn with it.
        Selected levelFont(level.context, fontOf("Arial", -13, FW_NORMAL, 0, true));
        Selected turnedFont(turned.context, fontOf("Arial", -13, FW_NORMAL, quarter * 900, true));
        write(level.context, 50, 50, "Wag!");
        write(turned.context, 50, 50, "Wag!");
        int32_t ink = 0;
        for (int32_t y = 0; y < side; ++y) {
            for (int32_t x = 0; x < side; ++x) {
                int32_t column = x, row = y;
                // Each round turns the pixel by a quarter against the clock: (60, 50) becomes (50,
                // 39), so what ran to the right now runs upwards. The centre is the corner between
                // the middle pixels, which is where the text at (50, 50) starts.
                for (int32_t i = 0; i < quarter; ++i) {
                    const int32_t before = column;
                    column = row;
                    row = side - 1 - before;
                }
                ASSERT_EQ(turned.at(column, row), level.at(x, y)) << x << "," << y;
                ink += level.at(x, y) != 0xFFFFFF;
            }
        }
        // Two empty pictures would also be equal, so some ink is required.
        EXPECT_GT(ink, 100);
    }
}

TEST(TextOut, IsSlantedByOddAngles) {
    Canvas canvas(100, 100);
    Selected font(canvas.context, fontOf("Arial", -13, FW_NORMAL, 450));
    write(canvas.context, 10, 80, "Illinois Illinois");
    const RECT ink = inkOf(canvas, {0, 0, 100, 100});
    // At 45 degrees the text rises as far as it runs; the 3 allows for the rounding of its slanted
    // pixels.
    EXPECT_NEAR(ink.width(), ink.height(), 3);
    EXPECT_EQ(inkOf(canvas, {0, 0, 50, 30}), RECT{});   // above the line from lower left to upper right
}

TEST(TextOut, KeepsToTwoColorsOnSuchPictures) {
    // With only two colours there is no room for the shades that smooth the edges of characters,
    // so each pixel must become one or the other.
    Canvas canvas(60, 20, 1, 0xFFFFFF);
    Selected font(canvas.context, fontOf("Times New Roman", -16));
    write(canvas.context, 0, 0, "Wag & co");
    const std::string pixels = canvas.text();
    EXPECT_EQ(pixels.find('?'), std::string::npos);
    EXPECT_GT(std::count(pixels.begin(), pixels.end(), '#'), 50);
}

TEST(TextOut, IsLaidOutTheSameOnDenseScreens) {
    // Set before the canvas is made and the font selected, so that both come about on the dense
    // screen.
    testing_platform::setScreenScale(2);
    Canvas dense(100, 30);
    Selected font(dense.context, fontOf("Arial", -11));
    SetBkColor(dense.context, RGB(0, 255, 0));
    write(dense.context, 10, 10, "Illinois");
    // The same 29 by 13 cell as at the normal scale: the layout may not change with the density.
    EXPECT_EQ(inkOf(dense, {0, 0, 100, 30}), (RECT{10, 10, 39, 23}));
}

// Threads share fonts and the shapes of characters.
TEST(TextOut, IsTheSameOnSeveralThreads) {
    // Each thread writes to its own string only, so these need no lock; what the threads share are
    // the fonts behind the calls.
    std::string pictures[4];
    std::vector<std::thread> threads;
    for (std::string& picture : pictures) {
        threads.emplace_back([&picture] {
            // The threads go through the same heights in the same order, which makes it likely
            // that they ask for the same new shapes at once.
            for (int32_t height = 8; height < 30; ++height) {
                Canvas canvas(300, 40, 1, 0xFFFFFF);
                Selected font(canvas.context, fontOf("Times New Roman", -height));
                write(canvas.context, 0, 0, "The quick brown fox");
                picture += canvas.text();
            }
        });
    }
    // The strings may be read, and leave their scope, only after all the threads have ended.
    for (std::thread& thread : threads) thread.join();
    for (const std::string& picture : pictures) EXPECT_EQ(picture, pictures[0]);
    EXPECT_NE(pictures[0].find('#'), std::string::npos);
}

TEST(TextOut, FillsAndClipsItsRectangle) {
    Canvas canvas(60, 20);
    Selected font(canvas.context, fontOf("Arial", -11));
    SetBkColor(canvas.context, RGB(0, 255, 0));
    // This mode concerns the background of the characters. ETO_OPAQUE fills the rectangle
    // nevertheless.
    SetBkMode(canvas.context, TRANSPARENT);
    const RECT box{10, 3, 30, 9};
    EXPECT_TRUE(ExtTextOutA(canvas.context, 0, 0, ETO_OPAQUE | ETO_CLIPPED, &box, "Illinois", 8, nullptr));
    EXPECT_EQ(inkOf(canvas, {0, 0, 60, 20}), box);
    // The text starts at 0 and is 29 wide, so column 29 lies just behind it and shows the filling
    // alone.
    EXPECT_EQ(canvas.at(29, 3), RGB(0, 255, 0));
    EXPECT_TRUE(ExtTextOutA(canvas.context, 0, 0, ETO_OPAQUE, &box, nullptr, 0, nullptr));   // only fills
    const int32_t distances[] = {20, 1};
    // With white as its background the next call wipes out the green box, and its filling does not
    // count as ink.
    SetBkColor(canvas.context, 0xFFFFFF);
    const RECT all{0, 0, 60, 20};
    EXPECT_TRUE(ExtTextOutA(canvas.context, 5, 0, ETO_OPAQUE, &all, "II", 2, distances));
    EXPECT_NE(inkOf(canvas, {5, 0, 10, 20}), RECT{});
    EXPECT_EQ(inkOf(canvas, {10, 0, 25, 20}), RECT{});
    EXPECT_NE(inkOf(canvas, {25, 0, 30, 20}), RECT{});
}

// Characters that are cut off have the same pixels as whole ones.
TEST(TextOut, IsTheSameInPieces) {
    Canvas whole(150, 20), pieces(150, 20);
    Selected wholeFont(whole.context, fontOf("Times New Roman", -16)),
        piecesFont(pieces.context, fontOf("Times New Roman", -16));
    write(whole.context, 3, 0, "The quick brown fox");
    // The pieces lie side by side without overlapping. The last one, from 147 to 154, reaches
    // beyond the canvas.
    for (int32_t left = 0; left < 150; left += 7) {
        // The text starts at the same place for each piece and only the clipping moves, so most
        // borders cut through a character.
        const RECT piece{left, 0, left + 7, 20};
        SetBkMode(pieces.context, TRANSPARENT);
        ExtTextOutA(pieces.context, 3, 0, ETO_CLIPPED, &piece, "The quick brown fox", 19, nullptr);
    }
    for (int32_t y = 0; y < 20; ++y)
        for (int32_t x = 0; x < 150; ++x) ASSERT_EQ(pieces.at(x, y), whole.at(x, y)) << x << "," << y;
}

TEST(TextOut, IsJustifiedToTheExactWidth) {
    Canvas canvas(1, 1);
    Selected font(canvas.context, fontOf("Arial", -11));
    const int32_t width = widthOf(canvas.context, "one two three four");
    // 10 pixels cannot be shared evenly by 3 blanks, yet the sum must be exact, so the remainder
    // has to go into some of them.
    SetTextJustification(canvas.context, 10, 3);
    EXPECT_EQ(widthOf(canvas.context, "one two three four"), width + 10);
    // Taken back first, or the 10 pixels would be added to the next measure too.
    SetTextJustification(canvas.context, 0, 0);
    SetTextCharacterExtra(canvas.context, 2);
    // Two pixels for each of the 18 characters, blanks and the last one included.
    EXPECT_EQ(widthOf(canvas.context, "one two three four"), width + 36);
}

TEST(TextOut, GoesOnAtTabStops) {
    Canvas canvas(200, 20);
    Selected font(canvas.context, fontOf("Arial", -11));   // 6 wide on average
    const int32_t one = 60, several[] = {30, 70};
    // The result has the height in its upper 16 bits and the width in the lower ones. Without
    // stops given they lie 8 average widths apart, at 48, so "two" starts there and ends at 65.
    EXPECT_EQ(GetTabbedTextExtentA(canvas.context, "one\ttwo", 7, 0, nullptr), 13 << 16 | (48 + 17));
    // A single stop is repeated at its multiples: the first tab leads to 60, the second to 120.
    EXPECT_EQ(GetTabbedTextExtentA(canvas.context, "one\t\ttwo", 8, 1, &one), 13 << 16 | (120 + 17));
    // Several stops are places, not distances: "one" ends at 18 and goes on at 30, "two" ends at
    // 47 and goes on at 70.
    EXPECT_EQ(GetTabbedTextExtentA(canvas.context, "one\ttwo\tone", 11, 2, several), 13 << 16 | (70 + 18));
    TabbedTextOutA(canvas.context, 10, 0, "I\tI", 3, 1, &one, 0);
    EXPECT_EQ(inkOf(canvas, {15, 0, 60, 20}), RECT{});
    EXPECT_NE(inkOf(canvas, {60, 0, 65, 20}), RECT{});
}

// "one", "two" and "three" are 18, 17 and 25 wide, a blank 3, "unbreakable" 60.
TEST(DrawText, MeasuresWhatItWouldDraw) {
    // "one two" is 18 + 3 + 17 = 38 wide: it fits a room of 38, but 37 puts each word on its own
    // line, and the widest, "three", gives 25. Without DT_WORDBREAK the room breaks nothing.
    // Blanks at a break do not count, and a word that is too wide sticks out unless DT_EDITCONTROL
    // allows a break inside it. An "&" takes no room unless doubled or DT_NOPREFIX is set. A line
    // break at the end starts no further line.
    struct {
        const char* text;
        int32_t room;
        uint32_t format;
        int32_t width, lines;
    } cases[] = {
        {"one two three", 1000, 0, 66, 1},
        {"one two\r\nthree\n\none", 10, 0, 38, 4},
        {"one two\r\nthree", 10, DT_SINGLELINE, 69, 1},
        {"one two three", 38, DT_WORDBREAK, 38, 2},
        {"one two three", 37, DT_WORDBREAK, 25, 3},
        {"one    two", 30, DT_WORDBREAK, 18, 2},
        {"one unbreakable two", 30, DT_WORDBREAK, 60, 3},
        {"unbreakable", 30, DT_WORDBREAK | DT_EDITCONTROL, 28, 3},
        {"&one && t&wo", 1000, 0, 18 + 3 + 7 + 3 + 17, 1},
        {"&one && t&wo", 1000, DT_NOPREFIX, 18 + 3 + 14 + 3 + 17 + 14, 1},
        {"one\ttwo", 1000, DT_EXPANDTABS, 48 + 17, 1},
        {"one two three", 50, DT_END_ELLIPSIS, 50, 1},
        {"one\n", 1000, 0, 18, 1},
        {"", 1000, DT_SINGLELINE, 0, 1},
    };
    Canvas canvas(1, 1);
    Selected font(canvas.context, fontOf("Arial", -11));
    for (const auto& expected : cases) {
        SCOPED_TRACE(testing::Message() << expected.text << " in " << expected.room << " with " << expected.format);
        // Only left, top and right matter here. DT_CALCRECT draws nothing and sets the right and
        // lower edges from the text, so the height of 1 cuts nothing off.
        RECT box{5, 7, 5 + expected.room, 8};
        EXPECT_EQ(DrawTextA(canvas.context, expected.text, -1, &box, expected.format | DT_CALCRECT),
                  13 * expected.lines);
        EXPECT_EQ(box, (RECT{5, 7, 5 + expected.width, 7 + 13 * expected.lines}));
    }
}

// On paper a text is some pixels wider or narrower than the whole units that it was measured in.
TEST(DrawText, FitsWhereItWasMeasured) {
    Canvas canvas(1, 1);
    // Must come before the extents, which the fixed mapping modes ignore. One unit then is 600 /
    // 96 = 6.25 pixels.
    SetMapMode(canvas.context, MM_ANISOTROPIC);
    SetWindowExtEx(canvas.context, 96, 96, nullptr);
    SetViewportExtEx(canvas.context, 600, 600, nullptr);
    Selected font(canvas.context, fontOf("Arial", -11));
    for (std::string text = "1"; text.size() < 12; text += "7") {
        const int32_t width = widthOf(canvas.context, text.c_str());
        // The left edge decides how the right one is rounded to pixels: a width of 10 units is
        // 62.5 pixels, which may come out as 62 or 63.
        for (int32_t left = 0; left < 8; ++left) {
            // Both formats change a text that seems too wide: the first shortens it, the second
            // breaks it. A pixel missing through rounding must not lead to either.
            for (const uint32_t format : {DT_SINGLELINE | DT_END_ELLIPSIS, DT_WORDBREAK | DT_EDITCONTROL}) {
                RECT box{left, 0, left + width, 1};
                const int32_t height = DrawTextA(canvas.context, text.c_str(), -1, &box, format | DT_CALCRECT);
                EXPECT_EQ(box.right, left + width) << text << " at " << left;
                // A second line would take the height beyond 20, as one line is about 13 units
                // high.
                EXPECT_LT(height, 20) << text << " at " << left;
            }
        }
    }
}

TEST(DrawText, PutsLinesIntoTheRectangle) {
    struct {
        // The text is 38 by 13. Centred, 12 units are left beside it and 27 above and below, so it
        // starts at 10 + 6 = 16 and 10 + 13 = 23, with the half rounded down. To the right it
        // starts at 60 - 38 = 22.
        uint32_t format;
        RECT cells;   // of "one two" in a rectangle from (10, 10) to (60, 50)
    } cases[] = {
        {DT_SINGLELINE | DT_CENTER | DT_VCENTER, {16, 23, 54, 36}},
        {DT_SINGLELINE | DT_RIGHT | DT_BOTTOM, {22, 37, 60, 50}},
        {DT_RIGHT | DT_BOTTOM, {22, 10, 60, 23}},   // the second only for a single line
    };
    for (const auto& expected : cases) {
        Canvas canvas(80, 60);
        Selected font(canvas.context, fontOf("Arial", -11));
        SetBkColor(canvas.context, RGB(0, 255, 0));
        RECT box{10, 10, 60, 50};
        DrawTextA(canvas.context, "one two", -1, &box, expected.format);
        EXPECT_EQ(inkOf(canvas, {0, 0, 80, 60}), expected.cells);
    }
    Canvas canvas(80, 60);
    Selected font(canvas.context, fontOf("Arial", -11));
    RECT box{10, 10, 30, 20};
    DrawTextA(canvas.context, "one two three\r\nfour", -1, &box, 0);
    // Joining the ink with the box changes nothing as long as no pixel lies outside the box.
    EXPECT_EQ(inkOf(canvas, {0, 0, 80, 60}).with(box), box);   // nothing beside it
    DrawTextA(canvas.context, "one two three\r\nfour", -1, &box, DT_NOCLIP);
    // The first line is 66 wide from 10 on, so without clipping it reaches far beyond the box,
    // which ends at 30.
    EXPECT_GT(inkOf(canvas, {0, 0, 80, 60}).right, 60);
}

// What runs from right to left looks as if its characters had been written one by one.
TEST(Text, HebrewAndArabicRunFromTheRight) {
    struct {
        const char* text;
        // Each entry is written on its own, so it must hold the shape that is seen and not the
        // letter that was typed: the joined forms of the last case are three for four letters.
        // Latin words and numbers keep their own direction within the line.
        std::vector<const char*> seen;   // from left to right
    } cases[] = {
        {"אבג", {"ג", "ב", "א"}},
        {"ab אב 12", {"a", "b", " ", "1", "2", " ", "ב", "א"}},
        {"אב (ab) 12.", {".", "1", "2", " ", "(", "a", "b", ")", " ", "ב", "א"}},
        {"שָב", {"ב", "ָ", "ש"}},                                       // points stand over what follows
        {"سلام", {"\xEF\xBB\xA1", "\xEF\xBB\xBC", "\xEF\xBA\xB3"}},   // joined; lam and alef are one
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.text);
        Canvas whole(120, 20), single(120, 20);
        Selected font(whole.context, fontOf("Arial", -14)), same(single.context, fontOf("Arial", -14));
        // Written one by one, a letter with a filled background could cover parts of the one
        // before it that reach into its cell.
        SetBkMode(single.context, TRANSPARENT);
        SetBkMode(whole.context, TRANSPARENT);
        write(whole.context, 5, 0, expected.text);
        int32_t x = 5;
        for (const char* letter : expected.seen) {
            write(single.context, x, 0, letter);
            x += widthOf(single.context, letter);
        }
        EXPECT_EQ(whole.text(), single.text());
        // The whole text must also measure as wide as its visible parts together.
        EXPECT_EQ(widthOf(whole.context, expected.text), x - 5);
    }
}

// The line that is too long is broken as it was typed: its beginning stands above.
TEST(DrawText, BreaksLinesBeforeTheyAreOrdered) {
    Canvas wrapped(60, 40), lines(60, 40);
    for (const Canvas* canvas : {&wrapped, &lines}) {
        Selected font(canvas->context, fontOf("Arial", -14));
        RECT box{0, 0, 60, 40};
        // One text has to be broken for lack of room, the other has a line break at the same
        // place. If the line were ordered before it is broken, its last word would stand above.
        DrawTextA(canvas->context, canvas == &wrapped ? "שלום לכולם" : "שלום\nלכולם", -1, &box,
                  DT_WORDBREAK | DT_RIGHT | DT_RTLREADING);
    }
    EXPECT_EQ(wrapped.text(), lines.text());
    // Ink below row 20 shows that there are two lines; two pictures with a single line could be
    // equal as well.
    EXPECT_GT(inkOf(wrapped, {0, 0, 60, 40}).bottom, 20);
}

TEST(DrawText, UnderlinesTheMarkedLetter) {
    Canvas plain(80, 20), marked(80, 20);
    for (const Canvas* canvas : {&plain, &marked}) {
        Selected font(canvas->context, fontOf("Arial", -11));
        RECT box{0, 0, 80, 20};
        DrawTextA(canvas->context, canvas == &plain ? "File" : "F&ile", -1, &box, DT_SINGLELINE);
    }
    // Collects the pixels in which the two pictures differ. The "&" must take no room, or the
    // letters after it would have moved and would be found here too.
    RECT changed;
    for (int32_t y = 0; y < 20; ++y)
        for (int32_t x = 0; x < 80; ++x)
            if (plain.at(x, y) != marked.at(x, y)) changed = changed.with({x, y, x + 1, y + 1});
    // The "F" is 7 wide, so the "i" begins at column 7. With an ascent of 10, row 10 is the first
    // below the base line, and the underline is one row further down.
    EXPECT_EQ(changed, (RECT{7, 11, 9, 12}));   // as wide as the "i", below the base line
}

}   // namespace
