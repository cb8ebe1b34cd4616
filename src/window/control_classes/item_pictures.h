// The pictures of items in lists and views: from the object's fields, as a list of small pictures, and painted.

#pragma once

#include "toolkit/controls.h"
#include "window/control_data.h"
#include "window/controls/filling.h"
#include "window/lists/lists.h"

namespace item_pictures {

// All pictures of one kind, into a list that is made for them; null without any. What can't be loaded shows a sign in its place.
void addPicture(obThis* session, FN_CTLDATA& control, uint32_t sizeField, const char* name, KZ_BITMAPLIST** list,
                bool isSmall);
KZ_BITMAPLIST* pictureList(obThis* session, FN_CTLDATA& control, uint32_t sizeField,
                           const std::vector<const char*>& names, bool isSmall);

// ---- of lists and drop-down lists, whose messages have other numbers

void addItems(const FN_CTLDATA& control, const ListData& data);
void addListPictures(obThis* session, FN_CTLDATA& control, const ListData& data);
bool drawItem(FN_CTLDATA& control, const DRAWITEMSTRUCT& item);

}   // namespace item_pictures
