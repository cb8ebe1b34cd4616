// Menus: bars, pop-ups, and the keys that stand for their commands.
//
// A menu belongs to its window, or to the menu that it is a part of, and ends with it. Items are found by command, also in
// the menus below, or by position (MF_BYPOSITION). A choice arrives as WM_COMMAND, one of the window's own menu as
// WM_SYSCOMMAND; before a pop-up opens its window gets WM_INITMENUPOPUP and may change it.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

struct MSG;

inline constexpr uint32_t MF_BYCOMMAND = 0, MF_ENABLED = 0, MF_STRING = 0, MF_UNCHECKED = 0, MF_GRAYED = 0x1,
                          MF_DISABLED = 0x2, MF_BITMAP = 0x4, MF_CHECKED = 0x8, MF_POPUP = 0x10, MF_MENUBARBREAK = 0x20,
                          MF_MENUBREAK = 0x40, MF_HILITE = 0x80, MF_OWNERDRAW = 0x100, MF_BYPOSITION = 0x400,
                          MF_SEPARATOR = 0x800, MF_DEFAULT = 0x1000, MF_SYSMENU = 0x2000, MF_RIGHTJUSTIFY = 0x4000,
                          MF_MOUSESELECT = 0x8000;   // MF_MOUSESELECT: only in WM_MENUSELECT

HMENU CreateMenu();
HMENU CreatePopupMenu();
int32_t DestroyMenu(HMENU menu);   // with those below it
int32_t IsMenu(HMENU menu);
// `item` is the command, or with MF_POPUP the menu that opens. A text may end in a tab and the name of a key.
int32_t AppendMenuA(HMENU menu, uint32_t flags, uintptr_t item, const char* text);
int32_t InsertMenuA(HMENU menu, uint32_t position, uint32_t flags, uintptr_t item, const char* text);
int32_t ModifyMenuA(HMENU menu, uint32_t position, uint32_t flags, uintptr_t item, const char* text);
// The same with a record, whose mask tells which of its fields count.
inline constexpr uint32_t MIIM_STATE = 1, MIIM_ID = 2, MIIM_SUBMENU = 4, MIIM_TYPE = 16;
inline constexpr uint32_t MFT_RADIOCHECK = 0x200;    // a dot in place of the check mark
inline constexpr uint32_t MFT_RIGHTORDER = 0x2000;   // of the first item: the whole menu runs from right to left
struct MENUITEMINFOA {
    uint32_t mask, type, state, id;   // type and state: MF_ flags
    HMENU subMenu;
    const char* text;
};
int32_t InsertMenuItemA(HMENU menu, uint32_t position, int32_t byPosition, const MENUITEMINFOA* info);
int32_t SetMenuItemInfoA(HMENU menu, uint32_t position, int32_t byPosition, const MENUITEMINFOA* info);
int32_t RemoveMenu(HMENU menu, uint32_t position, uint32_t flags);   // leaves the menu below alive
int32_t DeleteMenu(HMENU menu, uint32_t position, uint32_t flags);
int32_t EnableMenuItem(HMENU menu, uint32_t position, uint32_t flags);   // returns the old state, or -1
int32_t CheckMenuItem(HMENU menu, uint32_t position, uint32_t flags);    // returns the old state, or -1
int32_t GetMenuItemCount(HMENU menu);                                    // -1 for no menu
uint32_t GetMenuItemID(HMENU menu, int32_t position);                    // 0xFFFFFFFF for one that opens a menu
HMENU GetSubMenu(HMENU menu, int32_t position);
uint32_t GetMenuState(HMENU menu, uint32_t position,
                      uint32_t flags);   // for one that opens a menu its count in the high byte
int32_t GetMenuStringA(HMENU menu, uint32_t position, char* text, int32_t size, uint32_t flags);

HMENU GetMenu(HWND window);
int32_t SetMenu(HWND window, HMENU menu);   // the client area changes at once
int32_t DrawMenuBar(HWND window);           // after a change to the menu of a visible bar
HMENU GetSystemMenu(HWND window);

inline constexpr uint32_t TPM_LEFTALIGN = 0, TPM_RIGHTBUTTON = 2, TPM_CENTERALIGN = 4, TPM_RIGHTALIGN = 8,
                          TPM_BOTTOMALIGN = 0x20, TPM_NONOTIFY = 0x80, TPM_RETURNCMD = 0x100;
// Returns when the menu has closed. `spare`, in screen coordinates, is not covered if that can be avoided.
int32_t TrackPopupMenu(HMENU menu, uint32_t flags, int32_t x, int32_t y, HWND owner, const RECT* spare);

inline constexpr uint8_t FVIRTKEY = 1, FNOINVERT = 2, FSHIFT = 4, FCONTROL = 8, FALT = 16;
struct ACCEL {
    uint8_t flags;
    uint16_t key;   // a VK_ number with FVIRTKEY, else a character
    uint16_t command;
};
HACCEL CreateAcceleratorTableA(const ACCEL* entries, int32_t count);
int32_t DestroyAcceleratorTable(HACCEL table);
int32_t TranslateAcceleratorA(HWND window, HACCEL table, MSG* message);   // 1: it was a command, and is done
int32_t IsAccelerator(HACCEL table, const MSG* message);                  // 1: the table has it

namespace platform {

// For the code of the frame.
int32_t menuBarHeight(HWND window, int32_t width);              // for this inner width; 0 without a menu
void paintMenuBar(HWND window, HDC context, const RECT& bar);   // in a context of the whole window
void pressMenuBar(HWND window, POINT point);   // a button went down there, on the screen; returns when all has closed
void enterMenuBar(HWND window, uint32_t letter);   // by a key: to the item with this letter, or with 0 to the first one

}   // namespace platform

#pragma GCC visibility pop
