// Where bars, toolbars and items lie.
//
// Each edge of the frame with toolbars has one window, whose rows are bands of equal thickness; row numbers may have gaps. Several
// changes cost one layout, which waits for the next painting (`set_layout_waits`). The sheets' area gets what is left, unless the
// frame has controls of its own, which a script arranges.

#include <algorithm>
#include <utility>

#include "controls/fonts/fonts.h"
#include "foundation/process/attach.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;

namespace {

constexpr int32_t grip_room = 9, group_end = 3, control_gap = 6;
constexpr int32_t wide_margin = 12, default_control_height = 22;   // of a control that is as wide as the bar

RECT boxOf(HWND window, HWND around) {   // in the client area of another one
    return platform::mapped(platform::windowPlace(window), 0, around);
}

}   // namespace

// ---- measures ----------------------------------------------------------------------------------------------------------

int32_t ToolMeasures::widthOf(const FN_TOOLITEM& item) const {
    if (item.isSeparator()) return separator;
    if (item.hasMore()) return arrow + arrowWidth;
    if (item.kind != ToolKind::control) return buttonWidth;
    return platform::windowPlace(item.control).width();
}

void toolbars::measure(FN_TOOLSET& set) {
    set.measures = {};
    if (!(set.flags & set_texts)) return;
    ToolMeasures& m = set.measures;
    const int32_t border = GetSystemMetrics(SM_CXBORDER);
    const auto [textWidth, textHeight] = set.textSize;
    m.pictureWidth = set.pictureSize.cx;
    m.pictureHeight = set.pictureSize.cy;
    m.buttonWidth = m.arrow = 5 * border + std::max(textWidth, m.pictureWidth);
    m.buttonHeight = m.pictureHeight + 2 * (textHeight / 3) + textHeight + 5 * border;
    m.columnWidth = m.buttonWidth + 1;
    m.rowHeight = m.buttonHeight + 2;
    m.inset = m.separator = 0;
    m.picture = {std::max(textWidth / 2 - m.pictureWidth / 2, 0) + 2 * border, textHeight / 3 + 2 * border};
}

void FN_ToolBarSetFont(FN_TOOLSET* set, const char* face, int32_t height, HBITMAP picture, const char* sample) {
    withSet(set, [&](const ToolSet&) {
        constexpr int32_t points = 6, points_per_inch = 72;
        if (!height) height = -MulDiv(points, GetDeviceCaps(platform::WindowContext(0), LOGPIXELSY), points_per_inch);
        if (set->textFont) DeleteObject(set->textFont);
        set->textFont = shCreateFont(height, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, face ? face : "Small Fonts");
        std::string text = sample ? sample : "123456789";
        std::erase(text, '&');
        text = " " + text + " ";
        set->textSize = platform::sizeOfLine(platform::Measuring(0, set->textFont), text);
        set->pictureSize = {16, 16};
        if (BITMAP measures{}; picture && GetObjectA(picture, sizeof measures, &measures))
            set->pictureSize = {measures.width, measures.height};
        if (picture) DeleteObject(picture);
        measure(*set);
        FN_ToolBarRefresh(set);
    });
}

void FN_ToolBarShowText(FN_TOOLSET* set, int32_t on) {
    withSet(set, [&](const ToolSet&) {
        std::vector<ToolGroup> floats;
        for (const ToolGroup& group : set->groups)
            if (group->window && group->slot->alignment == floating) {
                floats.push_back(group);
                if (isInOneRow(*set, *group)) group->slot->floatingPlace.width = INT16_MAX;   // which stays one
            }
        set->flags = (set->flags & ~set_texts) | (on ? set_texts : 0);
        if (!set->textFont) FN_ToolBarSetFont(set, nullptr, 0, 0, nullptr);
        measure(*set);
        for (const ToolGroup& group : floats) {
            placeFloating(*set, *group);   // which asks for its size anew
            if (group->window) InvalidateRect(group->window, nullptr, 1);
        }
        FN_ToolBarRefresh(set);
        tell(*set, code_texts, on != 0, set->notified);
        askForArranging(*set);
    });
}

// ---- the bars around the sheets --------------------------------------------------------------------------------------

HWND toolbars::barAt(const FN_TOOLSET& set, uint16_t alignment) {
    for (const ToolGroup& group : set.groups)
        if (group->window && group->slot->alignment == alignment) return group->window;
    return 0;
}

int32_t toolbars::rowsOf(const std::vector<ToolGroup>& groups) {
    int32_t rows = 0, last = -1;
    for (const ToolGroup& group : groups)
        if (group->slot->row > last) last = group->slot->row, ++rows;
    return rows;
}

int32_t toolbars::thicknessOf(const FN_TOOLSET& set, uint16_t edge) {
    const HWND bar = barAt(set, edge);
    if (!bar) return 0;
    const int32_t rows = rowsOf(groupsIn(set, bar));
    return isUpright(edge) ? rows * set.measures.columnWidth
                           : rows * set.measures.rowHeight + (edge == at_bottom ? 2 : 0);
}

void FN_ToolBarRefresh(FN_TOOLSET* set) {
    withSet(set, [&](const ToolSet&) {
        set->flags |= set_layout_waits;
        if (!IsWindow(set->frame) || !IsWindow(set->sheetArea)) return;
        bool isSeen = false;
        for (const ToolGroup& group : std::vector(set->groups)) {
            if (!group->window || !IsWindowVisible(group->window)) continue;
            InvalidateRect(group->window, nullptr, 1);
            isSeen = true;
        }
        if (!isSeen) FN_ToolBarSize(set, size_invalidates);
    });
}

void FN_ToolBarSize(FN_TOOLSET* set, uint32_t flags) {
    FN_ToolBarSizeRect(set, flags & ~size_in_rectangle, nullptr);
}

void FN_ToolBarSizeRect(FN_TOOLSET* set, uint32_t flags, const RECT* rectangle) {
    withSet(set, [&](const ToolSet& held) {
        if (flags & size_if_waiting && !(held->flags & set_layout_waits)) return;
        held->flags &= ~set_layout_waits;
        const bool isFixed = held->flags & set_fixed_rectangle, isGiven = flags & size_in_rectangle && rectangle;
        if (isFixed && isGiven) held->fixedRectangle = *rectangle;
        RECT work;
        if (isFixed)
            work = held->fixedRectangle;
        else if (isGiven)
            work = *rectangle;
        else
            GetClientRect(held->frame, &work);
        work = {0, 0, work.right, work.bottom - (isFixed ? 0 : held->bottom)};

        // Toolbars that come or go show it at once. But bars and sheets stay where they are for somebody who is pressing something there.
        const bool staysForClick =
            flags & size_invalidates && !isGiven && IsWindowVisible(held->frame) && platform::isClicking();
        if (staysForClick) platform::afterClick([held] { FN_ToolBarSize(held.get(), 0); });
        for (const uint16_t edge : {at_top, at_bottom, at_left, at_right}) {
            const HWND bar = barAt(*held, edge);
            if (!bar) continue;
            const int32_t thickness = thicknessOf(*held, edge);
            RECT place = work;
            switch (edge) {
            case at_top: work.top = place.bottom = work.top + thickness; break;
            case at_bottom: work.bottom = place.top = work.bottom - thickness; break;
            case at_left: work.left = place.right = work.left + thickness; break;
            default: work.right = place.left = work.right - thickness; break;
            }
            if (!staysForClick)
                SetWindowPos(bar, HWND_TOP, place.left, place.top, place.width(), std::max(place.height(), 0),
                             SWP_NOACTIVATE);
            if (flags & size_invalidates) InvalidateRect(bar, nullptr, 1);
            layOut(held, bar, 0);
            if (held->hasEnded) return;
        }

        if (!staysForClick && !isFixed && !(held->flags & set_own_workspace) && IsWindow(held->sheetArea) &&
            boxOf(held->sheetArea, held->frame) != work)
            SetWindowPos(held->sheetArea, 0, work.left, work.top, std::max(work.width(), 0), std::max(work.height(), 0),
                         SWP_NOACTIVATE | SWP_NOZORDER);
        if (flags & size_updates_others && !isFixed)
            for (HWND each = GetWindow(held->frame, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
                if (each != held->sheetArea) RedrawWindow(each, nullptr, 0, RDW_UPDATENOW | RDW_ALLCHILDREN);
    });
}

void FN_ToolBarBorderSpace(FN_TOOLSET* set, RECT* out) {
    withinMemory(0, [&] {
        *out = {};
        if (!set) return 0;
        int32_t* const sides[] = {&out->left, &out->top, &out->right, &out->bottom};
        for (uint16_t edge = at_left; edge <= at_bottom; ++edge)
            if (const HWND bar = barAt(*set, edge))
                *sides[edge] = rowsOf(groupsIn(*set, bar)) *
                               (isUpright(edge) ? set->measures.columnWidth : set->measures.rowHeight);
        return 0;
    });
}

void FN_ToolBarSetFrame(FN_TOOLSET* set, HWND frame) {
    withSet(set, [&](const ToolSet&) {
        const HWND before = std::exchange(set->frame, frame);
        for (const ToolGroup& group : std::vector(set->groups)) {
            if (group->window) SetParent(group->window, frame);
            for (const auto& item : std::vector(group->items))
                if (item->control && GetParent(item->control) == before) SetParent(item->control, frame);
        }
    });
}

// ---- within a bar ------------------------------------------------------------------------------------------------------

namespace {

void placeControl(const FN_TOOLSET& set, FN_TOOLITEM& item, HWND bar, POINT& at, int32_t middle) {
    const RECT box = platform::windowPlace(item.control);
    SIZE size{box.width(), box.height()};
    POINT corner{at.x, middle - item.halfHeight};
    if (item.hasDefaultSize) {
        const RECT client = platform::clientArea(bar);
        size = {std::max(client.right - wide_margin, 0), default_control_height};
        corner = {wide_margin / 2, middle - default_control_height / 2};
    }
    item.place = {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
    MapWindowPoints(bar, set.frame, &corner, 1);
    SetWindowPos(item.control, HWND_TOP, corner.x, corner.y, size.cx, size.cy,
                 SWP_NOACTIVATE | (item.hasDefaultSize ? 0 : SWP_NOSIZE) | SWP_SHOWWINDOW);
    item.hasArrow = true;
    at.x += size.cx + control_gap;
}

// Gives each item its place. Where the toolbar ends.
int32_t placeItems(const FN_TOOLSET& set, FN_TOOLGROUP& group, POINT at, bool upright) {
    const ToolMeasures& m = set.measures;
    const int32_t middle = at.y - m.inset - m.border + m.rowHeight / 2;
    bool isEmpty = true, followsButton = false;
    for (const auto& item : std::vector(group.items)) {
        item->place = {};
        if (item->isInBar() && item->kind == ToolKind::control && !upright) {
            if (followsButton) at.x += control_gap;
            placeControl(set, *item, group.window, at, middle);
            isEmpty = followsButton = false;
            continue;
        }
        if (item->control) ShowWindow(item->control, SW_HIDE);
        if (!item->isInBar()) continue;
        item->hasArrow = item->hasMore() && !upright;
        const int32_t width = upright && !item->isSeparator() ? m.buttonWidth : m.widthOf(*item);
        const int32_t height = item->isSeparator() && upright ? m.separator : m.buttonHeight;
        item->place = {at.x, at.y, at.x + (upright ? m.buttonWidth : width), at.y + height};
        (upright ? at.y : at.x) += upright ? height : width;
        isEmpty = false;
        followsButton = item->kind == ToolKind::button;
    }
    return isEmpty ? 0 : (upright ? at.y : at.x) + group_end;
}

}   // namespace

void toolbars::layOut(const ToolSet& set, HWND bar, int32_t shift) {
    removeTips(*set, bar);
    const std::vector<ToolGroup> groups = groupsIn(*set, bar);
    if (groups.empty()) return;
    const bool upright = isUpright(groups.front()->slot->alignment);
    const auto endOf = [&](const FN_TOOLSLOT& slot) { return upright ? slot.place.bottom : slot.place.right; };
    for (size_t i = 1; i < groups.size(); ++i) {
        const FN_TOOLSLOT &before = *groups[i - 1]->slot, &slot = *groups[i]->slot;
        if (slot.row == before.row && slot.offset == endOf(before)) groups[i]->flags |= group_flush;
    }

    const ToolMeasures measures = set->measures;
    int32_t band = -1, lastRow = -1, end = 0;
    std::vector<ToolGroup> moved;
    for (const ToolGroup& group : groups) {
        FN_TOOLSLOT& slot = *group->slot;
        if (slot.row > lastRow) lastRow = slot.row, ++band, end = 0;
        if (slot.offset < end || (group->flags & group_flush && slot.offset != end)) {
            slot.offset = end;
            moved.push_back(group);
        }
        const bool isErased = !(group->flags & group_not_erased);
        group->flags &= static_cast<uint16_t>(~(group_flush | group_layout_waits));
        RECT place;
        POINT first;
        if (upright) {
            place = {band * measures.columnWidth, slot.offset, 0, slot.offset};
            place.right = place.left + measures.columnWidth + (set->flags & set_texts ? 1 : 0);
            first = {place.left + measures.inset + measures.border, place.top + measures.border + grip_room + 2};
        } else {
            place = {slot.offset, shift + band * measures.rowHeight + measures.border, slot.offset, 0};
            place.bottom = place.top + measures.rowHeight;
            first = {place.left + measures.border + grip_room + (set->flags & set_texts ? 1 : 0),
                     place.top + measures.inset + measures.border};
        }
        if (const int32_t reached = placeItems(*set, *group, first, upright))
            (upright ? place.bottom : place.right) = reached;
        if (place != slot.place) {
            group->flags &= static_cast<uint16_t>(~group_not_erased);
            const RECT both = slot.place.with(place);
            InvalidateRect(bar, &both, isErased);
            slot.place = place;
        }
        end = endOf(slot);
    }
    addTips(*set, bar);
    for (const ToolGroup& group : moved)
        if (group->isAlive) tellMoved(*set, *group);   // scripts may run
}

void toolbars::layOutAgain(FN_TOOLSET& set, FN_TOOLGROUP& group) {
    group.flags |= group_layout_waits;
    if (!group.window) return;
    InvalidateRect(group.window, nullptr, 1);
    set.flags |= set_layout_waits;
}

void toolbars::showControls(const FN_TOOLGROUP& group, bool visible) {
    for (const auto& item : std::vector(group.items))
        if (item->control && item->isVisible) ShowWindow(item->control, visible ? SW_SHOWNA : SW_HIDE);
}

// ---- toolbars come and go ------------------------------------------------------------------------------------------------

namespace {

HWND makeBar(FN_TOOLSET& set) {
    constexpr uint32_t style = WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS;
    return CreateWindowExA(0, docked_class, "", style, 0, 0, 1, 1, set.frame, 0, process::libraryModule(), &set);
}

// Behind others that are already there, and in a row of its own when that would lie outside.
void findRoom(const FN_TOOLSET& set, FN_TOOLSLOT& slot, const std::vector<ToolGroup>& others) {
    const bool upright = isUpright(slot.alignment);
    for (const ToolGroup& other : others) {
        const RECT& place = other->slot->place;
        const int32_t begin = upright ? place.top : place.left, end = upright ? place.bottom : place.right;
        if (other->slot->row == slot.row && begin <= slot.offset && slot.offset < end) slot.offset = end;
    }
    const RECT client = platform::clientArea(set.frame);
    if (slot.offset < (upright ? client.bottom - set.bottom : client.right)) return;
    slot.offset = 0;
    int32_t row = 0;
    for (const ToolGroup& other : others)
        if (!upright)
            row = std::max(row, other->slot->row + 1);
        else if (other->slot->row == row)
            ++row;
    slot.row = row;
}

void show(const ToolSet& set, const ToolGroup& group, uint32_t flags) {
    FN_TOOLSLOT& slot = *group->slot;
    if (group->window || !IsWindow(set->frame)) return;
    if (slot.alignment == floating) {
        makeFloatingWindow(*set, *group);
        if (group->window && IsWindowVisible(set->frame)) {
            const RECT room = platform::clientArea(set->frame);
            const RECT box = boxOf(group->window, set->frame);
            const int32_t x = std::max(std::min(box.left, room.right - box.width()), 0),
                          y = std::max(std::min(box.top, room.bottom - set->bottom - box.height()), 0);
            if (x != box.left || y != box.top) MoveWindow(group->window, x, y, box.width(), box.height(), 1);
        }
    } else {
        HWND bar = barAt(*set, slot.alignment);
        if (!bar) {
            bar = makeBar(*set);
            flags |= place_at_once;   // it has no size yet, so it is never painted
        }
        if (!bar) return;
        if (IsWindowVisible(set->frame)) findRoom(*set, slot, groupsIn(*set, bar));
        group->window = bar;
    }
    group->flags |= group_layout_waits;
    FN_ToolBarRefresh(set.get());
    if (slot.alignment != floating && flags & place_at_once) FN_ToolBarSize(set.get(), size_invalidates);
    if (flags & place_tells && group->isAlive) tell(*set, code_shown, group->id, group->window);
}

void hide(const ToolSet& set, const ToolGroup& group, uint32_t flags) {
    const HWND bar = group->window;
    if (!bar) return;
    removeTips(*set, bar);
    if (flags & place_tells) tell(*set, code_hidden, group->id, bar);
    if (group->window != bar) return;   // a script was quicker
    group->window = 0;
    group->flags |= group_layout_waits;
    showControls(*group, false);
    if (hotBar() == bar) forgetHotItem(nullptr);
    if (groupsIn(*set, bar).empty())
        DestroyWindow(bar);
    else
        InvalidateRect(bar, &group->slot->place, 1);
    FN_ToolBarRefresh(set.get());
}

// The window stays, with what it is on the screen.
void exchange(const ToolSet& set, const ToolGroup& shown, const ToolGroup& hidden, uint32_t flags) {
    const HWND bar = hidden->window;
    removeTips(*set, bar);
    if (hotBar() == bar) forgetHotItem(nullptr);
    shown->flags |= group_layout_waits;
    hidden->flags |= group_layout_waits;
    shown->window = bar;
    hidden->window = 0;
    if (!set->session && shown->groupClass == hidden->groupClass && shown->number == hidden->number)
        shown->flags |= group_not_erased;
    showControls(*hidden, false);
    if (shown->slot->alignment == floating) {
        placeFloating(*set, *shown);
        InvalidateRect(bar, nullptr, 1);
    }
    if (flags & place_at_once && shown->slot->alignment != floating)
        layOut(set, bar, 0);
    else
        FN_ToolBarRefresh(set.get());
}

}   // namespace

void toolbars::place(const ToolSet& set, const ToolGroup& shown, const ToolGroup& hidden, uint32_t flags) {
    if (shown && !shown->isAlive) return;
    // Two that have different places can't take over from each other.
    if (shown && hidden && hidden->window && shown->slot == hidden->slot && !shown->window)
        return exchange(set, shown, hidden, flags);
    if (hidden) hide(set, hidden, flags);
    if (shown && !set->hasEnded) show(set, shown, flags);
}
