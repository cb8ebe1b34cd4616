// Which of a window's pop-ups an object in place keeps beside its own: those whose item says so in its field `MergePlace`.

#include "objmgr/instances/instance_fields.h"
#include "platform/hand_out.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "window/embedding/ole_controls.h"
#include "window/menus/menu_items.h"

namespace {

// Picks the pop-ups of the surrounding window's menu that stay while an object is in place, and
// describes them in records. The count and the records come from the same filter, so asking for
// the count first tells how much room the records need.
std::vector<MenuItem*> keptItems(obThis* session, HWND control) {
    const WindowState* window = windowStateOf(platform::sheetAround(control));
    std::vector<MenuItem*> items = FN_MenuItemsFind(session, window ? window->menu : 0);
    std::erase_if(items, [&](const MenuItem* item) {
        if (!item->isOnBar || !item->isVisible || !item->popup || !item->instance) return true;
        const int32_t merge = ob_get_int_field(session, item->instance, system_classes::Menu::MergePlace);
        return merge != merge_file && merge != merge_window && merge != merge_not;
    });
    return items;
}

}   // namespace

int32_t FN_OleMenuGroupCount(obThis* session, HWND control) {
    return static_cast<int32_t>(keptItems(session, control).size());
}

// `out` carries no length: the caller must have room for as many records as FN_OleMenuGroupCount
// gives.
void FN_OleMenuGroups(obThis* session, HWND control, ROIMENUGROUP* out) {
    constexpr uint32_t low_byte = 0xFF;
    for (const MenuItem* item : keptItems(session, control)) {
        const auto position = static_cast<uint32_t>(positionInMenu(*item));
        out->menu = item->popup;
        // For an item with a pop-up, the high byte holds the number of entries in that. A grayed
        // one with 4 entries gives 0x0411: the mask leaves 0x11, and without MF_POPUP 0x01
        // remains.
        out->state = GetMenuState(item->menu, position, MF_BYPOSITION) & low_byte & ~MF_POPUP;
        platform::handOutCut(item->text ? item->text : "", out->text, sizeof out->text);
        out->merge = ob_get_int_field(session, item->instance, system_classes::Menu::MergePlace);
        ++out;
    }
}
