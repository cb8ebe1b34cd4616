/*
 * Keeps the toolbars that belong to one frame: it makes and ends the set, adds and removes
 * toolbars, and decides which are seen, where and in what order. Hosts hold a bare set pointer and
 * toolbar ids; calls that may run foreign code turn these into shared pointers first. Title,
 * visibility and place lie in a slot, which toolbars of several sheets share by number.
 * FN_ToolSetActivate swaps their windows when another owner comes up. An init function must come
 * first, and FN_ToolBarUninit ends everything.
 */
#include "window/toolbars/tool_set.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_parts.h"
#include "platform/within_memory.h"
#include "sessions/runtime_data.h"
#include "toolkit/drawing.h"
#include "toolkit/menu.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/events/dispatch.h"
#include "window/pictures/resource_cache.h"

using namespace toolbars;
using namespace system_classes;

namespace {

// As a definition's row, it asks for a row of its own behind the last one.
constexpr int32_t new_row = -1;

ToolSet makeSet(STG_CONTEXT* context) {
    registerClasses();
    auto set = std::make_shared<FN_TOOLSET>();
    // The set holds itself, so it outlives the function that returns a bare pointer to it.
    // FN_ToolBarUninit must take this out, or the set is never freed.
    set->self = set;
    set->context = context;
    set->popup = makePopup();
    return set;
}

int32_t rowBehindLast(const FN_TOOLSET& set, uint16_t alignment) {
    // Only toolbars with a window in the bar count: with rows 0 and 2 taken, the result is 3.
    // Floating, or a side without a bar, gives 0.
    const HWND bar = alignment == floating ? 0 : barAt(set, alignment);
    int32_t row = 0;
    if (bar)
        for (const ToolGroup& group : groupsIn(set, bar)) row = std::max(row, group->slot->row + 1);
    return row;
}

FN_TOOLSLOT& slotFor(FN_TOOLSET& set, const FN_TOOLGROUPDEF& definition) {
    // The number is not checked here, but by FN_ToolGroupCreate. With set_shared_slots, number 3
    // of a sheet and number 3 of the frame are one slot, otherwise two.
    const bool isOfFrame = definition.groupClass == class_of_frame || set.flags & set_shared_slots;
    return (isOfFrame ? set.frameSlots : set.sheetSlots)[definition.number];
}

uint16_t freeId(const FN_TOOLSET& set) {
    // The counter has 16 bits and wraps to 0 after 65535, which ends the search and means that no
    // id is left. The ids of ended toolbars are given out again.
    uint16_t id = first_group_id;
    while (id && findGroup(set, id)) ++id;
    return id;
}

bool isAlignment(int32_t value) {
    return value >= at_left && value <= floating;
}

void end(const ToolSet& set, ToolGroup group) {   // a copy: it leaves the list
    group->isActive = false;
    if (group->window) place(set, nullptr, group, 0);
    // Taking the window down can run a host's code, which may end the same toolbar. The first call
    // to get here does the rest, so the slot's users are counted down just once.
    if (!std::exchange(group->isAlive, false)) return;
    std::erase(set->groups, group);
    if (--group->slot->users == 0) group->slot->title.clear();
    while (!group->items.empty()) freeItem(*set, *group, group->items.size() - 1);
}

// The toolbar that is seen at the number's place, if any is: this one, or that of another sheet.
ToolGroup activeOne(const FN_TOOLSET& set, const ToolGroup& group) {
    if (group->isActive) return group;
    for (const ToolGroup& each : set.groups)
        if (each->isActive && each->slot == group->slot) return each;
    return group;
}

template <class Work>
int32_t withGroup(FN_TOOLSET* set, uint32_t id, Work work) {
    return withinMemory(0, [&] {
        // Both are held for as long as the work runs, as it may end either. The result 1 means
        // that the toolbar was found, not that anything changed.
        const ToolSet held = set ? set->self : nullptr;
        const ToolGroup group = held ? findGroup(*held, id) : nullptr;
        if (!group) return 0;
        work(held, group);
        return 1;
    });
}

}   // namespace

// ---- the set ---------------------------------------------------------------------------------------------------------

FN_TOOLSET* FN_ToolBarInit(STG_CONTEXT* context, obThis* session, HWND sheetArea, int32_t bottom) {
    return withinMemory(static_cast<FN_TOOLSET*>(nullptr), [&] {
        const ToolSet set = makeSet(context);
        set->frame = set->notified = GetParent(sheetArea);
        set->sheetArea = sheetArea;
        set->bottom = bottom;
        if (FN_CtlFromHwnd(set->frame)) set->session = session;
        measure(*set);
        return set.get();
    });
}

// Pictures are looked for in a session, so it gets one that has no more than that needs.
FN_TOOLSET* FN_ToolBarInitForMenuPainter(HWND window, STG_CONTEXT* context) {
    return withinMemory(static_cast<FN_TOOLSET*>(nullptr), [&] {
        const ToolSet set = makeSet(context);
        set->notified = set->sheetArea = window;
        if (obThis* session = session_parts::makeSession()) {
            session->heap = context;
            session->window_data = newRecord<FN_RUNTIME_DATA>(context);
            set->session = set->ownSession = session;
        }
        measure(*set);
        // Offset 0 lies in the window's extra bytes, so its class must reserve at least four.
        // FN_ToolBarUninit clears them again.
        SetWindowLongA(window, 0, nearAddress(set.get()));
        return set.get();
    });
}

void FN_ToolBarUninit(FN_TOOLSET* set) {
    withinMemory(0, [&] {
        // A nested call, from a message of a window that is being destroyed, finds self empty and
        // returns. The memory stays until held goes.
        const ToolSet held = set ? std::move(set->self) : nullptr;
        if (!held) return 0;
        held->self = nullptr;
        // From here on tell, endHelp and askForArranging do nothing, so the host hears no more
        // from this set.
        held->hasEnded = true;
        if (held->ownSession && IsWindow(held->notified)) SetWindowLongA(held->notified, 0, 0);
        // The toolbars forget their windows first, so that end has none to take down. A bar with
        // several toolbars is listed several times; IsWindow passes over it once it is gone.
        std::vector<HWND> bars;
        for (const ToolGroup& group : held->groups)
            if (group->window) bars.push_back(std::exchange(group->window, 0));
        for (const HWND bar : bars)
            if (IsWindow(bar)) DestroyWindow(bar);
        while (!held->groups.empty()) end(held, held->groups.back());
        if (IsWindow(held->tips)) DestroyWindow(held->tips);
        DestroyMenu(held->popup);
        for (const HFONT font : {held->textFont, held->controlFont})
            if (font) DeleteObject(font);
        // The own session goes after the toolbars, since their pictures and menu objects are
        // released through it. Its window data came from the set's context and goes back there.
        if (obThis* session = std::exchange(held->ownSession, nullptr)) {
            held->session = nullptr;
            session_parts::endSession(session);
            kzstg_fee(held->context, session->window_data);
            session_parts::freeSession(session);
        }
        return 0;
    });
}

FN_TOOLSET* FN_ToolBarSetFlags(FN_TOOLSET* set, uint32_t flags) {
    if (set) set->flags |= flags;
    return set;
}

inline namespace application {

void FN_ToolBarSetFlags(FN_TOOLSET* set, uint32_t flags, uint32_t mask) {
    // Only bits in the mask change: 5, given 2 under the mask 3, becomes 6.
    if (set) set->flags = (set->flags & ~mask) | (flags & mask);
}

}   // namespace application

int32_t FN_ToolBarTextMode(FN_TOOLSET* set) {
    return set && set->flags & set_texts;
}
int32_t FN_ToolBarTipsMode(FN_TOOLSET* set) {
    return set && set->flags & set_tips;
}
HWND FN_ToolBarGetFrame(FN_TOOLSET* set) {
    return set ? set->notified : 0;
}

// ---- toolbars --------------------------------------------------------------------------------------------------------

uint32_t FN_ToolGroupCreate(FN_TOOLSET* set, const FN_TOOLGROUPDEF* definition) {
    return withinMemory(0u, [&]() -> uint32_t {
        const ToolSet held = set ? set->self : nullptr;
        if (!held || !definition || definition->number >= toolbar_count || !isAlignment(definition->alignment))
            return 0;
        const auto group = std::make_shared<FN_TOOLGROUP>();
        group->id = freeId(*set);
        if (!group->id) return 0;
        group->groupClass = definition->groupClass;
        group->number = definition->number;
        group->owner = definition->owner;
        group->flags = static_cast<uint16_t>(definition->flags) | group_layout_waits;
        FN_TOOLSLOT& slot = slotFor(*set, *definition);
        group->slot = &slot;
        // Only the first toolbar of a slot sets its title and place. A later one with the same
        // number, as from another sheet, takes the slot as it stands, whatever its own definition
        // says.
        if (slot.users == 0) {
            slot.title = definition->title ? definition->title : "";
            slot.isVisible = definition->isVisible != 0;
            slot.alignment = static_cast<uint16_t>(definition->alignment);
            slot.dockedAlignment =
                static_cast<uint16_t>(isAlignment(definition->dockedAlignment) ? definition->dockedAlignment : 0);
            slot.row = definition->row;
            slot.offset = definition->offset;
            slot.floatingPlace = definition->floatingPlace;
            slot.place = {};
            if (slot.row == new_row) {
                slot.row = rowBehindLast(*set, slot.alignment);
                slot.offset = 0;
            }
        }
        set->groups.push_back(group);
        ++slot.users;
        FN_ToolSetActivate(set, group->owner, group->groupClass == class_of_frame);
        // Activating can put up the window and run a host's code, which may destroy the toolbar
        // again; its id would then name nothing.
        return group->isAlive ? group->id : 0;
    });
}

int32_t FN_ToolGroupDestroy(FN_TOOLSET* set, uint32_t id) {
    return withGroup(set, id, [](const ToolSet& held, const ToolGroup& group) { end(held, group); });
}

int32_t FN_ToolGroupRemove(FN_TOOLSET* set, uint32_t id) {
    return withGroup(set, id, [](const ToolSet& held, const ToolGroup& group) {
        // The toolbar is only emptied and keeps its id and slot. Freeing an item may run its
        // script and end the toolbar, so isAlive is asked before the new layout.
        if (group->window) removeTips(*held, group->window);
        while (!group->items.empty()) freeItem(*held, *group, group->items.size() - 1);
        if (group->isAlive) layOutAgain(*held, *group);
    });
}

void FN_ToolGroupReset(FN_TOOLSET* set, uint32_t id) {
    withGroup(set, id, [](const ToolSet& held, const ToolGroup& group) {
        bool isChanged = false;
        for (const auto& item : group->items) {
            if (!(item->state & tool_pressed)) continue;
            isChanged = true;
            repaintItem(*held, *item, item->state & ~tool_pressed, group->slot->isVisible ? group->window : 0);
        }
        if (isChanged) endHelp(*held);
    });
}

void FN_ToolGroupEnable(FN_TOOLSET* set, uint32_t id, int32_t enable) {
    withGroup(set, id, [&](const ToolSet&, const ToolGroup& group) {
        if (!group->slot->isVisible) return;
        for (const auto& item : group->items) {
            if (item->control) EnableWindow(item->control, enable);
            if (item->isSeparator()) continue;
            // Only tool_disabled changes. An item that is also unavailable stays so: enabling
            // turns 0x22 into 0x20.
            item->state = static_cast<uint16_t>(enable ? item->state & ~tool_disabled : item->state | tool_disabled);
        }
    });
}

HWND FN_ToolGroupFind(FN_TOOLSET* set, uint32_t id) {
    const ToolGroup group = set ? findGroup(*set, id) : nullptr;
    return group ? group->window : 0;
}

uint32_t FN_ToolGroupFirst(FN_TOOLSET* set) {
    if (!set) return 0;
    set->nextGroup = 0;
    return FN_ToolGroupNext(set);
}
uint32_t FN_ToolGroupNext(FN_TOOLSET* set) {
    // The walk's index lies in the set, so only one walk can run at a time. Ending a toolbar
    // already passed moves the others forward, and the walk misses one.
    while (set && set->nextGroup < set->groups.size())
        if (const FN_TOOLGROUP& group = *set->groups[set->nextGroup++]; group.isActive) return group.id;
    return 0;
}

int32_t FN_ToolGroupInfo(FN_TOOLSET* set, uint32_t id, FN_TOOLGROUPDEF* out) {
    const ToolGroup group = set ? findGroup(*set, id) : nullptr;
    if (!group || !out) return 0;
    // The title that goes out points into the slot and is not copied: it holds until the title
    // changes or the slot's last toolbar ends.
    const FN_TOOLSLOT& slot = *group->slot;
    *out = {group->groupClass,
            group->number,
            group->owner,
            slot.isVisible,
            static_cast<int16_t>(slot.alignment),
            static_cast<int16_t>(slot.dockedAlignment),
            slot.offset,
            slot.row,
            slot.floatingPlace,
            slot.title.c_str(),
            0};
    return 1;
}

void FN_ToolGroupSetClass(FN_TOOLSET* set, uint32_t id, int32_t groupClass) {
    if (const ToolGroup group = set ? findGroup(*set, id) : nullptr)
        group->groupClass = static_cast<int16_t>(groupClass);
}

int32_t FN_ToolGroupSetCaption(FN_TOOLSET* set, uint32_t id, const char* title) {
    return withGroup(set, id, [&](const ToolSet& held, const ToolGroup& group) {
        group->slot->title = title ? title : "";
        // Sheets share the slot's title, so the window that shows it may belong to another sheet's
        // toolbar.
        const HWND window = activeOne(*held, group)->window;
        if (window && group->slot->alignment == floating) SetWindowTextA(window, title ? title : "");
    });
}

int32_t FN_ToolGroupShow(FN_TOOLSET* set, uint32_t id, int32_t visible, int32_t notify) {
    return withGroup(set, id, [&](const ToolSet& held, const ToolGroup& group) {
        if (group->slot->isVisible != (visible != 0)) toggle(held, group, place_at_once | (notify ? place_tells : 0));
    });
}

int32_t FN_ToolGroupMove(FN_TOOLSET* set, uint32_t id, uint32_t wanted) {
    if (wanted > floating) return 0;
    const auto alignment = static_cast<uint16_t>(wanted);
    return withGroup(set, id, [&](const ToolSet& held, const ToolGroup& group) {
        FN_TOOLSLOT& slot = *group->slot;
        if (slot.alignment == alignment) return;
        // The request may come for a toolbar whose slot is being shown by another sheet's; the one
        // with the window is then the one to move.
        const ToolGroup shown = group->window ? group : activeOne(*held, group);
        if (!slot.isVisible || (alignment == floating && !shown->isActive)) {   // its window comes when it is shown
            if (slot.alignment != floating) slot.dockedAlignment = slot.alignment;
            slot.alignment = alignment;
            return;
        }
        if (alignment == floating)
            floatGroup(held, shown, makeFloatingWindow(*held, *shown));
        else
            dock(held, shown, alignment, rowBehindLast(*held, alignment), 0);
    });
}

int32_t FN_ToolGroupSetRow(FN_TOOLSET* set, uint32_t id, int32_t row, int32_t offset, int32_t insert) {
    return withGroup(set, id, [&](const ToolSet& held, const ToolGroup& group) {
        // Makes room first: with rows 0, 1 and 2, inserting at 1 turns them into 0, 2 and 3, and
        // the toolbar then takes 1. If it was among those moved, its own new row is simply
        // overwritten.
        if (group->window && insert)
            for (const ToolGroup& each : groupsIn(*held, group->window))
                if (each->slot->row >= row) ++each->slot->row;
        group->slot->row = std::max(row, 0);
        group->slot->offset = std::max(offset, 0);
        if (group->window) FN_ToolBarRefresh(held.get());
    });
}

void FN_ToolSetActivate(FN_TOOLSET* set, HWND owner, int32_t ofFrame) {
    withSet(set, [&](const ToolSet& held) {
        if (!owner) return;
        RECT before, after;
        FN_ToolBarBorderSpace(set, &before);
        // Sorted by number, so that one call of place can swap the old owner's toolbar for the new
        // owner's with the same number.
        std::array<ToolGroup, toolbar_count> shown, hidden;
        for (const ToolGroup& group : std::vector(held->groups)) {
            if (group->owner == owner) {
                if (std::exchange(group->isActive, true)) continue;
                if (group->slot->isVisible) shown[group->number] = group;
            } else if (group->isActive &&
                       (held->flags & set_shared_slots || (group->groupClass == class_of_frame) == (ofFrame != 0))) {
                // Without shared slots, only toolbars of the same sort give way: activating a
                // sheet leaves the frame's toolbars up, and the reverse. With shared slots, those
                // of all other owners go.
                group->isActive = false;
                if (group->window) hidden[group->number] = group;
            }
        }
        for (uint32_t number = 0; number < toolbar_count && !held->hasEnded; ++number)
            if (shown[number] || hidden[number]) place(held, shown[number], hidden[number], 0);
        FN_ToolBarBorderSpace(held.get(), &after);
        // Arranging is asked for only when the space that the bars take has changed, not for each
        // change of sheet.
        if (after != before && IsWindowVisible(held->frame)) askForArranging(*held);
    });
}

void FN_ToolSetDestroy(FN_TOOLSET* set, HWND owner) {
    withSet(set, [&](const ToolSet& held) {
        // Ending one toolbar can run code that ends others. The copy keeps the loop valid, and
        // isAlive passes over those already gone.
        for (const ToolGroup& group : std::vector(held->groups))
            if (group->owner == owner && group->isAlive) end(held, group);
    });
}

// ---- order -----------------------------------------------------------------------------------------------------------

namespace {

template <class Key>
int32_t compared(const Key& first, const Key& second) {
    return first < second ? -1 : second < first;
}

}   // namespace

int32_t FN_ToolGroupComp(const FN_TOOLGROUP* first, const FN_TOOLGROUP* second) {
    const auto key = [](const FN_TOOLGROUP& group) {
        return std::tuple(group.slot->row, group.slot->offset, group.groupClass, group.number);
    };
    return compared(key(*first), key(*second));
}

int32_t FN_ToolItemComp(const FN_TOOLITEM* first, const FN_TOOLITEM* second) {
    return compared(std::pair(first->order, first->id), std::pair(second->order, second->id));
}

void FN_ToolbarSortItems(FN_TOOLSET*, FN_TOOLGROUP* group, int32_t removeSpacers) {
    withinMemory(0, [&] {
        auto& items = group->items;
        // Separators with a menu come from the menu itself and stay. The others include those
        // added below, which would pile up if this ran again without removing them.
        if (removeSpacers) std::erase_if(items, [](const auto& item) { return item->isSeparator() && !item->menu; });
        // If no visible item has an order, the items stay in the sequence in which they were added
        // instead of being sorted by id.
        if (std::ranges::any_of(items, [](const auto& item) { return item->isVisible && item->order; }))
            std::ranges::stable_sort(items, [](const auto& first, const auto& second) {
                return FN_ToolItemComp(first.get(), second.get()) < 0;
            });
        std::vector<std::shared_ptr<FN_TOOLITEM>> spaced;
        for (const auto& item : items) {
            for (uint16_t i = 0; item->isVisible && i < item->space; ++i) {
                spaced.push_back(std::make_shared<FN_TOOLITEM>());
                spaced.back()->id = separator_id;
            }
            spaced.push_back(item);
        }
        items = std::move(spaced);
        return 0;
    });
}

// ---- within the toolbars ------------------------------------------------------------------------------------------------

ToolGroup toolbars::findGroup(const FN_TOOLSET& set, uint32_t id) {
    for (const ToolGroup& group : set.groups)
        if (group->id == id) return group;
    return nullptr;
}

std::vector<ToolGroup> toolbars::groupsIn(const FN_TOOLSET& set, HWND bar) {
    std::vector<ToolGroup> found;
    // Toolbars that aren't shown have the window 0, so asking for bar 0 must not match them.
    for (const ToolGroup& group : set.groups)
        if (bar && group->window == bar) found.push_back(group);
    std::ranges::stable_sort(found, [](const ToolGroup& first, const ToolGroup& second) {
        return FN_ToolGroupComp(first.get(), second.get()) < 0;
    });
    return found;
}

void toolbars::tell(const FN_TOOLSET& set, uint16_t code, uint32_t value, HWND about) {
    // Sent, not posted: the host's code runs before this returns and may end the toolbar or the
    // set, so callers must hold what they use afterwards.
    if (!set.hasEnded)
        SendMessageA(set.notified, WM_COMMAND, platform::halves(static_cast<int32_t>(value), code), about);
}

void toolbars::tellMoved(const FN_TOOLSET& set, const FN_TOOLGROUP& group) {
    tell(set, codeOf(group.slot->alignment), group.id, group.window);
}

void toolbars::endHelp(const FN_TOOLSET& set) {
    constexpr uint32_t menu_closed = 0xFFFF0000;
    if (!set.hasEnded) SendMessageA(set.notified, WM_MENUSELECT, menu_closed, 0);
}

void toolbars::askForArranging(FN_TOOLSET& set) {
    if (!(set.flags & set_own_workspace) || set.hasEnded) return;
    // This runs later, when the set may be gone. It therefore takes only the frame's handle,
    // checks that, and reads the size as it is then.
    platform::afterClick([frame = set.frame] {
        if (!IsWindow(frame)) return;
        const RECT client = platform::clientArea(frame);
        FN_WndEvent(frame, SIZE_RESTORED, platform::halves(client.right, client.bottom), tokenOf("size"));
    });
}

void toolbars::toggle(const ToolSet& set, const ToolGroup& wanted, uint32_t placing) {
    const ToolGroup group = activeOne(*set, wanted);
    FN_TOOLSLOT& slot = *group->slot;
    // The flag belongs to the slot, so it changes for the toolbars of all sheets that share it. If
    // none is active, nothing more happens until FN_ToolSetActivate.
    slot.isVisible = !slot.isVisible;
    if (group->isActive) {
        if (slot.isVisible)
            place(set, group, nullptr, placing);
        else if (group->window)
            place(set, nullptr, group, placing);
    }
    if (placing & place_at_once && slot.alignment != floating) askForArranging(*set);
}

void toolbars::dock(const ToolSet& set, const ToolGroup& group, uint16_t alignment, int32_t row, int32_t offset) {
    const bool isShown = group->window;
    // The toolbar leaves its old bar before the slot changes, and comes up again from the new
    // values. Taking it down may end it, hence the second test. A hidden one only gets the new
    // place.
    if (isShown) place(set, nullptr, group, 0);
    group->slot->alignment = alignment;
    group->slot->row = row;
    group->slot->offset = offset;
    if (isShown && group->isAlive) place(set, group, nullptr, 0);
    tellMoved(*set, *group);
    askForArranging(*set);
}

void toolbars::releasePicture(const FN_TOOLSET& set, HBITMAP& picture) {
    // A picture that the session's resources know is given back there; any other is deleted as a
    // plain bitmap. Setting the handle to 0 keeps it from being released twice.
    if (picture && !(set.session && FN_ResRelease(set.session, picture))) DeleteObject(picture);
    picture = 0;
}

void toolbars::freeItem(FN_TOOLSET& set, FN_TOOLGROUP& group, size_t index) {
    const std::shared_ptr<FN_TOOLITEM> item = group.items[index];
    // It leaves the list before its window is destroyed and its script may run, so code that runs
    // then no longer finds it there. The local pointer keeps it alive until the end.
    group.items.erase(group.items.begin() + static_cast<ptrdiff_t>(index));
    forgetHotItem(item.get());
    // Other items point to it without owning it. Those that dropped down from it lose their parent
    // and count as lying in the bar from then on, if visible.
    for (const auto& other : group.items) {
        if (other->parent == item.get()) other->parent = nullptr;
        if (other->shown == item.get()) other->shown = nullptr;
    }
    releasePicture(set, item->picture);
    releasePicture(set, item->downPicture);
    if (const HWND control = std::exchange(item->control, 0); IsWindow(control)) DestroyWindow(control);
    if (item->menuItem) ob_clear_instance_ref(set.session, &item->menuItem);   // may run its script
}

void toolbars::appendItem(FN_TOOLSET& set, FN_TOOLGROUP& group, std::shared_ptr<FN_TOOLITEM> item) {
    group.items.push_back(std::move(item));
    layOutAgain(set, group);
}

bool toolbars::mayArrange(const FN_TOOLSET& set) {
    if (!set.session) return true;
    const FN_RUNTIME_DATA* data = set.session->window_data;
    // Without a session moving is allowed, but a session without window data or an application
    // object forbids it.
    return data && data->application && ob_get_int_field(set.session, data->application, Application::ToolbarsMovable);
}
