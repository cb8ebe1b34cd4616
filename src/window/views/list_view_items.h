// What scripts keep with the items of a list view: a text for each column, and a value.
//
// The control knows neither. The value of each of its items is the address of a record, and it asks for every text when it needs
// one. A record lives from the item's insertion until the control tells that the item goes, after the script's event for it.

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "controls/views/list_view.h"
#include "window/descriptor.h"

struct FN_LVITEMDATA {
    OB_DATA_NODE data;                // is registered with an object that it holds, so the record never moves
    std::vector<std::string> texts;   // of each column, from the label on; one at least
    uint64_t serial = 0;              // of no other item

    explicit FN_LVITEMDATA(std::string_view text);   // of several columns, with a tab between two
};

// An item on its way between the control and a script's structure.
struct FN_LVITEMEX {
    LVITEMA item;
    int32_t x = 0, y = 0;   // in pixels
    OB_DATA_NODE* data = nullptr;
};

enum ListViewSort : int32_t { sort_ascending = 1, sort_descending = 2, sort_by_event = 3 };   // all else: not sorted

inline namespace application {   // within the library

// ---- texts, from 0. Null and 0 mean that there is no such column
const std::string* FN_ListViewTextField(const FN_LVITEMDATA* record, int32_t field);
int32_t FN_ListViewSetTextField(FN_LVITEMDATA* record, int32_t field,
                                std::string_view text);   // with tabs: also the next
void FN_ListViewPadFields(FN_LVITEMDATA* record, int32_t columns);
int32_t FN_ListViewColumnCount(HWND window);

FN_LVITEMDATA* FN_ListViewItemDataNew(std::string_view text = {});   // with a null of any type
void FN_ListViewItemDataFree(obThis* session, FN_LVITEMDATA* record);
FN_LVITEMDATA* recordOfItem(HWND window, int32_t index);   // null when there is no such item

// ---- a script's ListViewEntry
void FN_ListViewStructToItem(obThis* session, FN_LVITEMEX* item, ob_obinst* entry, HWND window);
void FN_ListViewItemToStruct(obThis* session, const FN_LVITEMEX* item, ob_obinst* entry);

// ---- for the window layer, when it makes a list view
int32_t FN_ListViewAddItem(obThis* session, FN_CTLDATA* control, const char* label,
                           int32_t picture);   // the index, or -1
void FN_ListViewResort(obThis* session, FN_CTLDATA* control);

// ---- order
int32_t sortListView(obThis* session, FN_CTLDATA* control, int32_t type, int32_t column);   // 1, or -1 for another type
void placeNewItem(obThis* session, FN_CTLDATA* control, int32_t index);                     // as the control is sorted

}   // namespace application
