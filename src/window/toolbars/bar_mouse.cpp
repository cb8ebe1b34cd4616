// What the mouse does on toolbars.
//
// A press takes the capture and lasts until the button is released; only where it began on the item that it ends on, it is a
// click, and the command is posted. Before an item becomes hot or is pressed, its menu's events run, as if the menu opened, and
// may disable it. They may also end everything here, so all is looked up again afterwards.

#include <algorithm>
#include <utility>

#include "controls/tooltip.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/menu.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;

namespace {

using Item = std::shared_ptr<FN_TOOLITEM>;

// The set and the item are held weakly, so being hot keeps neither alive. Once the item is gone,
// `hotBar` gives 0 although `bar` is still filled.
struct Hot {
    std::weak_ptr<FN_TOOLSET> set;
    std::weak_ptr<FN_TOOLITEM> item;
    HWND bar = 0;
};
thread_local Hot hot;                                    // the one item under the pointer, in all sets of the thread
thread_local std::weak_ptr<FN_TOOLITEM> disabled_item;   // the same for one that can't be used

void makeHot(const ToolSet& set, const Item& item, HWND bar) {
    hot = {set, item, bar};
    platform::tellWhenLeft(bar);
    repaintItem(*set, *item, item->state | tool_hot, bar);
}

// A point on a separator gives null, and `press` then takes it for bare ground, where a drag may
// begin.
Item itemAt(const FN_TOOLGROUP& group, POINT point) {
    for (const Item& item : group.items)
        if (item->isInBar() && !item->isSeparator() && item->place.contains(point)) return item;
    return nullptr;
}

// Without an arrow the whole item counts, so callers also ask `hasMore()`. For an item at 100 with
// `measures.arrow` 24, x = 124 is on the arrow and x = 123 isn't.
bool isOnArrow(const FN_TOOLSET& set, const FN_TOOLITEM& item, POINT point) {
    return item.place.contains(point) && (!item.hasArrow || point.x >= item.place.left + set.measures.arrow);
}

// In whose row the point lies, behind its beginning: also to the right of all toolbars.
ToolGroup groupOfBand(const std::vector<ToolGroup>& groups, POINT point) {
    if (groups.size() == 1) return groups.front();
    ToolGroup found;
    for (const ToolGroup& group : groups) {
        const RECT& place = group->slot->place;
        const bool upright = isUpright(group->slot->alignment);
        const bool isInRow =
            upright ? point.x >= place.left && point.x < place.right : point.y >= place.top && point.y < place.bottom;
        // The last match stays: if groups begin at 0 and then at 200 in one row, x = 350 gives the
        // second and x = 100 the first. Without a match the result is null.
        if (isInRow && (upright ? point.y >= place.top : point.x >= place.left)) found = group;
    }
    return found;
}

// With `pressed` empty, a later release finds nothing to click. If the capture was already taken,
// it stays until then.
void refuse(const ToolSet& set, FN_TOOLGROUP& group) {
    closeDropDown(*set);
    group.pressed.reset();
    MessageBeep(MB_OK);
}

// ---- pressing -----------------------------------------------------------------------------------------------------------

void pressItem(const ToolSet& set, const ToolGroup& group, HWND bar, POINT point, const Item& item) {
    const bool isDisabled = refreshMenu(set, item);
    // The events were sent, so they have run by now. If the button was let go meanwhile, its key
    // state isn't negative; a capture taken then would have no release to end it.
    if (set->hasEnded || !group->isAlive || group->window != bar || GetKeyState(VK_LBUTTON) >= 0) return;
    if (isDisabled) {
        refuse(set, *group);
        return tellHelp(*set, *item);   // which stays, since nothing is released
    }
    SetCapture(bar);
    set->isClickHandled = false;
    // If the item has more to offer but no arrow, the whole button opens the drop-down; with an
    // arrow just that part does.
    group->isArrowPressed = item->hasMore() && isOnArrow(*set, *item, point);
    if (group->isArrowPressed) {
        forgetHotItem(item.get());
        group->pressed = item;
        repaintItem(*set, *item, (item->state & ~tool_hot) | (item->hasArrow ? tool_arrow_pressed : tool_pressed), bar);
        openDropDown(set, *group, *item);
    } else if (!(item->state & tool_unavailable) && !(item->look().state & tool_disabled)) {
        closeDropDown(*set);
        group->pressed = item;
        repaintItem(*set, *item, item->state | tool_pressed, bar);
    } else {
        // The item itself isn't disabled, but it is unavailable, or the item whose look it takes
        // is disabled. Its arrow could still be pressed, since that case comes first.
        refuse(set, *group);
    }
    tellHelp(*set, *item);
}

void press(const ToolSet& set, const ToolGroup& group, HWND bar, POINT point) {
    if (group->slot->alignment == floating) {
        SetWindowPos(bar, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        UpdateWindow(bar);
    }
    if (const Item item = itemAt(*group, point)) return pressItem(set, group, bar, point, item);
    set->isClickHandled = false;
    if (!mayArrange(*set)) return;
    closeDropDown(*set);
    tell(*set, code_drag_begins, group->id, bar);
    if (!group->isAlive || group->window != bar) return;
    SetCapture(bar);
    group->isDragged = true;
    beginDrag(*set, *group, point);
}

// ---- releasing ------------------------------------------------------------------------------------------------------------

void click(const ToolSet& set, const FN_TOOLGROUP& group, HWND bar, const Item& item) {
    if (group.flags & group_pops_up || item->kind == ToolKind::color)
        repaintItem(*set, *item, item->state & ~tool_pressed, bar);
    // Set before anything is sent: `release` then skips `endHelp`, and a double click that follows
    // finds that the first click did something.
    set->isClickHandled = true;
    const NMHDR header{bar, item->id, 0};
    if (item->kind == ToolKind::named) {
        // A named item sends its name and value instead of a command. The note may lie on the
        // stack, because `SendMessageA` waits until it is handled.
        TOOL_NAME_NOTE told{header, "", item->value};
        told.header.code = note_named;
        std::copy(std::begin(item->name), std::end(item->name), told.name);
        SendMessageA(set->notified, WM_NOTIFY, item->id, reinterpret_cast<intptr_t>(&told));
        return;
    }
    if (item->kind == ToolKind::color) {
        TOOL_COLOR_NOTE told{header, item->color};
        told.header.code = note_color;
        // The color arrives before the command, which is posted. The receiver may end the set
        // while it handles the note, and then no command follows.
        SendMessageA(set->notified, WM_NOTIFY, item->id, reinterpret_cast<intptr_t>(&told));
        if (set->hasEnded) return;
    }
    // A drop-down stands for the item it shows: with id 10 and `shownId` 12 the command is 12,
    // with `shownId` 0 it is 10.
    const uint16_t id = item->kind == ToolKind::drop_down && item->shownId ? item->shownId : item->id;
    PostMessageA(set->notified, WM_COMMAND, id, 0);
}

void releaseItem(const ToolSet& set, const ToolGroup& group, HWND bar, POINT point, const Item& item) {
    if (itemAt(*group, point) != item) return;
    const bool isOnPart = item->hasMore() && isOnArrow(*set, *item, point);
    if (group->isArrowPressed && isOnPart) {
        repaintItem(*set, *item, item->state & ~(item->hasArrow ? tool_arrow_pressed : tool_pressed), bar);
        set->isClickHandled = true;
    } else if (!group->isArrowPressed && !(isOnPart && item->hasArrow)) {
        // Begun and ended on the main part. A press that slides from there onto the arrow, or the
        // other way, posts nothing.
        click(set, *group, bar, item);
    }
}

void release(const ToolSet& set, const ToolGroup& group, HWND bar, POINT point) {
    if (hotBar()) leaveHotItem();
    if (GetCapture() != bar) return;
    // `ReleaseCapture` leads to `endPress` while it still runs. That must find `pressed` and
    // `isDragged` empty, or it would take this release for a lost capture and cancel the drag.
    const Item pressed = std::exchange(group->pressed, {}).lock();   // before the capture goes
    const bool wasDragged = std::exchange(group->isDragged, false);
    ReleaseCapture();
    if (wasDragged) {
        endDrag(set, bar, point);
        tell(*set, code_drag_ends, group->id, group->window);
    } else if (pressed) {
        releaseItem(set, group, bar, point, pressed);
    }
    if (!set->hasEnded && !set->isClickHandled) endHelp(*set);
}

// ---- moving ---------------------------------------------------------------------------------------------------------------

void moveWithButton(const ToolSet& set, const ToolGroup& group, HWND bar, POINT point) {
    if (group->isDragged) return moveDrag(*set, bar, point);
    const Item item = group->pressed.lock();
    if (!item) return;
    const bool isOnPart = item->hasMore() && isOnArrow(*set, *item, point);
    // The same split as in `releaseItem`: the item looks pressed just while letting go would
    // count.
    const bool isOver =
        item->place.contains(point) && (group->isArrowPressed ? isOnPart : !(isOnPart && item->hasArrow));
    const uint16_t bit = group->isArrowPressed && item->hasArrow ? tool_arrow_pressed : tool_pressed;
    const auto state = static_cast<uint16_t>(isOver ? item->state | bit : item->state & ~bit);
    if (state != item->state) repaintItem(*set, *item, state, bar);
}

void moveOver(const ToolSet& set, const ToolGroup& group, HWND bar, POINT point) {
    const Item item = itemAt(*group, point);
    // Nothing to do while the pointer stays on the same item. For a disabled one the state is
    // tested too: once it has been enabled, the next move goes on and can make it hot.
    if (item && (hot.item.lock() == item || (disabled_item.lock() == item && item->state & tool_disabled))) return;
    disabled_item.reset();
    if (!item) return leaveHotItem();
    const bool isDisabled = refreshMenu(set, item);   // once, when the pointer comes
    leaveHotItem();
    if (isDisabled) disabled_item = item;
    if (set->hasEnded || !group->isAlive || group->window != bar || isDisabled) return;
    // `item` keeps the item alive through the events, but they may have taken it out of the group,
    // and then it must not become hot.
    if (std::ranges::find(group->items, item) != group->items.end()) makeHot(set, item, bar);
}

}   // namespace

// ---- the item under the pointer ---------------------------------------------------------------------------------------------

HWND toolbars::hotBar() {
    return hot.item.expired() ? 0 : hot.bar;
}

void toolbars::leaveHotItem() {
    const Item item = hot.item.lock();
    const ToolSet set = hot.set.lock();
    const HWND bar = std::exchange(hot, {}).bar;
    if (item && set && !set->hasEnded) repaintItem(*set, *item, item->state & ~tool_hot, bar);
}

// For callers that paint the item anyway: the bit goes, but nothing is drawn. Null means whichever
// item is hot; if another item is given, nothing changes.
void toolbars::forgetHotItem(const FN_TOOLITEM* item) {
    const Item known = hot.item.lock();
    if (!known || (item && known.get() != item)) return;
    known->state &= static_cast<uint16_t>(~tool_hot);
    hot = {};
}

// ---- messages ---------------------------------------------------------------------------------------------------------------

void toolbars::mouse(HWND bar, uint32_t message, uintptr_t word, intptr_t value) {
    const ToolSet set = setOf(bar);
    const POINT point = platform::pointOf(value);
    if (set->tips) {
        MSG relayed{.window = bar, .message = message, .word = word, .value = value, .time = 0};
        SendMessageA(set->tips, TTM_RELAYEVENT, 0, reinterpret_cast<intptr_t>(&relayed));
    }
    const std::vector<ToolGroup> groups = groupsIn(*set, bar);
    const ToolGroup ofBand = groupOfBand(groups, point);
    // When the button comes up, `MK_LBUTTON` is already missing from `word`, so that message is
    // recognized by its kind.
    const bool isHeld = GetCapture() == bar && (word & MK_LBUTTON || message == WM_LBUTTONUP);
    ToolGroup group;
    if (isHeld) {
        // During a press the messages go to the group where it began, even if the pointer is over
        // another. If that group has gone, they do nothing.
        group = findGroup(*set, static_cast<uint32_t>(set->capturedGroup));
    } else {
        for (const ToolGroup& each : groups)
            if (each->slot->place.contains(point)) group = each;
        set->capturedGroup = group ? group->id : -1;
        if (!group) leaveHotItem();
    }

    switch (message) {
    case WM_LBUTTONDOWN:
        if (group) return press(set, group, bar, point);
        closeDropDown(*set);
        if (ofBand) tell(*set, code_drag_begins, ofBand->id, bar);
        set->isClickHandled = false;
        return;
    case WM_LBUTTONUP:
        if (group) release(set, group, bar, point);
        return;
    case WM_MOUSEMOVE:
        if (!group) return;
        if (isHeld)
            moveWithButton(set, group, bar, point);
        else if (!(word & MK_LBUTTON))
            moveOver(set, group, bar, point);
        return;
    case WM_LBUTTONDBLCLK:
        // The flag is cleared in any case. A double click is told if the first click did nothing
        // and no item is hit; beside the groups it counts unless `set_fixed_rectangle` is set.
        if (!std::exchange(set->isClickHandled, false) && set->flags & set_customizable && ofBand &&
            !(group ? itemAt(*group, point) != nullptr : set->flags & set_fixed_rectangle))
            tell(*set, code_double_click, ofBand->id, bar);
        return;
    case WM_RBUTTONDOWN:
        if (isHeld || !mayArrange(*set) || set->flags & set_fixed_rectangle) return;
        closeDropDown(*set);
        if (!ofBand) return;
        set->capturedGroup = ofBand->id;
        return openPopup(set, bar, ofBand);
    default: return;
    }
}

// The capture has gone, by a release or because something else needs the mouse.
void toolbars::endPress(HWND bar) {
    const ToolSet set = setOf(bar);
    const ToolGroup group = findGroup(*set, static_cast<uint32_t>(set->capturedGroup));
    // When `release` lets the capture go, both fields are already empty and the function returns
    // below. If one is filled, the press was broken off, and no command is posted.
    const Item pressed = group ? std::exchange(group->pressed, {}).lock() : nullptr;
    const bool wasDragged = group && std::exchange(group->isDragged, false);
    if (!pressed && !wasDragged) return;   // a click, which goes on in `release`
    set->capturedGroup = -1;
    if (wasDragged) cancelDrag(*set);
    if (pressed) repaintItem(*set, *pressed, pressed->state & ~(tool_pressed | tool_arrow_pressed), bar);
    endHelp(*set);
}

// ---- the menu from which an item comes ------------------------------------------------------------------------------------------

bool toolbars::refreshMenu(const ToolSet& set, const Item& item) {
    const MenuItem* record =
        set->session && item->menuItem ? FN_MenuItemFindInst(set->session, item->menuItem) : nullptr;
    const MenuItem* own = record ? record->parent : nullptr;   // that opens the menu which has the item
    if (own) {
        if (const MenuItem& top = own->top(); &top != own) {
            // The top menu comes first, as when a user opens the way to the item; menus between it
            // and `own` get no message.
            SendMessageA(set->frame, WM_INITMENUPOPUP, top.popup, positionInMenu(top));
            // The first event may have removed menu records, so `own` can't be used any more and
            // is found again through the instance.
            record = set->hasEnded ? nullptr : FN_MenuItemFindInst(set->session, item->menuItem);   // a script has run
            own = record ? record->parent : nullptr;
        }
        if (own) SendMessageA(set->frame, WM_INITMENUPOPUP, own->popup, positionInMenu(*own));
    }
    return item->state & tool_disabled;
}

void toolbars::tellHelp(const FN_TOOLSET& set, const FN_TOOLITEM& item) {
    if (set.hasEnded) return;
    const FN_TOOLITEM& look = item.look();
    const MenuItem* record = set.session && look.menuItem ? FN_MenuItemFindInst(set.session, look.menuItem) : nullptr;
    const uint32_t flags = (record ? record->flags : 0) | MF_MOUSESELECT;
    const uint16_t id = !item.shown && item.shownId ? item.shownId : look.id;
    SendMessageA(set.notified, WM_MENUSELECT, platform::halves(id, static_cast<int32_t>(flags)),
                 static_cast<intptr_t>(look.menu));
}

void FN_ToolBarInitMenu(FN_TOOLSET* set, int32_t clear) {
    withSet(set, [&](const ToolSet& held) {
        const HMENU menu = GetMenu(held->frame ? held->frame : held->notified);
        constexpr uint32_t off = MF_GRAYED | MF_DISABLED;
        for (const ToolGroup& group : std::vector(held->groups)) {
            if (!group->window) continue;
            for (const Item& item : std::vector(group->items)) {
                if (!item->isVisible) continue;
                uint32_t state = clear ? item->state & ~(tool_pressed | tool_hot) : item->state;
                const auto follow = [&](uint16_t id, uint16_t disabledBit) {
                    const uint32_t known = GetMenuState(menu, id, MF_BYCOMMAND);
                    if (known == UINT32_MAX) return;
                    state &= ~(uint32_t{disabledBit} | tool_checked);
                    state |= (known & off ? disabledBit : 0) | (known & MF_CHECKED ? tool_checked : 0);
                };
                follow(item->id, tool_disabled);
                // The second call replaces the check mark of the first, but not `tool_disabled`.
                // If the shown item is grayed and checked in the menu, the state gets
                // `tool_unavailable` and `tool_checked`.
                if (item->kind == ToolKind::drop_down && item->shownId) follow(item->shownId, tool_unavailable);
                // While the layout waits, window 0 is passed, and `repaintItem` stores the state
                // without painting.
                if (state != item->state)
                    repaintItem(*held, *item, state, held->flags & set_layout_waits ? 0 : group->window);
            }
        }
    });
}
