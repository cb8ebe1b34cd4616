/*
 * COM asks the filter registered here what to do while a call to another program is pending: it
 * cancels the call once the application's timeOut has passed, throws away impatient input and lets
 * windows paint. Where the other program turns a call away as busy, the caller loops on
 * waitToTryAgain, which keeps to the same limit. Both get the elapsed milliseconds from outside
 * and treat a missing application like an expired time-out.
 */
#include "ole/message_filter.h"

#include "ole/application.h"
#include "platform/counted.h"
#include "platform/thread.h"
#include "toolkit/message.h"

namespace {

using platform::Counted;

constexpr uint32_t patience = 3000;       // milliseconds, after which a person's input is dropped
constexpr uint32_t between_tries = 300;   // milliseconds
constexpr uint32_t most_paints = 1000;    // a window that is never content must not hold up the call

bool isPress(const MSG& message) {
    // Windows sets this bit when the key was down already, so a key that is merely held doesn't
    // count as a press.
    constexpr uintptr_t is_repeated = 1u << 30;
    switch (message.message) {
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN: return !(static_cast<uintptr_t>(message.value) & is_repeated);
    case WM_MOUSEMOVE:
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
    case WM_MBUTTONUP: return false;
    default: return true;
    }
}

// A person has lost patience: what they press would come to windows that have changed by then.
void dropInput() {
    MSG message;
    const auto has = [&](uint32_t first, uint32_t last) {
        return PeekMessageA(&message, 0, first, last, 0) && isPress(message);
    };
    // These looks leave the messages in the queue, so input stays there until a real press is
    // found.
    if (!has(WM_KEYDOWN, WM_KEYDOWN) && !has(WM_SYSKEYDOWN, WM_SYSKEYDOWN) && !has(WM_LBUTTONDOWN, WM_LBUTTONDBLCLK) &&
        !has(WM_RBUTTONDOWN, WM_MBUTTONDBLCLK))
        return;
    while (PeekMessageA(&message, 0, WM_MOUSEFIRST, WM_MBUTTONDBLCLK, PM_REMOVE)) {
    }
    while (PeekMessageA(&message, 0, WM_KEYFIRST, WM_KEYLAST, PM_REMOVE)) {
    }
}

class MessageFilter final : public platform::CountedObject<MessageFilter, IMessageFilter> {
public:
    uint32_t MessagePending(uint32_t elapsed) override {
        const ole::Application* application = ole::currentApplication();
        if (!application || elapsed > application->timeOut) return PENDINGMSG_CANCELCALL;
        if (elapsed > patience) dropInput();
        MSG message;
        for (uint32_t i = 0; i < most_paints && PeekMessageA(&message, 0, WM_PAINT, WM_PAINT, PM_REMOVE); ++i)
            DispatchMessageA(&message);
        // The call goes on waiting, and other messages stay queued for later.
        return PENDINGMSG_WAITNOPROCESS;
    }
};

}   // namespace

HRESULT ole::beginWaiting() {
    Counted<IMessageFilter> filter;
    *filter.out() = new (std::nothrow) MessageFilter;
    return filter ? CoRegisterMessageFilter(filter.get(), nullptr) : E_OUTOFMEMORY;
}

void ole::endWaiting() {
    CoRegisterMessageFilter(nullptr, nullptr);
}

bool ole::waitToTryAgain(uint32_t elapsed) {
    const Application* application = currentApplication();
    if (!application || elapsed > application->timeOut) return false;
    // Up to 300 milliseconds the next try follows at once; at 301 the thread sleeps first.
    if (elapsed > between_tries) Sleep(between_tries);
    return true;
}
