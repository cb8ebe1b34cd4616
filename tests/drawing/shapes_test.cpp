// Lines and shapes on pixels.

#include <functional>

#include "canvas.h"

namespace {

// A COLORREF has red in its lowest byte and blue in its third, the reverse of the usual notation.
constexpr COLORREF red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000;

// The expected text has six rows of twelve letters, one for each pixel, and each row ends with a
// line break, the last one too.
struct ShapeCase {
    const char* name;
    std::function<void(HDC)> draw;
    const char* expected;
};

// The test library finds this by its name and argument, and then reports a failed case by its name
// instead of its bytes.
void PrintTo(const ShapeCase& shape, std::ostream* out) {
    *out << shape.name;
}

class Shapes : public testing::TestWithParam<ShapeCase> {};

// On 12 x 6 white pixels, with a black pen and a green brush.
TEST_P(Shapes, HavePixels) {
    Canvas canvas(12, 6);
    // Selected before the shape is drawn; a case that needs another pen selects it inside its own
    // function.
    Selected brush(canvas.context, CreateSolidBrush(green));
    GetParam().draw(canvas.context);
    EXPECT_EQ(canvas.text(), GetParam().expected);
}

void line(HDC context, int32_t x, int32_t y, int32_t toX, int32_t toY) {
    MoveToEx(context, x, y, nullptr);
    LineTo(context, toX, toY);
}

const ShapeCase shape_cases[] = {
    {"lines end before their last pixel",
     [](HDC context) {
         // From column 1 to 5 gives columns 1 to 4. The same holds backwards: the diagonal leaves
         // out (7, 1), and the line upwards leaves out (2, 2).
         line(context, 1, 1, 5, 1);
         line(context, 10, 4, 7, 1);
         line(context, 2, 5, 2, 2);
     },
     "............\n"
     ".####.......\n"
     "........#...\n"
     "..#......#..\n"
     "..#.......#.\n"
     "..#.........\n"},
    {"a flat line has one pixel in each column", [](HDC context) { line(context, 0, 1, 12, 4); },
     "............\n"
     "##..........\n"
     "..####......\n"
     "......####..\n"
     "..........##\n"
     "............\n"},
    {"rectangle", [](HDC context) { Rectangle(context, 1, 1, 7, 5); },
     "............\n"
     ".######.....\n"
     ".#gggg#.....\n"
     ".#gggg#.....\n"
     ".######.....\n"
     "............\n"},
    {"a wide pen lies around the edge",
     [](HDC context) {
         // The edge lies on columns 2 and 7. The pen covers columns 1 to 2 and 7 to 8, so one
         // pixel falls outside the rectangle on each side.
         Selected pen(context, CreatePen(PS_SOLID, 2, blue));
         Rectangle(context, 2, 2, 8, 5);
     },
     "............\n"
     ".bbbbbbbb...\n"
     ".bbbbbbbb...\n"
     ".bbggggbb...\n"
     ".bbbbbbbb...\n"
     ".bbbbbbbb...\n"},
    {"one that stays inside the frame",
     [](HDC context) {
         // Here both pixels of the pen stay within columns 1 to 8 and rows 0 to 5, and the brush
         // loses the room.
         Selected pen(context, CreatePen(PS_INSIDEFRAME, 2, blue));
         Rectangle(context, 1, 0, 9, 6);
     },
     ".bbbbbbbb...\n"
     ".bbbbbbbb...\n"
     ".bbggggbb...\n"
     ".bbggggbb...\n"
     ".bbbbbbbb...\n"
     ".bbbbbbbb...\n"},
    {"a polygon without a pen",
     [](HDC context) {
         // With no outline the filling covers columns 1 to 6 and rows 1 to 4: the right and lower
         // edges are left out.
         Selected pen(context, GetStockObject(NULL_PEN));
         const POINT corners[] = {{1, 1}, {7, 1}, {7, 5}, {1, 5}};
         Polygon(context, corners, 4);
     },
     "............\n"
     ".gggggg.....\n"
     ".gggggg.....\n"
     ".gggggg.....\n"
     ".gggggg.....\n"
     "............\n"},
    {"dots leave gaps in the background's colour",
     [](HDC context) {
         Selected pen(context, CreatePen(PS_DOT, 1, 0));
         // The gaps take the colour that the context has when the line is drawn, since it is set
         // after the pen was made. Once the mode is transparent, the second line leaves them
         // white.
         SetBkColor(context, red);
         line(context, 0, 1, 12, 1);
         SetBkMode(context, TRANSPARENT);
         line(context, 0, 3, 12, 3);
     },
     "............\n"
     "###rrr###rrr\n"
     "............\n"
     "###...###...\n"
     "............\n"
     "............\n"},
    {"focus rectangle",
     [](HDC context) {
         const RECT box{1, 1, 8, 5};
         DrawFocusRect(context, &box);
     },
     "............\n"
     ".???????....\n"
     ".?.....?....\n"
     ".?.....?....\n"
     ".???????....\n"
     "............\n"},
    {"frame and filling with a given brush",
     [](HDC context) {
         // With this mode pens and brushes change nothing. FrameRect and FillRect paint all the
         // same, so they must not depend on the context's mixing mode, nor on its green brush.
         SetROP2(context, R2_NOP);
         const RECT box{0, 0, 12, 6}, inner{3, 2, 6, 4};
         FrameRect(context, &box, GetStockObject(BLACK_BRUSH));
         FillRect(context, &inner, GetStockObject(BLACK_BRUSH));
     },
     "############\n"
     "#..........#\n"
     "#..###.....#\n"
     "#..###.....#\n"
     "#..........#\n"
     "############\n"},
};
// Each case becomes a test of its own, so one wrong shape does not hide the others.
INSTANTIATE_TEST_SUITE_P(Drawn, Shapes, testing::ValuesIn(shape_cases));

TEST(Ellipses, OfAllSizesAreSymmetricalAndClosed) {
    Canvas canvas(64, 64);
    Selected pen(canvas.context, CreatePen(PS_SOLID, 1, red));
    Selected brush(canvas.context, CreateSolidBrush(green));
    // An odd width meets the even heights from 4, an even width the odd ones from 3. The largest
    // ellipse ends at pixel 61, which leaves a white border for the look at the neighbours.
    for (int32_t width = 3; width < 62; ++width)
        for (int32_t height = 3 + width % 2; height < 62; height += 2) {
            PatBlt(canvas.context, 0, 0, 64, 64, WHITENESS);
            Ellipse(canvas.context, 1, 1, 1 + width, 1 + height);
            for (int32_t y = 0; y < height; ++y)
                for (int32_t x = 0; x < width; ++x) {
                    const COLORREF pixel = canvas.at(1 + x, 1 + y);
                    // Columns run from 1 to width, so the mirror of 1 + x is width - x: with a
                    // width of 5, column 1 is compared with column 5.
                    ASSERT_EQ(pixel, canvas.at(width - x, 1 + y)) << width << " x " << height;
                    ASSERT_EQ(pixel, canvas.at(1 + x, height - y)) << width << " x " << height;
                    if (pixel != green) continue;
                    // These are the pixels left, right, above and below of (1 + x, 1 + y), with
                    // that offset already added. A white one beside a green one would be a hole in
                    // the outline; contact across a corner is allowed.
                    for (const POINT next : {POINT{0, 1}, {2, 1}, {1, 0}, {1, 2}})
                        ASSERT_NE(canvas.at(next.x + x, next.y + y), 0xFFFFFFu) << width << " x " << height;
                }
        }
}

// Each pixel takes either the pen or the brush, and once: also where lines meet and cross.
TEST(MixingModes, ExclusiveOrReachesEachPixelOnce) {
    // A pixel that took both colours would show their mixture, 0x777777, which is neither of them.
    constexpr COLORREF pen_color = 0x123456, brush_color = 0x654321;
    Canvas canvas(60, 40, red);
    // The corners are in the order of a star drawn in one stroke, so its lines cross each other.
    const POINT star[] = {{30, 1}, {45, 38}, {2, 12}, {57, 12}, {12, 38}};
    const std::function<void()> shapes[] = {
        [&] { Rectangle(canvas.context, 3, 3, 50, 30); },
        [&] { RoundRect(canvas.context, 3, 3, 50, 30, 15, 9); },
        [&] { Ellipse(canvas.context, 3, 3, 50, 30); },
        [&] { Pie(canvas.context, 3, 3, 50, 30, 60, 0, 0, 0); },
        [&] { Chord(canvas.context, 3, 3, 50, 30, 60, 0, 0, 0); },
        [&] { Polygon(canvas.context, star, 5); },
        [&] { Polyline(canvas.context, star, 5); },
    };
    SetROP2(canvas.context, R2_XORPEN);
    for (const int32_t width : {1, 3, 4}) {
        Selected pen(canvas.context, CreatePen(PS_SOLID, width, pen_color));
        Selected brush(canvas.context, CreateSolidBrush(brush_color));
        for (const auto& shape : shapes) {
            shape();
            int32_t drawn = 0;
            for (int32_t i = 0; i < 60 * 40; ++i) {
                // Mixing with the background once more leaves just what the shape has added, or 0
                // where it drew nothing.
                const COLORREF mixed = canvas.at(i % 60, i / 60) ^ red;
                EXPECT_TRUE(mixed == 0 || mixed == pen_color || mixed == brush_color)
                    << "width " << width << ", shape " << &shape - shapes << ", pixel " << i % 60 << " " << i / 60;
                drawn += mixed == pen_color;
            }
            // Untouched pixels pass the check above, so this makes sure that the shape was drawn
            // at all.
            EXPECT_GT(drawn, 50);
            // The same shape again takes itself away. This is a check, and it also leaves a red
            // canvas for the next shape.
            shape();
            EXPECT_EQ(canvas.text().find_first_not_of("r\n"), std::string::npos);
        }
    }
}

// All sixteen, on paint and pixel bits 0011 and 0101.
TEST(MixingModes, FollowTheirTruthTable) {
    for (int32_t mode = R2_BLACK; mode <= R2_WHITE; ++mode) {
        Canvas canvas(1, 1, 0x05);
        SetROP2(canvas.context, mode);
        // An outline would cover the only pixel and keep the brush from it.
        Selected pen(canvas.context, GetStockObject(NULL_PEN));
        Selected brush(canvas.context, CreateSolidBrush(0x03));
        Rectangle(canvas.context, 0, 0, 1, 1);
        uint32_t expected = 0;
        // The number of a mode less 1 is its table: the bit at 2 * paint + pixel is the result.
        // R2_XORPEN is 7, so its table is 0110, with ones where just one of the two is set; paint
        // 0011 and pixel 0101 give 0110.
        for (int32_t bit = 0; bit < 4; ++bit)
            expected |= static_cast<uint32_t>((mode - 1) >> (2 * (3 >> bit & 1) + (5 >> bit & 1)) & 1) << bit;
        EXPECT_EQ(canvas.at(0, 0) & 0xF, expected) << mode;
    }
}

TEST(Pies, FillTheirQuarterAgainstTheClock) {
    Canvas canvas(41, 41);
    Selected brush(canvas.context, CreateSolidBrush(green));
    Pie(canvas.context, 0, 0, 41, 41, 40, 20, 20, 0);   // from the right to the top
    EXPECT_EQ(canvas.at(28, 12), green);
    for (const POINT other : {POINT{12, 12}, {12, 28}, {28, 28}}) EXPECT_EQ(canvas.at(other.x, other.y), 0xFFFFFFu);
    // An arc has no filling, so (12, 28) stays white although it lies within the quarter that the
    // arc goes around.
    Arc(canvas.context, 0, 0, 41, 41, 0, 20, 20, 40);   // from the left to the bottom
    EXPECT_EQ(canvas.at(0, 22), 0u);
    EXPECT_EQ(canvas.at(0, 18), 0xFFFFFFu);
    EXPECT_EQ(canvas.at(12, 28), 0xFFFFFFu);
}

TEST(Lines, OverMillionsOfPixelsDrawWhatIsSeen) {
    Canvas canvas(20, 20);
    // The ends are 4000000000 apart, which is more than an int32_t holds, so their distance has to
    // be calculated in a wider type.
    line(canvas.context, -2000000000, -2000000000, 2000000000, 2000000000);
    EXPECT_EQ(canvas.at(7, 7), 0u);
    Selected pen(canvas.context, CreatePen(PS_DOT, 1, 0));
    line(canvas.context, -60000000, 5, 60000000, 5);
    Selected wide(canvas.context, CreatePen(PS_SOLID, 5, red));
    line(canvas.context, 10, -60000000, 10, 60000000);
    // Five pixels around column 10 are columns 8 to 12, so 13 is the first one that stays white.
    EXPECT_EQ(canvas.at(12, 0), red);
    EXPECT_EQ(canvas.at(13, 0), 0xFFFFFFu);
    Ellipse(canvas.context, -60000000, -60000000, 60000000, 60000000);
}

}   // namespace
