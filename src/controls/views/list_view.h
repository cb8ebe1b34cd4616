// The list view, "KZListView32_80": items as icons, as a list, or as a table with columns.
//
// Everything is done by messages, and the parent hears by WM_NOTIFY. Items, columns and pictures count from 0; sub-item 0 is
// an item's label, sub-item n its text in column n. Texts are UTF-8. Answers are 1 or, when nothing was done, 0, where nothing
// else is said.
//
// Who owns what. Texts that are handed in are copied. Instead of a text LPSTR_TEXTCALLBACK says that the parent has it: the
// control asks by LVN_GETDISPINFOA whenever it needs one. An item's value belongs to the parent, which frees what it stands for
// at LVN_DELETEITEM; that comes for every item, also when all are deleted or the control ends. The control destroys its picture
// lists at its end, unless it has LVS_SHAREIMAGELISTS; one that is replaced goes back to the caller. Brushes, fonts: the caller's.

#pragma once

#include "controls/pictures/image_list.h"
#include "foundation/export.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"

// ---- styles ---------------------------------------------------------------------------------------------------------

inline constexpr uint32_t LVS_ICON = 0, LVS_REPORT = 1, LVS_SMALLICON = 2, LVS_LIST = 3, LVS_TYPEMASK = 3,   // the view
    LVS_SINGLESEL = 0x0004, LVS_SHOWSELALWAYS = 0x0008, LVS_SHAREIMAGELISTS = 0x0040, LVS_NOLABELWRAP = 0x0080,
                          LVS_AUTOARRANGE = 0x0100, LVS_EDITLABELS = 0x0200, LVS_ALIGNLEFT = 0x0800,
                          LVS_ALIGNMASK = 0x0C00, LVS_NOSCROLL = 0x2000, LVS_NOCOLUMNHEADER = 0x4000,
                          LVS_NOSORTHEADER = 0x8000;   // headings can't be clicked

// LVM_SETEXTENDEDLISTVIEWSTYLE: the word is a mask of those that change (0: all), the value has them. Answers those before.
inline constexpr uint32_t LVS_EX_GRIDLINES = 0x0001, LVS_EX_SUBITEMIMAGES = 0x0002, LVS_EX_CHECKBOXES = 0x0004,
                          LVS_EX_TRACKSELECT = 0x0008, LVS_EX_HEADERDRAGDROP = 0x0010, LVS_EX_FULLROWSELECT = 0x0020,
                          LVS_EX_ONECLICKACTIVATE = 0x0040, LVS_EX_TWOCLICKACTIVATE = 0x0080,
                          LVS_EX_UNDERLINEHOT = 0x0800, LVS_EX_UNDERLINECOLD = 0x1000;

// ---- items ----------------------------------------------------------------------------------------------------------

inline constexpr uint32_t LVIF_TEXT = 1, LVIF_IMAGE = 2, LVIF_PARAM = 4, LVIF_STATE = 8;
// A state also has the number of an overlay in bits 8 to 11 and that of a state picture in bits 12 to 15. These count from 1:
// number n shows picture n - 1 of the list of state pictures. With LVS_EX_CHECKBOXES 1 is an empty box and 2 a checked one.
inline constexpr uint32_t LVIS_FOCUSED = 1, LVIS_SELECTED = 2, LVIS_CUT = 4, LVIS_DROPHILITED = 8,
                          LVIS_OVERLAYMASK = 0x0F00, LVIS_STATEIMAGEMASK = 0xF000;
struct LVITEMA {
    uint32_t mask;   // LVIF_: which of the others count
    int32_t item, subItem;
    uint32_t state, stateMask;   // the mask says which bits change
    char* text;                  // the caller's room where one is asked for
    int32_t textCapacity;        // with the NUL
    int32_t image;               // in the list for the view; below 0 for none
    intptr_t value;
    size_t key = 0;   // set with the value: tells the item from namesakes when all come again; 0: unknown
};

inline constexpr uint32_t LVCF_FMT = 1, LVCF_WIDTH = 2, LVCF_TEXT = 4, LVCF_SUBITEM = 8;
inline constexpr int32_t LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2;
struct LVCOLUMNA {
    uint32_t mask;   // LVCF_
    int32_t format, width;
    char* text;
    int32_t textCapacity, subItem;
};

// ---- messages -------------------------------------------------------------------------------------------------------

inline constexpr int32_t LVSIL_NORMAL = 0, LVSIL_SMALL = 1,
                         LVSIL_STATE = 2;   // KZ_BITMAPLIST*: icons, all other views, states
inline constexpr uint32_t
    LVM_GETBKCOLOR = 0x1000,
    LVM_SETBKCOLOR = 0x1001,     // value: colour; CLR_NONE: the parent's ground shows
    LVM_GETIMAGELIST = 0x1002,   // word: LVSIL_
    LVM_SETIMAGELIST = 0x1003,   // word: LVSIL_; value: the list, taken over, or 0. Answers the one before
    LVM_GETITEMCOUNT = 0x1004,
    LVM_GETITEMA = 0x1005,      // value: LVITEMA
    LVM_SETITEMA = 0x1006,      // value: LVITEMA
    LVM_INSERTITEMA = 0x1007,   // value: LVITEMA. Answers the index, or -1
    LVM_DELETEITEM = 0x1008,    // word: index
    LVM_DELETEALLITEMS = 0x1009, LVM_GETCALLBACKMASK = 0x100A, LVM_SETCALLBACKMASK = 0x100B,
    LVM_GETNEXTITEM = 0x100C,   // word: index to start after, -1 for the first; value: LVNI_. Answers the index, or -1
    LVM_FINDITEMA = 0x100D,     // word: as above; value: LVFINDINFOA. Answers the index, or -1
    LVM_GETITEMRECT = 0x100E,   // word: index; value: RECT, whose `left` has one of LVIR_. In client coordinates
    LVM_SETITEMPOSITION = 0x100F,   // word: index; value: x and y in two halves. Of the icon, from the content's corner
    LVM_GETITEMPOSITION = 0x1010,   // word: index; value: POINT, as above
    LVM_GETSTRINGWIDTHA = 0x1011,   // value: text
    LVM_HITTEST = 0x1012,           // value: LVHITTESTINFO. Answers the index, or -1
    LVM_ENSUREVISIBLE = 0x1013,     // word: index; value: whether a part is enough
    LVM_SCROLL = 0x1014,            // word: pixels to the right; value: down
    LVM_REDRAWITEMS = 0x1015,       // word: first; value: last
    LVM_ARRANGE = 0x1016,           // word: LVA_
    LVM_EDITLABELA = 0x1017,        // word: index. Answers the field, or 0
    LVM_GETEDITCONTROL = 0x1018,
    LVM_GETCOLUMNA = 0x1019,        // word: index; value: LVCOLUMNA
    LVM_SETCOLUMNA = 0x101A,        // as above
    LVM_INSERTCOLUMNA = 0x101B,     // as above; never before column 0. Answers the index, or -1
    LVM_DELETECOLUMN = 0x101C,      // word: index
    LVM_GETCOLUMNWIDTH = 0x101D,    // word: index
    LVM_SETCOLUMNWIDTH = 0x101E,    // word: index; value: width in its low half
    LVM_CREATEDRAGIMAGE = 0x1021,   // word: index; value: POINT, out: its corner. Answers a new list for the caller
    LVM_GETVIEWRECT = 0x1022,       // value: RECT, out: all that can be scrolled to
    LVM_GETTEXTCOLOR = 0x1023, LVM_SETTEXTCOLOR = 0x1024, LVM_GETTEXTBKCOLOR = 0x1025, LVM_SETTEXTBKCOLOR = 0x1026,
    LVM_GETTOPINDEX = 0x1027, LVM_GETCOUNTPERPAGE = 0x1028,
    LVM_GETORIGIN = 0x1029,           // value: POINT, out: how far it is scrolled; only with icons
    LVM_UPDATE = 0x102A,              // word: index. Measures its label anew
    LVM_SETITEMSTATE = 0x102B,        // word: index; value: LVITEMA with state and mask. Nobody is told
    LVM_GETITEMSTATE = 0x102C,        // word: index; value: mask
    LVM_GETITEMTEXTA = 0x102D,        // word: index; value: LVITEMA with sub-item and room. Answers the length
    LVM_SETITEMTEXTA = 0x102E,        // word: index; value: LVITEMA with sub-item and text
    LVM_SETITEMCOUNT = 0x102F,        // word: how many there will be
    LVM_SORTITEMS = 0x1030,           // word: handed on to the comparison; value: LVCOMPARE
    LVM_SETITEMPOSITION32 = 0x1031,   // word: index; value: POINT
    LVM_GETSELECTEDCOUNT = 0x1032,
    LVM_GETITEMSPACING = 0x1033,      // word: whether of small icons. Answers width and height in two halves
    LVM_GETISEARCHSTRINGA = 0x1034,   // value: room, or 0. Answers the length of what is being typed
    LVM_SETEXTENDEDLISTVIEWSTYLE = 0x1036, LVM_GETEXTENDEDLISTVIEWSTYLE = 0x1037;

inline constexpr uint32_t LVNI_ALL = 0, LVNI_FOCUSED = 1, LVNI_SELECTED = 2, LVNI_CUT = 4, LVNI_DROPHILITED = 8,
                          LVNI_ABOVE = 0x100, LVNI_BELOW = 0x200, LVNI_TOLEFT = 0x400, LVNI_TORIGHT = 0x800;
inline constexpr uint32_t LVFI_PARAM = 1, LVFI_STRING = 2, LVFI_PARTIAL = 8, LVFI_WRAP = 0x20, LVFI_NEARESTXY = 0x40;
struct LVFINDINFOA {
    uint32_t flags;
    const char* text;
    intptr_t value;
    POINT point;
    uint32_t direction;   // VK_LEFT, VK_UP, VK_RIGHT or VK_DOWN
};
inline constexpr int32_t LVIR_BOUNDS = 0, LVIR_ICON = 1, LVIR_LABEL = 2, LVIR_SELECTBOUNDS = 3;
inline constexpr uint32_t LVHT_NOWHERE = 0x01, LVHT_ONITEMICON = 0x02, LVHT_ONITEMLABEL = 0x04,
                          LVHT_ONITEMSTATEICON = 0x08, LVHT_ABOVE = 0x08, LVHT_BELOW = 0x10, LVHT_TORIGHT = 0x20,
                          LVHT_TOLEFT = 0x40;   // LVHT_ABOVE comes only without an item
struct LVHITTESTINFO {
    POINT point;      // in client coordinates
    uint32_t flags;   // out
    int32_t item;     // out; -1 for none
};
inline constexpr uint32_t LVA_DEFAULT = 0, LVA_ALIGNLEFT = 1, LVA_ALIGNTOP = 2, LVA_SNAPTOGRID = 5;

// Below 0 when the first item stands before the second; both are items' values. It may send the control anything.
using LVCOMPARE = int32_t (*)(intptr_t first, intptr_t second, intptr_t sortValue);
KZ_API int32_t KZListView_SortItems(HWND window, LVCOMPARE compare, intptr_t sortValue);

// Sorting by a record, which may name the order that comes out, so that one new item can be put in its place later.
namespace list_views {

struct SortRecord {
    LVCOMPARE compare;
    intptr_t sortValue;
    uint32_t order = 0;              // 0: without a name
    int32_t first = 0, second = 0;   // out, for `compare`: where both items stood before the sort
};

}   // namespace list_views
inline constexpr uint32_t LVM_SORTBYRECORD = 0x10C8,   // value: SortRecord; word: 0 when it ends after `sortValue`
    LVM_PLACEITEM = 0x10C9,   // word: index; value: SortRecord. 0 when more than this item is out of order
    LVM_COMEBACK = 0x10CA;    // posted: the item whose name is being typed has gone, and may be there again

// ---- notifications: the value of WM_NOTIFY. Those of the NM_ codes have an NMHDR alone ------------------------------

inline constexpr int32_t LVN_ITEMCHANGING = -100,   // what the person changes: NMLISTVIEW; not 0 refuses it
    LVN_ITEMCHANGED = -101,                         // NMLISTVIEW
    LVN_INSERTITEM = -102,                          // NMLISTVIEW
    LVN_DELETEITEM = -103,                          // NMLISTVIEW with the item's value; the item is still there
    LVN_DELETEALLITEMS = -104,                      // NMLISTVIEW, afterwards
    LVN_BEGINLABELEDITA = -105,                     // NMLVDISPINFO; not 0 refuses it
    LVN_ENDLABELEDITA = -106,   // NMLVDISPINFO with the new text; the label changes only when the parent sets it
    LVN_COLUMNCLICK = -108,     // NMLISTVIEW: `subItem` is the column
    LVN_BEGINDRAG = -109,       // NMLISTVIEW with the point where the button went down
    LVN_BEGINRDRAG = -111,      // the same, with the right button
    LVN_ITEMACTIVATE = -114,    // NMLISTVIEW
    LVN_GETDISPINFOA = -150,    // NMLVDISPINFO: write into `text`, or let it point elsewhere
    LVN_KEYDOWN = -155;         // NMLVKEYDOWN, after the control has acted on the key
struct NMLISTVIEW {
    NMHDR header;
    int32_t item, subItem;
    uint32_t newState, oldState, changed;   // LVIF_STATE for a change of states
    POINT point;
    intptr_t value;
};
struct NMLVDISPINFO {
    NMHDR header;
    LVITEMA item;
};
struct NMLVKEYDOWN {
    NMHDR header;
    uint16_t key;
    uint32_t flags;   // the value of WM_KEYDOWN
};
