// Pictures as bytes: every depth, both headers, packed ones, cut ones; palettes; icons and cursors.

#include <cstring>
#include <set>
#include <vector>

#include "canvas.h"
#include "toolkit/window.h"

namespace {

constexpr COLORREF red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000, yellow = 0x00FFFF;

std::string bytes(std::initializer_list<int> values) {
    return std::string(values.begin(), values.end());
}

template <class Record>
std::string bytesOf(const Record& record) {
    return std::string(reinterpret_cast<const char*>(&record), sizeof record);
}

BITMAPINFOHEADER header(int32_t width, int32_t height, uint16_t bits, uint32_t compression = BI_RGB) {
    return {sizeof(BITMAPINFOHEADER), width, height, 1, bits, compression, 0, 0, 0, 0, 0};
}

std::string file(const std::string& head, const std::string& pixels) {
    const auto offset = static_cast<uint32_t>(sizeof(BITMAPFILEHEADER) + head.size());
    return bytesOf(BITMAPFILEHEADER{0x4D42, static_cast<uint32_t>(offset + pixels.size()), {}, offset}) + head + pixels;
}

std::string textOf(HBITMAP bitmap) {
    BITMAP measures{};
    GetObjectA(bitmap, sizeof measures, &measures);
    Canvas canvas(std::max(1, measures.width), std::max(1, measures.height));
    const HDC context = CreateCompatibleDC(0);
    const HGDIOBJ before = SelectObject(context, bitmap);
    BitBlt(canvas.context, 0, 0, measures.width, measures.height, context, 0, 0, SRCCOPY);
    SelectObject(context, before);
    DeleteDC(context);
    return canvas.text();
}

// Black, red, green, yellow, then unused ones.
std::string colors(size_t count, bool old = false) {
    const std::string first[] = {bytes({0, 0, 0}), bytes({0, 0, 255}), bytes({0, 255, 0}), bytes({0, 255, 255})};
    std::string table;
    for (size_t i = 0; i < count; ++i)
        table += (i < 4 ? first[i] : bytes({9, 9, 9})) + (old ? "" : std::string(1, '\0'));
    return table;
}

struct FileCase {
    const char* name;
    std::string contents;
    const char* expected;   // three by two pixels
};

const std::string masks = bytesOf(std::array<uint32_t, 3>{0xF800, 0x07E0, 0x001F});
const FileCase file_cases[] = {
    {"1 bit", file(bytesOf(header(3, 2, 1)) + colors(2), bytes({0x40, 0, 0, 0, 0xA0, 0, 0, 0})), "r#r\n#r#\n"},
    {"4 bits", file(bytesOf(header(3, 2, 4)) + colors(16), bytes({0x01, 0x20, 0, 0, 0x33, 0x10, 0, 0})), "yyr\n#rg\n"},
    {"8 bits, from the top", file(bytesOf(header(3, -2, 8)) + colors(256), bytes({0, 1, 2, 0, 3, 3, 1, 0})),
     "#rg\nyyr\n"},
    {"8 bits, older header",
     file(bytesOf(BITMAPCOREHEADER{12, 3, 2, 1, 8}) + colors(256, true), bytes({0, 1, 2, 0, 3, 3, 1, 0})),
     "yyr\n#rg\n"},
    {"16 bits", file(bytesOf(header(3, 1, 16)), bytes({0, 0x7C, 0xE0, 3, 0x1F, 0, 0, 0})), "rgb\n"},
    {"16 bits with masks",
     file(bytesOf(header(3, 1, 16, BI_BITFIELDS)) + masks, bytes({0, 0xF8, 0xE0, 7, 0x1F, 0, 0, 0})), "rgb\n"},
    {"24 bits", file(bytesOf(header(2, 1, 24)), bytes({0, 0, 255, 255, 0, 0, 0, 0})), "rb\n"},
    {"32 bits", file(bytesOf(header(2, 1, 32)), bytes({0, 0, 255, 7, 255, 0, 0, 9})), "rb\n"},
    {"packed 8 bits",
     file(bytesOf(header(5, 2, 8, BI_RLE8)) + colors(256),
          bytes({2, 1, 0, 3, 2, 3, 2, 0, 0, 0, 0, 2, 3, 0, 2, 1, 0, 1})),
     "###rr\nrrgyg\n"},
    {"packed 4 bits",
     file(bytesOf(header(5, 2, 4, BI_RLE4)) + colors(16), bytes({5, 0x12, 0, 0, 0, 5, 0x33, 0x12, 0x10, 0, 0, 1})),
     "yyrgr\nrgrgr\n"},
};

TEST(BitmapFiles, OfAllFormsAreRead) {
    for (const FileCase& each : file_cases) {
        const HBITMAP bitmap = platform::readBitmap(each.contents.data(), each.contents.size());
        EXPECT_EQ(textOf(bitmap), each.expected) << each.name;
        DeleteObject(bitmap);
        // Without its last byte that counts, or with any shorter length, it is an error.
        const size_t enough = each.contents.size() - (std::string(each.name).starts_with("packed") ? 2 : 0);
        for (size_t size = 0; size < enough; ++size)
            ASSERT_EQ(platform::readBitmap(std::string(each.contents, 0, size).data(), size), 0u)
                << each.name << ", " << size;
    }
}

TEST(BitmapFiles, ThatLieAboutTheirSizeAreErrors) {
    const BITMAPINFOHEADER lies[] = {
        header(0, 5, 24),          header(-4, 5, 24), header(32767, 32767, 24),        header(5, INT32_MIN, 8),
        header(0x7FFFFFFF, 1, 32), header(5, 5, 7),   header(32767, 32767, 8, BI_RLE8)};
    for (const BITMAPINFOHEADER& lie : lies) {
        const std::string contents = file(bytesOf(lie) + colors(256), std::string(500, '\1'));
        EXPECT_EQ(platform::readBitmap(contents.data(), contents.size()), 0u);
    }
    BITMAPINFOHEADER tooMany = header(2, 2, 8);
    tooMany.colorsUsed = 0x40000001;
    const std::string contents = file(bytesOf(tooMany) + colors(256), std::string(8, '\0'));
    EXPECT_EQ(platform::readBitmap(contents.data(), contents.size()), 0u);
}

// Controls read a bitmap with sixteen colours, change some of them, and write it back.
TEST(DeviceIndependentBits, ComeBackWithTheirOwnColors) {
    constexpr COLORREF light = 0xDFDFDF;   // not one of the usual sixteen
    Canvas canvas(5, 3, light);
    SetPixel(canvas.context, 1, 0, 0xC0C0C0);
    SetPixel(canvas.context, 2, 2, 0x808080);
    struct {
        BITMAPINFOHEADER header;
        uint32_t colors[16];
    } info{header(5, 3, 4), {}};
    std::vector<uint8_t> rows(12);
    ASSERT_EQ(GetDIBits(canvas.bitmap, rows.data(), &info.header), 3);
    EXPECT_EQ(info.colors[7], 0xC0C0C0u);   // at its usual place
    EXPECT_EQ(rows[8], 0xF7 - 0x10 * (15 - (rows[0] >> 4)));
    for (uint32_t& color : info.colors) color = color == light ? 0x00FF00 : color == 0x808080 ? 0xFF0000 : color;
    ASSERT_EQ(SetDIBits(canvas.bitmap, rows.data(), &info), 3);
    EXPECT_EQ(canvas.text(), "g?ggg\nggggg\nggrgg\n");
}

TEST(DeviceIndependentBits, AreDrawnInParts) {
    Canvas canvas(4, 4);
    const BITMAPINFOHEADER info = header(2, 3, 32);
    const uint32_t pixels[] = {0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00, 0x000000, 0xFF0000};   // from the bottom
    EXPECT_EQ(SetDIBitsToDevice(canvas.context, 1, 1, 2, 2, 0, 0, 0, 3, pixels, &info, DIB_RGB_COLORS), 3);
    EXPECT_EQ(canvas.text(), "....\n.by.\n.rg.\n....\n");
    EXPECT_EQ(StretchDIBits(canvas.context, 0, 0, 4, 2, 0, 2, 2, 1, pixels, &info, DIB_RGB_COLORS, SRCCOPY), 3);
    EXPECT_EQ(canvas.text(), "##rr\n##rr\n.rg.\n....\n");
}

TEST(Bitmaps, GiveAndTakeTheirOwnBytes) {
    const uint8_t rows[] = {0xA0, 0x00, 0x40, 0x00};
    const HBITMAP mono = CreateBitmap(3, 2, 1, 1, rows);
    EXPECT_EQ(textOf(mono), ".#.\n#.#\n");
    uint8_t back[4] = {9, 9, 9, 9};
    EXPECT_EQ(GetBitmapBits(mono, 4, back), 4);
    EXPECT_EQ(std::memcmp(rows, back, 4), 0);
    DeleteObject(mono);
    EXPECT_EQ(CreateBitmap(0, 4, 1, 1, nullptr), 0u);
    EXPECT_EQ(CreateBitmap(40000, 4, 1, 24, nullptr), 0u);
    EXPECT_EQ(CreateBitmap(4, 4, 1, 5, nullptr), 0u);
}

TEST(Bitmaps, AreCopiedInAnotherSize) {
    const uint8_t rows[] = {0x40, 0, 0x80, 0};
    const HBITMAP mono = CreateBitmap(2, 2, 1, 1, rows), wide = CopyImage(mono, 4);
    EXPECT_EQ(textOf(wide), "##..\n..##\n");
    BITMAP measures;
    GetObjectA(wide, sizeof measures, &measures);
    EXPECT_EQ(measures.bitsPerPixel, 1);
    DeleteObject(mono);
    DeleteObject(wide);
}

// Programs cut single boxes out of the strip.
TEST(Bitmaps, OfTheSystemHoldItsCheckBoxes) {
    const HBITMAP strip = platform::systemBitmap(OBM_CHECKBOXES);
    BITMAP measures;
    GetObjectA(strip, sizeof measures, &measures);
    const int32_t width = measures.width / 4, height = measures.height / 3;
    const HDC context = CreateCompatibleDC(0);
    const HGDIOBJ before = SelectObject(context, strip);
    std::set<std::vector<COLORREF>> different;   // but for the pressed and checked ones
    for (int32_t row = 0; row < 3; ++row)
        for (int32_t column = 0; column < 3; ++column) {
            std::vector<COLORREF> box;
            for (int32_t i = 0; i < width * height; ++i)
                box.push_back(GetPixel(context, column * width + i % width, row * height + i / width));
            different.insert(box);
        }
    EXPECT_GE(different.size(), 7u);   // boxes with a third state look like others until they are checked
    EXPECT_EQ(GetPixel(context, width / 2, height / 2), GetSysColor(COLOR_WINDOW));
    SelectObject(context, before);
    DeleteDC(context);
    DeleteObject(strip);
}

TEST(Palettes, NameColors) {
    const PALETTEENTRY entries[] = {{255, 0, 0, 0}, {0, 255, 0, 0}, {10, 10, 10, 0}};
    const HPALETTE palette = CreatePalette(entries, 3);
    Canvas canvas(2, 1);
    const HPALETTE before = SelectPalette(canvas.context, palette, 0);
    SetPixel(canvas.context, 0, 0, PALETTEINDEX(1));
    EXPECT_EQ(canvas.at(0, 0), green);
    struct {
        BITMAPINFOHEADER header;
        uint16_t indexes[2];
    } info{header(2, 1, 1), {1, 0}};
    const uint8_t row[] = {0x40, 0, 0, 0};
    SetDIBitsToDevice(canvas.context, 0, 0, 2, 1, 0, 0, 0, 1, row, &info, DIB_PAL_COLORS);
    EXPECT_EQ(canvas.text(), "gr\n");
    SelectPalette(canvas.context, before, 0);
    DeleteObject(palette);
}

// ---- icons ----------------------------------------------------------------------------------------------------

// Three pixels: one that stays, one that is red, one that is turned over.
TEST(Icons, KeepCoverAndInvert) {
    const uint8_t mask[] = {0xA0, 0}, pixels[] = {0, 0, 0, 0, 0, 255, 255, 255, 255, 0};
    ICONINFO info{1, 0, 0, CreateBitmap(3, 1, 1, 1, mask), CreateBitmap(3, 1, 1, 24, pixels)};
    const HICON icon = CreateIconIndirect(&info);
    for (const HGDIOBJ made : {info.mask, info.color}) DeleteObject(made);
    Canvas canvas(4, 1, yellow);
    EXPECT_EQ(DrawIcon(canvas.context, 0, 0, icon), 1);
    EXPECT_EQ(canvas.text(), "yrby\n");

    ASSERT_EQ(GetIconInfo(icon, &info), 1);
    const HICON copy = CreateIconIndirect(&info);
    DeleteObject(info.mask);
    DeleteObject(info.color);
    PatBlt(canvas.context, 0, 0, 4, 1, BLACKNESS);
    DrawIcon(canvas.context, 0, 0, copy, 4, 1);
    EXPECT_EQ(canvas.text(), "#rr.\n");
    EXPECT_EQ(DestroyIcon(icon), 1);
    EXPECT_EQ(DestroyIcon(icon), 0);
    DestroyIcon(copy);
}

std::string iconFile(uint16_t type, const std::vector<std::string>& pictures, const std::vector<uint8_t>& sides) {
    std::string directory = bytesOf(std::array<uint16_t, 3>{0, type, static_cast<uint16_t>(pictures.size())}), rest;
    for (size_t i = 0; i < pictures.size(); ++i) {
        const auto offset = static_cast<uint32_t>(6 + 16 * pictures.size() + rest.size());
        directory += bytes({sides[i], sides[i], 0, 0, 1, 0, 2, 0}) +
                     bytesOf(std::array<uint32_t, 2>{static_cast<uint32_t>(pictures[i].size()), offset});
        rest += pictures[i];
    }
    return directory + rest;
}

TEST(Icons, AreReadInTheBestSize) {
    const std::string small = bytesOf(header(1, 2, 24)) + bytes({0, 0, 255, 0}) + std::string(4, '\0'),
                      large = bytesOf(header(2, 4, 32)) + bytes({255, 0, 0, 255, 0, 255, 0, 255}) +
                              std::string(8, '\0') + std::string(8, '\0');
    const std::string contents = iconFile(2, {small, large}, {1, 2});
    Canvas canvas(2, 2);
    const HICON one = platform::readIcon(contents.data(), contents.size(), 1, 1);
    DrawIcon(canvas.context, 0, 0, one);
    EXPECT_EQ(canvas.text(), "r.\n..\n");
    const HICON two = platform::readIcon(contents.data(), contents.size(), 2, 2);
    DrawIcon(canvas.context, 0, 0, two);   // its upper pixels cover nothing
    EXPECT_EQ(canvas.text(), "r.\nbg\n");
    ICONINFO info;
    GetIconInfo(two, &info);
    EXPECT_EQ(info.isIcon, 0);
    EXPECT_EQ(info.hotY, 2u);
    for (const HGDIOBJ made : {info.mask, info.color}) DeleteObject(made);
    DestroyIcon(one);
    DestroyIcon(two);
    const std::string only = iconFile(1, {small}, {1});
    for (size_t size = 0; size < only.size(); ++size)
        EXPECT_EQ(platform::readIcon(std::string(only, 0, size).data(), size), 0u) << size;
}

TEST(Icons, OfMovingPointersShowTheirFirstPicture) {
    const std::string first =
        iconFile(2, {bytesOf(header(1, 2, 24)) + bytes({0, 0, 255, 0}) + std::string(4, '\0')}, {1});
    const auto piece = [](const char* name, const std::string& contents) {
        return name + bytesOf(static_cast<uint32_t>(contents.size())) + contents +
               std::string(contents.size() & 1, '\0');
    };
    const std::string file =
        piece("RIFF", "ACON" + piece("anih", std::string(35, 'x')) + piece("LIST", "fram" + piece("icon", first)));
    const HCURSOR cursor = platform::readIcon(file.data(), file.size());
    const HCURSOR copy = CopyIcon(cursor);
    DestroyCursor(cursor);
    Canvas canvas(2, 1);
    EXPECT_EQ(DrawIcon(canvas.context, 0, 0, copy), 1);
    EXPECT_EQ(canvas.text(), "r.\n");
    DestroyCursor(copy);
    for (size_t size = 0; size < file.size(); ++size)
        EXPECT_EQ(platform::readIcon(std::string(file, 0, size).data(), size), 0u) << size;
}

TEST(Icons, OfTheSystemStay) {
    const HICON icon = platform::systemIcon(IDI_HAND);
    EXPECT_EQ(icon, platform::systemIcon(IDI_HAND));
    DestroyIcon(icon);
    Canvas canvas(32, 32);
    EXPECT_EQ(DrawIcon(canvas.context, 0, 0, icon), 1);
    EXPECT_EQ(canvas.at(0, 0), 0xFFFFFFu);
    EXPECT_GT(canvas.at(16, 4) & 0xFF, 150u);   // red
    EXPECT_LT(canvas.at(16, 4) >> 8 & 0xFF, 100u);
    EXPECT_EQ(platform::systemIcon(1), 0u);
    EXPECT_NE(platform::systemCursor(32512), platform::systemIcon(32512));
}

}   // namespace
