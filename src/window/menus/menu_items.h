// Menus of scripts as menus of windows, with a record for each item, by which a command or a change finds its way to the other side.
//
// A menu object's field `Items` holds its items, each of which may have items of its own. `FN_MenuBarBuild` makes a bar of such a
// tree, and lists a record for every item, also for a hidden one. A record holds its object and goes with its window's menu. A pop-up
// menu that a script opens has records of its own, which go with it: often it shows items that stand in the window's bar, too.
// A script may destroy an object all the same. Its record is found no more, and its item goes before a menu opens.

#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "objmgr/instances/holders.h"
#include "window/descriptor.h"
#include "window/windows/opening.h"

struct MenuItem {
    HWND owner = 0;          // the window; 0 while it is being made
    HMENU menu = 0;          // the menu that has the item
    HMENU popup = 0;         // the one that it opens
    HMENU holder = 0;        // of the pop-up menu of a script that it belongs to; 0 in a window's menu
    uint16_t id = 0;         // its command; of one that opens a menu, its position
    int32_t position = -1;   // among the visible ones
    bool isOnBar = false, isVisible = false;
    MenuItem *parent = nullptr, *firstChild = nullptr, *first = nullptr, *next = nullptr;   // `first` of its level
    const char* text = nullptr;                                                             // the object's
    uint32_t flags = 0;   // MF_GRAYED, MF_CHECKED, MF_POPUP, MF_SEPARATOR, MF_DEFAULT
    int32_t named = 0;    // the shortcut that its text names
    std::vector<ob_obinst*> items;
    Near<ob_obinst> instance{};   // held while the item is listed; null once a script has destroyed it

    const MenuItem& top() const {
        return parent ? parent->top() : *this;
    }   // its menu is the bar, or a script's pop-up menu
};

struct MenuItems {   // a part of the session
    std::vector<std::unique_ptr<MenuItem>> listed;
    std::map<HMENU, HACCEL> shortcuts;   // of each bar, as somebody has asked for them
    uint32_t nextId = 0;
    int32_t runningScripts = 0;                         // of items
    std::vector<std::unique_ptr<HeldObject>> givenUp;   // by their windows meanwhile
};

inline namespace application {   // within the library

int32_t FN_FieldGetMN(obThis* session, ob_obinst* instance, MenuItem* item);   // how many items it has
HMENU FN_MenuBarBuild(obThis* session, ob_obinst* menu);                       // 0 for null
void takeMenu(const FN_CTLDATA& window, HMENU bar);                            // that was built for the window
HACCEL shortcutsOf(obThis* session, HMENU bar);                                // 0 for none
void forgetShortcuts(obThis* session, HMENU bar);                              // one has changed
std::vector<MenuItem*> FN_MenuItemsFind(obThis* session, HMENU bar);
void FN_MenuItemsRemove(obThis* session, HWND owner);   // those of its menu

// Null when there is none.
MenuItem* FN_MenuItemFindId(obThis* session, uint32_t id);
MenuItem* FN_MenuItemFindPopup(obThis* session, HWND owner, HMENU popup);   // with 0 as owner that of any window
MenuItem* FN_MenuItemFindInst(obThis* session, ob_obinst* instance);        // in a window's menu, if it stands there
// A menu may be open in several windows.
std::vector<MenuItem*> FN_MenuItemsOfInst(obThis* session, ob_obinst* instance);

int32_t FN_MenuItemEnable(obThis* session, MenuItem* item, int32_t disable);   // -1 on failure
int32_t FN_MenuItemShow(obThis* session, MenuItem* item, int32_t isVisible);   // within its menu, which stays. 1
// Where the first item stands: the bar of a frame begins with the system menu of a maximised sheet.
int32_t firstPositionIn(HMENU bar);
int32_t positionInMenu(const MenuItem& item);   // for calls by position
void redrawBarOf(const MenuItem& item);
std::string menuText(HMENU menu, int32_t position);
void runFromRightToLeft(HMENU bar);     // for windows that do
void hideEndedItems(obThis* session);   // a script has destroyed their objects
void FN_MenuSelectHelp(obThis* session, MenuItem* item, HWND window, uint32_t flags);

// The window gets another menu. `isWanted`: a script asked for it; otherwise an item was shown or hidden. -1 without a menu.
int32_t FN_WndChangeMenu(obThis* session, FN_CTLDATA* window, ob_obinst* menu, int32_t isWanted,
                         int32_t sheetMenuPosition);

// ---- the end of a window's menu

// A window gives up its menu, which ends at once, or with the scripts of items that run now: one of them may be its own.
void endMenu(obThis* session, ob_obinst* menu);

class ItemScript {   // runs as long as this lives
public:
    explicit ItemScript(obThis* session);
    ~ItemScript();
    ItemScript& operator=(ItemScript&&) = delete;

private:
    obThis* session_;
};

// ---- for pop-up menus of scripts

void makePopupOfScript(obThis* session, MenuItem& header, HWND owner, HMENU holder);
void removePopupOfScript(obThis* session, HMENU holder);   // its records

}   // namespace application
