// The standard controls: "button", "static", "edit" and "scrollbar". Lists stand in list_controls.h, track bars and progress
// bars in bars.h.
//
// They are windows of classes that exist from the first window on, and tell their parent what happens by WM_COMMAND: id and
// notification in the halves of the word, the control as value. The parent colours them by its answer to WM_CTLCOLOR… .

#pragma once

#include "platform/types.h"
#include "toolkit/rectangle.h"

// The value of WM_DRAWITEM, which asks the parent to draw a control of an "owner-drawn" style.
inline constexpr uint32_t ODT_MENU = 1, ODT_LISTBOX = 2, ODT_COMBOBOX = 3, ODT_BUTTON = 4, ODT_STATIC = 5,
                          ODT_TAB = 101;
inline constexpr uint32_t ODA_DRAWENTIRE = 1, ODA_SELECT = 2, ODA_FOCUS = 4;
inline constexpr uint32_t ODS_SELECTED = 1, ODS_GRAYED = 2, ODS_DISABLED = 4, ODS_CHECKED = 8, ODS_FOCUS = 16;
struct DRAWITEMSTRUCT {
    uint32_t controlType, controlId, itemId, action, state;
    HWND window;   // or the menu
    HDC context;
    RECT place;
    uintptr_t itemData;
};

// What the value of WM_NOTIFY begins with.
struct NMHDR {
    HWND window;
    uint32_t id;
    int32_t code;
};
// Codes that many controls have; they need no more than the header.
inline constexpr int32_t NM_CLICK = -2, NM_DBLCLK = -3, NM_RETURN = -4, NM_RCLICK = -5, NM_RDBLCLK = -6,
                         NM_SETFOCUS = -7, NM_KILLFOCUS = -8;

// ---- button ---------------------------------------------------------------------------------------------------------

inline constexpr uint32_t BS_PUSHBUTTON = 0, BS_DEFPUSHBUTTON = 1, BS_CHECKBOX = 2, BS_AUTOCHECKBOX = 3,
                          BS_RADIOBUTTON = 4, BS_3STATE = 5, BS_AUTO3STATE = 6, BS_GROUPBOX = 7, BS_USERBUTTON = 8,
                          BS_AUTORADIOBUTTON = 9, BS_OWNERDRAW = 11, BS_LEFTTEXT = 0x20, BS_LEFT = 0x100,
                          BS_RIGHT = 0x200, BS_CENTER = 0x300, BS_TOP = 0x400, BS_BOTTOM = 0x800, BS_VCENTER = 0xC00,
                          BS_PUSHLIKE = 0x1000, BS_MULTILINE = 0x2000, BS_NOTIFY = 0x4000;
inline constexpr uint32_t BM_GETCHECK = 0xF0, BM_SETCHECK = 0xF1, BM_GETSTATE = 0xF2, BM_SETSTATE = 0xF3,
                          BM_SETSTYLE = 0xF4, BM_CLICK = 0xF5;
inline constexpr uint32_t BST_CHECKED = 1, BST_INDETERMINATE = 2, BST_PUSHED = 4, BST_FOCUS = 8;   // BM_GETSTATE
inline constexpr uint16_t BN_CLICKED = 0, BN_DOUBLECLICKED = 5, BN_SETFOCUS = 6, BN_KILLFOCUS = 7;

// ---- static ---------------------------------------------------------------------------------------------------------

inline constexpr uint32_t SS_LEFT = 0, SS_CENTER = 1, SS_RIGHT = 2, SS_ICON = 3, SS_BLACKRECT = 4, SS_GRAYRECT = 5,
                          SS_WHITERECT = 6, SS_BLACKFRAME = 7, SS_GRAYFRAME = 8, SS_WHITEFRAME = 9, SS_SIMPLE = 11,
                          SS_LEFTNOWORDWRAP = 12, SS_OWNERDRAW = 13, SS_BITMAP = 14, SS_ETCHEDHORZ = 16,
                          SS_ETCHEDVERT = 17, SS_ETCHEDFRAME = 18, SS_NOPREFIX = 0x80, SS_NOTIFY = 0x100,
                          SS_CENTERIMAGE = 0x200, SS_SUNKEN = 0x1000,
                          SS_EDITCONTROL = 0x2000;   // breaks long words, and ends with dots where the text is cut
inline constexpr uint32_t STM_SETICON = 0x170, STM_GETICON = 0x171, STM_SETIMAGE = 0x172, STM_GETIMAGE = 0x173;

// ---- scrollbar (its range and position: `SetScrollInfo` with SB_CTL) ----------------------------------------------------

inline constexpr uint32_t SBS_HORZ = 0, SBS_VERT = 1;

// ---- edit -------------------------------------------------------------------------------------------------------------

inline constexpr uint32_t ES_LEFT = 0, ES_CENTER = 1, ES_RIGHT = 2, ES_MULTILINE = 4, ES_UPPERCASE = 8,
                          ES_LOWERCASE = 0x10, ES_PASSWORD = 0x20, ES_AUTOVSCROLL = 0x40, ES_AUTOHSCROLL = 0x80,
                          ES_NOHIDESEL = 0x100, ES_OEMCONVERT = 0x400, ES_READONLY = 0x800, ES_WANTRETURN = 0x1000,
                          ES_NUMBER = 0x2000;
// Positions are bytes from the beginning; lines end in CR LF.
inline constexpr uint32_t EM_GETSEL = 0xB0, EM_SETSEL = 0xB1, EM_GETRECT = 0xB2, EM_SETRECT = 0xB3, EM_SETRECTNP = 0xB4,
                          EM_SCROLL = 0xB5, EM_LINESCROLL = 0xB6, EM_SCROLLCARET = 0xB7, EM_GETMODIFY = 0xB8,
                          EM_SETMODIFY = 0xB9, EM_GETLINECOUNT = 0xBA, EM_LINEINDEX = 0xBB, EM_LINELENGTH = 0xC1,
                          EM_REPLACESEL = 0xC2, EM_GETLINE = 0xC4, EM_LIMITTEXT = 0xC5, EM_CANUNDO = 0xC6,
                          EM_UNDO = 0xC7, EM_LINEFROMCHAR = 0xC9, EM_SETTABSTOPS = 0xCB, EM_SETPASSWORDCHAR = 0xCC,
                          EM_EMPTYUNDOBUFFER = 0xCD, EM_GETFIRSTVISIBLELINE = 0xCE, EM_SETREADONLY = 0xCF,
                          EM_SETMARGINS = 0xD3, EM_GETMARGINS = 0xD4, EM_GETLIMITTEXT = 0xD5, EM_POSFROMCHAR = 0xD6,
                          EM_CHARFROMPOS = 0xD7;
inline constexpr uint32_t EC_LEFTMARGIN = 1, EC_RIGHTMARGIN = 2;
inline constexpr uint16_t EN_SETFOCUS = 0x100, EN_KILLFOCUS = 0x200, EN_CHANGE = 0x300, EN_UPDATE = 0x400,
                          EN_ERRSPACE = 0x500, EN_MAXTEXT = 0x501, EN_HSCROLL = 0x601, EN_VSCROLL = 0x602;

// What WM_GETDLGCODE answers: the keys that a control wants for itself.
inline constexpr intptr_t DLGC_WANTARROWS = 1, DLGC_WANTTAB = 2, DLGC_WANTALLKEYS = 4, DLGC_HASSETSEL = 8,
                          DLGC_DEFPUSHBUTTON = 16, DLGC_UNDEFPUSHBUTTON = 32, DLGC_RADIOBUTTON = 64,
                          DLGC_WANTCHARS = 128, DLGC_STATIC = 256, DLGC_BUTTON = 0x2000;

// ---- lists, trees, tips -------------------------------------------------------------------------------------------------

// In place of a text: the control asks for it whenever it needs one.
inline char* const LPSTR_TEXTCALLBACK = reinterpret_cast<char*>(intptr_t{-1});
