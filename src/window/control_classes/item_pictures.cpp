#include "window/control_classes/item_pictures.h"

#include <algorithm>

#include "toolkit/look.h"
#include "toolkit/window.h"
#include "window/controls/set_up.h"
#include "window/pictures/drawing.h"
#include "window/pictures/resource_cache.h"

namespace item_pictures {

void addPicture(obThis* session, FN_CTLDATA& control, uint32_t sizeField, const char* name, KZ_BITMAPLIST** list,
                bool isSmall) {
    for (const char* wanted : {name, "NotFound!"})
        if (FN_ImageListAddPicture(session, control.instance, sizeField, control.window, wanted, list, isSmall) >= 0)
            return;
}
KZ_BITMAPLIST* pictureList(obThis* session, FN_CTLDATA& control, uint32_t sizeField,
                           const std::vector<const char*>& names, bool isSmall) {
    KZ_BITMAPLIST* list = nullptr;
    for (const char* name : names) addPicture(session, control, sizeField, name, &list, isSmall);
    return list;
}

void addItems(const FN_CTLDATA& control, const ListData& data) {
    const ListMessages& messages = messagesOf(control);
    constexpr int32_t no_more_pictures = 0x7FFF;
    size_t pictures = std::ranges::find(data.pictureOfItem, no_more_pictures) - data.pictureOfItem.begin();
    for (size_t i = 0; i < data.items.size(); ++i) {
        const intptr_t place = tell(control, messages.add, 0, addressOf(data.items[i]));
        if (i < pictures && place >= 0)
            tell(control, messages.setData, static_cast<uintptr_t>(place), data.pictureOfItem[i]);
    }
}

void addListPictures(obThis* session, FN_CTLDATA& control, const ListData& data) {
    if (data.pictures.empty()) return;
    const ListMessages& messages = messagesOf(control);
    auto& state = stateOf<ListState>(control);
    if (state.images) KZImageList_Destroy(state.images);
    state.images = pictureList(session, control, messages.pictureField, data.pictures, true);
    const int32_t height = state.pictureSize().cy;
    if (tell(control, messages.itemHeight) < height) tell(control, messages.setItemHeight, 0, height);
}

bool drawItem(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) {
    constexpr uint32_t no_item = 0xFFFFFFFF;
    constexpr int32_t gap = 2;
    if (item.itemId != no_item) {
        const ListState& state = stateOf<ListState>(control);
        const SIZE picture = state.pictureSize();
        const bool isRightToLeft = control.extendedStyle & WS_EX_RIGHT, isSelected = item.state & ODS_SELECTED;
        const bool isDisabled = item.state & ODS_DISABLED, isDropDown = control.kind() == kind_drop_down;
        const bool isBright = isSelected && (isDropDown || GetFocus() == control.window);
        const COLORREF ground = isSelected ? GetSysColor(isBright ? COLOR_HIGHLIGHT : COLOR_INACTIVECAPTION)
                                : isDisabled && isDropDown ? GetSysColor(COLOR_BTNFACE)
                                                           : colorOr(control.backColor, COLOR_WINDOW);
        const COLORREF ink = isBright     ? GetSysColor(COLOR_HIGHLIGHTTEXT)
                             : isDisabled ? GetSysColor(COLOR_GRAYTEXT)
                                          : colorOr(control.textColor, COLOR_WINDOWTEXT);
        const int32_t level = SaveDC(item.context);
        platform::fill(item.context, item.place, ground);
        RECT text = item.place;
        if (state.images && item.itemData) {
            const int32_t x = isRightToLeft ? text.right - picture.cx : text.left;
            KZImageList_Draw(state.images, static_cast<int32_t>(item.itemData) - 1, item.context, x,
                             text.top + (text.height() - picture.cy) / 2, 1);
        }
        (isRightToLeft ? text.right : text.left) += (isRightToLeft ? -1 : 1) * (picture.cx + gap);
        SetBkMode(item.context, TRANSPARENT);
        SetTextColor(item.context, ink);
        DrawTextA(item.context, textOfItem(control.window, messagesOf(control), item.itemId).c_str(), -1, &text,
                  DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | (isRightToLeft ? DT_RIGHT | DT_RTLREADING : DT_LEFT));
        RestoreDC(item.context, level);
    }
    if (item.state & ODS_FOCUS) DrawFocusRect(item.context, &item.place);
    return true;
}

}   // namespace item_pictures
