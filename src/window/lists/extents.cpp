// How wide the items of a list are, so that it can be scrolled to their ends, and which one lies under the pointer.

#include <algorithm>
#include <vector>

#include "toolkit/font.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/lists/lists.h"

namespace {

class Measuring {   // with a control's font
public:
    explicit Measuring(const FN_CTLDATA& control)
        : window_(control.window),
          context_(GetDC(window_)),
          before_(SelectObject(context_, control.font ? control.font : GetStockObject(SYSTEM_FONT))) {}
    ~Measuring() {
        SelectObject(context_, before_);
        ReleaseDC(window_, context_);
    }
    Measuring(const Measuring&) = delete;
    Measuring& operator=(const Measuring&) = delete;
    operator HDC() const { return context_; }

private:
    HWND window_;
    HDC context_;
    HGDIOBJ before_;
};

template <class Width>
int32_t widestOf(HWND list, const ListMessages& messages, Width widthOf) {
    int32_t widest = 0;
    const intptr_t count = SendMessageA(list, messages.count, 0, 0);
    for (intptr_t i = 0; i < count; ++i) widest = std::max(widest, widthOf(textOfItem(list, messages, i)));
    return widest;
}

}   // namespace

void application::FN_ListBoxSetExtent(obThis*, FN_CTLDATA* list) {
    const HWND window = list->window;
    const Measuring context(*list);
    std::vector<int32_t> stops = dataOf<ListData>(*list).tabStops;
    for (int32_t& stop : stops) stop *= 4;
    const int32_t widest = widestOf(window, list_messages, [&](const std::string& text) {
        return static_cast<int32_t>(platform::lowHalf(
            GetTabbedTextExtentA(context, text.c_str(), static_cast<int32_t>(text.size()),
                                 static_cast<int32_t>(stops.size()), stops.empty() ? nullptr : stops.data())));
    });
    const SIZE picture = stateOf<ListState>(*list).pictureSize();
    if (SendMessageA(window, LB_GETITEMHEIGHT, 0, 0) < picture.cy)
        SendMessageA(window, LB_SETITEMHEIGHT, 0, picture.cy);
    SendMessageA(window, LB_SETHORIZONTALEXTENT, static_cast<uintptr_t>(widest + picture.cx + 4), 0);
}

void application::FN_ComboSetExtent(obThis*, FN_CTLDATA* list) {
    const HWND window = list->window;
    if (SendMessageA(window, CB_GETCOUNT, 0, 0) <= 0) return;
    const Measuring context(*list);
    const SIZE picture = stateOf<ListState>(*list).pictureSize();
    if (SendMessageA(window, CB_GETITEMHEIGHT, 0, 0) < picture.cy) {
        SendMessageA(window, CB_SETITEMHEIGHT, 0, picture.cy);
        SendMessageA(window, CB_SETITEMHEIGHT, static_cast<uintptr_t>(-1), picture.cy + 4);
    }
    const int32_t widest = widestOf(window, drop_down_messages, [&](const std::string& text) {
        SIZE size{};
        GetTextExtentPointA(context, text.c_str(), static_cast<int32_t>(text.size()), &size);
        return size.cx;
    });
    SendMessageA(window, CB_SETHORIZONTALEXTENT, static_cast<uintptr_t>(widest + picture.cx + 2), 0);
}

int32_t application::FN_ListBoxItemAtPointer(obThis* session, ob_obinst* object) {
    const FN_CTLDATA* list = FN_CtlFromInst(session, object);
    if (!list) return -1;
    const auto tell = [&](uint32_t message) { return static_cast<int32_t>(SendMessageA(list->window, message, 0, 0)); };
    const POINT point = platform::mapped(platform::pointOf(GetMessagePos()), 0, list->window);
    const int32_t place = point.y / std::max(tell(LB_GETITEMHEIGHT), 1) + tell(LB_GETTOPINDEX) + 1;
    return place > tell(LB_GETCOUNT) ? -1 : place;
}
