#include "toolkit/messages/after_click.h"

#include <utility>
#include <vector>

#include "toolkit/input.h"
#include "toolkit/message.h"

namespace {

constexpr uint32_t look_interval = 10;   // milliseconds
thread_local std::vector<std::function<void()>> waiting;

}   // namespace

bool platform::isClicking() {
    return GetKeyState(VK_LBUTTON) < 0;
}

void platform::afterClick(std::function<void()> work) {
    if (!isClicking()) return work();
    waiting.push_back(std::move(work));
    if (waiting.size() > 1) return;
    // Timers come after all input.
    SetTimer(0, 0, look_interval, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        if (isClicking()) return;
        KillTimer(0, timer);
        for (const auto& each : std::exchange(waiting, {})) each();
    });
}
