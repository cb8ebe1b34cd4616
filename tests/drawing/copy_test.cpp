// Raster operations, copies within a picture, and the way between colours and black and white.

#include <array>
#include <random>
#include <vector>

#include "canvas.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

// Fills small canvases with known colours, copies between or within them, and compares the letters
// of text() or single pixels with the result worked out by hand or by a simpler copy. Colours,
// stretch modes and brush origins belong to a context and have to be set before the copy that uses
// them. The last test also changes the scale of the screen, which isn't part of a context, and
// must set it back to 1.
constexpr COLORREF red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000, yellow = 0x00FFFF;

// Bits 0 to 7 of the pixels have each case of pattern (4), source (2) and destination (1): the result is the code itself.
TEST(RasterOperations, All256FollowTheirTruthTable) {
    // For example, code 0x88 is source and destination: 0xCC & 0xAA = 0x88.
    constexpr COLORREF pattern = 0xF0, source = 0xCC, destination = 0xAA;
    Canvas from(20, 1, source), to(20, 1);
    Selected brush(to.context, CreateSolidBrush(pattern));
    for (uint32_t code = 0; code < 256; ++code) {
        // The copy before changed the destination, so it is set anew for every code.
        for (int32_t x = 0; x < 20; ++x) SetPixel(to.context, x, 0, destination);
        // The code belongs in bits 16 to 23. Only pixels 1 to 18 are written: 18 is the last one
        // inside, and 19 must keep its value.
        ASSERT_EQ(BitBlt(to.context, 1, 0, 18, 1, from.context, 1, 0, code << 16), 1);
        EXPECT_EQ(to.at(9, 0) & 0xFF, code);
        EXPECT_EQ(to.at(18, 0) & 0xFF, code);
        EXPECT_EQ(to.at(19, 0), destination);
    }
}

// Every shift of a picture onto itself gives what a copy through another picture does.
TEST(BitBlt, WithinAPictureReadsBeforeItWrites) {
    constexpr int32_t width = 24, height = 16;
    Canvas canvas(width, height), first(width, height), other(width, height);
    // The fixed seed gives the same picture on every run.
    std::mt19937 dice(5);
    for (int32_t i = 0; i < width * height; ++i)
        SetPixel(first.context, i % width, i / width, std::array{red, green, blue, yellow}[dice() % 4]);
    // With these limits the moved block of 12 by 6 just stays in the canvas: x from 0 to 24, y
    // from 0 to 16.
    for (int32_t x = -6; x <= 6; ++x)
        for (int32_t y = -5; y <= 5; ++y) {
            for (const HDC context : {canvas.context, other.context}) {
                SelectClipRgn(context, 0);
                BitBlt(context, 0, 0, width, height, first.context, 0, 0, SRCCOPY);
                ExcludeClipRect(context, 9, 4, 14, 9);   // several rectangles side by side
            }
            // Source and target overlap here for most shifts. The next line reads the same pixels
            // from an untouched picture, so it shows what is right.
            BitBlt(canvas.context, 6 + x, 5 + y, 12, 6, canvas.context, 6, 5, SRCCOPY);
            BitBlt(other.context, 6 + x, 5 + y, 12, 6, first.context, 6, 5, SRCCOPY);
            // Clipped pixels can't be read and would show as "?" in both texts, hiding a write
            // that went past the clip region.
            SelectClipRgn(canvas.context, 0);
            SelectClipRgn(other.context, 0);
            ASSERT_EQ(canvas.text(), other.text()) << x << ", " << y;
        }
}

TEST(BitBlt, BetweenColorsAndBlackAndWhite) {
    Canvas colors(4, 1, red), mask(4, 1, 1, 0), result(4, 1);
    SetPixel(colors.context, 1, 0, green);
    SetPixel(colors.context, 2, 0, 0xFFFFFF);
    // Pixels of the source's background colour become white and all others black, so red, green,
    // white, red gives ".##.". If the mask's green counted, it would be "#.##".
    SetBkColor(colors.context, red);   // the source's colour counts
    SetBkColor(mask.context, green);
    BitBlt(mask.context, 0, 0, 4, 1, colors.context, 0, 0, SRCCOPY);
    EXPECT_EQ(mask.text(), ".##.\n");
    SetTextColor(result.context, blue);   // and now the destination's
    SetBkColor(result.context, yellow);
    // The other way, white becomes the background colour and black the text colour of the
    // destination.
    BitBlt(result.context, 0, 0, 4, 1, mask.context, 0, 0, SRCCOPY);
    EXPECT_EQ(result.text(), "ybby\n");
}

TEST(BitBlt, SaysWhenThereIsNothingToRead) {
    Canvas canvas(2, 1, red);
    EXPECT_EQ(BitBlt(canvas.context, 0, 0, 2, 1, 0, 0, 0, SRCCOPY), 0);
    EXPECT_EQ(canvas.text(), "rr\n");
}

// The way in which controls draw pictures with a transparent colour.
TEST(BitBlt, DrawsThroughAMask) {
    Canvas picture(3, 1, yellow), mask(3, 1, 1, 0), window(3, 1, blue);
    SetPixel(picture.context, 1, 0, red);
    // Makes yellow the transparent colour: the mask becomes white there and black on the red
    // pixel.
    SetBkColor(picture.context, yellow);
    BitBlt(mask.context, 0, 0, 3, 1, picture.context, 0, 0, SRCCOPY);
    // With these colours the mask is turned round as it is read, so SRCAND blackens the
    // transparent pixels of the picture and keeps the red one.
    SetBkColor(picture.context, 0);
    SetTextColor(picture.context, 0xFFFFFF);
    BitBlt(picture.context, 0, 0, 3, 1, mask.context, 0, 0, SRCAND);
    // The window has its usual black on white, so this keeps blue where the picture is transparent
    // and clears the middle to black. SRCPAINT then adds the picture: black leaves blue, and red
    // lands on black.
    BitBlt(window.context, 0, 0, 3, 1, mask.context, 0, 0, SRCAND);
    BitBlt(window.context, 0, 0, 3, 1, picture.context, 0, 0, SRCPAINT);
    EXPECT_EQ(window.text(), "brb\n");
}

TEST(StretchBlt, EnlargesShrinksAndTurnsOver) {
    Canvas from(4, 2), to(8, 4);
    const COLORREF row[] = {red, green, blue, yellow};
    for (int32_t x = 0; x < 4; ++x) SetPixel(from.context, x, 0, row[x]);
    SetStretchBltMode(to.context, COLORONCOLOR);
    StretchBlt(to.context, 0, 0, 8, 4, from.context, 0, 0, 4, 2, SRCCOPY);
    EXPECT_EQ(to.text(), "rrggbbyy\nrrggbbyy\n........\n........\n");
    // Negative sizes go left and up from (8, 4), so the picture is turned over both ways.
    StretchBlt(to.context, 8, 4, -8, -4, from.context, 0, 0, 4, 2, SRCCOPY);
    EXPECT_EQ(to.text(), "........\n........\nyybbggrr\nyybbggrr\n");
    // COLORONCOLOR drops columns without mixing: of four, the first and third remain. The "." is
    // the pixel beside the target, still white.
    StretchBlt(to.context, 0, 0, 2, 2, from.context, 0, 0, 4, 2, SRCCOPY);
    EXPECT_EQ(to.text().substr(0, 3), "rb.");
}

TEST(StretchBlt, AveragesWhatIsNarrowerAndHigher) {
    Canvas from(4, 4, red), to(2, 5, blue);
    SetStretchBltMode(to.context, HALFTONE);
    StretchBlt(to.context, 0, 0, 2, 5, from.context, 0, 0, 4, 4, SRCCOPY);
    // An average of nothing but red must be exactly red: a shade off by one would read as "?", and
    // a pixel left out as "b".
    EXPECT_EQ(to.text(), "rr\nrr\nrr\nrr\nrr\n");
}

TEST(StretchBlt, KeepsThinBlackLinesOfTwoColors) {
    Canvas from(8, 1, 1, 0xFFFFFF), to(4, 1, 1, 0xFFFFFF);
    SetPixel(from.context, 3, 0, 0);
    // No mode is set, so the usual one applies, in which black wins. Columns 2 and 3 share target
    // column 1, which turns black though only one of them is.
    StretchBlt(to.context, 0, 0, 4, 1, from.context, 0, 0, 8, 1, SRCCOPY);
    EXPECT_EQ(to.text(), ".#..\n");
}

TEST(Patterns, RepeatFromTheBrushOrigin) {
    // Rows of a bitmap take whole 16-bit words, so each 8-pixel row has one. The highest bit of
    // the low byte is the leftmost pixel, so 0x7F has its black pixel at x = 0.
    const uint16_t rows[8] = {0x7F, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};   // one black pixel
    const HBITMAP pattern = CreateBitmap(8, 8, 1, 1, rows);
    Canvas canvas(19, 2);
    SetTextColor(canvas.context, red);
    SetBkColor(canvas.context, yellow);
    // Moves the black pixel from (0, 0) to (2, 1), and it comes again 8 further on, at x = 10. The
    // next, at 18, lies past the end of PatBlt.
    SetBrushOrgEx(canvas.context, 2, 1, nullptr);
    Selected brush(canvas.context, CreatePatternBrush(pattern));
    // The brush has its own copy of the pixels.
    DeleteObject(pattern);
    PatBlt(canvas.context, 1, 0, 17, 2, PATCOPY);
    EXPECT_EQ(canvas.text(), ".yyyyyyyyyyyyyyyyy.\n.yryyyyyyyryyyyyyy.\n");
}

// At twice the size everything has the same place and the same colours.
TEST(DenseScreens, GiveTheSamePictures) {
    const auto draw = [] {
        Canvas from(10, 10, 0xFFFFFF), to(40, 20);
        Selected brush(from.context, CreateHatchBrush(HS_BDIAGONAL, red));
        Ellipse(from.context, 0, 0, 10, 10);
        BitBlt(to.context, 3, 2, 8, 8, from.context, 1, 1, SRCCOPY);
        BitBlt(to.context, 5, 4, 12, 9, to.context, 3, 2, SRCINVERT);
        StretchBlt(to.context, 20, 0, 20, 20, from.context, 0, 0, 10, 10, SRCCOPY);
        return to.text();
    };
    const std::string usual = draw();
    // Has to come before draw() makes its canvases, which take the scale of the screen.
    testing_platform::setScreenScale(2);
    EXPECT_EQ(draw(), usual);
    // Made at twice the size and read after the scale is back at 1, so the copy is between
    // canvases of different density.
    Canvas old(6, 6, red);
    testing_platform::setScreenScale(1);
    Canvas plain(6, 6);
    BitBlt(plain.context, 0, 0, 6, 3, old.context, 0, 0, SRCCOPY);
    EXPECT_EQ(plain.text(), "rrrrrr\nrrrrrr\nrrrrrr\n......\n......\n......\n");
}

}   // namespace
