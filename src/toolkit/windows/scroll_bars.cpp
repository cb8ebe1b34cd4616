// The state of scroll bars: range, page and position.
//
// A window's bar is there while its page does not hold the whole range. One that comes or goes changes the client area, so
// the window gets WM_SIZE inside the call that set the range.

#include "toolkit/windows/scroll_bars.h"

#include <utility>

#include "platform/within_memory.h"

namespace platform::windows {

namespace {

constexpr uint32_t styleOf(int32_t bar) {
    return bar == SB_HORZ ? WS_HSCROLL : bar == SB_VERT ? WS_VSCROLL : bar == SB_BOTH ? WS_HSCROLL | WS_VSCROLL : 0;
}

bool isBar(int32_t bar) {
    return bar >= SB_HORZ && bar <= SB_CTL;
}

int64_t spanOf(const ScrollBar& bar) {
    // 0 to 99 spans 100 positions. In 64 bits, since the full range of int32_t has more positions
    // than 32 bits can count.
    return int64_t{bar.maximum} - bar.minimum + 1;
}

// Takes new values, so that the position lies in the range. True when anything changed.
bool take(ScrollBar& bar, const SCROLLINFO& info) {
    const ScrollBar before = bar;
    if (info.mask & SIF_RANGE) {
        bar.minimum = info.minimum;
        // A maximum below the minimum leaves a range of one position.
        bar.maximum = std::max(info.minimum, info.maximum);
    }
    if (info.mask & SIF_PAGE) bar.page = info.page;
    if (info.mask & SIF_POS) bar.position = info.position;
    // The page first, as the last position depends on it. With 0 to 99 and a page of 25, position
    // 90 becomes 75. A page no longer than the span keeps the last position from falling below the
    // minimum, as the clamp needs.
    bar.page = static_cast<uint32_t>(std::min<int64_t>(bar.page, spanOf(bar)));
    bar.position = std::clamp(bar.position, bar.minimum, lastPosition(bar));
    return bar.minimum != before.minimum || bar.maximum != before.maximum || bar.page != before.page ||
           bar.position != before.position;
}

bool isNeeded(const ScrollBar& bar) {   // there is something to scroll
    // With 0 to 99 a page of 99 still needs the bar, one of 100 doesn't.
    return bar.maximum > bar.minimum && spanOf(bar) > bar.page;
}

// Shows or hides bars of the frame. The client area changes, with its messages, before this returns.
bool showBars(HWND handle, uint32_t styles, bool show) {
    {
        Locked guard(tables_lock);
        Window* window = find(handle);
        if (!window) return false;
        const uint32_t style = show ? window->style | styles : window->style & ~styles;
        // No change, no messages: a window that sets the same range again while it handles WM_SIZE
        // doesn't start another round.
        if (style == window->style) return true;
        window->style = style;
    }
    // Outside the lock, as this sends messages to the window.
    SetWindowPos(handle, 0, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
    return true;
}

struct Result {
    bool changed = false, needed = false;
    ScrollBar before, after;
};

Result change(HWND handle, int32_t bar, const SCROLLINFO& info) {
    Locked guard(tables_lock);
    Window* window = isBar(bar) ? find(handle) : nullptr;
    if (!window) return {};
    ScrollBar& state = paintOf(*window).bars[static_cast<size_t>(bar)];
    Result result;
    result.before = state;
    result.changed = take(state, info);
    result.needed = isNeeded(state);
    // The bar is to stay: when all is in view it is disabled instead of hidden, so it counts as
    // needed either way.
    if (info.mask & SIF_DISABLENOSCROLL && info.mask & (SIF_RANGE | SIF_PAGE)) {
        const uint32_t disabled = result.needed ? ESB_ENABLE_BOTH : ESB_DISABLE_BOTH;
        result.changed |= std::exchange(state.disabledArrows, disabled) != disabled;
        result.needed = true;
    }
    result.after = state;
    return result;
}

ScrollBar stateOf(HWND handle, int32_t bar) {
    Locked guard(tables_lock);
    Window* window = isBar(bar) ? find(handle) : nullptr;
    if (window && window->paint) return window->paint->bars[static_cast<size_t>(bar)];
    ScrollBar state;
    if (bar == SB_CTL) state.maximum = 0;
    return state;
}

Result changeAndShow(HWND window, int32_t bar, const SCROLLINFO& info, bool redraw) {
    return withinMemory(Result{}, [&] {
        // The state changes first, because showing the bar may send WM_SIZE and its handler may
        // ask for it. The result is a copy, so what that handler sets doesn't alter what is
        // returned.
        const Result result = change(window, bar, info);
        // A new position alone neither brings the bar nor removes it.
        if (bar != SB_CTL && info.mask & (SIF_RANGE | SIF_PAGE)) showBars(window, styleOf(bar), result.needed);
        if (redraw && result.changed) paintScrollBar(window, bar);
        return result;
    });
}

}   // namespace

int32_t lastPosition(const ScrollBar& bar) {
    // Without a page, or with one of 1, this is the maximum; 0 to 99 with a page of 25 ends at 99
    // - 24 = 75.
    return static_cast<int32_t>(bar.maximum - std::max<int64_t>(int64_t{bar.page} - 1, 0));
}

}   // namespace platform::windows

using namespace platform::windows;

int32_t SetScrollInfo(HWND window, int32_t bar, const SCROLLINFO* info, int32_t redraw) {
    // The position as it was fitted into the range, which may differ from the one asked for.
    return info ? changeAndShow(window, bar, *info, redraw).after.position : 0;
}

int32_t GetScrollInfo(HWND window, int32_t bar, SCROLLINFO* info) {
    if (!info || !isBar(bar) || !IsWindow(window)) return 0;
    const ScrollBar state = stateOf(window, bar);
    if (info->mask & SIF_RANGE) {
        info->minimum = state.minimum;
        info->maximum = state.maximum;
    }
    if (info->mask & SIF_PAGE) info->page = state.page;
    if (info->mask & SIF_POS) info->position = state.position;
    // While the thumb is dragged this can differ from the position, which dragging leaves as the
    // program has set it.
    if (info->mask & SIF_TRACKPOS)
        info->trackPosition =
            state.pressed == static_cast<uint8_t>(BarPart::thumb) ? state.trackPosition : state.position;
    return 1;
}

int32_t SetScrollRange(HWND window, int32_t bar, int32_t minimum, int32_t maximum, int32_t redraw) {
    if (!isBar(bar) || !IsWindow(window)) return 0;
    changeAndShow(window, bar, {SIF_RANGE, minimum, maximum, 0, 0, 0}, redraw);
    return 1;
}

int32_t SetScrollPos(HWND window, int32_t bar, int32_t position, int32_t redraw) {
    return changeAndShow(window, bar, {SIF_POS, 0, 0, 0, position, 0}, redraw).before.position;
}

int32_t GetScrollPos(HWND window, int32_t bar) {
    return stateOf(window, bar).position;
}

int32_t ShowScrollBar(HWND window, int32_t bar, int32_t show) {
    // The comma makes the answer 1 whatever ShowWindow returns, as that tells whether the control
    // was visible before.
    if (bar == SB_CTL) return IsWindow(window) ? (ShowWindow(window, show ? SW_SHOW : SW_HIDE), 1) : 0;
    return showBars(window, styleOf(bar), show);
}
