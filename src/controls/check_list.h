// A list box with a check box before each item ("KZCheckList32_80").
//
// A click on the box, or the space bar, changes the item and all that are selected with it, and the parent hears of it by
// WM_NOTIFY. The parent hands WM_DRAWITEM, WM_MEASUREITEM and WM_DELETEITEM of the list back to it. All messages of a list box
// work as usual; what the caller keeps with an item stays his own.

#pragma once

#include "toolkit/controls/list_box.h"

// The word is the item's place, the value its new state. Both answer -1 when there is no such item.
inline constexpr uint32_t check_list_set = 0x1400, check_list_get = 0x1401;
inline constexpr int32_t check_list_changed = -1100;   // the code of an NMHDR

intptr_t checkListProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value);
inline constexpr uint32_t check_list_extra_bytes = platform::controls::ListBox::extra_bytes + sizeof(uint32_t);
