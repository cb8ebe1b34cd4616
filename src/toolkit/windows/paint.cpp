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
using drawing::RegionThing;

namespace {

// The region that a program names: a region or a rectangle of the client area, else all of it, or of the window.
std::optional<Region> namedRegion(const Window& window, const RECT* rectangle, HRGN region, bool frame) {
    if (!rectangle && !region) return Region(frame ? placeInPicture(window) : clientInPicture(window));
    const RECT client = clientInPicture(window);
    if (!region) return Region(rectangle->movedBy(client.left, client.top).within(placeInPicture(window)));
    const auto* thing = drawing::findAs<RegionThing>(region);
    if (!thing) return std::nullopt;
    Region named = thing->region;
    named.move(client.left, client.top);
    return named;
}

void validate(Window& window, Region region, bool deep) {
    if (window.paint) {
        PaintState& state = *window.paint;
        const RECT place = placeInPicture(window);
        Region own = region;
        own.move(-place.left, -place.top);
        state.update.remove(own);
        if (state.update.isEmpty()) state.erase = false;
    }
    if (!deep) return;
    for (Window* child = window.back; child; child = child->above) validate(*child, region, true);
}

bool reachesChildren(const Window& window, uint32_t flags) {
    return flags & RDW_ALLCHILDREN || (!(flags & RDW_NOCHILDREN) && !(window.style & WS_CLIPCHILDREN));
}

// Marks what the flags say; false for a window or region that does not exist.
bool mark(HWND handle, const RECT* rectangle, HRGN region, uint32_t flags) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window) return false;
    if (flags & (RDW_INVALIDATE | RDW_VALIDATE) && isShown(*window)) {
        const bool frame = flags & (RDW_FRAME | RDW_NOFRAME), deep = reachesChildren(*window, flags);
        const auto named = namedRegion(*window, rectangle, region, frame);
        if (!named) return false;
        if (flags & RDW_INVALIDATE)
            invalidate(*window, *named, flags & RDW_ERASE, flags & RDW_FRAME, deep);
        else
            validate(*window, *named, deep);
    }
    if (flags & RDW_INTERNALPAINT) {
        paintOf(*window).paintAsked = true;
        markWaiting(*window);
    }
    if (window->paint) {
        if (flags & RDW_NOINTERNALPAINT) window->paint->paintAsked = false;
        if (flags & RDW_NOERASE && flags & RDW_VALIDATE) window->paint->erase = false;
    }
    return true;
}

struct Due {   // what a window has to paint, taken from its record
    bool frame = false, erase = false;
    Region update;   // of the client area; counts from the window's corner
};

Due takeDue(HWND handle, bool keepUpdate) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window || !window->paint) return {};
    PaintState& state = *window->paint;
    Due due{.erase = state.erase, .update = state.update};
    due.update.keep(window->client);
    due.frame = !(due.update == state.update);
    state.erase = false;
    if (keepUpdate) {
        state.update = due.update;
    } else {
        state.update.clear();
        state.paintAsked = false;
    }
    return due;
}

bool erase(HWND window, HDC context) {
    return SendMessageA(window, WM_ERASEBKGND, context, 0) != 0;
}

void eraseNow(HWND window) {
    const Due due = takeDue(window, true);
    if (due.frame) SendMessageA(window, WM_NCPAINT, 1, 0);
    if (!due.erase || due.update.isEmpty()) return;
    const HDC context = openWindowContext(window, {.limit = due.update});
    const bool erased = context && erase(window, context);
    closeWindowContext(context);
    if (erased) return;
    Locked guard(tables_lock);
    if (Window* found = find(window)) paintOf(*found).erase = true;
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
void paintNow(HWND within, bool deep) {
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
    for (auto waiting = waitingIn(within, round); !waiting.empty(); waiting = waitingIn(within, round)) {
        if (!deep && waiting[0] != within) return;
        for (const HWND next : waiting) {
            paint(next);
            if (!deep) return;
        }
    }
}

}   // namespace

}   // namespace platform::windows

using namespace platform::windows;

HDC BeginPaint(HWND window, PAINTSTRUCT* paint) {
    *paint = {};
    takeCaretAway(window);
    const HDC begun = withinMemory(0u, [&]() -> HDC {
        const Due due = takeDue(window, false);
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
        if (!mark(window, rectangle, region, flags)) return 0;
        const bool deep = flags & RDW_ALLCHILDREN || !(flags & RDW_NOCHILDREN);
        if (flags & RDW_UPDATENOW) {
            paintNow(window, deep);
            showPixels();
        } else if (flags & RDW_ERASENOW) {
            eraseNow(window);
        }
        return 1;
    });
}

int32_t InvalidateRect(HWND window, const RECT* rectangle, int32_t erase) {
    return RedrawWindow(window, rectangle, 0, RDW_INVALIDATE | (erase ? RDW_ERASE : 0));
}

int32_t ValidateRect(HWND window, const RECT* rectangle) {
    return RedrawWindow(window, rectangle, 0, RDW_VALIDATE | RDW_NOCHILDREN | (rectangle ? 0 : RDW_NOFRAME));
}

int32_t ValidateRgn(HWND window, HRGN region) {
    return RedrawWindow(window, nullptr, region, RDW_VALIDATE | RDW_NOCHILDREN | (region ? 0 : RDW_NOFRAME));
}

int32_t UpdateWindow(HWND window) {
    return RedrawWindow(window, nullptr, 0, RDW_UPDATENOW | RDW_ALLCHILDREN);
}

namespace {

// What waits of the client area, in its coordinates, as far as it is visible.
Region updateOf(HWND handle) {
    Locked guard(tables_lock);
    Window* window = find(handle);
    if (!window || !window->paint || window->paint->update.isEmpty()) return {};
    const RECT place = placeInPicture(*window);
    Region waiting = window->paint->update;
    waiting.move(place.left, place.top);
    waiting.keep(visibleOf(*window, false, Covered::as_styled));
    waiting.move(-place.left - window->client.left, -place.top - window->client.top);
    return waiting;
}

}   // namespace

int32_t GetUpdateRect(HWND window, RECT* rectangle, int32_t erase) {
    return withinMemory(0, [&] {
        const Region waiting = updateOf(window);
        if (rectangle) *rectangle = waiting.box();
        if (erase && !waiting.isEmpty()) eraseNow(window);
        return waiting.isEmpty() ? 0 : 1;
    });
}

int32_t GetUpdateRgn(HWND window, HRGN region, int32_t erase) {
    return withinMemory(ERROR_REGION, [&] {
        auto* result = platform::drawing::findAs<RegionThing>(region);
        if (!result) return ERROR_REGION;
        result->region = updateOf(window);
        const int32_t kind = platform::drawing::kindOf(result->region);
        if (erase && kind != NULLREGION) eraseNow(window);
        return kind;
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
