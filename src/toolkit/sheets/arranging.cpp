// Where sheets stand in their client: new ones, tiled and cascaded ones, icons; and scrolling to those that lie outside.

#include <algorithm>

#include "toolkit/sheets/client.h"
#include "toolkit/windows/placing.h"

using namespace platform;
using namespace platform::sheets;

namespace {

constexpr uint32_t quietly = SWP_NOZORDER | SWP_NOACTIVATE;

void place(HWND sheet, const RECT& to) {
    SetWindowPos(sheet, 0, to.left, to.top, to.width(), to.height(), quietly);
}

RECT placeOf(HWND sheet) {   // in the client
    return mapped(windowPlace(sheet), 0, GetParent(sheet));
}

int32_t stepOf(int32_t index) {   // each a caption further down and to the right
    return index * (GetSystemMetrics(SM_CYCAPTION) + GetSystemMetrics(SM_CYFRAME));
}

// Each sheet takes three quarters of the room, and the steps start again at the corner before one
// would stick out. In a room of 800 by 600 with steps of 25, `most` is min(200, 150) / 25 + 1 = 7:
// index 6 begins at 150 and ends at the bottom edge, index 7 begins at 0. The bounds of 1 keep
// divisor and modulus above 0.
RECT placeInCascade(const RECT& room, int32_t index) {
    const int32_t width = room.width() * 3 / 4, height = room.height() * 3 / 4;
    const int32_t most =
        std::max(1, std::min(room.width() - width, room.height() - height) / std::max(stepOf(1), 1) + 1);
    const int32_t at = stepOf(index % most);
    return {at, at, at + width, at + height};
}

struct Arranged {
    std::vector<HWND> sheets;   // from the back, so that the active one comes last
    RECT room;
};

// Takes those that are to be arranged, restored; the icons keep their rows.
Arranged sheetsFor(HWND client, uintptr_t flags) {
    Arranged all;
    GetClientRect(client, &all.room);
    if (const HWND active = wordOf(client, active_word); active && IsZoomed(active)) ShowWindow(active, SW_SHOWNORMAL);
    for (const HWND each : windows::childrenOf(client)) {
        const uint32_t style = styleOf(each);
        if (!(style & WS_VISIBLE) || (flags & MDITILE_SKIPDISABLED && style & WS_DISABLED)) continue;
        if (style & WS_MINIMIZE)
            all.room.bottom = std::min(all.room.bottom, placeOf(each).top);
        else
            all.sheets.insert(all.sheets.begin(), each);
    }
    // Icons that reach up to the top leave no room; then the sheets get the whole client and may
    // cover them.
    if (all.room.isEmpty()) GetClientRect(client, &all.room);
    return all;
}

}   // namespace

RECT platform::sheets::nextPlace(HWND client) {
    const RECT room = clientArea(client);
    return placeInCascade(room, static_cast<int32_t>(sheetsOf(client).size()));
}

// The sheet at the back gets index 0 and the active one the last, so that each lies in front of
// the one a step before it.
void platform::sheets::cascade(HWND client, uintptr_t flags) {
    const Arranged all = sheetsFor(client, flags);
    int32_t index = 0;
    for (const HWND each : all.sheets) place(each, placeInCascade(all.room, index++));
}

void platform::sheets::tile(HWND client, uintptr_t flags) {
    const Arranged all = sheetsFor(client, flags);
    const auto count = static_cast<int32_t>(all.sheets.size());
    if (count == 0) return;
    // Columns side by side, or with MDITILE_HORIZONTAL rows: about as many as sheets in each, and the last ones are fuller.
    int32_t few = 1;
    while ((few + 1) * (few + 1) <= count) ++few;
    const int32_t lines = count / few, fuller = count % few;
    const bool areRows = flags & MDITILE_HORIZONTAL;
    // Multiplying first lets each part end where the next begins, and the last at the full length:
    // 100 in three parts has its edges at 0, 33, 66 and 100.
    const auto part = [](int32_t length, int32_t of, int32_t index) { return length * index / of; };
    auto next = all.sheets.rbegin();   // the active one comes first
    for (int32_t line = 0; line < lines; ++line) {
        const int32_t sheets = few + (line >= lines - fuller);
        for (int32_t i = 0; i < sheets; ++i) {
            const int32_t column = areRows ? i : line, columns = areRows ? sheets : lines, row = areRows ? line : i,
                          rows = areRows ? lines : sheets;
            place(*next++, {part(all.room.width(), columns, column), part(all.room.height(), rows, row),
                            part(all.room.width(), columns, column + 1), part(all.room.height(), rows, row + 1)});
        }
    }
}

void platform::sheets::arrangeIcons(HWND client) {
    int32_t index = 0;
    for (const HWND each : sheetsOf(client))
        if (IsIconic(each) && styleOf(each) & WS_VISIBLE) place(each, windows::iconPlace(each, index++));
}

void platform::sheets::fitToClient(HWND client) {
    const RECT room = clientArea(client);
    // The earlier mark is put back, not cleared: should a resize lead in here again, the inner run
    // leaves the outer one's mark standing.
    const uint32_t outer = wordOf(client, fitting_word);
    setWord(client, fitting_word, 1);
    for (const HWND each : windows::childrenOf(client))
        if (IsZoomed(each)) SetWindowPos(each, 0, 0, 0, room.width(), room.height(), quietly);
    setWord(client, fitting_word, outer);
    arrangeIcons(client);
    showBars(client);
}

// ---- scrolling -----------------------------------------------------------------------------------------------------------
//
// Positions count from where the client's corner was when nothing was scrolled, so that they stay true while a thumb is held.

namespace {

struct Axis {
    int32_t bar;
    uint32_t style;
    Word scrolled;
    int32_t RECT::*begin;
    int32_t RECT::*end;
};
// `scroll` picks its entry by `bar == SB_VERT`, so the horizontal one has to stay first.
constexpr Axis axes[] = {{SB_HORZ, WS_HSCROLL, scrolled_x_word, &RECT::left, &RECT::right},
                         {SB_VERT, WS_VSCROLL, scrolled_y_word, &RECT::top, &RECT::bottom}};

RECT boundsOfSheets(HWND client) {   // empty when none can lie outside
    RECT bounds{};
    for (const HWND each : windows::childrenOf(client)) {
        if (styleOf(each) & WS_MAXIMIZE && styleOf(each) & WS_VISIBLE) return {};
        // `with` passes over an empty rectangle, so the bounds start from the first sheet and
        // don't take in the client's corner.
        if ((styleOf(each) & (WS_VISIBLE | WS_MINIMIZE)) == WS_VISIBLE) bounds = bounds.with(placeOf(each));
    }
    return bounds;
}

}   // namespace

void platform::sheets::showBars(HWND client) {
    const uint32_t bars = wordOf(client, bars_word);
    // WM_SIZE leads through `fitToClient` back here while a bar is being set; the busy mark ends
    // that circle.
    if (!bars || wordOf(client, busy_word)) return;
    setWord(client, busy_word, 1);   // a bar that comes or goes changes the client's size
    const RECT sheets = boundsOfSheets(client);
    for (const Axis& axis : axes) {
        if (!(bars & axis.style)) continue;
        // Read anew for each bar, as the one set before may have taken some of the client.
        const RECT room = clientArea(client);
        // The position is negative when scrolled to sheets before the beginning, hence the cast.
        // In a client 400 wide, scrolled by 100, with sheets now from -150 to 400, `from` is -150
        // and `to` is 400. That gives a range from -50 to 499, the same as before scrolling.
        const int32_t size = room.*axis.end, scrolled = static_cast<int32_t>(wordOf(client, axis.scrolled));
        // All sheets can be reached, and the place where everything began.
        const int32_t from = sheets.isEmpty() ? 0 : std::min({0, sheets.*axis.begin, -scrolled}),
                      to = sheets.isEmpty() ? size : std::max({size, sheets.*axis.end, size - scrolled});
        const SCROLLINFO info{.mask = SIF_RANGE | SIF_PAGE | SIF_POS,
                              .minimum = scrolled + from,
                              .maximum = scrolled + to - 1,
                              .page = static_cast<uint32_t>(size),
                              .position = scrolled,
                              .trackPosition = 0};
        SetScrollInfo(client, axis.bar, &info, 1);
    }
    setWord(client, busy_word, 0);
}

void platform::sheets::scroll(HWND client, int32_t bar, uint16_t command) {
    const Axis& axis = axes[bar == SB_VERT];
    SCROLLINFO info{.mask = SIF_ALL, .minimum = 0, .maximum = 0, .page = 0, .position = 0, .trackPosition = 0};
    GetScrollInfo(client, bar, &info);
    const auto page = static_cast<int32_t>(info.page);
    int32_t to = info.position;
    switch (command) {
    case SB_LINEUP: to -= stepOf(1); break;
    case SB_LINEDOWN: to += stepOf(1); break;
    case SB_PAGEUP: to -= page; break;
    case SB_PAGEDOWN: to += page; break;
    // The thumb's place is asked from the bar, as `command` is only the low half of the message's
    // word.
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: to = info.trackPosition; break;
    case SB_TOP: to = info.minimum; break;
    case SB_BOTTOM: to = info.maximum; break;
    default: return;
    }
    // The last page ends at the maximum: with a range from -50 to 499 and a page of 400 the
    // furthest position is 100, also for SB_BOTTOM. The inner max keeps the upper bound from
    // falling below the lower one, as `std::clamp` requires.
    to = std::clamp(to, info.minimum, std::max(info.minimum, info.maximum + 1 - page));
    const int32_t by = info.position - to;
    if (by == 0) return;
    // While the sheets move, their places don't fit the stored position, so `showBars` must do
    // nothing until the new one is set.
    setWord(client, busy_word, 1);
    ScrollWindow(client, bar == SB_HORZ ? by : 0, bar == SB_VERT ? by : 0, nullptr, nullptr);
    setWord(client, busy_word, 0);
    setWord(client, axis.scrolled, to);
    showBars(client);
}
