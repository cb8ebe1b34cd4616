// The headings of columns: "KZHeader32_80".
//
// Each item is as wide as its column. Dragging the line behind it changes the width; with HDS_BUTTONS it can be clicked.
// Indexes count from 0. The parent hears by WM_NOTIFY, whose value is an NMHEADER or, for the NM_ codes, an NMHDR.

#pragma once

#include "toolkit/controls.h"
#include "toolkit/window.h"

inline constexpr uint32_t HDS_BUTTONS = 2, HDS_DRAGDROP = 0x40;   // items can be dragged to another place

inline constexpr uint32_t HDI_WIDTH = 0x01, HDI_TEXT = 0x02, HDI_FORMAT = 0x04, HDI_LPARAM = 0x08, HDI_BITMAP = 0x10,
                          HDI_ORDER = 0x80;
inline constexpr int32_t HDF_LEFT = 0, HDF_RIGHT = 1, HDF_CENTER = 2, HDF_OWNERDRAW = 0x8000;
struct HDITEMA {
    uint32_t mask;   // HDI_: which of the others count
    int32_t width;
    char* text;             // copied; the caller's room for HDM_GETITEMA
    HBITMAP bitmap;         // the caller's
    int32_t textCapacity;   // with the NUL
    int32_t format;
    intptr_t value;
    int32_t order;   // only of HDN_ENDDRAG: the index that the item shall have
};
struct HDLAYOUT {
    const RECT* rectangle;   // that header and items share
    WINDOWPOS* position;     // out: the header's place in it
};
inline constexpr uint32_t HHT_NOWHERE = 0x01, HHT_ONHEADER = 0x02, HHT_ONDIVIDER = 0x04,
                          HHT_ONDIVOPEN = 0x08,   // behind a column of width 0, which can be opened there
    HHT_ABOVE = 0x100, HHT_BELOW = 0x200, HHT_TORIGHT = 0x400, HHT_TOLEFT = 0x800;
struct HDHITTESTINFO {
    POINT point;      // in client coordinates
    uint32_t flags;   // out
    int32_t item;     // out; -1 for none
};

// `HDM_INSERTITEMA` and `HDM_HITTEST` answer an index or -1, the others 1 or, outside the items, 0.
inline constexpr uint32_t HDM_GETITEMCOUNT = 0x1200, HDM_INSERTITEMA = 0x1201, HDM_DELETEITEM = 0x1202,
                          HDM_GETITEMA = 0x1203, HDM_SETITEMA = 0x1204, HDM_LAYOUT = 0x1205, HDM_HITTEST = 0x1206;

inline constexpr int32_t HDN_ITEMCHANGINGA = -300,   // not 0: the old width stays
    HDN_ITEMCHANGEDA = -301, HDN_ITEMCLICKA = -302, HDN_ITEMDBLCLICKA = -303, HDN_DIVIDERDBLCLICKA = -305,
                         HDN_BEGINTRACKA = -306,   // not 0: the line is not dragged
    HDN_ENDTRACKA = -307, HDN_TRACKA = -308,
                         HDN_ENDDRAG = -311;   // the parent moves the item, or leaves it
struct NMHEADER {
    NMHDR header;
    int32_t item;
    int32_t button;          // 0 left, 1 right, 2 middle
    const HDITEMA* change;   // the width, or null
};
inline constexpr uint32_t ODT_HEADER = 100;   // of WM_DRAWITEM, for items with HDF_OWNERDRAW
