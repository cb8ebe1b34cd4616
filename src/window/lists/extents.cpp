// How wide the items of a list are, so that it can be scrolled to their ends, and which one lies under the pointer.

#include <algorithm>
#include <utility>
#include <vector>

#include "toolkit/contexts.h"
#include "toolkit/font.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/lists/lists.h"

void application::FN_ListSetExtent(const FN_CTLDATA& list) {
    const bool isDropDown = list.kind() == kind_drop_down;
    const ListMessages& messages = messagesOf(list);
    const auto tell = [&](uint32_t message, intptr_t word = 0, intptr_t value = 0) {
        return SendMessageA(list.window, message, static_cast<uintptr_t>(word), value);
    };
    const intptr_t count = tell(messages.count);
    if (isDropDown && count <= 0) return;
    const SIZE picture = stateOf<ListState>(list).pictureSize();
    if (tell(messages.itemHeight) < picture.cy) tell(messages.setItemHeight, 0, picture.cy);
    if (isDropDown && tell(CB_GETITEMHEIGHT, -1) < picture.cy)
        tell(CB_SETITEMHEIGHT, -1, picture.cy + 4);   // of the field
    std::vector<int32_t> stops = dataOf<ListData>(list).tabStops;
    for (int32_t& stop : stops) stop *= 4;
    const platform::Measuring context(list.window, list.font);
    int32_t widest = 0;
    for (intptr_t i = 0; i < count; ++i) {
        const std::string text = textOfItem(list.window, messages, i);
        const uint32_t extent =
            GetTabbedTextExtentA(context, text.c_str(), static_cast<int32_t>(text.size()),
                                 static_cast<int32_t>(stops.size()), stops.empty() ? nullptr : stops.data());
        widest = std::max<int32_t>(widest, platform::lowHalf(extent));
    }
    tell(messages.setExtent, widest + picture.cx + (isDropDown ? 2 : 4));
}

void application::FN_ListPainted(const FN_CTLDATA* list) {
    if (list && list->state && std::exchange(stateOf<ListState>(*list).needsExtent, false)) FN_ListSetExtent(*list);
}

int32_t application::FN_ListBoxItemAtPointer(obThis* session, ob_obinst* object) {
    const FN_CTLDATA* list = FN_CtlFromInst(session, object);
    if (!list) return -1;
    const auto tell = [&](uint32_t message) { return static_cast<int32_t>(SendMessageA(list->window, message, 0, 0)); };
    const POINT point = platform::mapped(platform::pointOf(GetMessagePos()), 0, list->window);
    const int32_t place = point.y / std::max(tell(LB_GETITEMHEIGHT), 1) + tell(LB_GETTOPINDEX) + 1;
    return place > tell(LB_GETCOUNT) ? -1 : place;
}
