// What drops down from an item: the buttons of its menu, which a palette shows (button_palette.h). Hosts show their own.

#include <algorithm>

#include "controls/classes.h"
#include "foundation/process/attach.h"
#include "objmgr/instances/instance_fields.h"
#include "toolkit/window.h"
#include "window/toolbars/button_palette.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;
using namespace system_classes;

namespace {

RECT onScreen(const FN_TOOLITEM& item, HWND bar) {
    return platform::mapped(item.place, bar, 0);
}

// Away from the edge where the toolbar is.
int32_t directionFrom(uint16_t alignment) {
    // The numbers have to agree with those `choices::placeBeside` tests.
    constexpr int32_t to_the_left = 1, above = 2, to_the_right = 3, below = 4;
    return alignment == at_left     ? to_the_right
           : alignment == at_right  ? to_the_left
           : alignment == at_bottom ? above
                                    : below;
}

}   // namespace

void toolbars::openDropDown(const ToolSet& set, const FN_TOOLGROUP& group, const FN_TOOLITEM& item) {
    // Has to be found out before `closeDropDown`, since destroying the window resets
    // `set->dropDown`.
    const bool wasOpen = set->dropDown && set->dropsFrom == &item && GetFocus() == set->dropDown;
    closeDropDown(*set);
    if (wasOpen) return;   // a second press
    const RECT place = onScreen(item, group.window);
    const uint16_t alignment = group.slot->alignment;
    // Without a session there is no menu to read: the host learns the item and its place on the
    // screen, and shows what it likes.
    if (!set->session) {
        TOOL_DROP_DOWN_NOTE told{{group.window, group.id, note_drop_down}, group.owner, group.id, item.id, place,
                                 static_cast<int16_t>(alignment)};
        SendMessageA(set->notified, WM_NOTIFY, group.id, reinterpret_cast<intptr_t>(&told));
        return;
    }
    const uint16_t id = item.id;
    // Sent before the items are collected, so that the receiver can still change them. It may also
    // end the group, hence the test that follows.
    SendMessageA(set->notified, WM_COMMAND, id, 0);
    if (!group.isAlive || set->hasEnded) return;
    std::vector<FN_TOOLITEM*> items;
    for (const auto& each : group.items)
        if (each->parent == &item && each->isVisible) items.push_back(each.get());
    if (items.empty()) return;
    BUTTONDD_CREATEINFO creation;
    creation.count = static_cast<uint32_t>(items.size());
    // At least one column, even if the menu's field says 0.
    creation.columns =
        static_cast<uint32_t>(std::max(ob_get_int_field(set->session, item.menuItem, SubMenu::Columns), 1));
    creation.button = {set.get(), group.owner, id, place, directionFrom(alignment)};
    // `items` and `creation` live only until this function returns; CreateWindowExA has sent
    // WM_CREATE by then.
    creation.items = items.data();
    // Compared at the next press, to tell a second press on the same item from one on another.
    set->dropsFrom = &item;
    CreateWindowExA(0, control_classes::drop_down_palette, "", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, set->frame, id,
                    process::libraryModule(), &creation);
}

void toolbars::closeDropDown(FN_TOOLSET& set) {
    const HWND open = set.dropDown;
    // Only a drop-down that has the focus is destroyed here. Its WM_DESTROY calls
    // `FN_ToolBarSetDropDown` with 0.
    if (open && GetFocus() == open) DestroyWindow(open);
}

HWND FN_ToolBarSetDropDown(FN_TOOLSET* set, HWND window) {
    if (set) set->dropDown = window;
    return window;
}
