#include "controls/wrapped_text.h"

#include "../drawing/canvas.h"

namespace {

// The columns and rows that have ink.
RECT inkOf(const Canvas& canvas, int32_t width, int32_t height) {
    RECT ink{width, height, 0, 0};
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x)
            if (canvas.at(x, y) != 0xFFFFFF)
                ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                       std::max(ink.bottom, y + 1)};
    return ink;
}

TEST(WrappedText, KeepsToItsWidthAndHeight) {
    const Canvas canvas(120, 200);
    TEXTMETRICA metrics{};
    GetTextMetricsA(canvas.context, &metrics);
    const RECT box{10, 5, 110, 190};
    const auto height = [&](const char* text, uint32_t flags) {
        return static_cast<int32_t>(shWinDrawText(canvas.context, text, 0, &box, flags, 0));
    };
    EXPECT_EQ(height("one\r\n\r\nthree", wrapped_measure), 3 * metrics.height);
    EXPECT_EQ(height(nullptr, wrapped_measure), 0);
    EXPECT_EQ(inkOf(canvas, 120, 200).right, 0);   // nothing was drawn
    const char text[] = "many words that need more than a single line";
    const int32_t needed = height(text, wrapped_measure);
    EXPECT_GT(needed, 2 * metrics.height);
    EXPECT_EQ(height(text, wrapped_justify), needed);
    const RECT ink = inkOf(canvas, 120, 200);
    EXPECT_GE(ink.left, 10);
    EXPECT_LE(ink.right, 112);   // the last letter may lean out
    EXPECT_GT(ink.right, 105);   // spread to the right edge
    EXPECT_EQ(height("unbreakableunbreakableunbreakable", wrapped_measure), metrics.height);
}

TEST(WrappedText, TurnsAndShrinks) {
    const Canvas canvas(100, 100);
    LOGFONTA font;
    font.height = -20;
    std::snprintf(font.face, sizeof font.face, "Arial");
    const RECT box{10, 50, 90, 90};
    font.escapement = 900;
    EXPECT_GT(shDrawText(canvas.context, "up", &box, &font, turned_left | about_left | about_top, canvas.context), 0);
    const RECT ink = inkOf(canvas, 100, 100);
    EXPECT_GT(ink.height(), ink.width());
    EXPECT_LE(ink.bottom, 51);   // it leads upward from its beginning
    const Canvas other(100, 100);
    font.escapement = 0;
    shDrawText(other.context, "several words that need smaller letters here", &box, &font, turned_left | turned_shrink,
               other.context);
    EXPECT_LE(inkOf(other, 100, 100).bottom, 100);
    EXPECT_LE(inkOf(other, 100, 100).right, 91);
    EXPECT_EQ(shDrawText(other.context, "", &box, &font, 0, other.context), 1);

    const Canvas lines(100, 100);   // the second one begins with its blank
    const RECT top{0, 0, 50, 60};
    EXPECT_GE(shDrawText(lines.context, "HHH HHH", &top, &font, turned_left, lines.context), 2);
    const int32_t first = inkOf(lines, 100, 20).left;
    for (int32_t y = 26; y < 40; ++y) EXPECT_EQ(lines.at(first, y), 0xFFFFFFu);
}

}   // namespace
