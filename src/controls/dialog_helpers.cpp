/*
 * Gives dialogs a place on the screen, a pointer kept with each window, sixteen colours of the
 * person's own, and answers from lists. The pointer lies in a small global block that hangs on the
 * window as a property; shPropSet makes it, shPropGet reads it, and shPropRelease has to see the
 * window's last message for it to be freed. The colours live in one lasting record that is filled
 * from the settings, and shSetCustomColor writes to both.
 */
#include "controls/dialog_helpers.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "controls/fonts/fonts.h"
#include "foundation/files/settings.h"
#include "platform/global.h"
#include "platform/lasting.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"
#include "toolkit/parameters.h"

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
            // The mark is put on here and taken off when a colour is handed out: "255" is kept as
            // 0x010000FF and returned as 0xFF. A missing entry gives white, 16777215, and one that
            // isn't a number gives black.
            colors[i] = (static_cast<COLORREF>(std::strtoul(value, nullptr, 10)) & 0xFFFFFF) | custom_color;
        }
    }
    // The settings count from 1: place 0 is "color1" and place 15 is "color16".
    static std::string keyOf(int32_t place) { return "color" + std::to_string(place + 1); }
};

// Starting behind item -1 searches the whole list from its first item.
int32_t find(HWND control, uint32_t message, const char* text) {
    return static_cast<int32_t>(
        SendMessageA(control, message, static_cast<uintptr_t>(-1), reinterpret_cast<intptr_t>(text)));
}

}   // namespace

void shCenterWindow(HWND window) {
    RECT area{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)}, box{};
    // If this fails, the area remains the whole screen.
    SystemParametersInfoA(SPI_GETWORKAREA, 0, &area, 0);
    GetWindowRect(window, &box);
    const bool isLow = box.height() * 4 < area.height() * 3;
    // On an area 1000 high, a box of 400 is low and goes to 333 - 100 = 233, where the exact
    // middle would be 300. A box of 800 isn't, and goes to 100.
    const int32_t top = isLow ? area.height() / 3 - box.height() / 4 : (area.height() - box.height()) / 2;
    // Of one that is larger than the screen the title is seen, and the beginning.
    SetWindowPos(window, 0, area.left + std::max(0, (area.width() - box.width()) / 2), area.top + std::max(0, top), 0,
                 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

int32_t shIsThereAPrinter() {
    const HDC printer = shGetPrinterDC(nullptr);
    if (printer) DeleteDC(printer);
    return printer != 0;
}

// Only the pointer's bytes are stored, so the record remains the caller's to free. A second call
// writes into the block that is already there instead of leaving it behind.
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
    // This is the last message that a window gets; until then its other messages can still ask for
    // the record.
    if (message != WM_NCDESTROY) return;
    if (const HGLOBAL block = RemovePropA(window, property)) GlobalFree(block);
}

// A place out of range gives the nearest colour: 20 reads place 15, and -3 reads place 0. Setting
// one is stricter and refuses it.
COLORREF shGetCustomColor(int32_t place) {
    return withinMemory(COLORREF{0xFFFFFF}, [&] {
        return platform::lasting<CustomColors>().colors[std::clamp(place, 0, custom_colors - 1)] & 0xFFFFFF;
    });
}
void readCustomColors() {
    platform::lasting<CustomColors>() = CustomColors();
}
int32_t shSetCustomColor(int32_t place, COLORREF color) {
    return withinMemory(0, [&] {
        if (place < 0 || place >= custom_colors) return 0;
        // The record changes before the settings do, so the colour holds in this process even if
        // it can't be written.
        platform::lasting<CustomColors>().colors[place] = (color & 0xFFFFFF) | custom_color;
        return OS_UtilPutProfStr("colors", CustomColors::keyOf(place).c_str(),
                                 std::to_string(color & 0xFFFFFF).c_str());
    });
}

int32_t shIsStringInDDLB(HWND combo, const char* text, int32_t, int32_t) {
    return find(combo, CB_FINDSTRINGEXACT, text);
}
int32_t shIsStringInListBox(HWND list, const char* text, int32_t, int32_t) {
    return find(list, LB_FINDSTRINGEXACT, text);
}

void shSetListHorzExt(STG_CONTEXT*, HWND list) {
    withinMemory(0, [&] {
        const platform::Measuring context(list, static_cast<HFONT>(SendMessageA(list, WM_GETFONT, 0, 0)));
        int32_t widest = 0;
        const intptr_t count = SendMessageA(list, LB_GETCOUNT, 0, 0);
        for (intptr_t i = 0; i < count; ++i)
            widest = std::max(widest, platform::sizeOfLine(context, platform::controls::textOfItem(list, i)).cx);
        // One average letter is added behind the widest text. An empty list gets just that width.
        SendMessageA(list, LB_SETHORIZONTALEXTENT,
                     static_cast<uintptr_t>(widest + platform::metricsOf(context).averageWidth), 0);
        return 0;
    });
}
