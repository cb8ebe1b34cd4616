#include "toolkit/windows/person.h"

#include <utility>

#include "platform/clock.h"
#include "toolkit/messages/dispatching.h"
#include "toolkit/windows/input.h"
#include "toolkit/windows/showing.h"
#include "toolkit/windows/thread_state.h"
#include "toolkit/windows/window_record.h"

namespace platform::windows {

namespace {

// The display was still to tell of it then.
bool isAwaited(HWND window, uint32_t time) {
    constexpr uint32_t patience = 500;   // milliseconds
    Locked guard(tables_lock);
    const Window* const found = window ? find(window) : nullptr;
    if (!found || !found->awaited) return false;
    return isInputBefore(time, found->awaitedSince) || time - found->awaitedSince < patience;
}

// One of them has come, or never will. Whether it was awaited.
bool noteAnswer(HWND window, uint32_t time) {
    const bool wasAwaited = isAwaited(window, time);
    Locked guard(tables_lock);
    if (Window* const found = window ? find(window) : nullptr) found->awaited = wasAwaited ? found->awaited - 1 : 0;
    return wasAwaited;
}

bool isElsewhere(HWND window) {   // and can type there
    const HWND person = thread_state.person;
    const bool takesKeys = IsWindowEnabled(person) || keepsKeys(person);
    return person != window && IsWindowVisible(person) && !IsIconic(person) && takesKeys;
}

// Who leaves a window whose keys wait for a script doesn't mean them any more. A script that leads him on has no say in that.
void goTo(HWND window, ActivatedBy by) {
    const HWND left = std::exchange(thread_state.person, window);
    {
        Locked guard(tables_lock);
        Window* const found = find(window);   // a minimised one has the keys only in passing
        if (found && !(found->style & WS_MINIMIZE)) found->firstOwner()->lastVisited = window;
    }
    if (left != window && by != ActivatedBy::program && keepsKeys(left)) forgetKeysOf(left);
}

}   // namespace

void notePerson(HWND window, ActivatedBy by) {
    if (by != ActivatedBy::program || !isUnprompted() || !isElsewhere(window)) goTo(window, by);
    if (by != ActivatedBy::report) leadDisplay(window);
}

void returnToPerson() {
    const HWND active = thread_state.active;   // 0 while he works with another program
    if (active && isElsewhere(active)) activate(thread_state.person, ActivatedBy::program);
}

void leadDisplay(HWND window) {
    const uint32_t now = GetTickCount();
    const bool isAsked = isAwaited(window, now);   // it tells of it once more then
    {
        Locked guard(tables_lock);
        if (Window* const found = find(window)) {
            found->awaited = isAsked ? found->awaited + 1 : 1;
            found->awaitedSince = now;
        }
    }
    showActivation(window);
}

void followDisplay(HWND window, uint32_t time) {
    const HWND active = thread_state.active;
    const bool wasAwaited = noteAnswer(window, time);
    if (window != active) {
        if (wasAwaited && isAwaited(active, time)) return;
        noteAnswer(active, time);   // it has left that one behind
    }
    const Unprompted report(wasAwaited && isElsewhere(window));   // what is half typed there stays so
    if (activate(window, ActivatedBy::report)) goTo(window, ActivatedBy::report);
}

HWND meantFor(HWND window, uint32_t time) {
    const HWND active = thread_state.active;
    if (window == active || (window && !isAwaited(active, time)) || isTypedInto(window, time)) return window;
    return isElsewhere(active) ? thread_state.person : active;
}

void followKey(HWND meant) {
    if (meant == thread_state.active || !IsWindowEnabled(meant)) return;
    const Unprompted back(meant == thread_state.person);   // nobody has typed where a timer has led
    activate(meant, ActivatedBy::report);
}

}   // namespace platform::windows
