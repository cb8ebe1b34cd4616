/*
 * Gives a thread a window that is made at the first call of `listener`, and turns the message
 * `told` and timer messages into calls of the object's virtual methods. `owners` leads from the
 * window to its object.
 */
#include "listener.h"

#include "toolkit/window_messages.h"

using namespace documents;

namespace {

constexpr char class_name[] = "DocumentListener";
thread_local Owners<Listener> owners;

}   // namespace

HWND Listener::listener() {
    if (window_) return window_;
    static const bool isRegistered = [] {
        const WNDCLASSA type{class_name, procedure};
        return RegisterClassA(&type) != 0;
    }();
    if (isRegistered && (window_ = CreateWindowA(class_name, "", 0, nullptr))) owners[window_] = this;
    return window_;
}

Listener::~Listener() {
    if (!window_) return;
    // Removed first, because `DestroyWindow` still sends messages, and the derived part is already
    // gone by then.
    owners.erase(window_);
    DestroyWindow(window_);
}

intptr_t Listener::procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    Listener* const listener = owners.contains(window) ? owners[window] : nullptr;
    if (listener && message == told) return listener->somethingTold(), 0;
    if (listener && message == WM_TIMER) return listener->timePassed(), 0;
    return DefWindowProcA(window, message, word, value);
}
