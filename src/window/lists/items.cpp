// The items of lists, and their pictures: adding, removing, finding. Lists and drop-down lists differ in their messages only.

#include <algorithm>
#include <utility>

#include "toolkit/controls/control.h"
#include "toolkit/window.h"
#include "window/called_control.h"
#include "window/lists/lists.h"
#include "window/pictures/resource_cache.h"

using namespace sysfunc;

namespace {

constexpr int32_t failed = -1;

int32_t placeOf(intptr_t index) {   // as scripts count
    return index < 0 ? failed : static_cast<int32_t>(index) + 1;
}

bool isSorted(const CalledControl& list, const ListMessages& messages) {
    return messages.add == LB_ADDSTRING &&
           list.style() & LBS_SORT;   // a drop-down list takes the place that it is told
}

// The text of a drop-down list may have been set before it had this item; or a timer's script brings back the one that was chosen.
int32_t add(const CalledControl& list, uint32_t message, int32_t index, std::string_view text) {
    const bool isDropDown = message == CB_ADDSTRING || message == CB_INSERTSTRING;
    const auto isEmpty = [&] { return platform::controls::textOf(list.window()).empty(); };
    const bool mayShow = isDropDown && list.isOpen() && !text.empty() && isEmpty(),
               isAwaited = mayShow && list->text && text == list->text;
    const int32_t place = placeOf(list.send(message, index, text.data()));
    if (isAwaited && place > 0) list.send(CB_SETCURSEL, place - 1);
    if (mayShow && !isEmpty()) keepShownText(list.window());
    return place;
}

int32_t withPicture(const CalledControl& list, const ListMessages& messages, int32_t place, int32_t picture) {
    if (place > 0) list.send(messages.setData, place - 1, picture);
    return place;
}

// ---- each function for both kinds ----------------------------------------------------------------------------------------

int32_t addItem(obThis* session, int32_t count, const ListMessages& messages, bool hasPicture = false) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t picture = hasPicture ? arguments.shortNumber() : 0;
    const CalledControl list(session);
    return list.giveInteger(arguments, [&] {
        const int32_t place = add(list, messages.add, 0, text);
        return hasPicture ? withPicture(list, messages, place, picture) : place;
    });
}

int32_t insertItem(obThis* session, int32_t count, const ListMessages& messages, bool hasPicture = false) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t picture = hasPicture ? arguments.shortNumber() : 0, place = arguments.shortNumber();
    const CalledControl list(session);
    return list.giveInteger(arguments, [&] {
        const int32_t inserted = add(list, isSorted(list, messages) ? messages.add : messages.insert, place - 1, text);
        return hasPicture ? withPicture(list, messages, inserted, picture) : inserted;
    });
}

int32_t deleteItem(obThis* session, int32_t count, const ListMessages& messages) {
    Arguments arguments(session, count);
    const int32_t place = arguments.shortNumber();
    const CalledControl list(session);
    return list.giveInteger(arguments, [&] {
        const int32_t left = list.send(messages.remove, place - 1);
        if (left >= 0 && &messages == &drop_down_messages) keepShownText(list.window());
        return left;
    });
}

int32_t findItem(obThis* session, int32_t count, const ListMessages& messages) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t after = arguments.shortNumber();
    const CalledControl list(session);
    return list.giveInteger(arguments, [&] { return placeOf(list.send(messages.find, after - 1, text.data())); });
}

int32_t reset(obThis* session, int32_t count, const ListMessages& messages) {
    const CalledControl list(session);
    return list.giveInteger(Arguments(session, count), [&] {
        if (list.send(messages.reset) < 0) return failed;
        if (&messages == &drop_down_messages) keepShownText(list.window());
        return 1;
    });
}

int32_t giveTextOf(obThis* session, int32_t count, const ListMessages& messages) {
    Arguments arguments(session, count);
    const int32_t place = arguments.shortNumber();
    const CalledControl list(session);
    if (list.isNull() || arguments.anyNull()) return giveNullText(session);
    return giveText(session, textOfItem(list.window(), messages, place - 1));
}

int32_t totalItems(obThis* session, int32_t count, const ListMessages& messages) {
    const CalledControl list(session);
    return list.giveInteger(Arguments(session, count), [&] { return list.send(messages.count); });
}

// ---- pictures --------------------------------------------------------------------------------------------------------------

int32_t addPicture(obThis* session, int32_t count, const ListMessages& messages) {
    Arguments arguments(session, count);
    const std::string_view name = arguments.text();
    const CalledControl list(session);
    return list.giveInteger(arguments, [&] {
        if (!list.isOpen() || !list->state || !list->data) return failed;
        ListState& state = stateOf<ListState>(*list);
        const int32_t place = FN_ImageListAddPicture(session, list->instance, messages.pictureField, list.window(),
                                                     name.data(), &state.images, false);
        const int32_t height = state.pictureSize().cy;
        if (list.send(messages.itemHeight) < height) list.send(messages.setItemHeight, 0, height);
        if (place == 1) InvalidateRect(list.window(), nullptr, 1);
        return place;
    });
}

// -1 as index removes all.
int32_t removePictures(const CalledControl& list, int32_t index) {
    KZ_BITMAPLIST*& images = stateOf<ListState>(*list).images;
    if (!images || !KZImageList_Remove(images, index)) return failed;
    if (!KZImageList_GetImageCount(images)) KZImageList_Destroy(std::exchange(images, nullptr));
    InvalidateRect(list.window(), nullptr, 1);
    return 1;
}

int32_t deletePicture(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const int32_t place = arguments.shortNumber();
    const CalledControl list(session);
    return list.giveInteger(arguments, [&] {
        return list.isOpen() && list->state && place >= 1 ? removePictures(list, place - 1) : failed;
    });
}

int32_t deletePictures(obThis* session, int32_t count) {
    const CalledControl list(session);
    return list.giveInteger(Arguments(session, count),
                            [&] { return list.isOpen() && list->state ? removePictures(list, -1) : failed; });
}

}   // namespace

std::string textOfItem(HWND list, const ListMessages& messages, intptr_t index) {
    return platform::controls::textOfItem(list, index, &messages == &drop_down_messages);
}

SYSTEM_FUNCTION(fnLISTAddItem) {
    return addItem(session, count, list_messages);
}
SYSTEM_FUNCTION(fnCOMBOAddItem) {
    return addItem(session, count, drop_down_messages);
}
SYSTEM_FUNCTION(fnPLBAddItem) {
    return addItem(session, count, list_messages, true);
}
SYSTEM_FUNCTION(fnPDDAddItem) {
    return addItem(session, count, drop_down_messages, true);
}
SYSTEM_FUNCTION(fnLISTInsertItem) {
    return insertItem(session, count, list_messages);
}
SYSTEM_FUNCTION(fnCOMBOInsertItem) {
    return insertItem(session, count, drop_down_messages);
}
SYSTEM_FUNCTION(fnPLBInsertItem) {
    return insertItem(session, count, list_messages, true);
}
SYSTEM_FUNCTION(fnPDDInsertItem) {
    return insertItem(session, count, drop_down_messages, true);
}
SYSTEM_FUNCTION(fnLISTDeleteItem) {
    return deleteItem(session, count, list_messages);
}
SYSTEM_FUNCTION(fnCOMBODeleteItem) {
    return deleteItem(session, count, drop_down_messages);
}
SYSTEM_FUNCTION(fnLISTFindItem) {
    return findItem(session, count, list_messages);
}
SYSTEM_FUNCTION(fnCOMBOFindItem) {
    return findItem(session, count, drop_down_messages);
}
SYSTEM_FUNCTION(fnLISTReset) {
    return reset(session, count, list_messages);
}
SYSTEM_FUNCTION(fnCOMBOReset) {
    return reset(session, count, drop_down_messages);
}
SYSTEM_FUNCTION(fnLISTText) {
    return giveTextOf(session, count, list_messages);
}
SYSTEM_FUNCTION(fnCOMBOText) {
    return giveTextOf(session, count, drop_down_messages);
}
SYSTEM_FUNCTION(fnLISTTotalItems) {
    return totalItems(session, count, list_messages);
}
SYSTEM_FUNCTION(fnCOMBOTotalItems) {
    return totalItems(session, count, drop_down_messages);
}
SYSTEM_FUNCTION(fnPLBAddPicture) {
    return addPicture(session, count, list_messages);
}
SYSTEM_FUNCTION(fnPDDAddPicture) {
    return addPicture(session, count, drop_down_messages);
}
SYSTEM_FUNCTION(fnPLBDeletePicture) {
    return deletePicture(session, count);
}
SYSTEM_FUNCTION(fnPDDDeletePicture) {
    return deletePicture(session, count);
}
SYSTEM_FUNCTION(fnPLBDeletePictures) {
    return deletePictures(session, count);
}
SYSTEM_FUNCTION(fnPDDDeletePictures) {
    return deletePictures(session, count);
}
