// What scripts keep with the items of a tree, and the numbers by which they know them.
//
// The control knows items by handles that scripts never see. The value of each item is the address of a record with its script
// number and its data. A record lives from the item's insertion until the control tells that the item goes, after the script's event
// for it. A number that is free again is the next to be given out.

#pragma once

#include <string>

#include "controls/views/tree_view.h"
#include "window/control_data.h"

struct TreeItemRecord {
    OB_DATA_NODE data;   // is registered with an object that it holds, so the record never moves
    HTREEITEM item = 0;
    int32_t number = 0;    // may be given out again
    uint64_t serial = 0;   // of no other item
};

// An item on its way between the control and a script's structure.
struct TreeItemValues {
    TVITEMA item{};
    std::string label{};   // what the item's text points to
};

enum TreeViewSort : int32_t { tree_unsorted = 0, tree_ascending = 1, tree_descending = 2, tree_sorted_by_event = 3 };

inline namespace application {   // within the library

// ---- numbers, from 1
int32_t FN_TreeViewHandleAlloc(TreeViewState& tree, HTREEITEM item);
void FN_TreeViewHandleFree(TreeViewState& tree, int32_t number);
HTREEITEM FN_TreeViewHandleItem(const TreeViewState& tree, int32_t number);   // 0 for one that is free

// ---- records
TreeItemRecord* newTreeItemRecord();   // with a null of any type
void freeTreeItemRecord(obThis* session, TreeItemRecord* record);
TreeItemRecord* recordOfItem(HWND window, HTREEITEM item);   // null when there is none

// ---- a script's TreeViewEntry
void FN_TreeViewStructToItem(obThis* session, TreeItemValues* values, ob_obinst* entry);   // also into the record
void FN_TreeViewItemToStruct(obThis* session, HWND window, HTREEITEM item, ob_obinst* entry);
std::string labelOfItem(HWND window, HTREEITEM item);

TVITEMA itemWith(const LevelPictures& pictures);
// Pictures of the item's level, where it has none of its own.
void FN_TreeViewApplyLevelPictures(obThis* session, FN_CTLDATA* control, TVINSERTSTRUCTA* inserted);

// ---- order
TVSORTCB orderOf(FN_CTLDATA* control, HTREEITEM parent, int32_t type);
void FN_TreeViewSortAll(obThis* session, FN_CTLDATA* control);

}   // namespace application
