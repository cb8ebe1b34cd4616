// Menus of scripts as menus of windows, with a record for each item, by which a command or a change finds its way to the other side.

#pragma once

#include "window/descriptor.h"
#include "window/windows/opening.h"

struct MenuItem {
    HWND owner = 0;                        // the window; `no_owner` while it is being made
    HMENU root = 0, menu = 0, popup = 0;   // the bar or top pop-up; the menu that has the item; the one that it opens
    uint16_t id = 0;                       // its command; of one that opens a menu, its position
    int32_t position = -1;                 // among the visible ones
    bool isOnBar = false, isVisible = false, isEnabled = false;
    MenuItem *parent = nullptr, *firstChild = nullptr, *first = nullptr, *next = nullptr;   // `first` of its level
    const char *text = nullptr, *tag = nullptr;                                             // the object's
    uint16_t flags = 0;      // MF_GRAYED, MF_CHECKED, MF_POPUP, MF_SEPARATOR, MF_DEFAULT
    uint16_t shortcut = 0;   // a key, and from bit 8 on Ctrl, Alt and Shift
    std::vector<ob_obinst*> items;
    Near<ob_obinst> instance{};   // held while the item is listed
};
inline constexpr HWND no_owner = 0xFFFFFFFF;

inline namespace application {   // within the library

int32_t FN_FieldGetMN(obThis* session, ob_obinst* instance, MenuItem* item);   // how many items it has
HMENU FN_MenuBarCreate(obThis* session, ob_obinst* menu, HWND owner);          // with 0 as owner it keeps no records
HMENU FN_MenuBarBuild(obThis* session, BuiltMenu* built, ob_obinst* menu);     // 0 for null
HACCEL FN_MenuAccelTable(obThis* session, BuiltMenu* built, HWND window);      // also tells the items their window
std::vector<MenuItem*> FN_MenuItemsFind(obThis* session, HWND owner, HMENU root);
void FN_MenuItemsRemove(obThis* session, HWND owner);
MenuItem* FN_MenuItemFindId(obThis* session, uint32_t id);
MenuItem* FN_MenuItemFindPopup(obThis* session, HWND owner, HMENU popup);
MenuItem* FN_MenuItemFindPos(obThis* session, HWND owner, HMENU popup, uint32_t id);
MenuItem* FN_MenuItemFindInst(obThis* session, ob_obinst* instance);
std::vector<MenuItem*> FN_MenuItemsOfInst(obThis* session,
                                          ob_obinst* instance);                // a menu may be open in several windows
int32_t FN_MenuItemEnable(obThis* session, MenuItem* item, int32_t disable);   // -1 on failure
int32_t FN_MenuItemShow(obThis* session, MenuItem* item, int32_t isVisible);
void FN_MenuSelectHelp(obThis* session, MenuItem* item, HWND window, uint32_t flags);
// The window gets another menu. `isWanted`: a script asked for it; otherwise an item was shown or hidden.
int32_t FN_WndChangeMenu(obThis* session, FN_CTLDATA* window, ob_obinst* menu, int32_t isWanted,
                         int32_t sheetMenuPosition);

}   // namespace application
