#include "controls/dialog_helpers.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "controls/fonts/fonts.h"
#include "foundation/files/settings.h"
#include "platform/global.h"
#include "platform/lasting.h"
#include "platform/list_controls.h"
#include "platform/message.h"
#include "platform/parameters.h"
#include "platform/within_memory.h"

namespace {

constexpr char property[] = "shPROP";
constexpr int32_t custom_colors = 16;
constexpr COLORREF custom_color = 0x01000000;   // the mark of one

struct CustomColors {
    COLORREF colors[custom_colors];
    CustomColors() {
        for (int32_t i = 0; i < custom_colors; ++i) {
            char value[20] = "";
            OS_UtilGetProfStr("colors", keyOf(i).c_str(), "16777215", value, sizeof value);
            colors[i] = (static_cast<COLORREF>(std::strtoul(value, nullptr, 10)) & 0xFFFFFF) | custom_color;
        }
    }
    static std::string keyOf(int32_t place) { return "color" + std::to_string(place + 1); }
};

// The bitmap with sixteen colours, which may be exchanged.
template <class Exchange>
void recolor(HBITMAP bitmap, Exchange exchange) {
    withinMemory(0, [&] {
        BITMAP measures{};
        if (!GetObjectA(bitmap, sizeof measures, &measures)) return 0;
        struct {
            BITMAPINFOHEADER header;
            uint8_t colors[16][4];   // blue, green, red
        } info{{sizeof(BITMAPINFOHEADER), measures.width, measures.height, 1, 4, BI_RGB, 0, 0, 0, 0, 0}, {}};
        const auto rows = static_cast<uint32_t>(measures.height);
        std::vector<uint8_t> pixels(static_cast<size_t>((measures.width * 4 + 31) / 32 * 4) * rows);
        const HDC screen = GetDC(0);
        GetDIBits(screen, bitmap, 0, rows, pixels.data(), &info, DIB_RGB_COLORS);
        for (int32_t i = 0; i < 16; ++i) {
            uint8_t* color = info.colors[i];
            const COLORREF changed = exchange(i, RGB(color[2], color[1], color[0]));
            color[0] = static_cast<uint8_t>(changed >> 16);
            color[1] = static_cast<uint8_t>(changed >> 8);
            color[2] = static_cast<uint8_t>(changed);
        }
        SetDIBits(screen, bitmap, 0, rows, pixels.data(), &info, DIB_RGB_COLORS);
        ReleaseDC(0, screen);
        return 0;
    });
}

int32_t find(HWND control, uint32_t message, const char* text) {
    return static_cast<int32_t>(
        SendMessageA(control, message, static_cast<uintptr_t>(-1), reinterpret_cast<intptr_t>(text)));
}

}   // namespace

void shCenterWindow(HWND window) {
    RECT area{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)}, box{};
    SystemParametersInfoA(SPI_GETWORKAREA, 0, &area, 0);
    GetWindowRect(window, &box);
    const bool isLow = box.height() * 4 < area.height() * 3;
    const int32_t top = isLow ? area.height() / 3 - box.height() / 4 : (area.height() - box.height()) / 2;
    SetWindowPos(window, 0, area.left + (area.width() - box.width()) / 2, area.top + top, 0, 0,
                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

int32_t shIsThereAPrinter() {
    const HDC printer = shGetPrinterDC(nullptr);
    if (printer) DeleteDC(printer);
    return printer != 0;
}

void* shPropSet(HWND window, void* record) {
    HGLOBAL block = GetPropA(window, property);
    if (!block) block = GlobalAlloc(GMEM_MOVEABLE, sizeof record);
    if (void* room = GlobalLock(block)) {
        std::memcpy(room, &record, sizeof record);
        GlobalUnlock(block);
    }
    SetPropA(window, property, block);
    return record;
}
void* shPropGet(HWND window) {
    const HGLOBAL block = GetPropA(window, property);
    void* record = nullptr;
    if (const void* room = block ? GlobalLock(block) : nullptr) {
        std::memcpy(&record, room, sizeof record);
        GlobalUnlock(block);
    }
    return record;
}
void shPropRelease(HWND window, uint32_t message) {
    if (message != WM_NCDESTROY) return;
    if (const HGLOBAL block = RemovePropA(window, property)) GlobalFree(block);
}

COLORREF shGetCustomColor(int32_t place) {
    return withinMemory(COLORREF{0xFFFFFF}, [&] {
        return platform::lasting<CustomColors>().colors[std::clamp(place, 0, custom_colors - 1)] & 0xFFFFFF;
    });
}
int32_t shSetCustomColor(int32_t place, COLORREF color) {
    return withinMemory(0, [&] {
        if (place < 0 || place >= custom_colors) return 0;
        platform::lasting<CustomColors>().colors[place] = (color & 0xFFFFFF) | custom_color;
        return OS_UtilPutProfStr("colors", CustomColors::keyOf(place).c_str(),
                                 std::to_string(color & 0xFFFFFF).c_str());
    });
}

void shBitmapColorSet(STG_CONTEXT*, STG_POOL*, HBITMAP bitmap, int32_t index, COLORREF color) {
    recolor(bitmap, [&](int32_t place, COLORREF old) { return place == index ? color : old; });
}
void shBitmapColor(STG_CONTEXT* context, STG_POOL* pool, HBITMAP bitmap, int32_t index, int32_t systemColor) {
    shBitmapColorSet(context, pool, bitmap, index, GetSysColor(systemColor));
}
void shBitmapColorMap(STG_CONTEXT*, STG_POOL*, HBITMAP bitmap, const COLORREF* from, const COLORREF* to,
                      int32_t count) {
    recolor(bitmap, [&](int32_t, COLORREF color) {
        for (int32_t i = 0; i < count; ++i)
            if (color == from[i]) color = to[i];
        return color;
    });
}
void shBitmapColorMap3D(STG_CONTEXT* context, STG_POOL* pool, HBITMAP bitmap) {
    const COLORREF from[] = {0x808080, 0xC0C0C0, 0xDFDFDF},
                   to[] = {GetSysColor(COLOR_BTNSHADOW), GetSysColor(COLOR_BTNFACE), GetSysColor(COLOR_BTNHIGHLIGHT)};
    shBitmapColorMap(context, pool, bitmap, from, to, 3);
}

int32_t shIsStringInDDLB(HWND combo, const char* text, int32_t, int32_t) {
    return find(combo, CB_FINDSTRINGEXACT, text);
}
int32_t shIsStringInListBox(HWND list, const char* text, int32_t, int32_t) {
    return find(list, LB_FINDSTRINGEXACT, text);
}

void shSetListHorzExt(STG_CONTEXT*, HWND list) {
    withinMemory(0, [&] {
        const HDC context = GetDC(list);
        const auto font = static_cast<HFONT>(SendMessageA(list, WM_GETFONT, 0, 0));
        const HGDIOBJ before = font ? SelectObject(context, font) : 0;
        TEXTMETRICA metrics{};
        GetTextMetricsA(context, &metrics);
        int32_t widest = 0;
        const intptr_t count = SendMessageA(list, LB_GETCOUNT, 0, 0);
        for (intptr_t i = 0; i < count; ++i) {
            const auto item = static_cast<uintptr_t>(i);
            std::string text(static_cast<size_t>(std::max<intptr_t>(SendMessageA(list, LB_GETTEXTLEN, item, 0), 0)) + 1,
                             0);
            SendMessageA(list, LB_GETTEXT, item, reinterpret_cast<intptr_t>(text.data()));
            SIZE size{};
            GetTextExtentPoint32A(context, text.data(), static_cast<int32_t>(text.size()) - 1, &size);
            widest = std::max(widest, size.cx);
        }
        if (before) SelectObject(context, before);
        ReleaseDC(list, context);
        SendMessageA(list, LB_SETHORIZONTALEXTENT, static_cast<uintptr_t>(widest + metrics.averageWidth), 0);
        return 0;
    });
}
