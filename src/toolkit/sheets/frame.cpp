// What the frame shows of its sheets: the list in the window menu, and the maximised one's system menu and title.
//
// While a sheet is maximised, the client's own title, which nobody sees, keeps that of the frame.

#include <algorithm>
#include <string>

#include "toolkit/contexts.h"
#include "toolkit/controls/control.h"
#include "toolkit/drawing.h"
#include "toolkit/menu.h"
#include "toolkit/sheets/client.h"
#include "toolkit/sheets/menu_buttons.h"

using namespace platform;
using namespace platform::sheets;
using platform::controls::textOf;

namespace {

int32_t positionOf(HMENU menu, HMENU below) {   // -1 for none
    for (int32_t i = GetMenuItemCount(menu) - 1; i >= 0; --i)
        if (GetSubMenu(menu, i) == below) return i;
    return -1;
}

HICON iconOf(HWND sheet) {
    for (const uintptr_t size : {uintptr_t{0}, uintptr_t{1}})
        if (const auto icon = static_cast<HICON>(SendMessageA(sheet, WM_GETICON, size, 0))) return icon;
    const auto icon = static_cast<HICON>(GetClassLongA(sheet, GCL_HICON));
    return icon ? icon : systemIcon(IDI_APPLICATION);
}

HBITMAP pictureOf(HICON icon) {
    const int32_t size = GetSystemMetrics(SM_CXSMICON);
    const RECT place{0, 0, size, size};
    const HBITMAP picture = CreateCompatibleBitmap(WindowContext(0), size, size);
    const OnBitmap context(picture);
    FillRect(context, &place, GetSysColorBrush(COLOR_MENU));
    DrawIcon(context, 0, 0, icon, size, size);
    return picture;
}

void removeEntry(HWND client) {
    const HMENU menu = wordOf(client, entry_menu_word), entry = wordOf(client, entry_word);
    if (const int32_t position = IsMenu(menu) ? positionOf(menu, entry) : -1; position >= 0)
        RemoveMenu(menu, static_cast<uint32_t>(position), MF_BYPOSITION);
    if (const HBITMAP picture = wordOf(client, entry_picture_word)) DeleteObject(picture);
    for (const Word word : {entry_menu_word, entry_word, entry_picture_word}) setWord(client, word, 0);
    showButtonsOf(GetParent(client), 0);
}

void addEntry(HWND client, HMENU menu, HWND sheet) {
    const HMENU entry = GetSystemMenu(sheet);
    const HBITMAP picture = pictureOf(iconOf(sheet));
    InsertMenuA(menu, 0, MF_BYPOSITION | MF_POPUP | MF_BITMAP, entry,
                reinterpret_cast<const char*>(static_cast<uintptr_t>(picture)));
    setWord(client, entry_menu_word, static_cast<int32_t>(menu));
    setWord(client, entry_word, static_cast<int32_t>(entry));
    setWord(client, entry_picture_word, static_cast<int32_t>(picture));
    showButtonsOf(GetParent(client), sheet);
}

HWND maximisedSheet(HWND client) {   // also before anybody sees the frame
    constexpr uint32_t wanted = WS_VISIBLE | WS_MAXIMIZE;
    const HWND sheet = wordOf(client, active_word);
    return sheet && (styleOf(sheet) & wanted) == wanted ? sheet : 0;
}

void writeTitle(HWND frame, const std::string& title) {
    if (textOf(frame) != title) DefWindowProcA(frame, WM_SETTEXT, 0, reinterpret_cast<intptr_t>(title.c_str()));
}

void showTitle(HWND client) {
    const HWND frame = GetParent(client), sheet = maximisedSheet(client);
    const std::string own = textOf(client), name = sheet ? textOf(sheet) : "";
    writeTitle(frame, name.empty() ? own : own + " - [" + name + "]");
}

// The commands of the sheets, which stand together behind a line.
void removeList(HWND client) {
    const HMENU menu = wordOf(client, window_menu_word);
    const uint32_t first = wordOf(client, first_id_word), end = first + wordOf(client, listed_word);
    uint32_t line = UINT32_MAX;
    for (auto i = static_cast<uint32_t>(std::max(GetMenuItemCount(menu), 0)); i-- > 0;) {
        const uint32_t command = GetMenuItemID(menu, static_cast<int32_t>(i));
        if (command < first || command >= end) continue;
        DeleteMenu(menu, i, MF_BYPOSITION);
        line = i - 1;
    }
    if (line != UINT32_MAX && GetMenuState(menu, line, MF_BYPOSITION) & MF_SEPARATOR)
        DeleteMenu(menu, line, MF_BYPOSITION);
    setWord(client, listed_word, 0);
}

}   // namespace

void platform::sheets::showInFrame(HWND client) {
    const HWND frame = GetParent(client), sheet = maximisedSheet(client);
    const HMENU menu = GetMenu(frame), entryMenu = sheet ? menu : 0, entry = entryMenu ? GetSystemMenu(sheet) : 0;
    const bool hadTitle = GetPropA(client, "title"), hasTitle = sheet;
    if (hasTitle && !hadTitle) DefWindowProcA(client, WM_SETTEXT, 0, reinterpret_cast<intptr_t>(textOf(frame).c_str()));
    if (hasTitle || hadTitle) showTitle(client);
    if (hasTitle != hadTitle)
        hasTitle ? SetPropA(client, "title", 1) : static_cast<int32_t>(RemovePropA(client, "title"));

    if (wordOf(client, entry_menu_word) == entryMenu && wordOf(client, entry_word) == entry) return;
    removeEntry(client);
    if (entryMenu) addEntry(client, entryMenu, sheet);
    if (menu) DrawMenuBar(frame);
}

void platform::sheets::setFrameTitle(HWND client, const char* title) {
    const HWND frame = GetParent(client);
    if (!GetPropA(client, "title")) {
        DefWindowProcA(frame, WM_SETTEXT, 0, reinterpret_cast<intptr_t>(title));
        return;
    }
    DefWindowProcA(client, WM_SETTEXT, 0, reinterpret_cast<intptr_t>(title));
    showTitle(client);
}

void platform::sheets::setFrameMenu(HWND client, HMENU menu, HMENU windowMenu) {
    const HWND frame = GetParent(client);
    if (windowMenu && windowMenu != wordOf(client, window_menu_word)) {
        removeList(client);
        setWord(client, window_menu_word, static_cast<int32_t>(windowMenu));
    }
    if (menu && menu != GetMenu(frame)) {
        removeEntry(client);
        SetMenu(frame, menu);
    }
    listSheets(client);
    showInFrame(client);
}

void platform::sheets::listSheets(HWND client) {
    const HMENU menu = wordOf(client, window_menu_word);
    if (!IsMenu(menu)) return;
    removeList(client);
    const HWND active = wordOf(client, active_word);
    const auto first = static_cast<int32_t>(wordOf(client, first_id_word));
    int32_t number = 0;
    for (const HWND sheet : sheetsOf(client)) {
        const int32_t id = GetDlgCtrlID(sheet);
        if (!canBeActive(sheet) || id < first) continue;
        if (number == 0 && GetMenuItemCount(menu) > 0) AppendMenuA(menu, MF_SEPARATOR, 0, nullptr);
        std::string label = ++number < 10 ? "&" : "";
        label += std::to_string(number) + " ";
        for (const char each : textOf(sheet)) label.append(each == '&' ? 2 : 1, each);
        AppendMenuA(menu, sheet == active ? MF_CHECKED : MF_UNCHECKED, static_cast<uint32_t>(id), label.c_str());
        setWord(client, listed_word, id + 1 - first);
    }
}
