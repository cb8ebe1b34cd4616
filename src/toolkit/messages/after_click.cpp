#include "toolkit/messages/after_click.h"

#include <memory>
#include <utility>
#include <vector>

#include "toolkit/input.h"
#include "toolkit/message.h"

namespace {

constexpr uint32_t look_interval = 10;   // milliseconds

using Waiting = std::vector<std::function<void()>>;
thread_local std::unique_ptr<Waiting> waiting;

}   // namespace

bool platform::isClicking() {
    return GetKeyState(VK_LBUTTON) < 0;
}

void platform::afterClick(std::function<void()> work) {
    if (!isClicking()) return work();
    const bool isFirst = !waiting;
    if (isFirst) waiting = std::make_unique<Waiting>();
    waiting->push_back(std::move(work));
    if (!isFirst) return;
    // Timers come after all input.
    SetTimer(0, 0, look_interval, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        if (isClicking()) return;
        KillTimer(0, timer);
        const std::unique_ptr<Waiting> all = std::move(waiting);
        for (const auto& each : *all) each();
    });
}
