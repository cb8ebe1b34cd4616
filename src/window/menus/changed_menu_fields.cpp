// What a menu's items do when a script has changed a field of their objects. An item may be shown in several windows.

#include <utility>

#include "objmgr/instances/instance_fields.h"
#include "toolkit/menu.h"
#include "toolkit/shortcuts.h"
#include "window/controls/updates.h"
#include "window/menus/menu_items.h"
#include "window/toolbars/toolbars.h"

using namespace system_classes;

namespace {

// A text that names another key than before, or none any more, changes the shortcut. One that never named any leaves it.
void changeText(obThis* session, MenuItem& item) {
    item.text = static_cast<const char*>(ob_get_ptr_field(session, item.instance, Menu::Text));
    const int32_t named = platform::shortcutNamed(item.text ? item.text : "");
    if (std::exchange(item.named, named) != named) {
        ob_set_int_field(session, item.instance, Menu::Shortcut, named);
        forgetShortcuts(session, item.top().menu);
    }
    if (!item.isVisible) return;
    const uint32_t marks = item.flags & (item.popup ? MF_GRAYED | MF_POPUP : MF_GRAYED | MF_CHECKED | MF_DEFAULT);
    ModifyMenuA(item.menu, static_cast<uint32_t>(positionInMenu(item)), MF_BYPOSITION | marks,
                item.popup ? item.popup : item.id, item.text ? item.text : "");
    redrawBarOf(item);
}

void changeCheck(obThis* session, MenuItem& item) {
    const bool isChecked = ob_get_int_field(session, item.instance, Menu::Checked) != 0;
    item.flags = (item.flags & ~MF_CHECKED) | (isChecked ? MF_CHECKED : 0);
    if (!item.popup && item.isVisible)
        CheckMenuItem(item.menu, item.id, MF_BYCOMMAND | (isChecked ? MF_CHECKED : MF_UNCHECKED));
    FN_ToolItemMenuUpdate(session, &item, Menu::Checked);
}

void changeDefault(obThis* session, MenuItem& item) {
    const bool isDefault = ob_get_int_field(session, item.instance, Menu::Default) != 0;
    item.flags = (item.flags & ~MF_DEFAULT) | (isDefault ? MF_DEFAULT : 0);
    if (!item.isVisible) return;
    MENUITEMINFOA info{};
    info.mask = MIIM_STATE;
    info.state = item.flags & (MF_GRAYED | MF_CHECKED | MF_DEFAULT);
    SetMenuItemInfoA(item.menu, static_cast<uint32_t>(positionInMenu(item)), 1, &info);
}

}   // namespace

void updates::menuChanged(obThis* session, ob_obinst* menu, uint32_t field) {
    for (MenuItem* item : FN_MenuItemsOfInst(session, menu)) {
        switch (field) {
        case Menu::Visible: FN_MenuItemShow(session, item, ob_get_int_field(session, menu, field)); break;
        case Menu::Text: changeText(session, *item); break;
        case Menu::Enabled: FN_MenuItemEnable(session, item, !ob_get_int_field(session, menu, field)); break;
        case Menu::Checked: changeCheck(session, *item); break;
        case Menu::Default: changeDefault(session, *item); break;
        case Menu::Shortcut: forgetShortcuts(session, item->top().menu); break;
        default:
            if ((field >= Menu::ToolbarVisible && field <= Menu::ToolbarPressed) || field == SubMenu::DropDown ||
                field == SubMenu::CurrentItem)
                FN_ToolItemMenuUpdate(session, item, field);
        }
    }
}
