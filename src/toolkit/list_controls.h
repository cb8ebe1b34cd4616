// The controls that let a person choose from items: "listbox" and "combobox".
//
// An item is a text, a value, or both. Texts are UTF-8, positions within them count bytes; items are counted from 0. Finding
// goes by the beginning without regard to case, from the item after the given one (-1: from the first), and on from the top.
//
// A parent that draws the items itself is asked for their height by WM_MEASUREITEM, and for each drawing by WM_DRAWITEM
// (controls.h). When the items have no texts either (without LBS_HASSTRINGS), what is passed as text is the item's value:
// sorting asks the parent by WM_COMPAREITEM. It hears of each item with a value that goes by WM_DELETEITEM, also when the
// control ends, and frees there what the value stands for.

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

// ---- what a parent that draws or compares items is asked -------------------------------------------------------------

// For a key or a typed character, where LBS_WANTKEYBOARDINPUT says so. The word has it and the place of the caret item in its
// halves. -2: the parent has done everything, -1: the list box goes on; else the item to go to.
inline constexpr uint32_t WM_VKEYTOITEM = 0x002E, WM_CHARTOITEM = 0x002F;

struct MEASUREITEMSTRUCT {   // the value of WM_MEASUREITEM: the parent changes width and height
    uint32_t controlType, controlId, itemId, width, height;   // `controlType`: ODT_ in controls.h
    uintptr_t itemData;
};
struct DELETEITEMSTRUCT {   // the value of WM_DELETEITEM
    uint32_t controlType, controlId, itemId;
    HWND window;
    uintptr_t itemData;
};
// The value of WM_COMPAREITEM. The answer is below 0 when the first item stands before the second, 0 for equal ones. An
// `itemId` of -1 is a value that isn't in the list yet, or is searched for.
struct COMPAREITEMSTRUCT {
    uint32_t controlType, controlId;
    HWND window;
    uint32_t itemId1;
    uintptr_t itemData1;
    uint32_t itemId2;
    uintptr_t itemData2;
};

// ---- listbox -----------------------------------------------------------------------------------------------------------

inline constexpr uint32_t LBS_NOTIFY = 0x0001, LBS_SORT = 0x0002, LBS_MULTIPLESEL = 0x0008, LBS_OWNERDRAWFIXED = 0x0010,
                          LBS_OWNERDRAWVARIABLE = 0x0020, LBS_HASSTRINGS = 0x0040, LBS_USETABSTOPS = 0x0080,
                          LBS_NOINTEGRALHEIGHT = 0x0100, LBS_WANTKEYBOARDINPUT = 0x0400, LBS_EXTENDEDSEL = 0x0800,
                          LBS_DISABLENOSCROLL = 0x1000, LBS_NOSEL = 0x4000;

// `LB_DELETESTRING` answers the number of items left. `LB_SETCURSEL` with -1, or a place without an item, selects
// nothing, and answers LB_ERR.
inline constexpr uint32_t LB_ADDSTRING = 0x180, LB_INSERTSTRING = 0x181, LB_DELETESTRING = 0x182,
                          LB_SELITEMRANGEEX = 0x183, LB_RESETCONTENT = 0x184, LB_SETSEL = 0x185, LB_SETCURSEL = 0x186,
                          LB_GETSEL = 0x187, LB_GETCURSEL = 0x188, LB_GETTEXT = 0x189, LB_GETTEXTLEN = 0x18A,
                          LB_GETCOUNT = 0x18B, LB_SELECTSTRING = 0x18C, LB_GETTOPINDEX = 0x18E, LB_FINDSTRING = 0x18F,
                          LB_GETSELCOUNT = 0x190, LB_GETSELITEMS = 0x191, LB_SETTABSTOPS = 0x192,
                          LB_GETHORIZONTALEXTENT = 0x193, LB_SETHORIZONTALEXTENT = 0x194, LB_SETTOPINDEX = 0x197,
                          LB_GETITEMRECT = 0x198, LB_GETITEMDATA = 0x199, LB_SETITEMDATA = 0x19A,
                          LB_SELITEMRANGE = 0x19B, LB_SETANCHORINDEX = 0x19C, LB_GETANCHORINDEX = 0x19D,
                          LB_SETCARETINDEX = 0x19E, LB_GETCARETINDEX = 0x19F, LB_SETITEMHEIGHT = 0x1A0,
                          LB_GETITEMHEIGHT = 0x1A1, LB_FINDSTRINGEXACT = 0x1A2, LB_ITEMFROMPOINT = 0x1A9;
inline constexpr intptr_t LB_OKAY = 0, LB_ERR = -1, LB_ERRSPACE = -2;
inline constexpr uint16_t LBN_SELCHANGE = 1, LBN_DBLCLK = 2, LBN_SELCANCEL = 3, LBN_SETFOCUS = 4, LBN_KILLFOCUS = 5,
                          LBN_ERRSPACE = 0xFFFE;

// ---- combobox: a field with a list of the class "ComboLBox", and unless it is CBS_DROPDOWNLIST an "edit" --------------------

inline constexpr uint32_t CBS_SIMPLE = 1, CBS_DROPDOWN = 2, CBS_DROPDOWNLIST = 3, CBS_OWNERDRAWFIXED = 0x0010,
                          CBS_OWNERDRAWVARIABLE = 0x0020, CBS_AUTOHSCROLL = 0x0040, CBS_SORT = 0x0100,
                          CBS_HASSTRINGS = 0x0200, CBS_NOINTEGRALHEIGHT = 0x0400, CBS_DISABLENOSCROLL = 0x0800,
                          CBS_UPPERCASE = 0x2000, CBS_LOWERCASE = 0x4000;

// For `CB_SETITEMHEIGHT` and `CB_GETITEMHEIGHT` item -1 is the field, whose frame adds 6 pixels.
inline constexpr uint32_t CB_GETEDITSEL = 0x140, CB_LIMITTEXT = 0x141, CB_SETEDITSEL = 0x142, CB_ADDSTRING = 0x143,
                          CB_DELETESTRING = 0x144, CB_GETCOUNT = 0x146, CB_GETCURSEL = 0x147, CB_GETLBTEXT = 0x148,
                          CB_GETLBTEXTLEN = 0x149, CB_INSERTSTRING = 0x14A, CB_RESETCONTENT = 0x14B,
                          CB_FINDSTRING = 0x14C, CB_SELECTSTRING = 0x14D, CB_SETCURSEL = 0x14E, CB_SHOWDROPDOWN = 0x14F,
                          CB_GETITEMDATA = 0x150, CB_SETITEMDATA = 0x151, CB_GETDROPPEDCONTROLRECT = 0x152,
                          CB_SETITEMHEIGHT = 0x153, CB_GETITEMHEIGHT = 0x154, CB_GETDROPPEDSTATE = 0x157,
                          CB_FINDSTRINGEXACT = 0x158, CB_GETTOPINDEX = 0x15B, CB_SETTOPINDEX = 0x15C,
                          CB_GETHORIZONTALEXTENT = 0x15D, CB_SETHORIZONTALEXTENT = 0x15E, CB_GETDROPPEDWIDTH = 0x15F,
                          CB_SETDROPPEDWIDTH = 0x160;
inline constexpr intptr_t CB_OKAY = 0, CB_ERR = -1, CB_ERRSPACE = -2;
inline constexpr uint16_t CBN_SELCHANGE = 1, CBN_DBLCLK = 2, CBN_SETFOCUS = 3, CBN_KILLFOCUS = 4, CBN_EDITCHANGE = 5,
                          CBN_EDITUPDATE = 6, CBN_DROPDOWN = 7, CBN_CLOSEUP = 8, CBN_SELENDOK = 9,
                          CBN_SELENDCANCEL = 10, CBN_ERRSPACE = 0xFFFF;

// What is selected in a list that was filled with files, "[folders]" and "[-drives-]": 1 for a folder or drive, whose name
// then ends so that a file's name or a pattern can follow. `id` is that of the list box, or of the combo box.
int32_t DlgDirSelectExA(HWND parent, char* name, int32_t size, int32_t id);
int32_t DlgDirSelectComboBoxExA(HWND parent, char* name, int32_t size, int32_t id);

#pragma GCC visibility pop
