// What waits to be painted, and who is painted next.
//
// A change adds to the update region of each window that it touches, and marks the windows above as having something below.
// So finding the next window passes over everything that is in order, and costs nothing at all while nothing waits.

#include <atomic>
#include <utility>
#include <vector>

#include "platform/thread.h"
#include "platform/within_memory.h"
#include "toolkit/messages/message_queue.h"
#include "toolkit/windows/paint_state.h"
#include "toolkit/windows/painting.h"

namespace platform::windows {

using drawing::Region;

namespace {

std::atomic<bool> anything_waits{false};   // false only while no window waits

void addTo(Window& window, const Region& region, bool erase, bool frame) {
    const RECT place = placeInPicture(window);
    Region own = region;
    own.keep(frame ? place : clientInPicture(window));
    if (own.isEmpty()) return;
    own.move(-place.left, -place.top);
    PaintState& state = paintOf(window);
    state.update.add(own);
    state.erase |= erase;
    markWaiting(window);
}

// Looks for a window of one thread. On the way it takes back marks that are no longer true.
class Search {
public:
    Search(uint32_t thread, uint32_t round) : thread_(thread), round_(round) {}

    Window* below(Window& window) {   // the window itself, else one of its children
        PaintState* state = window.paint.get();
        if (!state || !window.isVisible()) return nullptr;   // all of it is painted when it is shown
        if (state->frozen) return nullptr;                   // marked again when it is released
        if (state->waits() && isToPaint(window, *state)) return &window;
        if (!state->childrenWait) return nullptr;
        const bool passedBefore = std::exchange(passed_, false);
        for (Window* child = window.back; child; child = child->above)
            if (Window* found = below(*child)) return found;
        state->childrenWait = passed_;
        passed_ |= passedBefore;
        return nullptr;
    }
    void collect(Window& window, std::vector<HWND>& found) {   // all that wait, parents before their children
        PaintState* state = window.paint.get();
        if (!state || !window.isVisible() || state->frozen) return;
        if (state->waits() && isToPaint(window, *state)) found.push_back(window.handle);
        for (Window* child = state->childrenWait ? window.back : nullptr; child; child = child->above)
            collect(*child, found);
    }
    bool passedAny() const { return passed_; }   // that wait, but were not looked for

private:
    bool isToPaint(Window& window, PaintState& state) {
        if (!state.paintAsked) {
            const RECT place = placeInPicture(window);
            Region visible = visibleOf(window, true, Covered::as_styled);
            visible.move(-place.left, -place.top);
            state.update.keep(visible);   // what is covered is painted when it comes into view
            if (state.update.isEmpty()) return false;
        }
        const bool wanted = window.thread == thread_ && (!round_ || state.paintedInRound != round_);
        passed_ |= !wanted;
        return wanted;
    }

    const uint32_t thread_, round_;
    bool passed_ = false;
};

}   // namespace

PaintState& paintOf(Window& window) {
    if (!window.paint) {
        window.paint.reset(new PaintState);
        window.paint->bars[SB_CTL].maximum = 0;
    }
    return *window.paint;
}

void markWaiting(Window& window) {
    for (Window* above = window.parent; above; above = above->parent) {
        PaintState& state = paintOf(*above);
        if (state.childrenWait) break;
        state.childrenWait = true;
    }
    anything_waits.store(true, std::memory_order_release);
    if (window.thread != GetCurrentThreadId()) wakeToPaint(window.thread);
}

void invalidate(Window& window, const Region& region, bool erase, bool frame, bool deep) {
    addTo(window, region, erase, frame);
    if (!deep) return;
    const RECT client = clientInPicture(window);
    for (Window* child = window.back; child; child = child->above)
        if (child->isVisible() && region.touches(child->place.movedBy(client.left, client.top)))
            invalidate(*child, region, erase, true, true);
}

void freeze(Window& window, bool frozen) {
    paintOf(window).frozen = frozen;
    if (!frozen) markWaiting(window);
}

bool somethingToPaint() {
    return anything_waits.load(std::memory_order_acquire);
}

std::vector<HWND> waitingIn(HWND within, uint32_t round) {
    std::vector<HWND> found;
    Locked guard(tables_lock);
    Window* window = find(within);
    if (window && isShown(*window)) Search(window->thread, round).collect(*window, found);
    return found;
}

HWND nextToPaint(uint32_t thread, HWND within) {
    if (!somethingToPaint()) return 0;
    return withinMemory(0u, [&] {
        Locked guard(tables_lock);
        Search search(thread, 0);
        Window* found = nullptr;
        if (within) {
            Window* window = find(within);
            if (window && isShown(*window)) found = search.below(*window);
        } else {
            for (Window* top = frontOfDesktop(); top && !found; top = top->below) found = search.below(*top);
            if (!found && !search.passedAny()) anything_waits.store(false, std::memory_order_release);
        }
        return found ? found->handle : 0u;
    });
}

}   // namespace platform::windows
