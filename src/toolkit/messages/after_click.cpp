#include "toolkit/messages/after_click.h"

#include <memory>
#include <utility>
#include <vector>

#include "platform/clock.h"
#include "toolkit/input.h"
#include "toolkit/message.h"
#include "toolkit/windows/thread_state.h"

namespace {

constexpr uint32_t look_interval = 10;   // milliseconds

using Waiting = std::vector<std::function<void()>>;
thread_local std::unique_ptr<Waiting> waiting;

bool isClickOver() {
    const platform::windows::Click& last = platform::windows::thread_state.lastClick;
    const bool mayBeDoubled = last.window && GetTickCount() - last.time <= GetDoubleClickTime();
    return !platform::isClicking() && !mayBeDoubled && !GetCapture();
}

}   // namespace

bool platform::isClicking() {
    return GetKeyState(VK_LBUTTON) < 0 || GetKeyState(VK_RBUTTON) < 0 || GetKeyState(VK_MBUTTON) < 0;
}

void platform::afterClick(std::function<void()> work) {
    if (!isClicking()) return work();
    const bool isFirst = !waiting;
    if (isFirst) waiting = std::make_unique<Waiting>();
    waiting->push_back(std::move(work));
    if (!isFirst) return;
    // Timers come after all input.
    SetTimer(0, 0, look_interval, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        if (waiting && !isClickOver()) return;
        KillTimer(0, timer);
        finishClick();
    });
}

void platform::finishClick() {
    if (const std::unique_ptr<Waiting> all = std::move(waiting))
        for (const auto& each : *all) each();
}
