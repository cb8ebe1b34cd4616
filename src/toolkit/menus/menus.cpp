// Menus and their items: made, found, changed.

#include <algorithm>
#include <unordered_map>

#include "platform/hand_out.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"
#include "toolkit/menus/menu_record.h"

using namespace platform;
using namespace platform::menus;

namespace {

using Items = std::vector<Item>;

struct Menus : std::unordered_map<HMENU, Items> {
    HMENU last = 0x20000;   // numbers are never used again: who kept one of a menu that is gone finds nothing
};

CRITICAL_SECTION menus_lock;

Items* find(HMENU menu) {
    auto& table = lasting<Menus>();
    const auto found = table.find(menu);
    return found == table.end() ? nullptr : &found->second;
}

bool holds(HMENU menu, HMENU wanted) {   // itself or somewhere below
    if (menu == wanted) return true;
    const Items* items = find(menu);
    return items &&
           std::ranges::any_of(*items, [&](const Item& item) { return item.below && holds(item.below, wanted); });
}

struct Place {
    Items* items = nullptr;   // null when there is no such item
    size_t index = 0;
    Item* operator->() const { return &(*items)[index]; }
    explicit operator bool() const { return items != nullptr; }
};

Place findCommand(Items* items, uint32_t command) {
    if (!items) return {};
    for (size_t index = 0; index < items->size(); ++index) {
        const Item& item = (*items)[index];
        if (!item.below && !item.isSeparator() && item.command == command) return {items, index};
        if (!item.below) continue;
        if (const Place place = findCommand(find(item.below), command)) return place;
    }
    return {};
}

Place findItem(HMENU menu, uint32_t position, uint32_t flags) {
    Items* const items = find(menu);
    if (!items) SetLastError(ERROR_INVALID_HANDLE);
    if (!(flags & MF_BYPOSITION)) return findCommand(items, position);
    return items && position < items->size() ? Place{items, position} : Place{};
}

// What `change` returns for the item; `failure` when there is none.
template <class Result, class Change>
Result withItem(HMENU menu, uint32_t position, uint32_t flags, Result failure, Change change) {
    return withinMemory(failure, [&]() -> Result {
        Locked guard(menus_lock);
        const Place place = findItem(menu, position, flags);
        return place ? change(place) : failure;
    });
}

int32_t destroy(HMENU menu) {   // with those below it
    const Items* items = find(menu);
    if (!items) return refuse(ERROR_INVALID_HANDLE);
    auto ending = lasting<Menus>().extract(menu);
    for (const Item& item : ending.mapped())
        if (item.below) destroy(item.below);
    return 1;
}

Item itemFrom(uint32_t flags, uintptr_t item, const char* text) {
    Item made;
    made.flags = flags & ~MF_BYPOSITION;
    if (flags & MF_POPUP)
        made.below = static_cast<HMENU>(item);
    else
        made.command = static_cast<uint32_t>(item);
    if (flags & MF_BITMAP)
        made.picture = static_cast<HBITMAP>(reinterpret_cast<uintptr_t>(text));
    else if (text && !(flags & MF_SEPARATOR))
        made.text = text;
    return made;
}

// Before the item that `position` names, or at the end when there is none.
int32_t insert(HMENU menu, uint32_t position, uint32_t flags, Item item) {
    Locked guard(menus_lock);
    Items* items = find(menu);
    if (!items) return refuse(ERROR_INVALID_HANDLE);
    if (item.below && holds(item.below, menu)) return refuse(ERROR_INVALID_PARAMETER);
    const Place place = findItem(menu, position, flags);
    if (place) items = place.items;
    items->insert(items->begin() + static_cast<ptrdiff_t>(place ? place.index : items->size()), std::move(item));
    return 1;
}

int32_t remove(HMENU menu, uint32_t position, uint32_t flags, bool destroyBelow) {
    return withItem(menu, position, flags, 0, [&](const Place& place) {
        const HMENU below = place->below;
        place.items->erase(place.items->begin() + static_cast<ptrdiff_t>(place.index));
        if (below && destroyBelow) destroy(below);
        return 1;
    });
}

HMENU create() {
    return withinMemory(HMENU{0}, [] {
        Locked guard(menus_lock);
        auto& table = lasting<Menus>();
        table.try_emplace(table.last + 1);
        return ++table.last;
    });
}

// Returns those of the bits that were set before.
int32_t setBits(HMENU menu, uint32_t position, uint32_t flags, uint32_t bits) {
    return withItem(menu, position, flags, -1, [&](const Place& place) {
        const uint32_t before = place->flags & bits;
        place->flags = (place->flags & ~bits) | (flags & bits);
        return static_cast<int32_t>(before);
    });
}

constexpr uint32_t type_bits = MF_BITMAP | MF_MENUBARBREAK | MF_MENUBREAK | MF_OWNERDRAW | MF_SEPARATOR |
                               MFT_RADIOCHECK | MFT_RIGHTORDER | MF_RIGHTJUSTIFY,
                   state_bits = MF_GRAYED | MF_DISABLED | MF_CHECKED | MF_HILITE | MF_DEFAULT;

void apply(const MENUITEMINFOA& info, Item& item) {
    const auto replace = [&](uint32_t bits, uint32_t by) { item.flags = (item.flags & ~bits) | (by & bits); };
    if (info.mask & MIIM_TYPE) {
        replace(type_bits, info.type);
        item.text = info.text && !(info.type & (MF_BITMAP | MF_SEPARATOR)) ? info.text : "";
        item.picture = info.type & MF_BITMAP ? static_cast<HBITMAP>(reinterpret_cast<uintptr_t>(info.text)) : 0;
    }
    if (info.mask & MIIM_STATE) replace(state_bits, info.state);
    if (info.mask & MIIM_ID) item.command = info.id;
    if (info.mask & MIIM_SUBMENU) {
        item.below = info.subMenu;
        replace(MF_POPUP, info.subMenu ? MF_POPUP : 0);
    }
}

}   // namespace

namespace platform::menus {

std::vector<Item> itemsOf(HMENU menu) {
    Locked guard(menus_lock);
    const Items* items = find(menu);
    return items ? *items : Items{};
}

bool runsFromRight(HMENU menu) {
    Locked guard(menus_lock);
    const Items* items = find(menu);
    if (items && !items->empty() && items->front().flags & MFT_RIGHTORDER) return true;
    const auto opensIt = [&](const Item& item) { return item.below == menu; };
    const auto& table = lasting<Menus>();
    const auto above =
        std::ranges::find_if(table, [&](const auto& each) { return std::ranges::any_of(each.second, opensIt); });
    return above != table.end() && runsFromRight(above->first);
}

int32_t countOfMenus() {
    Locked guard(menus_lock);
    return static_cast<int32_t>(lasting<Menus>().size());
}

}   // namespace platform::menus

HMENU CreateMenu() {
    return create();
}

HMENU CreatePopupMenu() {
    return create();
}

int32_t DestroyMenu(HMENU menu) {
    Locked guard(menus_lock);
    return destroy(menu);
}

int32_t IsMenu(HMENU menu) {
    Locked guard(menus_lock);
    return find(menu) != nullptr;
}

int32_t AppendMenuA(HMENU menu, uint32_t flags, uintptr_t item, const char* text) {
    return InsertMenuA(menu, UINT32_MAX, flags | MF_BYPOSITION, item, text);
}

int32_t InsertMenuA(HMENU menu, uint32_t position, uint32_t flags, uintptr_t item, const char* text) {
    return withinMemory(0, [&] { return insert(menu, position, flags, itemFrom(flags, item, text)); });
}

int32_t ModifyMenuA(HMENU menu, uint32_t position, uint32_t flags, uintptr_t item, const char* text) {
    return withItem(menu, position, flags, 0, [&](const Place& place) {
        Item changed = itemFrom(flags, item, text);
        if (changed.below && holds(changed.below, menu)) return refuse(ERROR_INVALID_PARAMETER);
        std::swap(*place.operator->(), changed);
        if (changed.below && changed.below != place->below) destroy(changed.below);
        return 1;
    });
}

int32_t InsertMenuItemA(HMENU menu, uint32_t position, int32_t byPosition, const MENUITEMINFOA* info) {
    return withinMemory(0, [&] {
        Item item;
        apply(*info, item);
        return insert(menu, position, byPosition ? MF_BYPOSITION : MF_BYCOMMAND, std::move(item));
    });
}

int32_t SetMenuItemInfoA(HMENU menu, uint32_t position, int32_t byPosition, const MENUITEMINFOA* info) {
    return withItem(menu, position, byPosition ? MF_BYPOSITION : MF_BYCOMMAND, 0, [&](const Place& place) {
        if (info->mask & MIIM_SUBMENU && info->subMenu && holds(info->subMenu, menu))
            return refuse(ERROR_INVALID_PARAMETER);
        apply(*info, *place.operator->());
        return 1;
    });
}

int32_t RemoveMenu(HMENU menu, uint32_t position, uint32_t flags) {
    return remove(menu, position, flags, false);
}

int32_t DeleteMenu(HMENU menu, uint32_t position, uint32_t flags) {
    return remove(menu, position, flags, true);
}

int32_t EnableMenuItem(HMENU menu, uint32_t position, uint32_t flags) {
    return setBits(menu, position, flags, MF_GRAYED | MF_DISABLED);
}

int32_t CheckMenuItem(HMENU menu, uint32_t position, uint32_t flags) {
    return setBits(menu, position, flags, MF_CHECKED);
}

int32_t GetMenuItemCount(HMENU menu) {
    Locked guard(menus_lock);
    if (const Items* items = find(menu)) return static_cast<int32_t>(items->size());
    SetLastError(ERROR_INVALID_HANDLE);
    return -1;
}

uint32_t GetMenuItemID(HMENU menu, int32_t position) {
    return withItem(menu, static_cast<uint32_t>(position), MF_BYPOSITION, UINT32_MAX,
                    [](const Place& place) { return place->below ? UINT32_MAX : place->command; });
}

HMENU GetSubMenu(HMENU menu, int32_t position) {
    return withItem(menu, static_cast<uint32_t>(position), MF_BYPOSITION, HMENU{0},
                    [](const Place& place) { return place->below; });
}

uint32_t GetMenuState(HMENU menu, uint32_t position, uint32_t flags) {
    return withItem(menu, position, flags, UINT32_MAX, [](const Place& place) {
        if (!place->below) return place->flags;
        const Items* below = find(place->below);
        return (place->flags & 0xFF) | static_cast<uint32_t>(below ? below->size() : 0) << 8;
    });
}

int32_t GetMenuStringA(HMENU menu, uint32_t position, char* text, int32_t size, uint32_t flags) {
    return withItem(menu, position, flags, 0, [&](const Place& place) {
        if (!text || size <= 0) return static_cast<int32_t>(place->text.size());
        return static_cast<int32_t>(handOutCut(place->text, text, static_cast<uint32_t>(size)));
    });
}
