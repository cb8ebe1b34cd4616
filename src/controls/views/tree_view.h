// Tree views: windows of the class "KZTreeView32_80".
//
// Programs speak to a tree view by messages, and it tells its parent what happens by WM_NOTIFY, with a record that begins with
// NMHDR. An item is named by its handle, a number that stays until the item is deleted, and is above 0xFFFFFF.
//
// Who owns what: the control copies the texts that it gets. An item's `value` is the program's, which frees what it stands for
// when TVN_DELETEITEMA comes; that is sent once for each item, its children first, also when the window ends. The image lists
// stay the program's.
//
// Any notification may change the tree, or end the window.

#pragma once

#include "foundation/export.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"

using HTREEITEM = uint32_t;
inline constexpr HTREEITEM TVI_ROOT = 0xFFFF0000;   // the invisible parent of all; 0 is understood as well
inline constexpr HTREEITEM TVI_FIRST = 0xFFFF0001, TVI_LAST = 0xFFFF0002, TVI_SORT = 0xFFFF0003;   // where to insert

// ---- styles -----------------------------------------------------------------------------------------------------------

// Buttons and lines at the root need TVS_HASLINES; without it the window loses them.
inline constexpr uint32_t TVS_HASBUTTONS = 0x0001, TVS_HASLINES = 0x0002, TVS_LINESATROOT = 0x0004,
                          TVS_EDITLABELS = 0x0008, TVS_DISABLEDRAGDROP = 0x0010, TVS_SHOWSELALWAYS = 0x0020,
                          TVS_NOTOOLTIPS = 0x0080, TVS_CHECKBOXES = 0x0100, TVS_TRACKSELECT = 0x0200,
                          TVS_SINGLEEXPAND = 0x0400, TVS_FULLROWSELECT = 0x1000;

// ---- items --------------------------------------------------------------------------------------------------------------

inline constexpr uint32_t TVIF_TEXT = 0x01, TVIF_IMAGE = 0x02, TVIF_PARAM = 0x04, TVIF_STATE = 0x08,
                          TVIF_SELECTEDIMAGE = 0x20, TVIF_CHILDREN = 0x40;
inline constexpr uint32_t TVIS_FOCUSED = 0x01, TVIS_SELECTED = 0x02, TVIS_CUT = 0x04, TVIS_DROPHILITED = 0x08,
                          TVIS_BOLD = 0x10, TVIS_EXPANDED = 0x20, TVIS_EXPANDEDONCE = 0x40,
                          TVIS_OVERLAYMASK = 0x0F00,   // the overlay's number, in bits 8 to 11
    TVIS_STATEIMAGEMASK = 0xF000;                      // the state picture's number, in bits 12 to 15; 0 is none

// What the parent is asked for by TVN_GETDISPINFOA whenever it is needed; for a text: LPSTR_TEXTCALLBACK.
inline constexpr int32_t I_IMAGECALLBACK = -1, I_CHILDRENCALLBACK = -1;

struct TVITEMA {
    uint32_t mask = 0;   // TVIF_: the members that count
    HTREEITEM item = 0;
    uint32_t state = 0, stateMask = 0;   // `stateMask`: the bits that are to change
    char* text = nullptr;
    int32_t textSize = 0;   // of the buffer that gets the text, with its NUL
    int32_t image = 0, selectedImage = 0;
    int32_t children = 0;   // whether there are any, or will be when it is expanded
    intptr_t value = 0;
    size_t key = 0;   // set with the value: tells the item from namesakes when all come again; 0: unknown
};

struct TVINSERTSTRUCTA {
    HTREEITEM parent = 0, insertAfter = TVI_LAST;   // a sibling, or one of the places above
    TVITEMA item{};
};

struct TVHITTESTINFO {
    POINT point{};   // in the client area
    uint32_t flags = 0;
    HTREEITEM item = 0;
};
inline constexpr uint32_t TVHT_NOWHERE = 0x001, TVHT_ONITEMICON = 0x002, TVHT_ONITEMLABEL = 0x004,
                          TVHT_ONITEMINDENT = 0x008, TVHT_ONITEMBUTTON = 0x010, TVHT_ONITEMRIGHT = 0x020,
                          TVHT_ONITEMSTATEICON = 0x040, TVHT_ABOVE = 0x100, TVHT_BELOW = 0x200, TVHT_TORIGHT = 0x400,
                          TVHT_TOLEFT = 0x800;
inline constexpr uint32_t TVHT_ONITEM = TVHT_ONITEMICON | TVHT_ONITEMLABEL | TVHT_ONITEMSTATEICON;

// Below 0 when the first item stands before the second. It gets the items' values and the program's own.
using PFNTVCOMPARE = int32_t (*)(intptr_t first, intptr_t second, intptr_t own);
struct TVSORTCB {
    HTREEITEM parent = 0;
    PFNTVCOMPARE compare = nullptr;
    intptr_t value = 0;
};

// ---- messages -------------------------------------------------------------------------------------------------------------

inline constexpr uint32_t TVM_INSERTITEMA = 0x1100,   // value: TVINSERTSTRUCTA. The new item, or 0
    TVM_DELETEITEM = 0x1101,                          // value: an item, or TVI_ROOT for all
    TVM_EXPAND = 0x1102,                              // word: TVE_, value: an item. 1 when something changed
    TVM_GETITEMRECT = 0x1104,   // value: a RECT whose `left` has the item; word: the label alone. 0 while it isn't seen
    TVM_GETCOUNT = 0x1105,      // of the whole tree
    TVM_GETINDENT = 0x1106, TVM_SETINDENT = 0x1107,         // pixels for each level
    TVM_GETIMAGELIST = 0x1108, TVM_SETIMAGELIST = 0x1109,   // word: TVSIL_, value: the list. The list before
    TVM_GETNEXTITEM = 0x110A,                               // word: TVGN_, value: an item. An item or 0
    TVM_SELECTITEM = 0x110B,          // word: TVGN_CARET, TVGN_DROPHILITE or TVGN_FIRSTVISIBLE, value: an item or 0
    TVM_GETITEMA = 0x110C,            // value: TVITEMA. 0 when the text doesn't fit
    TVM_SETITEMA = 0x110D,            // value: TVITEMA. 1, or -1 without memory
    TVM_EDITLABELA = 0x110E,          // value: an item. The editor's window, or 0
    TVM_GETEDITCONTROL = 0x110F,      // the open editor's window
    TVM_GETVISIBLECOUNT = 0x1110,     // whole rows that fit into the window
    TVM_HITTEST = 0x1111,             // value: TVHITTESTINFO. The item
    TVM_CREATEDRAGIMAGE = 0x1112,     // value: an item. A new image list, which belongs to the caller
    TVM_SORTCHILDREN = 0x1113,        // value: the parent. By label; refused (0) with a word
    TVM_ENSUREVISIBLE = 0x1114,       // value: an item. Expands what it lies in
    TVM_SORTCHILDRENCB = 0x1115,      // value: TVSORTCB
    TVM_ENDEDITLABELNOW = 0x1116,     // word: whether to cancel; value: the one editor that is meant
    TVM_GETISEARCHSTRINGA = 0x1117,   // value: a buffer or null. The length of what was typed to find an item
    TVM_SETBKCOLOR = 0x111D, TVM_SETTEXTCOLOR = 0x111E,   // value: a colour, or -1 for the usual one. The one before
    TVM_COMEBACK =
        0x1165;   // our own, posted: a timer has filled the tree anew. An item that has come back is expanded

inline constexpr uintptr_t TVE_COLLAPSE = 1, TVE_EXPAND = 2, TVE_TOGGLE = 3,
                           TVE_COLLAPSERESET = 0x8000;   // beside TVE_COLLAPSE: its children are deleted
inline constexpr uintptr_t TVSIL_NORMAL = 0, TVSIL_STATE = 2;
inline constexpr uintptr_t TVGN_ROOT = 0, TVGN_NEXT = 1, TVGN_PREVIOUS = 2, TVGN_PARENT = 3, TVGN_CHILD = 4,
                           TVGN_FIRSTVISIBLE = 5, TVGN_NEXTVISIBLE = 6, TVGN_PREVIOUSVISIBLE = 7, TVGN_DROPHILITE = 8,
                           TVGN_CARET = 9,   // the selected item
    // In the order of the whole tree, whatever is expanded:
    TVGN_TREENEXT = 100, TVGN_TREEPREVIOUS = 101, TVGN_TREELAST = 102, TVGN_LASTVISIBLE = 105;

// ---- notifications (besides NM_ in toolkit/controls.h) -----------------------------------------------------------------

inline constexpr int32_t TVN_SELCHANGINGA = -401,    // NMTREEVIEWA; an answer other than 0 refuses
    TVN_SELCHANGEDA = -402,                          // NMTREEVIEWA
    TVN_GETDISPINFOA = -403,                         // NMTVDISPINFOA: the parent fills in what `mask` names
    TVN_SETDISPINFOA = -404,                         // NMTVDISPINFOA: the control itself changed these bits of a state
    TVN_ITEMEXPANDINGA = -405,                       // NMTREEVIEWA; an answer other than 0 refuses
    TVN_ITEMEXPANDEDA = -406,                        // NMTREEVIEWA
    TVN_BEGINDRAGA = -407, TVN_BEGINRDRAGA = -408,   // NMTREEVIEWA; dragging itself is the parent's
    TVN_DELETEITEMA = -409,                          // NMTREEVIEWA: the old item
    TVN_BEGINLABELEDITA = -410,                      // NMTVDISPINFOA; an answer other than 0 refuses
    TVN_ENDLABELEDITA = -411,   // NMTVDISPINFOA: the new text, null when cancelled. The parent sets it
    TVN_KEYDOWN = -412;         // NMTVKEYDOWN

inline constexpr uint32_t TVC_UNKNOWN = 0, TVC_BYMOUSE = 1, TVC_BYKEYBOARD = 2;   // why the selection changes

struct NMTREEVIEWA {
    NMHDR header{};
    uint32_t action = 0;   // TVC_ or TVE_
    TVITEMA oldItem{}, newItem{};
    POINT drag{};
};
struct NMTVDISPINFOA {
    NMHDR header{};
    TVITEMA item{};
};
struct NMTVKEYDOWN {
    NMHDR header{};
    uint16_t key;
    uint32_t flags __attribute__((packed));   // the value of WM_KEYDOWN; it follows without a gap
};

// ---- functions, which work by messages alone ---------------------------------------------------------------------------------

KZ_API int32_t KZTreeView_GetLevel(HWND window, HTREEITEM item);           // 0 for an item of the root
KZ_API intptr_t KZTreeView_ExpandAll(HWND window, HTREEITEM item);         // with all below it; 0: the whole tree
KZ_API int32_t KZTreeView_SetIntegralHeight(HWND window);                  // the window gets the height of whole rows
KZ_API intptr_t KZTreeView_SortAllCB(HWND window, const TVSORTCB* sort);   // with all levels below

KZ_API intptr_t KZTreeEditProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);   // of the label editor

namespace views {

// Sees to it that the parent hears of it, whatever control stands behind the class name. False when nothing could be done; an item
// that is expanded already may be expanded again.
bool setExpanded(HWND window, HTREEITEM item, bool expanded);

}   // namespace views
