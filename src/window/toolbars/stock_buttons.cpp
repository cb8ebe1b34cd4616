/*
 * Draws toolbar buttons that are in no toolbar, into a new bitmap or straight onto a device
 * context, and loads the pictures of numbered buttons. An id first passes a table that gives some
 * ids the picture of another, and the resulting number is loaded as a bitmap or else as an icon.
 * Both ways of drawing fill a temporary item and paint it with the measures of the given set.
 * Pictures loaded for the drawing are deleted afterwards, one from the cache is released there,
 * and a caller's own bitmap is left alone.
 */
#include "window/toolbars/stock_buttons.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "controls/bitmap_colors.h"
#include "controls/pictures/picture.h"
#include "foundation/process/attach.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/pictures.h"
#include "toolkit/window.h"
#include "window/pictures/resource_cache.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;

namespace {

constexpr int32_t picture_size = 16;
constexpr uint16_t first_with_arrow = 700, last_with_arrow = 819;

// Ids whose picture is that of another one. The first row with an id counts.
struct SharedPicture {
    uint16_t id, bitmap;
};
constexpr SharedPicture shared_pictures[] = {
    {720, 1450},  {722, 1450},  {724, 1420},  {726, 1392},  {736, 1392},  {738, 1676},  {728, 1760},  {730, 1760},
    {732, 1774},  {734, 1812},  {1066, 1684}, {1078, 1278}, {1280, 1000}, {1282, 1002}, {1284, 1004}, {1286, 1022},
    {1288, 1014}, {1310, 1018}, {1312, 1414}, {1314, 1030}, {1320, 1016}, {1424, 1006}, {1426, 1022}, {1428, 1024},
    {1430, 1034}, {1434, 1014}, {1612, 1324}, {1758, 2492}, {1794, 1064}, {1814, 1746}, {1930, 2570}, {1932, 1274},
    {2008, 1032}, {2124, 1552}, {2126, 1738}, {2138, 1006}, {2146, 1414}, {2148, 1684}, {2150, 2144}, {2154, 1680},
    {2162, 1266}, {2174, 1014}, {2176, 1064}, {2296, 1016}, {2302, 2288}, {2304, 1450}, {2306, 2300}, {2308, 1452},
    {2310, 1438}, {2312, 2290}, {2314, 1450}, {2316, 2300}, {2318, 1452}, {2320, 1438}, {2322, 2290}, {2346, 1290},
    {2350, 2472}, {2010, 1746}, {2014, 1616}, {2016, 1438}, {2018, 2018}, {2020, 2290}, {2022, 2290}, {2012, 1934},
    {1108, 1450}, {1110, 2300}, {800, 1392},
};

const char* nameOf(uint32_t number) {
    return platform::atomName(static_cast<uint16_t>(number));
}

// A bitmap has its colours mapped to the system's, while the icon tried next is drawn on the
// button face colour. The callers in this file that draw with the result delete it themselves.
HBITMAP loadNumber(const FN_TOOLSET& set, uint32_t number) {
    const HBITMAP bitmap = LoadBitmapA(process::libraryModule(), nameOf(number));
    if (bitmap) shBitmapColorMap3D(set.context, nullptr, bitmap);
    if (bitmap) return bitmap;
    return platform::bitmapOfIcon(process::libraryModule(), nameOf(number), picture_size, picture_size,
                                  GetSysColor(COLOR_BTNFACE));
}

// Draws a button that is in no bar, where `place` begins.
void paintButton(const FN_TOOLSET& set, FN_TOOLITEM& item, HDC context, int32_t x, int32_t y) {
    item.place = {x, y, x + set.measures.buttonWidth, y + set.measures.buttonHeight};
    paintItem(set, item, context);
}

}   // namespace

HBITMAP stock_buttons::load(const FN_TOOLSET& set, HWND owner, uint16_t id) {
    constexpr uint32_t ask_for_picture = WM_USER + 30, about_toolbars = 18;
    if (owner && IsWindow(owner))
        if (const intptr_t chosen = SendMessageA(owner, ask_for_picture, about_toolbars, id))
            return loadNumber(set, static_cast<uint16_t>(chosen));
    return loadNumber(set, FN_ToolItemMap(id));
}

uint32_t FN_ToolItemMap(uint32_t id) {
    // Only the low 16 bits are looked up and replaced, and the high ones are kept. 720 gives 1450,
    // and 0x10000 + 720 gives 0x10000 + 1450.
    const auto* row = std::ranges::find(shared_pictures, static_cast<uint16_t>(id), &SharedPicture::id);
    return row == std::end(shared_pictures) ? id : (id & 0xFFFF0000) | row->bitmap;
}

HBITMAP FN_ToolItemGetBitmap(FN_TOOLSET* set, uint16_t id, const char* text, HBITMAP given) {
    return withinMemory(0u, [&]() -> HBITMAP {
        if (!set) return 0;
        // An odd id means the pressed form of the even one below it. 721 is drawn pressed with id
        // 720, which lies in the range with an arrow and takes picture 1450. The separator's id is
        // left out of this and gets no picture.
        const bool isPressed = id != separator_id && id & 1;
        if (isPressed) --id;
        FN_TOOLITEM item;
        item.id = 1;   // not a separator, whose button is empty
        item.text = text ? text : "";
        if (isPressed) item.state = tool_pressed;
        const bool hasArrow = id >= first_with_arrow && id <= last_with_arrow;
        if (hasArrow) item.kind = ToolKind::drop_down, item.hasArrow = true;
        if (id != separator_id) item.picture = given ? given : loadNumber(*set, FN_ToolItemMap(id));

        const ToolMeasures& m = set->measures;
        const int32_t width = m.buttonWidth + (hasArrow ? m.arrowWidth : 0);
        const HBITMAP bitmap = CreateCompatibleBitmap(platform::WindowContext(0), width, m.buttonHeight);
        paintButton(*set, item, platform::OnBitmap(bitmap), 0, 0);
        // A bitmap passed in by the caller remains the caller's.
        if (item.picture && !given) DeleteObject(item.picture);
        return bitmap;
    });
}

void FN_ToolItemDrawStock(FN_TOOLSET* set, HDC context, int32_t x, int32_t y, const char* name) {
    withSet(set, [&](const ToolSet&) {
        if (!name) return;
        // Texts are switched off and the set measured again, so the button gets its size without
        // text. The old flags and measures come back at the end, which is why nothing may return
        // in between.
        const uint32_t flags = std::exchange(set->flags, set->flags & ~set_texts);
        measure(*set);
        FN_TOOLITEM item;
        item.id = 1;
        bool isOfCache = false;
        // A name with an exclamation mark is looked up among the numbered pictures; other names
        // are loaded as pictures by the toolkit.
        if (std::strchr(name, '!')) {
            if (const uint32_t number = FN_ResGetBitmapID(name)) item.picture = loadNumber(*set, number);
        } else {
            OS_PICTURE picture{};
            if (osLoadPicture(set->context, nullptr, context, name, &picture, nullptr, nullptr)) {
                item.picture = picture.bitmap;
                if (picture.flags & picture_has_transparent_color)
                    item.transparency = (picture.transparentColor & 0xFFFFFF) | transparent_picture;
                // Palette, bits and header are done with once the bitmap is taken over, but the
                // bitmap itself is needed until the button is painted.
                if (picture.palette) DeleteObject(picture.palette);
                kzstg_fee(set->context, picture.bits);
                kzstg_fee(set->context, picture.header);
            } else if (set->session) {
                item.picture = FN_ResCreateBitmap3D(set->session, set->notified, "NotFound!");
                // Remembered because a picture from the cache must be released there and not
                // deleted.
                isOfCache = true;
            }
        }
        paintButton(*set, item, context, x, y);
        if (isOfCache)
            releasePicture(*set, item.picture);
        else if (item.picture)
            DeleteObject(item.picture);
        set->flags = flags;
        measure(*set);
    });
}

int32_t FN_ToolItemListStock(FN_TOOLSET*, HWND window, uint32_t message) {
    uint32_t row = 0;
    // Each name is sent and handled before the next is fetched, and the first row without a name
    // ends the list.
    while (const char* name = FN_ResGetBitmapName(row++))
        SendMessageA(window, message, 0, reinterpret_cast<intptr_t>(name));
    return static_cast<int32_t>(row);
}
