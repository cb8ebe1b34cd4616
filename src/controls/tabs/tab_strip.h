// The older tab control, a window of the class "KZTabCtrl80": a row of tabs of equal width along its top.
//
// A tab has a number and a label, and may have a page: a window that is shown while the tab is selected. The program makes the
// pages, usually as children of the control, which destroys all its children when it ends. Labels are copied.
//
// Its messages have no names outside; those here stand for numbers that callers write.

#pragma once

#include "foundation/export.h"
#include "toolkit/rectangle.h"
#include "toolkit/window.h"

struct KZ_TABSTRIP {   // the creation data; without it the strip has a usual height
    int32_t unused[2];
    int32_t height;   // of the strip
    int32_t unusedToo[2];
};

struct KZ_TAB {
    const char* label;
    uint32_t flags;   // below
    uint32_t id;
    RECT place;
    HWND page;
};

namespace tab_strip {

inline constexpr uint32_t selected_flag = 1, page_flag = 0x200;   // of KZ_TAB

inline constexpr uint32_t add_tab = WM_USER + 200;   // word: its id; value: a KZ_TAB, which is copied. Answers the id
inline constexpr uint32_t remove_tab =
    WM_USER + 201;   // word: id. This and the next answer 1 when there is no such tab
inline constexpr uint32_t attach_page = WM_USER + 202;        // word: id; value: the window
inline constexpr uint32_t tell_children = WM_USER + 203;      // sends itself to the children
inline constexpr uint32_t select_tab = WM_USER + 204;         // word: id; like a click
inline constexpr uint32_t send_to_children = WM_USER + 205;   // value: the message that they get
inline constexpr uint32_t selected_page = WM_USER + 206;   // answers the id of the selected tab if it has a page, or 0
inline constexpr uint32_t send_to_selected = WM_USER + 207;   // value: the message that the selected page gets
// To the parent, with a tab's id and its KZ_TAB: before it is selected, which another answer than 0 refuses; and when one
// without a page is selected. The children hear the last one then, and when the size changes.
inline constexpr uint32_t is_selecting = WM_USER + 220, has_selected = WM_USER + 221, has_changed = WM_USER + 222;

}   // namespace tab_strip

KZ_API int32_t kzTabHardLink();

// For `EnumChildWindows`; all answer 1.
struct KZ_TABMESSAGE {
    uint32_t unused, message;
    uintptr_t word;
    intptr_t value;
};
KZ_API int32_t KZTabMsgAllChildren(HWND window,
                                   intptr_t message);   // a KZ_TABMESSAGE; only to children of such a control
KZ_API int32_t KZTabCloseChildWindows(HWND window, intptr_t unused);
KZ_API int32_t KZTabShowChildWindows(HWND window, intptr_t command);   // as for `ShowWindow`
