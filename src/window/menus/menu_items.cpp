#include "window/menus/menu_items.h"

#include <algorithm>

#include "objmgr/classes/classes.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_parts.h"
#include "sessions/runtime_data.h"
#include "toolkit/menu.h"
#include "toolkit/shortcuts.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/object_fields.h"
#include "window/toolbars/toolbars.h"

using namespace system_classes;

namespace {

constexpr uint32_t first_id = 10001;
constexpr uint32_t type_flags = 0x6B64, state_flags = 0x108B;   // of an item's flags, as the menu takes them apart
constexpr uint32_t shortcut_control = 1, shortcut_alt = 2, shortcut_shift = 4;

using Records = std::vector<std::unique_ptr<MenuItem>>;

template <class Test>
MenuItem* findItem(obThis* session, Test&& fits) {
    for (const auto& item : partOf<MenuItems>(session).listed)
        if (item->instance && fits(*item)) return item.get();
    return nullptr;
}

void insert(const MenuItem& item, HMENU menu, int32_t position) {
    MENUITEMINFOA info{};
    info.mask = MIIM_STATE | MIIM_TYPE | (item.popup ? MIIM_SUBMENU : MIIM_ID);
    info.type = item.flags & type_flags;
    info.state = item.flags & state_flags;
    info.id = item.id;
    info.subMenu = item.popup;
    info.text = item.text ? item.text : "";
    InsertMenuItemA(menu, static_cast<uint32_t>(position), 1, &info);
}

// Letting go of an object may run its script, which may use menus: so the records leave the list first.
template <class Test>
void removeItems(obThis* session, Test&& fits) {
    Records& listed = partOf<MenuItems>(session).listed;
    const auto kept =
        std::stable_partition(listed.begin(), listed.end(), [&](const auto& item) { return !fits(*item); });
    Records removed(std::make_move_iterator(kept), std::make_move_iterator(listed.end()));
    listed.erase(kept, listed.end());
    for (const auto& item : removed) {
        if (item->popup && !item->isVisible) DestroyMenu(item->popup);   // it hangs in no other menu
        if (item->isOnBar) forgetShortcuts(session, item->menu);
    }
    for (const auto& item : removed)
        if (item->instance) ob_clear_instance_ref(session, &item->instance);
}

// Commands that nobody has yet, from the first one on.
void beginMenuIds(obThis* session) {
    MenuItems& items = partOf<MenuItems>(session);
    items.nextId = first_id;
    for (const auto& item : items.listed)
        if (!item->popup) items.nextId = std::max(items.nextId, item->id + 1u);
}

bool hasInheritedClass(obThis* session, ob_obinst* menu) {
    return ob_is_class_inherited(session, ob_get_obinst_runtime_class(menu)->id());
}

// Those that stay last go behind the items that a descendant has added.
void orderItems(obThis* session, std::vector<ob_obinst*>& items) {
    std::stable_partition(items.begin(), items.end(),
                          [&](ob_obinst* item) { return !ob_get_int_field(session, item, Menu::StaysLast); });
}

void makePopup(obThis* session, MenuItem& header, HWND owner, bool isInherited, MenuItem* parent);

// The items of one menu, with those that they open.
struct Level {
    obThis* session;
    HWND owner;
    HMENU menu;
    bool isOnBar, isInherited;
    MenuItem* parent;

    void fill(std::vector<ob_obinst*> objects) {
        if (isInherited) orderItems(session, objects);
        int32_t position = -1;
        MenuItem *first = nullptr, *last = nullptr;
        for (ob_obinst* object : objects) {
            auto item = std::make_unique<MenuItem>();
            FN_FieldGetMN(session, object, item.get());
            if (!first) first = item.get();
            if (!item->items.empty()) {
                makePopup(session, *item, owner, isInherited, item.get());
            } else if (!isOnBar && item->text && std::string_view(item->text) == "-") {
                item->flags = MF_SEPARATOR;
                item->text = nullptr;
            } else {
                item->id = static_cast<uint16_t>(partOf<MenuItems>(session).nextId++);
            }
            if (item->isVisible) insert(*item, menu, ++position);
            item->owner = owner;
            item->menu = menu;
            item->position = item->isVisible ? position : -1;
            if (item->popup) item->id = static_cast<uint16_t>(item->position);
            item->isOnBar = isOnBar;
            item->parent = parent;
            item->first = first;
            if (last) last->next = item.get();
            last = item.get();
            if (parent && !parent->firstChild) parent->firstChild = first;
            ob_insert_instance_ref(session, object, &item->instance);
            partOf<MenuItems>(session).listed.push_back(std::move(item));
        }
    }
};

void makePopup(obThis* session, MenuItem& header, HWND owner, bool isInherited, MenuItem* parent) {
    header.popup = CreatePopupMenu();
    Level{session, owner, header.popup, false, isInherited, parent}.fill(header.items);
}

// The frame's area for sheets, when the item's owner is a frame or a sheet; else 0.
HWND sheetAreaOf(const MenuItem& item) {
    const WindowState* state = windowStateOf(item.owner);
    if (!state) return 0;
    if (state->kind == window_frame) return GetDlgItem(item.owner, sheet_area_id);
    return state->kind == window_sheet ? GetParent(item.owner) : 0;
}

// Positions from the changed item on. Hidden ones have none.
void renumber(MenuItem& changed) {
    int32_t last = -1;
    MenuItem* item = changed.first;
    for (; item && item != &changed; item = item->next)
        if (item->isVisible) last = item->position;
    for (; item; item = item->next) {
        item->position = item->isVisible ? ++last : 0;
        if (item->popup) item->id = static_cast<uint16_t>(item->position);
    }
}

}   // namespace

inline namespace application {

int32_t FN_FieldGetMN(obThis* session, ob_obinst* instance, MenuItem* item) {
    *item = {};
    item->instance = instance;
    item->text = static_cast<const char*>(ob_get_ptr_field(session, instance, Menu::Text));
    item->isVisible = ob_get_int_field(session, instance, Menu::Visible) != 0;
    item->named = platform::shortcutNamed(item->text ? item->text : "");
    item->items = objectsIn(session, instance, Menu::Items);
    if (!ob_get_int_field(session, instance, Menu::Enabled)) item->flags |= MF_GRAYED;
    if (ob_get_int_field(session, instance, Menu::Checked)) item->flags |= MF_CHECKED;
    if (ob_get_int_field(session, instance, Menu::Default)) item->flags |= MF_DEFAULT;
    if (!item->items.empty()) item->flags |= MF_POPUP;
    return static_cast<int32_t>(item->items.size());
}

HMENU FN_MenuBarBuild(obThis* session, ob_obinst* menu) {
    if (!menu) return 0;
    beginMenuIds(session);
    const HMENU bar = CreateMenu();
    Level{session, 0, bar, true, hasInheritedClass(session, menu), nullptr}.fill(objectsIn(session, menu, Menu::Items));
    return bar;
}

void takeMenu(const FN_CTLDATA& window, HMENU bar) {
    for (MenuItem* item : FN_MenuItemsFind(window.session, bar)) item->owner = window.window;
    if (window.extendedStyle & WS_EX_RIGHT) runFromRightToLeft(bar);
}

HACCEL shortcutsOf(obThis* session, HMENU bar) {
    auto& known = partOf<MenuItems>(session).shortcuts;
    if (const auto found = known.find(bar); found != known.end()) return found->second;
    std::vector<ACCEL> keys;
    for (const MenuItem* item : FN_MenuItemsFind(session, bar)) {
        // A key, and from bit 8 on Ctrl, Alt and Shift.
        const int32_t shortcut = item->instance ? ob_get_int_field(session, item->instance, Menu::Shortcut) : 0;
        if (!(shortcut & 0xFF)) continue;
        const int32_t modifiers = shortcut >> 8;
        keys.push_back({static_cast<uint8_t>(FVIRTKEY | FNOINVERT | (modifiers & shortcut_shift ? FSHIFT : 0) |
                                             (modifiers & shortcut_control ? FCONTROL : 0) |
                                             (modifiers & shortcut_alt ? FALT : 0)),
                        static_cast<uint16_t>(shortcut & 0xFF), item->id});
    }
    return known[bar] = keys.empty() ? 0 : CreateAcceleratorTableA(keys.data(), static_cast<int32_t>(keys.size()));
}

void forgetShortcuts(obThis* session, HMENU bar) {
    const auto known = partOf<MenuItems>(session).shortcuts.extract(bar);
    if (known && known.mapped()) DestroyAcceleratorTable(known.mapped());
}

std::vector<MenuItem*> FN_MenuItemsFind(obThis* session, HMENU bar) {
    std::vector<MenuItem*> found;
    for (const auto& item : partOf<MenuItems>(session).listed)
        if (item->top().menu == bar) found.push_back(item.get());
    return found;
}

void FN_MenuItemsRemove(obThis* session, HWND owner) {
    removeItems(session, [&](const MenuItem& item) { return item.owner == owner && !item.holder; });
}

void endMenu(obThis* session, ob_obinst* menu) {
    MenuItems& items = partOf<MenuItems>(session);
    if (items.runningScripts)
        items.givenUp.push_back(std::make_unique<HeldObject>(session, menu));
    else
        ob_destroy_obinst(session, menu);
}

ItemScript::ItemScript(obThis* session) : session_(session) {
    ++partOf<MenuItems>(session).runningScripts;
}
ItemScript::~ItemScript() {
    MenuItems& items = partOf<MenuItems>(session_);
    if (--items.runningScripts) return;
    for (const auto& menu : std::exchange(items.givenUp, {})) ob_destroy_obinst(session_, *menu);
}

void makePopupOfScript(obThis* session, MenuItem& header, HWND owner, HMENU holder) {
    const Records& listed = partOf<MenuItems>(session).listed;
    const size_t before = listed.size();
    beginMenuIds(session);
    makePopup(session, header, owner, hasInheritedClass(session, header.instance), nullptr);
    for (size_t i = before; i < listed.size(); ++i) listed[i]->holder = holder;
}

void removePopupOfScript(obThis* session, HMENU holder) {
    removeItems(session, [&](const MenuItem& item) { return item.holder == holder; });
}

MenuItem* FN_MenuItemFindId(obThis* session, uint32_t id) {
    return findItem(session, [&](const MenuItem& item) {
        return !item.popup && !(item.flags & MF_SEPARATOR) && item.id == (id & 0xFFFF);
    });
}

MenuItem* FN_MenuItemFindPopup(obThis* session, HWND owner, HMENU popup) {
    return findItem(session,
                    [&](const MenuItem& item) { return item.popup == popup && (!owner || item.owner == owner); });
}

MenuItem* FN_MenuItemFindInst(obThis* session, ob_obinst* instance) {
    const std::vector<MenuItem*> items = FN_MenuItemsOfInst(session, instance);
    const auto own = std::ranges::find(items, HMENU{0}, &MenuItem::holder);
    return own != items.end() ? *own : items.empty() ? nullptr : items.front();
}

std::vector<MenuItem*> FN_MenuItemsOfInst(obThis* session, ob_obinst* instance) {
    std::vector<MenuItem*> found;
    for (const auto& item : partOf<MenuItems>(session).listed)
        if (instance && item->instance == instance) found.push_back(item.get());
    return found;
}

int32_t firstPositionIn(HMENU bar) {
    return GetSubMenu(bar, 0) && GetMenuState(bar, 0, MF_BYPOSITION) & MF_BITMAP ? 1 : 0;
}

int32_t positionInMenu(const MenuItem& item) {
    return item.position + (item.isOnBar ? firstPositionIn(item.menu) : 0);
}

void redrawBarOf(const MenuItem& item) {
    if (!item.isOnBar) return;
    const HWND area = sheetAreaOf(item);
    DrawMenuBar(area ? GetParent(area) : item.owner);
}

std::string menuText(HMENU menu, int32_t position) {
    const auto at = static_cast<uint32_t>(position);
    std::string text(static_cast<size_t>(std::max(GetMenuStringA(menu, at, nullptr, 0, MF_BYPOSITION), 0)) + 1, '\0');
    GetMenuStringA(menu, at, text.data(), static_cast<int32_t>(text.size()), MF_BYPOSITION);
    text.pop_back();
    return text;
}

void runFromRightToLeft(HMENU bar) {
    std::string text = menuText(bar, 0);
    MENUITEMINFOA info{};
    info.mask = MIIM_TYPE;
    info.type = MFT_RIGHTORDER;
    info.text = text.c_str();
    SetMenuItemInfoA(bar, 0, 1, &info);
}

int32_t FN_MenuItemEnable(obThis* session, MenuItem* item, int32_t disable) {
    if (item->flags & MF_SEPARATOR) return 1;
    int32_t old = 0;
    if (item->isVisible)
        old = EnableMenuItem(item->menu, item->popup ? static_cast<uint32_t>(positionInMenu(*item)) : item->id,
                             (disable ? MF_GRAYED : MF_ENABLED) | (item->popup ? MF_BYPOSITION : MF_BYCOMMAND));
    item->flags = (item->flags & ~MF_GRAYED) | (disable ? MF_GRAYED : 0);
    ob_set_int_field(session, item->instance, Menu::Enabled, !disable);
    if (item->isVisible) redrawBarOf(*item);
    FN_ToolItemMenuUpdate(session, item, Menu::Enabled);
    return old == -1 ? -1 : 1;
}

int32_t FN_MenuItemShow(obThis*, MenuItem* item, int32_t isVisible) {
    if (item->isVisible == (isVisible != 0)) return 1;
    if (!isVisible) RemoveMenu(item->menu, static_cast<uint32_t>(positionInMenu(*item)), MF_BYPOSITION);
    item->isVisible = isVisible != 0;
    renumber(*item);
    if (isVisible) insert(*item, item->menu, positionInMenu(*item));
    redrawBarOf(*item);
    return 1;
}

void hideEndedItems(obThis* session) {
    const Records& listed = partOf<MenuItems>(session).listed;
    for (size_t i = 0; i < listed.size(); ++i)   // a smaller bar runs the event Resize, whose script may use menus
        if (!listed[i]->instance) FN_MenuItemShow(session, listed[i].get(), 0);
}

void FN_MenuSelectHelp(obThis* session, MenuItem* item, HWND window, uint32_t flags) {
    const char* help = item && (flags & 0xFFFF) != 0xFFFF
                           ? static_cast<const char*>(ob_get_ptr_field(session, item->instance, Menu::MicroHelp))
                           : nullptr;
    FN_MicroHelpSet(window, help);
}

}   // namespace application
