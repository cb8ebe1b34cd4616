// What lists have in common, with and without a field from which they drop down: the messages for their items, and what the rest
// of the window layer asks of them.

#pragma once

#include "toolkit/list_controls.h"
#include "window/control_data.h"

// Places count from 0 in messages and from 1 in scripts.
struct ListMessages {
    uint32_t add, insert, remove, find, reset, count, getData, setData, itemHeight, setItemHeight, setExtent;
    uint32_t pictureField;   // the first of three: width, height, mask
};
inline constexpr ListMessages list_messages{
    LB_ADDSTRING,     LB_INSERTSTRING,  LB_DELETESTRING,        LB_FINDSTRING,
    LB_RESETCONTENT,  LB_GETCOUNT,      LB_GETITEMDATA,         LB_SETITEMDATA,
    LB_GETITEMHEIGHT, LB_SETITEMHEIGHT, LB_SETHORIZONTALEXTENT, system_classes::PictureList::PictureWidth},
    drop_down_messages{CB_ADDSTRING,     CB_INSERTSTRING,        CB_DELETESTRING,
                       CB_FINDSTRING,    CB_RESETCONTENT,        CB_GETCOUNT,
                       CB_GETITEMDATA,   CB_SETITEMDATA,         CB_GETITEMHEIGHT,
                       CB_SETITEMHEIGHT, CB_SETHORIZONTALEXTENT, system_classes::PictureDropDownList::PictureWidth};

inline const ListMessages& messagesOf(const FN_CTLDATA& list) {
    return list.kind() == kind_drop_down ? drop_down_messages : list_messages;
}

// The text of an item, from 0; empty when there is none.
std::string textOfItem(HWND list, const ListMessages& messages, intptr_t index);

// The object of a drop-down list has the text that is in its field, after the chosen item has gone.
void keepShownText(HWND dropDown);

inline namespace application {   // within the library

// So that the longest item can be scrolled to. With pictures the items also become high enough.
void FN_ListSetExtent(const FN_CTLDATA& list);
void FN_ListPainted(const FN_CTLDATA* list);   // soon: with `ListState::needsExtent` it is set first
int32_t FN_ListBoxItemAtPointer(obThis* session, ob_obinst* list);   // from 1, where the last message was; -1 below all
HWND FN_FindChildByClass(HWND window, const char* name);             // the first one; 0 for none

}   // namespace application
