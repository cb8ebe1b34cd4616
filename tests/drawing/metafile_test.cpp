// Metafiles: what is drawn through one looks like what is drawn directly, and its records can be read by others.

#include "toolkit/metafile.h"

#include <cstring>
#include <string>
#include <vector>

#include "canvas.h"
#include "platform/global.h"
#include "toolkit/font.h"
#include "toolkit/pictures.h"
#include "toolkit/user.h"

namespace {

// Runs drawing functions once directly on a canvas and once into a recording context, then plays
// the metafile and compares the pixels byte by byte. recorded() makes a metafile from a function,
// played() turns one into pixels, and bytesOf() and listOf() give its raw bytes and its records.
// The caller owns what recorded() returns and has to delete it or give it away. The fixture counts
// contexts and objects around each test, so one left behind fails it.
constexpr int32_t side = 64;

// The lambdas below capture nothing, which lets them be plain function pointers. The name appears
// in the trace when a step fails.
struct Step {
    const char* name;
    void (*draw)(HDC context);
};

void selectAndForget(HDC context, HGDIOBJ object) {
    SelectObject(context, object);
    DeleteObject(object);   // goes when the context lets it go
}

// Each step is run on a canvas and on a recording context, so it may depend on nothing but the
// context it gets. It has to change at least one pixel of the 64 by 64 from white, or the
// comparison would prove nothing.
const Step steps[] = {
    {"lines",
     [](HDC context) {
         selectAndForget(context, CreatePen(PS_DOT, 1, 0xFF0000));
         MoveToEx(context, 3, 3, nullptr);
         LineTo(context, 50, 20);
         LineTo(context, 20, 60);
         const POINT points[] = {{1, 60}, {30, 1}, {60, 60}};
         Polyline(context, points, 3);
     }},
    {"shapes",
     [](HDC context) {
         selectAndForget(context, CreatePen(PS_SOLID, 3, 0x0000FF));
         selectAndForget(context, CreateHatchBrush(HS_CROSS, 0x00FF00));
         Rectangle(context, 2, 2, 20, 20);
         RoundRect(context, 22, 2, 44, 20, 8, 6);
         Ellipse(context, 44, 2, 62, 30);
         Arc(context, 2, 22, 20, 40, 20, 22, 2, 40);
         Pie(context, 22, 22, 40, 40, 20, 22, 2, 30);
         Chord(context, 42, 32, 62, 50, 20, 22, 2, 30);
         const POINT star[] = {{5, 60}, {20, 42}, {35, 60}, {2, 48}, {38, 48}};
         // The sides of the star cross, so the fill mode decides whether the parts they enclose
         // twice are filled.
         SetPolyFillMode(context, WINDING);
         Polygon(context, star, 5);
     }},
    {"mixing",
     [](HDC context) {
         selectAndForget(context, CreateSolidBrush(0x00FFFF));
         // From here the result depends on what lies beneath, so a record lost, doubled or out of
         // order shows in the pixels.
         SetROP2(context, R2_XORPEN);
         Rectangle(context, 5, 5, 40, 40);
         Ellipse(context, 20, 20, 60, 60);
         PatBlt(context, 30, 0, 10, 64, PATINVERT);
         PatBlt(context, 0, 30, 64, 10, DSTINVERT);
         SetPixel(context, 62, 1, 0x0000FF);
     }},
    {"boxes",
     [](HDC context) {
         const RECT box{4, 4, 30, 30}, other{32, 4, 60, 30};
         RECT edge{4, 34, 30, 60};
         const HBRUSH hatch = CreateHatchBrush(HS_BDIAGONAL, 0xFF0000), plain = CreateSolidBrush(0x00FF00);
         // Leaves the gaps of the hatch unpainted.
         SetBkMode(context, TRANSPARENT);
         FillRect(context, &box, hatch);
         FrameRect(context, &other, plain);
         // The brushes go right after use, so the metafile must have recorded what they are and
         // not just their handles.
         DeleteObject(hatch);
         DeleteObject(plain);
         InvertRect(context, &other);
         DrawFocusRect(context, &box);
         DrawEdge(context, &edge, EDGE_RAISED, BF_RECT | BF_MIDDLE);
         Rectangle(context, 50, 50, 62, 62);   // with the brush from before
     }},
    {"patterns",
     [](HDC context) {
         // A pattern of one bit takes the text and background colours of the context, one of 24
         // bits has its own. The depth also moves the box, so that the two don't cover each other.
         for (const uint32_t depth : {1, 24}) {
             const Canvas pattern(8, 8, depth, 0xFFFFFF);
             for (int32_t i = 0; i < 8; ++i) SetPixel(pattern.context, i, i * 3 % 8, 0);
             selectAndForget(context, CreatePatternBrush(pattern.bitmap));
             SetTextColor(context, 0x0000FF);
             Rectangle(context, depth, depth, 30 + depth, 30 + depth);
         }
     }},
    {"texts",
     [](HDC context) {
         selectAndForget(context, CreateFontA(-12, 0, 0, 0, FW_BOLD, 1, 1, 0, 0, 0, 0, 0, 0, "Arial"));
         SetTextColor(context, 0xFF0000);
         SetBkColor(context, 0x00FFFF);
         // The length is in bytes: in UTF-8 the two letters outside ASCII take two each, which
         // makes 7 for five letters.
         TextOutA(context, 2, 2, "Größe", 7);
         const RECT clip{5, 20, 40, 30};
         // Each distance leads from the start of one letter to that of the next and replaces the
         // width from the font.
         const int32_t distances[] = {10, 12, 14};
         ExtTextOutA(context, 2, 18, ETO_CLIPPED | ETO_OPAQUE, &clip, "abc", 3, distances);
         SetBkMode(context, TRANSPARENT);
         SetTextAlign(context, TA_RIGHT);
         SetTextCharacterExtra(context, 1);
         RECT box{2, 34, 60, 62};
         DrawTextA(context, "One &two three", -1, &box, DT_WORDBREAK | DT_CENTER);
         // Spreads 6 extra units over one space, so the "x y" below becomes wider and, being
         // aligned right, starts further left.
         SetTextJustification(context, 6, 1);
         TextOutA(context, 60, 20, "x y", 3);
     }},
    {"pictures",
     [](HDC context) {
         for (const uint32_t depth : {1, 24}) {
             const Canvas source(16, 16, depth, 0xFFFFFF);
             // In one bit every third pixel is white. In 24 bits red runs through all its values
             // from 0 to 255, so that an error in any shade shows.
             for (int32_t i = 0; i < 256; ++i)
                 SetPixel(source.context, i % 16, i / 16, depth == 1 ? i % 3 ? 0 : 0xFFFFFF : RGB(uint8_t(i), 7, 9));
             const auto at = static_cast<int32_t>(depth);
             SetTextColor(context, 0x00FF00);
             BitBlt(context, at, 1, 12, 12, source.context, 2, 3, SRCCOPY);
             BitBlt(context, at + 4, 4, 12, 12, source.context, 0, 0, SRCINVERT);
             SetStretchBltMode(context, COLORONCOLOR);
             StretchBlt(context, at, 30, 30, 20, source.context, 0, 0, 16, 16, SRCCOPY);
             // Negative sizes turn the picture over, and the source starts off its corner, so
             // mistakes in either show up.
             StretchBlt(context, at + 20, 60, -15, -9, source.context, 1, 2, 9, 9, SRCAND);
         }
     }},
    {"dibs",
     [](HDC context) {
         struct {
             // Four pixels of three bytes make rows of 12 bytes, already a multiple of four, so
             // the 48 bytes need no padding.
             BITMAPINFOHEADER header{40, 4, 4, 1, 24, 0, 0, 0, 0, 0, 0};
             uint8_t rows[48];
         } dib;
         for (uint8_t i = 0; i < 48; ++i) dib.rows[i] = static_cast<uint8_t>(i * 5);
         // Shows three of the four rows, from row 1 on. A positive height in the header means that
         // the rows are stored from the bottom up.
         SetDIBitsToDevice(context, 3, 3, 4, 3, 0, 1, 0, 4, dib.rows, &dib.header, DIB_RGB_COLORS);
         StretchDIBits(context, 10, 10, 30, 40, 1, 0, 3, 3, dib.rows, &dib.header, DIB_RGB_COLORS, SRCCOPY);
     }},
    {"regions",
     [](HDC context) {
         const HRGN round = CreateEllipticRgn(4, 4, 50, 40);
         const HBRUSH brush = CreateSolidBrush(0x0000FF);
         FillRgn(context, round, brush);
         FrameRgn(context, round, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)), 2, 2);
         // The region changes after it was used, so the records before must keep its old place and
         // those after it the new one.
         OffsetRgn(round, 10, 20);
         InvertRgn(context, round);
         SelectClipRgn(context, round);
         ExcludeClipRect(context, 20, 30, 30, 40);
         // Moves the whole clip region with its hole, which is then at 22..32 by 31..41.
         OffsetClipRgn(context, 2, 1);
         Rectangle(context, 0, 0, 64, 64);
         // Clears the clip before the new one, since IntersectClipRect can only make a region
         // smaller.
         SelectClipRgn(context, 0);
         IntersectClipRect(context, 0, 0, 9, 9);
         Ellipse(context, 0, 0, 12, 12);
         DeleteObject(round);
         DeleteObject(brush);
     }},
    {"units",
     [](HDC context) {
         SaveDC(context);
         SetMapMode(context, MM_ANISOTROPIC);
         // The negative height makes y grow upwards. With the origins below, the corner (0, 90) of
         // the rectangle lands near pixel (6, 7): 5 * 64 / 100 + 3 and 10 * 64 / 200 + 4.
         SetWindowExtEx(context, 100, -200, nullptr);
         SetViewportExtEx(context, 64, 64, nullptr);
         SetWindowOrgEx(context, -5, 100, nullptr);
         SetViewportOrgEx(context, 3, 4, nullptr);
         Rectangle(context, 0, 90, 50, 10);
         const RECT box{10, 80, 40, 20};
         const HBRUSH brush = CreateSolidBrush(0x00FF00);
         FillRect(context, &box, brush);
         DeleteObject(brush);
         SaveDC(context);
         SetMapMode(context, MM_TEXT);
         // Level 1 is the first SaveDC, so this drops both levels at once and returns to the units
         // from before the step. The ellipse is therefore in pixels.
         RestoreDC(context, 1);
         Ellipse(context, 30, 30, 60, 60);
     }},
};

// Three bytes for each pixel, the low ones of COLORREF: red, green, blue. The canvas must be side
// by side pixels, in plain units and without a clip region: a pixel that can't be read comes out
// as 0xFFFFFF, just like white.
std::string pixelsOf(const Canvas& canvas) {
    std::string all(side * side * 3, '\0');
    for (int32_t i = 0; i < side * side; ++i) {
        const COLORREF color = canvas.at(i % side, i / side);
        std::memcpy(&all[static_cast<size_t>(i) * 3], &color, 3);
    }
    return all;
}

HMETAFILE recorded(void (*draw)(HDC)) {
    // Without a file name the metafile is kept in memory. CloseMetaFile ends the context and gives
    // the metafile in its place.
    const HDC context = CreateMetaFile(nullptr);
    EXPECT_EQ(GetDeviceCaps(context, TECHNOLOGY), DT_METAFILE);
    draw(context);
    return CloseMetaFile(context);
}

std::string bytesOf(HMETAFILE metafile) {
    // Without a buffer the call returns the size needed, and the second call fills it.
    std::string bytes(GetMetaFileBitsEx(metafile, 0, nullptr), '\0');
    EXPECT_EQ(GetMetaFileBitsEx(metafile, static_cast<uint32_t>(bytes.size()), bytes.data()), bytes.size());
    return bytes;
}

// What a context shows when it plays.
std::string played(HMETAFILE metafile) {
    const Canvas canvas(side, side);
    EXPECT_TRUE(PlayMetaFile(canvas.context, metafile));
    return pixelsOf(canvas);
}

class Metafiles : public testing::Test {
protected:
    void SetUp() override { before_ = platform::drawing::countThings(); }
    void TearDown() override {
        // Runs after the body of the test, when its canvases are gone, so whatever is still
        // counted was left behind.
        const auto [contexts, objects] = platform::drawing::countThings();
        EXPECT_EQ(contexts, before_.contexts);
        EXPECT_EQ(objects, before_.objects);
    }

private:
    platform::drawing::Counts before_{};
};

TEST_F(Metafiles, LookLikeDrawingDirectly) {
    for (const auto& [name, draw] : steps) {
        SCOPED_TRACE(name);
        std::string expected;
        {
            const Canvas canvas(side, side);
            draw(canvas.context);
            // Takes off what the step may have left, such as a clip region, saved states, units
            // and origins, since all of these would change which pixels pixelsOf() reads.
            SelectClipRgn(canvas.context, 0);
            while (RestoreDC(canvas.context, -1)) {
            }
            SetMapMode(canvas.context, MM_TEXT);
            SetWindowOrgEx(canvas.context, 0, 0, nullptr);
            SetViewportOrgEx(canvas.context, 0, 0, nullptr);
            expected = pixelsOf(canvas);
        }
        // A step that drew nothing would pass all the comparisons below.
        ASSERT_NE(expected, std::string(expected.size(), '\xFF'));
        const HMETAFILE metafile = recorded(draw);
        // Compared as a bool, so that a failure doesn't print two strings of 12288 bytes.
        EXPECT_EQ(played(metafile) == expected, true);

        const std::string bytes = bytesOf(metafile);
        // Goes through plain bytes and back, as when a metafile is stored, and must lose nothing.
        const HMETAFILE copy = SetMetaFileBitsEx(static_cast<uint32_t>(bytes.size()), bytes.data());
        EXPECT_EQ(played(copy) == expected, true);

        const HDC again = CreateMetaFile(nullptr);   // a metafile within another
        EXPECT_TRUE(PlayMetaFile(again, copy));
        const HMETAFILE outer = CloseMetaFile(again);
        EXPECT_EQ(played(outer) == expected, true);
        for (const HMETAFILE made : {metafile, copy, outer}) EXPECT_TRUE(DeleteMetaFile(made));
    }
}

// Records have no shares of pixels: each becomes the one or the other.
TEST_F(Metafiles, KeepSignsAndIconsWithoutTheirSoftEdges) {
    const auto draw = [](HDC context) {
        const RECT box{4, 4, 20, 20}, other{24, 4, 40, 20};
        DrawFrameControl(context, &box, DFC_BUTTON, DFCS_BUTTONCHECK | DFCS_CHECKED);
        DrawFrameControl(context, &other, DFC_BUTTON, DFCS_BUTTONRADIO | DFCS_CHECKED);
        DrawIcon(context, 20, 24, platform::systemIcon(IDI_HAND));
    };
    const Canvas canvas(side, side);
    draw(canvas.context);
    const HMETAFILE metafile = recorded(draw);
    const std::string expected = pixelsOf(canvas), found = played(metafile);
    int32_t largest = 0;
    // The casts to uint8_t matter: where char is signed, 0xFF would count as -1 and the
    // differences would be wrong.
    for (size_t i = 0; i < expected.size(); ++i)
        largest = std::max(largest, std::abs(static_cast<uint8_t>(expected[i]) - static_cast<uint8_t>(found[i])));
    // A soft edge pixel that goes to the nearer side moves by half of 255 at most, and a little is
    // allowed for rounding. A sign missing or in the wrong place would differ by more.
    EXPECT_LE(largest, 129);
    DeleteMetaFile(metafile);
}

struct Listed {
    std::vector<uint16_t> functions;
    std::vector<std::string> records;
};

Listed listOf(HMETAFILE metafile) {
    Listed listed;
    // The callback must capture nothing to be a function pointer, so the list travels as the
    // number passed through EnumMetaFile.
    const auto add = [](HDC, HANDLETABLE*, const METARECORD* record, int32_t, intptr_t value) {
        auto& listed = *reinterpret_cast<Listed*>(value);
        listed.functions.push_back(record->function);
        // The size of a record counts 16-bit words and includes its own header, so twice the size
        // gives all its bytes.
        listed.records.emplace_back(reinterpret_cast<const char*>(record), record->size * 2);
        // Zero would end the enumeration here.
        return 1;
    };
    EXPECT_TRUE(EnumMetaFile(0, metafile, add, reinterpret_cast<intptr_t>(&listed)));
    return listed;
}

TEST_F(Metafiles, TellTheirRecords) {
    const HMETAFILE metafile = recorded([](HDC context) {
        SetWindowExtEx(context, 300, 200, nullptr);   // has no effect here, but where it is played
        const HICON icon = platform::systemIcon(IDI_HAND);
        DrawIcon(context, 4, 6, icon);
        platform::addComment(context, "IconOnly");
        const RECT box{0, 40, 64, 60};
        ExtTextOutA(context, 5, 40, ETO_CLIPPED, &box, "Label", 5, nullptr);
    });
    const Listed listed = listOf(metafile);
    // One record for each call, except that the icon takes two: its mask and then its picture.
    const std::vector<uint16_t> expected{0x020C, 0x0940, 0x0940, 0x0626, 0x0A32};
    ASSERT_EQ(listed.functions, expected);
    // The first 6 bytes are the size and the function. Parameters are stored last to first: 200 is
    // C8 00, then 300 is 2C 01.
    EXPECT_EQ(listed.records[0].substr(6), std::string("\xC8\0\x2C\1", 4));
    BITMAPINFOHEADER mask;
    // The bitmap header follows 6 bytes of record header and 16 of parameters. It is copied out
    // because it may not be aligned within the string.
    std::memcpy(&mask, &listed.records[1][22], sizeof mask);
    EXPECT_EQ(mask.width, 32);
    EXPECT_EQ(mask.bitCount, 1);
    // Two words, the second being the length 8, and then the text without a zero at its end.
    EXPECT_EQ(listed.records[3].substr(6), std::string("\x0F\0\x08\0IconOnly", 12));
    // Position, length, options and the clip rectangle take 16 bytes after the header. The five
    // letters are filled up to an even number, and no distances follow.
    EXPECT_EQ(listed.records[4].substr(22), std::string("Label\0", 6));

    METAHEADER header;
    const std::string bytes = bytesOf(metafile);
    std::memcpy(&header, bytes.data(), sizeof header);
    size_t largest = 0;
    for (const std::string& record : listed.records) largest = std::max(largest, record.size() / 2);
    // The header counts in 16-bit words as well, for the whole metafile and for its largest
    // record.
    EXPECT_EQ(header.size, bytes.size() / 2);
    EXPECT_EQ(header.maxRecord, largest);
    // Nothing recorded here creates a pen, brush or other object, so playing needs no table of
    // handles.
    EXPECT_EQ(header.objects, 0);
    DeleteMetaFile(metafile);
}

TEST_F(Metafiles, LeaveTheContextAndItsFrameAlone) {
    const HMETAFILE metafile = recorded([](HDC context) {
        // The metafile has saved nothing yet, so this must not take the state that the player
        // saved. The SaveDC after it is never restored, which playing has to make up for.
        RestoreDC(context, -1);
        SaveDC(context);
        selectAndForget(context, CreateSolidBrush(0x0000FF));
        SetMapMode(context, MM_TWIPS);
        SetMapMode(context, MM_TEXT);
        // Removes only a clip the metafile set itself. The player's 10..20 stays, so the rectangle
        // over the whole canvas shows only there.
        SelectClipRgn(context, 0);
        Rectangle(context, 0, 0, 64, 64);
    });
    {
        const Canvas canvas(side, side);
        SelectObject(canvas.context, GetStockObject(GRAY_BRUSH));
        SaveDC(canvas.context);
        IntersectClipRect(canvas.context, 10, 10, 20, 20);
        EXPECT_TRUE(PlayMetaFile(canvas.context, metafile));
        // Checked before RestoreDC, which would bring the grey brush back by itself and hide a
        // brush left selected by playing.
        EXPECT_EQ(SelectObject(canvas.context, GetStockObject(GRAY_BRUSH)), GetStockObject(GRAY_BRUSH));
        // Succeeds only if the player's saved state survived. It also takes off the clip, without
        // which pixel (25, 25) couldn't be read.
        EXPECT_TRUE(RestoreDC(canvas.context, 1));
        EXPECT_EQ(canvas.at(15, 15), 0x0000FFu);
        EXPECT_EQ(canvas.at(25, 25), 0xFFFFFFu);
    }
    DeleteMetaFile(metafile);
}

// Documents are kept so: beside a photograph the page takes few bytes, and no shade of the photograph is lost.
TEST_F(Metafiles, OfPagesWithPhotographsAreSmallAndExact) {
    constexpr SIZE page{700, 900};
    constexpr RECT photographs[] = {{230, 133, 430, 283}, {30, 640, 130, 720}};
    std::vector<uint32_t> pixels;
    for (int32_t y = 0; y < page.cy; ++y)
        for (int32_t x = 0; x < page.cx; ++x) {
            // Stands for lines of text: 8 rows of every 24, and 30 columns of every 40, in greys
            // that change every 10 pixels.
            const bool isText = y / 8 % 3 == 0 && x % 40 < 30;
            int32_t color = isText ? x / 10 % 16 * 0x111111 : 0xFFFFFF;
            for (const RECT& photograph : photographs)
                if (x >= photograph.left && x < photograph.right && y >= photograph.top && y < photograph.bottom)
                    color = x % 256 << 16 | y % 256 << 8 | (x + y) / 2 % 256;
            pixels.push_back(static_cast<uint32_t>(color));
        }
    const HMETAFILE metafile = platform::metafileOfPixels(pixels.data(), page);
    // The two photographs have 200 * 150 + 100 * 80 = 38000 pixels, or 114000 bytes at three each.
    // The limit leaves room for them but not for the whole page in 24 bits.
    EXPECT_LT(GetMetaFileBitsEx(metafile, 0, nullptr), 300'000u);   // of 1.9 million
    {
        const Canvas canvas(page.cx, page.cy);
        EXPECT_TRUE(PlayMetaFile(canvas.context, metafile));
        int32_t wrong = 0;
        for (int32_t y = 0; y < page.cy; ++y)
            for (int32_t x = 0; x < page.cx; ++x) {
                const uint32_t color = pixels[static_cast<size_t>(y) * page.cx + x];
                // The pixels have red in the high byte and COLORREF has it in the low one, so
                // 0x112233 has to be read back as 0x332211. Errors are counted, so that a bad page
                // gives one failure and not thousands.
                wrong += canvas.at(x, y) != ((color & 0xFF) << 16 | (color & 0xFF00) | color >> 16);
            }
        EXPECT_EQ(wrong, 0);
    }
    DeleteMetaFile(metafile);
}

TEST_F(Metafiles, GoWithTheClipboardThatHasThem) {
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, sizeof(METAFILEPICT));
    // A moveable block has no fixed address until it is locked, and it is unlocked again before
    // the clipboard gets it.
    auto* picture = static_cast<METAFILEPICT*>(GlobalLock(block));
    *picture = {MM_ANISOTROPIC, 1000, 1000, recorded([](HDC context) { LineTo(context, 5, 5); })};
    GlobalUnlock(block);
    ASSERT_TRUE(OpenClipboard(0));
    EXPECT_TRUE(EmptyClipboard());
    // From here the clipboard owns the block and the metafile in it, so the test deletes neither.
    // The EmptyClipboard that follows has to free both.
    EXPECT_EQ(SetClipboardData(CF_METAFILEPICT, block), block);
    EXPECT_TRUE(EmptyClipboard());
    CloseClipboard();
}

TEST_F(Metafiles, ThatAreCutPlayWhatIsThere) {
    const HMETAFILE metafile = recorded([](HDC context) {
        selectAndForget(context, CreateSolidBrush(0x0000FF));
        PatBlt(context, 0, 0, 20, 20, PATCOPY);
        PatBlt(context, 20, 0, 20, 20, PATCOPY);
    });
    const std::string bytes = bytesOf(metafile);
    // 17 bytes are one less than the header of a metafile, so nothing can be made of them.
    EXPECT_FALSE(SetMetaFileBitsEx(17, bytes.data()));
    // The record that ends a metafile has 6 bytes, so cutting 8 also takes 2 from the last PatBlt.
    // Such a metafile can still be made, but playing stops at the broken record and returns false:
    // the first square is there, the second isn't.
    const HMETAFILE cut = SetMetaFileBitsEx(static_cast<uint32_t>(bytes.size()) - 8, bytes.data());
    {
        const Canvas canvas(side, side);
        EXPECT_FALSE(PlayMetaFile(canvas.context, cut));
        EXPECT_EQ(canvas.at(5, 5), 0x0000FFu);
        EXPECT_EQ(canvas.at(25, 5), 0xFFFFFFu);
    }
    DeleteMetaFile(metafile);
    DeleteMetaFile(cut);
}

}   // namespace
