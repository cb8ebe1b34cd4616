// What list views and trees do themselves when they notify of something, beside the events of their objects.
//
// Each item's value is the address of a record, with its texts or its data; scripts know a tree's items by numbers of their own.

#pragma once

#include "controls/views/list_view.h"
#include "controls/views/tree_view.h"
#include "window/descriptor.h"

inline namespace application {   // within the library

// Tells an item from others with the same text, when its data is a number or a text: then it mostly is the key of a row.
size_t keyOf(obThis* session, OB_DATA_NODE& data);

void FN_ListViewGetDispInfo(NMLVDISPINFO* wanted);
void FN_ListViewDeleteSelected(const NMLVKEYDOWN* key);
void FN_ListViewEndLabelEdit(const NMLVDISPINFO* edited, uint64_t serial);   // of the item, wherever it is by now
void FN_ListViewDeleteItem(const NMLISTVIEW* deleted);
void FN_ListViewDragItems(HWND window);
uint64_t serialOfItem(HWND listView, int32_t index);                      // 0 for none
int32_t FN_ListViewItemAtPointer(obThis* session, ob_obinst* listView);   // from 1; -1 for none

void FN_TreeViewGetDispInfo(NMTVDISPINFOA* wanted);
void FN_TreeViewDeleteSelected(const NMTVKEYDOWN* key);
void FN_TreeViewItemExpanding(const NMTREEVIEWA* changed, uint32_t* token);
void FN_TreeViewItemRefresh(const NMTVDISPINFOA* edited, uint64_t serial);
void FN_TreeViewDeleteItem(const NMTREEVIEWA* deleted);
int32_t FN_TreeViewItemHandle(obThis* session, FN_CTLDATA* treeView,
                              HTREEITEM item);                            // the script's number; 0 for none
uint64_t serialOfTreeItem(HWND treeView, HTREEITEM item);                 // 0 for none
int32_t FN_TreeViewItemAtPointer(obThis* session, ob_obinst* treeView);   // likewise

}   // namespace application
