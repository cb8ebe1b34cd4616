// The tab control, a window of the class "KZTabControl32_80": tabs on one side of a display area, or on two opposite ones.
//
// What the tabs stand for belongs to the program: the control has a border of tabs and tells where the display area is
// (TCM_ADJUSTRECT). Pages are usually its children, which the program shows and hides when it hears TCN_SELCHANGE.
//
// The style has 32 bits: the low half is that of the window, the high half is the control's own. At creation this high half
// comes in the address of the creation data (`tabStyle`), later all of it by TCM_SETFULLSTYLE.
//
// The control copies texts. Its image list is destroyed with it, and so is its tooltip window, also one that it was given. An
// image list that another one replaces belongs to the program again. Bitmaps of tabs and the font stay the program's.

#pragma once

#include "toolkit/controls.h"
#include "toolkit/window.h"

// ---- styles ---------------------------------------------------------------------------------------------------------

// Of the window. TCS_FIXEDWIDTH: all as wide as the widest. TCS_RAGGEDRIGHT: rows are neither balanced nor stretched.
inline constexpr uint32_t TCS_FORCELABELLEFT = 0x20, TCS_MULTILINE = 0x200, TCS_FIXEDWIDTH = 0x400,
                          TCS_RAGGEDRIGHT = 0x800, TCS_FOCUSONBUTTONDOWN = 0x1000, TCS_OWNERDRAWFIXED = 0x2000,
                          TCS_TOOLTIPS = 0x4000, TCS_FOCUSNEVER = 0x8000;
// Where the tabs stand; on top without any of these five, and the first one counts.
inline constexpr uint32_t TCSX_LEFT = 0x10000, TCSX_RIGHT = 0x20000, TCSX_BOTTOM = 0x40000, TCSX_LEFTRIGHT = 0x80000,
                          TCSX_TOPBOTTOM = 0x100000;
inline constexpr uint32_t TCSX_BOLDSELECTED = 0x200000, TCSX_ALIGNEND = 0x400000, TCSX_PICTUREAFTER = 0x800000,
                          TCSX_NOTEXT = 0x1000000, TCSX_NOPICTURE = 0x2000000,
                          TCSX_PERPENDICULAR = 0x4000000,   // labels run across the line of tabs
    TCSX_TIPS = 0x8000000,                                  // like TCS_TOOLTIPS
    TCSX_SELECTEDSECOND = 0x10000000;                       // on two sides: the selected tab stands on the second one

inline void* tabStyle(uint32_t style) {   // the creation data for these high bits
    return reinterpret_cast<void*>(static_cast<uintptr_t>(style & 0xFFFF0000));
}

// ---- messages -------------------------------------------------------------------------------------------------------

// Colours are the message's value; a tab without a colour of its own has the control's.
inline constexpr uint32_t TCM_GETBKCOLOR = 0x1300, TCM_SETBKCOLOR = 0x1301, TCM_GETTEXTCOLOR = 0x1323,
                          TCM_SETTEXTCOLOR = 0x1324, TCM_GETTABCOLOR = 0x1325, TCM_SETTABCOLOR = 0x1326;
inline constexpr uint32_t TCM_GETIMAGELIST = 0x1302,   // KZ_BITMAPLIST*, as value and as answer
    TCM_SETIMAGELIST = 0x1303,                         // answers the one before, which is the program's from then on
    TCM_REMOVEIMAGE = 0x132A;                          // word: its index; tabs with later images follow
inline constexpr uint32_t TCM_GETITEMCOUNT = 0x1304;
// Word: the tab's index, from 0. Value: a TCITEMEXT. Inserting answers the index, or -1.
inline constexpr uint32_t TCM_GETITEMA = 0x1305, TCM_SETITEMA = 0x1306, TCM_INSERTITEMA = 0x1307;
inline constexpr uint32_t TCM_DELETEITEM = 0x1308, TCM_DELETEALLITEMS = 0x1309;
inline constexpr uint32_t TCM_GETITEMRECT = 0x130A;   // value: a RECT
// The selected tab, -1 for none. Setting it tells nobody and answers the one before, or -1 for an index without a tab.
inline constexpr uint32_t TCM_GETCURSEL = 0x130B, TCM_SETCURSEL = 0x130C, TCM_GETCURFOCUS = 0x132F,
                          TCM_SETCURFOCUS = 0x1330;   // the last two do the same
inline constexpr uint32_t TCM_HITTEST = 0x130D;       // value: a TCHITTESTINFO; answers the tab, or -1
inline constexpr uint32_t TCM_ADJUSTRECT =
    0x1328;   // value: a RECT; word 0: the window becomes the display area, 1: back
inline constexpr uint32_t TCM_SETPADDING = 0x132B;   // value: in its halves the room beside and above a tab's content
inline constexpr uint32_t TCM_GETROWCOUNT = 0x132C;
inline constexpr uint32_t TCM_GETTOOLTIPS = 0x132D, TCM_SETTOOLTIPS = 0x132E;    // value, or answer: the window
inline constexpr uint32_t TCM_SETFULLSTYLE = 0x1364;                             // value: all 32 bits
inline constexpr uint32_t TCM_SETITEMEXTRA = 0x130E, TCM_SETITEMSIZE = 0x1329;   // remembered, without effect

// Bits of `TCITEMEXT::mask`: the fields that are meant.
inline constexpr uint32_t TCIF_TEXT = 0x1, TCIF_IMAGE = 0x2, TCIF_PARAM = 0x8, TCIF_VISIBLE = 0x200,
                          TCIF_DISABLED = 0x400, TCIF_BITMAP = 0x800, TCIF_BKCOLOR = 0x1000, TCIF_TABCOLOR = 0x2000,
                          TCIF_TEXTCOLOR = 0x4000, TCIF_TIPTEXT = 0x8000;
struct TCITEMEXT {
    uint32_t mask = 0;
    uint32_t state = 0, stateMask = 0;   // not used
    // Reading fills the caller's buffer, which has `textSize` bytes, or makes the pointer null when there is no text.
    char* text = nullptr;
    int32_t textSize = 0;
    int32_t image = -1;                                          // in the control's image list; -1: none
    intptr_t value = 0;                                          // the program's own
    HBITMAP bitmap = 0;                                          // shown in place of the image
    COLORREF backgroundColor = 0, tabColor = 0, textColor = 0;   // the first is only remembered
    char* tipText = nullptr;
    int32_t tipTextSize = 0;
    int32_t disabled = 0;   // greyed; neither mouse nor keyboard selects it
    int32_t visible = 1;
};

inline constexpr uint32_t TCHT_NOWHERE = 1, TCHT_ONITEMICON = 2, TCHT_ONITEMLABEL = 4, TCHT_ONITEM = 6,
                          TCHT_ONPREVARROW = 0x4000, TCHT_ONNEXTARROW = 0x8000;   // these two beside the others
struct TCHITTESTINFO {
    POINT point;
    uint32_t flags;   // receives what is there
};

// ---- notifications --------------------------------------------------------------------------------------------------

// To the parent by WM_NOTIFY, whose word is the control's id, beside those of controls.h. The answer 1 to TCN_SELCHANGING
// keeps the selection.
inline constexpr int32_t TCN_KEYDOWN = -550, TCN_SELCHANGE = -551, TCN_SELCHANGING = -552;
struct NMTCSELCHANGE {   // of the last two
    NMHDR header;
    int32_t before, after;
};
struct NMTCKEYDOWN {
    NMHDR header;
    uint16_t key;
    uint32_t keyFlags __attribute__((packed));   // the value of WM_KEYDOWN; it follows without a gap
};

// ---- leaving a page -------------------------------------------------------------------------------------------------

// While somebody turns to another page, the tabs have the keys themselves: all that a field on the one before asks comes while it is still seen.
// The program leads them on when the page has changed; else the field has them again.
class LeavingPage {
public:
    explicit LeavingPage(HWND tabControl);   // 0 when the page stays
    ~LeavingPage();
    LeavingPage& operator=(LeavingPage&&) = delete;
    bool isLeft() const { return isLeft_; }   // false when the field refuses, or has the keys again after a question

private:
    HWND tabs_, field_, around_;
    intptr_t page_;
    bool isLeft_ = true;
};
