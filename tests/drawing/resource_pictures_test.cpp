// Pictures that the build has packed, those of the system, and what the system tells about its frames.

#include <fstream>

#include "canvas.h"
#include "platform/resources.h"
#include "platform/testing.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/parameters.h"
#include "toolkit/pictures.h"
#include "toolkit/window.h"

using platform::atomName;

namespace {

// Must not be null: with a null module the loaders below look among the system's pictures instead.
const HMODULE module = reinterpret_cast<HMODULE>(uintptr_t{0x1000});   // any: only one has resources

// Reads the bottom right pixel, so a picture smaller than the canvas leaves the background there
// and the colour does not match.
COLORREF colorOf(HICON icon, int32_t size) {
    const Canvas canvas(size, size);
    DrawIcon(canvas.context, 0, 0, icon);
    return canvas.at(size - 1, size - 1);
}

// Takes over the bitmap and deletes it, so that a loader's result can be passed in directly.
std::string rowOf(HBITMAP bitmap, int32_t width) {
    const Canvas canvas(width, 1);
    const HDC source = CreateCompatibleDC(0);
    const HGDIOBJ before = SelectObject(source, bitmap);
    BitBlt(canvas.context, 0, 0, width, 1, source, 0, 0, SRCCOPY);
    // A bitmap cannot be deleted while a context holds it, so the former one goes back first.
    SelectObject(source, before);
    DeleteDC(source);
    DeleteObject(bitmap);
    return canvas.text();
}

}   // namespace

TEST(ResourcePictures, AreFoundByKindAndNumber) {
    EXPECT_EQ(rowOf(LoadBitmapA(module, atomName(7)), 4), "r.#.\n");
    EXPECT_EQ(rowOf(LoadBitmapA(module, "#7"), 4), "r.#.\n");
    for (const char* const missing : {atomName(8), "seven", ""}) {
        EXPECT_EQ(LoadBitmapA(module, missing), 0u);
        // Read right after the failed load, before another call can replace the error.
        EXPECT_EQ(GetLastError(), ERROR_RESOURCE_NAME_NOT_FOUND);
    }

    // The two sizes of icon 9 differ in colour, blue at 32 and green at 16, so the colour tells
    // which image was chosen.
    const HICON icon = LoadIconA(module, atomName(9)), small = LoadIconA(module, atomName(9), 16, 16);
    EXPECT_EQ(colorOf(icon, 32), RGB(0, 0, 255));
    EXPECT_EQ(colorOf(small, 16), RGB(0, 255, 0));
    const HCURSOR cursor = LoadCursorA(module, atomName(9));
    ICONINFO info;
    GetIconInfo(cursor, &info);
    EXPECT_FALSE(info.isIcon);
    EXPECT_EQ(info.hotX, 3u);
    // GetIconInfo makes new bitmaps for mask and colour, which belong to the caller.
    for (const HBITMAP each : {info.mask, info.color}) DeleteObject(each);
    for (const HICON each : {icon, small, cursor}) DestroyIcon(each);
}

TEST(ResourcePictures, OfTheSystemNeedNoModule) {
    // Equal handles mean that these are the platform's own shared pictures, so they are not
    // destroyed here.
    EXPECT_EQ(LoadCursorA(nullptr, atomName(IDC_WAIT)), platform::systemCursor(IDC_WAIT));
    EXPECT_EQ(LoadIconA(nullptr, atomName(IDI_HAND)), platform::systemIcon(IDI_HAND));
    for (const uint32_t number : {OBM_COMBO, OBM_UPARROW, OBM_DNARROWD, OBM_LFARROW, OBM_RGARROWD, OBM_SIZE}) {
        const HBITMAP bitmap = LoadBitmapA(nullptr, atomName(static_cast<uint16_t>(number)));
        BITMAP measures{};
        GetObjectA(bitmap, sizeof measures, &measures);
        EXPECT_EQ(measures.width, number == OBM_COMBO ? 7 : 16) << number;
        DeleteObject(bitmap);
    }
    EXPECT_EQ(LoadBitmapA(nullptr, atomName(1)), 0u);
}

TEST(ResourcePictures, PointersComeFromFilesToo) {
    const testing_platform::TemporaryFolder folder;
    const std::string file = folder.path() + "/hand.cur";
    const auto bytes = platform::findResource(platform::cursor_resource, 9u);
    // The stream is a temporary that ends with this statement, which closes the file before it is
    // loaded.
    std::ofstream(file, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<long>(bytes.size()));
    const HCURSOR cursor = LoadCursorFromFileA(file.c_str());
    EXPECT_TRUE(cursor);
    DestroyCursor(cursor);
    EXPECT_EQ(LoadCursorFromFileA((file + "x").c_str()), 0u);
}

TEST(SystemParameters, TellFontsAndMeasures) {
    NONCLIENTMETRICSA metrics;
    ASSERT_TRUE(SystemParametersInfoA(SPI_GETNONCLIENTMETRICS, sizeof metrics, &metrics, 0));
    EXPECT_EQ(metrics.scrollWidth, GetSystemMetrics(SM_CXVSCROLL));
    EXPECT_LT(metrics.statusFont.height, 0);
    EXPECT_STRNE(metrics.statusFont.face, "");
    // The argument still has the right size; the one inside the structure no longer does, and that
    // is enough to be refused.
    metrics.size = 300;
    EXPECT_FALSE(SystemParametersInfoA(SPI_GETNONCLIENTMETRICS, sizeof metrics, &metrics, 0));
    RECT work;
    uint32_t lines = 0;
    EXPECT_TRUE(SystemParametersInfoA(SPI_GETWORKAREA, 0, &work, 0));
    EXPECT_EQ(work, platform::workArea());
    EXPECT_TRUE(SystemParametersInfoA(SPI_GETWHEELSCROLLLINES, 0, &lines, 0));
    EXPECT_EQ(lines, 3u);
    EXPECT_FALSE(SystemParametersInfoA(1, 0, &lines, 0));
}
