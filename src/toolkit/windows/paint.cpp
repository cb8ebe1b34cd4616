// Painting a window: BeginPaint and EndPaint, what programs say about update regions, and painting at once.
//
// WM_PAINT is never stored as a message. A thread whose queue is empty asks for the next window that waits; `UpdateWindow`
// and RDW_UPDATENOW send it without the queue. `BeginPaint` takes the update region, lets the frame and the background be
// drawn, and hands out a context that reaches only what had to be painted.
//
// A parent that does not leave out its children (no WS_CLIPCHILDREN) draws over them. So they are invalidated with it, and
// it is painted before them, also when only a child was asked for.

#include <atomic>
#include <optional>

#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/drawing/regions.h"
#include "toolkit/message.h"
#include "toolkit/messages/dispatching.h"
#include "toolkit/windows/caret.h"
#include "toolkit/windows/input.h"
#include "toolkit/windows/paint_state.h"
#include "toolkit/windows/painting.h"
#include "toolkit/windows/showing.h"
#include "toolkit/windows/window_contexts.h"

namespace platform::windows {

using drawing::Region;

namespace {

// Marks what the flags say; false for a window that does not exist.
bool mark(HWND handle, const RECT* rectangle, uint32_t flags) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window) return false;
    if (flags & RDW_INVALIDATE && isShown(*window)) {
        const RECT place = placeInPicture(*window), client = clientInPicture(*window);
        const RECT named = rectangle           ? rectangle->movedBy(client.left, client.top).within(place)
                           : flags & RDW_FRAME ? place
                                               : client;
        const bool deep = flags & RDW_ALLCHILDREN || !(window->style & WS_CLIPCHILDREN);
        invalidate(*window, Region(named), flags & RDW_ERASE, flags & RDW_FRAME, deep);
    }
    if (flags & RDW_INTERNALPAINT) {
        paintOf(*window).paintAsked = true;
        markWaiting(*window);
    }
    return true;
}

struct Due {   // what a window has to paint, taken from its record
    bool frame = false, erase = false;
    Region update;   // of the client area; counts from the window's corner
};

Due takeDue(HWND handle) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window || !window->paint) return {};
    PaintState& state = *window->paint;
    Due due{.erase = state.erase, .update = state.update};
    due.update.keep(window->client);
    due.frame = !(due.update == state.update);
    state.erase = state.paintAsked = false;
    state.update.clear();
    return due;
}

bool erase(HWND window, HDC context) {
    return SendMessageA(window, WM_ERASEBKGND, context, 0) != 0;
}

// The outermost window above that waits, would draw over this one, and was not painted in this round; 0 for none.
HWND unclippedAbove(HWND handle, uint32_t round) {
    Locked guard(tables_lock);
    const Window* window = find(handle);
    HWND first = 0;
    for (const Window* above = window ? window->parent : nullptr; above; above = above->parent)
        if (!(above->style & WS_CLIPCHILDREN) && above->paint && !above->paint->update.isEmpty() &&
            above->paint->paintedInRound != round && above->thread == window->thread)
            first = above->handle;
    return first;
}

// Sends WM_PAINT to what waits in a window. Each gets it once, or one that always invalidates itself would never end it.
void paintNow(HWND within) {
    static std::atomic<uint32_t> rounds{0};
    uint32_t round = ++rounds;
    if (round == 0) round = ++rounds;
    const auto paint = [&](HWND window) {
        {
            Locked guard(tables_lock);
            Window* found = find(window);
            if (!found || !paintOf(*found).waits()) return;
            found->paint->paintedInRound = round;
        }
        const EventsFromOutside events;   // a script that moves the window gets no errors of what paints it
        SendMessageA(window, WM_PAINT, 0, 0);
    };
    while (const HWND above = unclippedAbove(within, round)) paint(above);
    for (auto waiting = waitingIn(within, round); !waiting.empty(); waiting = waitingIn(within, round))
        for (const HWND next : waiting) paint(next);
}

}   // namespace

}   // namespace platform::windows

using namespace platform::windows;

HDC BeginPaint(HWND window, PAINTSTRUCT* paint) {
    *paint = {};
    takeCaretAway(window);
    const HDC begun = withinMemory(0u, [&]() -> HDC {
        const Due due = takeDue(window);
        if (due.frame) SendMessageA(window, WM_NCPAINT, 1, 0);
        const HDC context = openWindowContext(window, {.limit = due.update});
        if (!context) return 0;
        const bool erased = due.erase && !due.update.isEmpty() && erase(window, context);
        GetClipBox(context, &paint->paint);
        paint->erase = due.erase && !erased;
        return paint->context = context;
    });
    if (!begun) putCaretBack(window);
    return begun;
}

int32_t EndPaint(HWND window, const PAINTSTRUCT* paint) {
    if (!paint || !paint->context) return 0;
    closeWindowContext(paint->context);
    notePainted(window);
    putCaretBack(window);
    return 1;
}

int32_t RedrawWindow(HWND window, const RECT* rectangle, HRGN region, uint32_t flags) {
    return withinMemory(0, [&] {
        if (!window) {   // all top-level windows of the thread
            const auto redraw = [](HWND each, intptr_t given) {
                return RedrawWindow(each, nullptr, 0, static_cast<uint32_t>(given));
            };
            return EnumThreadWindows(GetCurrentThreadId(), redraw, flags);
        }
        RECT around;
        if (region) GetRgnBox(region, &around);
        if (!mark(window, region ? &around : rectangle, flags)) return 0;
        if (flags & RDW_UPDATENOW) {
            paintNow(window);
            showPixels();
        }
        return 1;
    });
}

int32_t InvalidateRect(HWND window, const RECT* rectangle, int32_t erase) {
    return RedrawWindow(window, rectangle, 0, RDW_INVALIDATE | (erase ? RDW_ERASE : 0));
}

int32_t ValidateRect(HWND handle) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window) return 0;
    if (window->paint) {
        window->paint->update.clear();
        window->paint->erase = false;
    }
    return 1;
}

int32_t UpdateWindow(HWND window) {
    return RedrawWindow(window, nullptr, 0, RDW_UPDATENOW);
}

int32_t GetUpdateRect(HWND handle, RECT* rectangle) {
    return withinMemory(0, [&] {
        Locked guard(tables_lock);
        Window* window = find(handle);
        if (!window || !window->paint || window->paint->update.isEmpty()) return 0;
        const RECT place = placeInPicture(*window);
        Region waiting = window->paint->update;
        waiting.move(place.left, place.top);
        waiting.keep(visibleOf(*window, false, Covered::as_styled));
        waiting.move(-place.left - window->client.left, -place.top - window->client.top);
        *rectangle = waiting.box();
        return waiting.isEmpty() ? 0 : 1;
    });
}

int32_t LockWindowUpdate(HWND window) {
    static HWND locked = 0;
    return withinMemory(0, [&] {
        Locked guard(tables_lock);
        if (window && locked) return 0;   // one at a time
        Window* changed = find(window ? window : locked);
        if (changed) freeze(*changed, window != 0);
        locked = window;
        return 1;
    });
}
