// Showing and hiding, minimising and maximising.
//
// A minimised window keeps its place and has an empty client area. A maximised one remembers its place for later
// (`normalPlace`). What a person's window manager does arrives here too, from desk.cpp.

#include <algorithm>

#include "platform/within_memory.h"
#include "toolkit/message.h"
#include "toolkit/windows/person.h"
#include "toolkit/windows/placing.h"

using namespace platform::windows;

namespace {

// Turns show commands and state reports into style bits, a remembered normal place and a call that
// positions the window. `ShowWindow` takes a snapshot with `look`, lets `stateAfter` pick the
// state and goes through `setState` when that differs; `followState` takes a state over without
// choosing a place for it. Both then let owned windows hide or come back with their owner. Records
// are touched only under `tables_lock`, which is let go before messages are sent or windows
// placed, so each step finds its window again.
constexpr uint32_t place_stays = SWP_NOMOVE | SWP_NOSIZE, quietly = SWP_NOACTIVATE | SWP_NOZORDER;

// A copy, so that decisions can be made after the lock is released. For a number without a window
// all bits are 0, so it counts as neither visible, minimised nor maximised.
struct Seen {
    bool exists = false, isVisible = false, parentIsShown = true, wasMaximised = false;
    uint32_t style = 0;
    RECT normalPlace;
};

Seen look(HWND window) {
    Locked guard(tables_lock);
    const Window* found = find(window);
    if (!found) return {};
    Seen seen{true, found->isVisible(), true, found->wasMaximised, found->style, found->normalPlace};
    // One hidden ancestor at any height is enough. A window without a parent skips the loop and
    // counts as having a shown one.
    for (const Window* above = found->parent; above; above = above->parent) seen.parentIsShown &= above->isVisible();
    return seen;
}

void setVisibleBit(HWND window, bool visible) {   // below a hidden window nothing else changes
    Locked guard(tables_lock);
    if (Window* found = find(window)) found->style = visible ? found->style | WS_VISIBLE : found->style & ~WS_VISIBLE;
}

RECT maximisedPlace(HWND window) {
    const MINMAXINFO limits = limitsOf(window);
    const auto [x, y] = limits.maximumPosition;
    return {x, y, x + limits.maximumSize.x, y + limits.maximumSize.y};
}

// The first place among the icons that is free.
RECT freeIconPlace(HWND window) {
    // The lock is taken anew for each try, and only minimised siblings count.
    const auto isTaken = [=](const RECT& place) {
        Locked guard(tables_lock);
        const Window* found = find(window);
        for (const Window* each = found && found->parent ? found->parent->front : nullptr; each; each = each->below)
            if (each != found && each->style & WS_MINIMIZE && !each->place.within(place).isEmpty()) return true;
        return false;
    };
    // The search ends because rows go on upwards past the top of the room, so places do not run
    // out.
    int32_t index = 0;
    while (isTaken(iconPlace(window, index))) ++index;
    return iconPlace(window, index);
}

void show(HWND window, int32_t command, const Seen& seen) {
    // `place_stays` makes the zeros passed below count for nothing. A child also keeps its order
    // and is not activated, while other windows go to the top.
    uint32_t flags = SWP_SHOWWINDOW | place_stays;
    if (isChildStyle(seen.style)) flags |= quietly;
    if (command == SW_SHOWNOACTIVATE || command == SW_SHOWNA) flags |= SWP_NOACTIVATE;
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, flags);
}

uint32_t stateAfter(int32_t command, const Seen& seen) {
    switch (command) {
    case SW_SHOWMINIMIZED:
    case SW_MINIMIZE:
    case SW_SHOWMINNOACTIVE: return WS_MINIMIZE;
    case SW_SHOWMAXIMIZED: return WS_MAXIMIZE;
    // A maximised window that was minimised comes back maximised; a second SW_RESTORE then finds
    // no WS_MINIMIZE and gives the normal state.
    case SW_RESTORE: return seen.style & WS_MINIMIZE && seen.wasMaximised ? WS_MAXIMIZE : 0;
    case SW_SHOWNORMAL:
    case SW_SHOWNOACTIVATE:
    case SW_SHOWDEFAULT: return 0;
    // Commands such as SW_SHOW keep the state, so they only change visibility.
    default: return seen.style & (WS_MINIMIZE | WS_MAXIMIZE);
    }
}

std::vector<HWND> ownedThatFollow(HWND handle, bool isMinimised) {
    std::vector<HWND> following;
    // Taken before the lock, as numbers; each one is looked up again below, since it may be gone
    // by then.
    const std::vector<HWND> tops = childrenOf(0);
    Locked guard(tables_lock);
    const Window* owner = find(handle);
    for (const HWND top : tops) {
        Window* each = owner ? find(top) : nullptr;
        if (!each || each == owner || !dependsOn(each, *owner)) continue;
        // On the way down only visible windows follow, on the way back only those marked then. So
        // a window that the program itself had hidden before stays hidden.
        if (!(isMinimised ? each->isVisible() : each->hidWithOwner)) continue;
        each->hidWithOwner = isMinimised;
        following.push_back(top);
    }
    return following;
}

// Of a window and those that have come back with it: the dialog for which it waits, or that in which the person was last.
HWND visitedOf(HWND owner, const std::vector<HWND>& owned) {
    if (!IsWindowEnabled(owner))
        if (const HWND dialog = dialogOf(owner)) return dialog;
    Locked guard(tables_lock);
    Window* const found = find(owner);
    const HWND last = found ? found->firstOwner()->lastVisited : 0;
    // The last visited window counts only if it is among those that came back just now; otherwise
    // the owner is taken.
    return std::ranges::find(owned, last) != owned.end() && canWork(find(last)) ? last : owner;
}

void takeOwnedAlong(HWND owner, uint32_t before, uint32_t state) {
    const bool isMinimised = state == WS_MINIMIZE;
    // Only going into or out of the minimised state matters: from normal to maximised both sides
    // are false, and nothing is done.
    if (isMinimised == (before == WS_MINIMIZE)) return;
    withinMemory(0, [&] {
        const std::vector<HWND> owned = ownedThatFollow(owner, isMinimised);
        for (const HWND each : owned) {
            SendMessageA(each, WM_SHOWWINDOW, !isMinimised, isMinimised ? SW_PARENTCLOSING : SW_PARENTOPENING);
            // Not by `ShowWindow`, which would clear `hidWithOwner`, and the window would then not
            // come back with its owner.
            SetWindowPos(each, 0, 0, 0, 0, 0, (isMinimised ? SWP_HIDEWINDOW : SWP_SHOWWINDOW) | place_stays | quietly);
        }
        if (isMinimised || owned.empty()) return 0;
        leadDisplay(visitedOf(owner, owned));   // it gives the keys to each one that it shows anew
        return 0;
    });
}

void stayAsToldFromNowOn(HWND window) {   // whatever becomes of its owner
    Locked guard(tables_lock);
    if (Window* found = find(window)) found->hidWithOwner = false;
}

}   // namespace

// Icons fill rows from the bottom left. In a room 500 wide three fit in a row, so index 4 is in
// column 1 of the second row: left is 160, and its bottom lies one height above that of the room.
// At least one is counted per row, or a narrow room would divide by zero.
RECT platform::windows::iconPlace(HWND window, int32_t index) {
    const RECT room = platform::clientArea(GetParent(window));
    constexpr int32_t width = 160;
    const int32_t height = GetSystemMetrics(SM_CYCAPTION) + 2 * GetSystemMetrics(SM_CYFRAME),
                  inRow = std::max(1, room.width() / width);
    const int32_t left = index % inRow * width, bottom = room.bottom - index / inRow * height;
    return {left, bottom - height, left + width, bottom};
}

void platform::windows::setState(HWND window, uint32_t state, uint32_t flags) {
    const bool isIcon = state == WS_MINIMIZE && isChildStyle(platform::styleOf(window));
    // Worked out before the lock is taken, for both cases that need a new place.
    const RECT changed = state == WS_MAXIMIZE ? maximisedPlace(window) : isIcon ? freeIconPlace(window) : RECT{};
    RECT place;
    uint32_t before;
    {
        Locked guard(tables_lock);
        Window* found = find(window);
        if (!found) return;
        before = found->style & (WS_MINIMIZE | WS_MAXIMIZE);
        if (before == state) return;
        // Only a normal window gives its place away. From maximised to minimised the remembered
        // one must stay, or restoring would end at the maximised size.
        if (!before) found->normalPlace = found->place;
        if (state == WS_MINIMIZE) found->wasMaximised = before == WS_MAXIMIZE;
        found->style = (found->style & ~(WS_MINIMIZE | WS_MAXIMIZE)) | state;
        // A minimised top-level window keeps its place; only a child moves to a place among the
        // icons.
        place = state == WS_MAXIMIZE || isIcon ? changed : state == WS_MINIMIZE ? found->place : found->normalPlace;
    }
    setPosition({window, HWND_TOP, place.left, place.top, place.width(), place.height(),
                 flags | SWP_FRAMECHANGED | state_changed});
    takeOwnedAlong(window, before, state);
}

void platform::windows::followState(HWND window, uint32_t state) {
    const RECT work = workArea();
    uint32_t before;
    {
        Locked guard(tables_lock);
        Window* found = find(window);
        if (!found) return;
        before = found->style & (WS_MINIMIZE | WS_MAXIMIZE);
        // It may have told the size of a maximised window before it says that this is one.
        const bool isSizedAlready = found->place.width() >= work.width() && !found->placeBefore.isEmpty();
        // If a window 800 wide is told to be 1920 wide, as wide as the work area, and only then to
        // be maximised, `place` already holds 1920. The 800 to return to are then in
        // `placeBefore`.
        if (!before) found->normalPlace = isSizedAlready ? found->placeBefore : found->place;
        if (state == WS_MINIMIZE) found->wasMaximised = before == WS_MAXIMIZE;
        found->style = (found->style & ~(WS_MINIMIZE | WS_MAXIMIZE)) | state;
    }
    // The place stays as it was reported, and without WM_WINDOWPOSCHANGING the program cannot
    // alter it.
    setPosition({window, 0, 0, 0, 0, 0, SWP_NOSENDCHANGING | place_stays | quietly | SWP_FRAMECHANGED | state_changed});
    takeOwnedAlong(window, before, state);
}

int32_t ShowWindow(HWND window, int32_t command) {
    const Seen seen = look(window);
    if (!seen.exists) return 0;
    // Has to come before the early return: SW_HIDE for a window already hidden with its owner
    // changes nothing else, but keeps it hidden when the owner comes back.
    stayAsToldFromNowOn(window);
    const bool shows = command != SW_HIDE;
    // Hiding keeps the state, so a maximised window is still maximised when it is shown again.
    const uint32_t state = shows ? stateAfter(command, seen) : seen.style & (WS_MINIMIZE | WS_MAXIMIZE);
    const bool changesState = state != (seen.style & (WS_MINIMIZE | WS_MAXIMIZE));
    if (shows == seen.isVisible && !changesState) return seen.isVisible;
    if (shows != seen.isVisible) SendMessageA(window, WM_SHOWWINDOW, shows, 0);
    // The program may have destroyed the window while it handled the message.
    if (!IsWindow(window)) return seen.isVisible;

    if (changesState) {
        uint32_t flags = shows && !seen.isVisible ? SWP_SHOWWINDOW : 0;
        const bool isQuiet = command == SW_SHOWNOACTIVATE || command == SW_SHOWMINNOACTIVE || command == SW_MINIMIZE;
        if (isQuiet || state == WS_MINIMIZE) flags |= SWP_NOACTIVATE;
        if (isChildStyle(seen.style)) flags |= quietly;
        setState(window, state, flags);
        if (state == WS_MINIMIZE) giveUpFocus(window);
        const bool isBack = seen.style & WS_MINIMIZE && isChildStyle(seen.style);
        if (const HWND focus = GetFocus(); isBack && focus && focus == GetParent(window))
            SetFocus(window);   // its parent had it meanwhile
    } else if (!seen.parentIsShown) {
        // Only for an unchanged state; a new one goes through `setState` even below a hidden
        // parent.
        setVisibleBit(window, shows);
    } else if (shows) {
        show(window, command, seen);
    } else {
        SetWindowPos(window, 0, 0, 0, 0, 0, SWP_HIDEWINDOW | place_stays | quietly);
    }
    return seen.isVisible;
}

int32_t IsWindowVisible(HWND window) {
    const Seen seen = look(window);
    return seen.isVisible && seen.parentIsShown;
}

int32_t IsIconic(HWND window) {
    return (look(window).style & WS_MINIMIZE) != 0;
}

int32_t IsZoomed(HWND window) {
    return (look(window).style & WS_MAXIMIZE) != 0;
}
