// Toolbars that float: small windows over the frame's client area, with a caption, in whose width the items are put into rows.
//
// The window's size follows from its width. The place is kept with the toolbar's number, as x, y, width and height in the frame.

#include <algorithm>
#include <utility>

#include "foundation/process/attach.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;

namespace {

// Used both to create the window and in `frameSize`; if the two differed, the sizes worked out
// wouldn't fit the window.
constexpr uint32_t window_style = WS_CHILD | WS_CLIPSIBLINGS | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME;
constexpr int32_t caption_height = 13, top_margin = 3, usual_columns = 6;
constexpr int32_t row_gap = 8, laid_out_row_gap = 5;
constexpr intptr_t hit_caption = 4096;
// Kept in GWL_ID, where `FN_ToolBarActivate` changes it and WM_PAINT reads it.
constexpr int32_t frame_active = -1;   // as the window's id; else 0

// Rows of items within `limit`: calls `put` with each item and its place. Behind the last one.
template <class Put>
POINT wrap(const FN_TOOLSET& set, const FN_TOOLGROUP& group, int32_t limit, int32_t gap, Put put) {
    const ToolMeasures& m = set.measures;
    POINT at{m.inset, top_margin};
    for (const auto& item : std::vector(group.items)) {
        if (!item->isInBar()) continue;
        int32_t width = m.widthOf(*item);
        // The first item of a row is put there even if it is too wide, so no row stays empty. With
        // an inset of 3, a limit of 72 and items 23 wide, three fit (3 to 72) and the fourth
        // begins a new row at 3.
        if (at.x > m.inset && at.x + width > limit) {
            at = {m.inset, at.y + m.buttonHeight + gap};
            // A separator that would begin a row takes no width there.
            if (item->isSeparator()) width = 0;
        }
        put(*item, RECT{at.x, at.y, at.x + width, at.y + m.buttonHeight});
        at.x += width;
    }
    return at;
}

// The frame put around an empty rectangle is just what the borders and the caption add.
SIZE frameSize() {
    RECT frame{};
    AdjustWindowRectEx(&frame, window_style, 0, WS_EX_TOOLWINDOW);
    return {frame.width(), frame.height()};
}

// Gives each item its place in the window as it is now. Tips are taken away before and added
// after, since they carry the places.
void layOutFloating(FN_TOOLSET& set, FN_TOOLGROUP& group) {
    const HWND window = group.window;
    removeTips(set, window);
    RECT& place = group.slot->place;
    GetClientRect(window, &place);
    const ToolMeasures& m = set.measures;
    // Items that aren't in the bar are skipped by `wrap` and so keep an empty place.
    for (const auto& item : group.items) item->place = {};
    // The limit is the client width less one inset, the same as in `floatingSize`, so the rows
    // break where the window's height expects them to.
    wrap(set, group, place.right - m.inset, m.inset + laid_out_row_gap, [&](FN_TOOLITEM& item, const RECT& box) {
        item.place = box.movedBy(0, m.inset);
        item.hasArrow = item.hasMore() || item.kind == ToolKind::control;
        if (!item.control) return;
        const RECT size = platform::windowPlace(item.control);
        // Centred in the row: a control 18 high beside buttons of 22 moves down by 2, and a taller
        // one begins at the row's top.
        POINT corner{item.place.left, item.place.top + std::max(m.buttonHeight - size.height(), 0) / 2};
        // The control is positioned in the frame's client coordinates, not in those of this
        // window.
        MapWindowPoints(window, set.frame, &corner, 1);
        SetWindowPos(item.control, HWND_TOP, corner.x, corner.y, 0, 0, SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    });
    addTips(set, window);
    group.flags &= static_cast<uint16_t>(~group_layout_waits);
}

// Fits the rectangle being dragged to whole rows, by moving only the edge in the person's hand.
// Corners are left alone here; WM_WINDOWPOSCHANGING corrects every new size anyway.
void followSize(const FN_TOOLSET& set, const FN_TOOLGROUP& group, uintptr_t edge, RECT& box) {
    const SIZE size = floatingSize(set, group, box.width());
    switch (edge) {
    case WMSZ_LEFT: box.left = box.right - size.cx; break;
    case WMSZ_RIGHT: box.right = box.left + size.cx; break;
    case WMSZ_TOP: box.top = box.bottom - size.cy; break;
    case WMSZ_BOTTOM: box.bottom = box.top + size.cy; break;
    default: break;
    }
}

void beginCaptionDrag(const ToolSet& set, const ToolGroup& group, POINT point) {
    const HWND window = group->window;
    tell(*set, code_drag_begins, group->id, window);
    // Whoever was told may have ended the group or put it into another window.
    if (!group->isAlive || group->window != window) return;
    SetCapture(window);
    group->isDragged = true;
    // `endDrag` finds the group again by this number.
    set->capturedGroup = group->id;
    ScreenToClient(window, &point);
    beginDrag(*set, *group, point);
}

}   // namespace

HWND toolbars::makeFloatingWindow(FN_TOOLSET& set, FN_TOOLGROUP& group) {
    constexpr int32_t first_size = 100;
    const bool isActive = GetActiveWindow() == set.frame;
    const HWND window =
        CreateWindowExA(WS_EX_TOOLWINDOW, floating_class, group.slot->title.c_str(), window_style, 0, 0, first_size,
                        first_size, set.frame, isActive ? uint32_t(frame_active) : 0, process::libraryModule(), &set);
    // For a toolbar that is still docked the bare window is returned, and `floatGroup` takes it
    // over.
    if (!window || group.slot->alignment != floating) return window;
    group.window = window;
    if (!group.items.empty()) placeFloating(set, group);
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    return window;
}

bool toolbars::isInOneRow(const FN_TOOLSET& set, const FN_TOOLGROUP& group) {
    // Tried with a width that no row reaches: the stored height is that of a single row if it
    // comes out the same.
    return floatingSize(set, group, INT16_MAX).cy == group.slot->floatingPlace.height;
}

void toolbars::placeFloating(FN_TOOLSET& set, FN_TOOLGROUP& group) {
    if (!group.window || group.slot->alignment != floating) return;
    FloatingPlace& place = group.slot->floatingPlace;
    if (isInOneRow(set, group)) place.width = INT16_MAX;   // and stays so, whatever buttons have come
    const SIZE size = floatingSize(set, group, place.width);
    place.width = size.cx;
    place.height = size.cy;
    // Both 0 means that it has no place yet. In a client area of 800 by 600, a toolbar of 200 by
    // 60 goes to 300, 170; if only one of the numbers is 0, the place is kept.
    if (!place.x && !place.y) {
        const RECT client = platform::clientArea(set.frame);
        place.x = client.right / 2 - place.width / 2;
        place.y = client.bottom / 3 - place.height / 2;
    }
    SetWindowPos(group.window, 0, place.x, place.y, place.width, place.height, SWP_NOACTIVATE | SWP_NOZORDER);
}

// Takes a group out of its bar and puts it into `window`. Without a window nothing changes, and
// the toolbar stays where it was.
void toolbars::floatGroup(const ToolSet& set, const ToolGroup& group, HWND window) {
    FN_TOOLSLOT& slot = *group->slot;
    if (!window) return;
    // Leaves the old window first. This can end the group or the new window, so both are tested
    // before going on.
    if (group->window) place(set, nullptr, group, 0);
    if (!group->isAlive || !IsWindow(window)) return;
    group->window = window;
    // Remembers the edge it came from, but not when it was floating already.
    if (slot.alignment != floating) slot.dockedAlignment = slot.alignment;
    // Has to come before `placeFloating`, which ignores toolbars that don't float.
    slot.alignment = floating;
    group->pressed.reset();
    group->flags |= group_layout_waits;
    placeFloating(*set, *group);
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE | SWP_SHOWWINDOW);
    UpdateWindow(window);
    if (group->isAlive) tell(*set, code_floats, group->id, window);
    askForArranging(*set);
}

// What the toolbar needs in a window of this width; 0: in the usual one.
SIZE toolbars::floatingSize(const FN_TOOLSET& set, const FN_TOOLGROUP& group, int32_t width) {
    const ToolMeasures& m = set.measures;
    const SIZE frame = frameSize();
    if (!width) width = frame.cx + usual_columns * m.buttonWidth + 2 * m.inset;
    // Never narrower than one button or, below, than the widest item, so that each item fits into
    // a row.
    int32_t room = std::max(width - frame.cx - 2 * m.inset, m.buttonWidth);
    for (const auto& item : group.items)
        if (item->isInBar()) room = std::max(room, m.widthOf(*item));
    int32_t widest = 0;
    const POINT end = wrap(set, group, room + m.inset, row_gap,
                           [&](const FN_TOOLITEM&, const RECT& box) { widest = std::max(widest, box.right); });
    return {frame.cx + m.inset + widest, frame.cy + m.buttonHeight + end.y + 3};
}

intptr_t toolbars::answerFloating(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // At WM_CREATE the window isn't tied to a set yet; `answerBar` gets that message, and also all
    // those for a window without a group.
    const ToolSet set = message == WM_CREATE ? nullptr : setOf(window);
    const std::vector<ToolGroup> groups = set ? groupsIn(*set, window) : std::vector<ToolGroup>();
    const ToolGroup group = groups.empty() ? nullptr : groups.front();
    if (!group) return answerBar(window, message, word, value);
    switch (message) {
    case WM_PAINT: {
        const auto state = static_cast<uint32_t>(GetWindowLongA(window, GWL_ID));
        SendMessageA(window, WM_NCACTIVATE, state != 0, 0);   // the caption looks as active as the frame
        break;
    }
    // The background is erased before the items are painted, so their places are up to date by
    // then.
    case WM_ERASEBKGND: layOutFloating(*set, *group); break;
    case WM_GETMINMAXINFO: {
        const int32_t frame = 2 * GetSystemMetrics(SM_CXFRAME), inset = 2 * set->measures.inset;
        reinterpret_cast<MINMAXINFO*>(value)->minimumTrack = {
            frame + inset + set->measures.buttonWidth, frame + caption_height / 2 + inset + set->measures.buttonHeight};
        return 0;
    }
    // The system uses the changed numbers, so whoever sets the size, the window gets one that fits
    // its rows.
    case WM_WINDOWPOSCHANGING: {
        auto& position = *reinterpret_cast<WINDOWPOS*>(value);
        if (position.flags & SWP_NOSIZE) break;
        const SIZE size = floatingSize(*set, *group, position.width);
        position.width = size.cx;
        position.height = size.cy;
        break;
    }
    case WM_WINDOWPOSCHANGED: {
        const auto& position = *reinterpret_cast<const WINDOWPOS*>(value);
        const bool isMoved = !(position.flags & SWP_NOMOVE), isSized = !(position.flags & SWP_NOSIZE);
        if (!isMoved && !isSized) break;
        FloatingPlace& place = group->slot->floatingPlace;
        if (isMoved) place.x = position.x, place.y = position.y;
        if (isSized) place.width = position.width, place.height = position.height;
        // The default handling sends WM_SIZE and WM_MOVE, whose answers can end the group; hence
        // the test after it.
        const intptr_t answer = DefWindowProcA(window, message, word, value);
        if (group->isAlive && group->window == window) {
            // The controls belong to the frame and don't move with this window, so they are placed
            // anew.
            if (isMoved && !isSized && group->flags & group_has_controls) layOutFloating(*set, *group);
            tell(*set, code_floats, group->id, window);
        }
        return answer;
    }
    case WM_SIZING: followSize(*set, *group, word, *reinterpret_cast<RECT*>(value)); return 1;
    case WM_NCHITTEST: {
        const intptr_t hit = DefWindowProcA(window, message, word, value);
        // With a hit code of its own, the caption doesn't start the system's moving of windows;
        // WM_NCLBUTTONDOWN knows the code and begins the drag with the outline.
        return hit == HTCAPTION ? hit_caption : hit;
    }
    case WM_NCLBUTTONDOWN:
        // Cleared before the message is sent, so the set no longer refers to a window that is
        // closing.
        if (const HWND open = std::exchange(set->dropDown, 0)) SendMessageA(open, WM_CLOSE, 0, 0);
        if (static_cast<intptr_t>(word) != hit_caption) return DefWindowProcA(window, message, word, value);
        if (group->isAlive && group->window == window && mayArrange(*set))
            beginCaptionDrag(set, group, platform::pointOf(value));
        return 0;
    case WM_SYSCOMMAND:
        // The system uses the lowest four bits of the command itself, so they are masked out.
        if ((word & 0xFFF0) != SC_CLOSE) break;
        // The close box hides the toolbar by way of `toggle`, and the default handling, which
        // would destroy the window, isn't reached.
        toggle(set, group, place_tells);
        return 0;
    default: break;
    }
    return answerBar(window, message, word, value);
}

void FN_ToolBarSizeFloat(FN_TOOLSET* set, uint32_t id) {
    withSet(set, [&](const ToolSet&) {
        if (const ToolGroup group = findGroup(*set, id)) placeFloating(*set, *group);
    });
}

void FN_ToolBarActivate(FN_TOOLSET* set, int32_t active) {
    withSet(set, [&](const ToolSet&) {
        for (const ToolGroup& group : std::vector(set->groups)) {
            if (!group->window || group->slot->alignment != floating) continue;
            SetWindowLongA(group->window, GWL_ID, active ? frame_active : 0);
            // The WM_PAINT that follows sends WM_NCACTIVATE, which redraws the caption in its new
            // state.
            InvalidateRect(group->window, nullptr, 0);
        }
    });
}

// While an object of another program is edited in the frame, its own tools are there instead.
void FN_ToolBarShowAll(FN_TOOLSET* set, int32_t show) {
    withSet(set, [&](const ToolSet& held) {
        if (!show) {
            for (const ToolGroup& group : std::vector(held->groups)) {
                // Numbers already in `hidden` are passed over, so hiding twice doesn't enter a
                // toolbar twice. Those without a window aren't noted, and so aren't shown later.
                if (!group->window || std::ranges::find(held->hidden, group->id) != held->hidden.end()) continue;
                ShowWindow(group->window, SW_HIDE);
                showControls(*group, false);
                held->hidden.push_back(group->id);
            }
            return;
        }
        // Empties the list at once, so a second call to show finds nothing left to do.
        for (const uint16_t id : std::exchange(held->hidden, {})) {
            ToolGroup group = findGroup(*held, id);
            if (group && !group->window)   // another sheet's has taken its place meanwhile
                for (const ToolGroup& each : held->groups)
                    if (each->window && each->isActive && each->slot == group->slot) group = each;
            if (!group || !group->window) continue;
            showControls(*group, true);
            // SW_SHOWNA shows the window without activating it.
            ShowWindow(group->window, SW_SHOWNA);
        }
        FN_ToolBarSize(set, size_invalidates);
    });
}
