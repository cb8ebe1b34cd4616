// Timers while a script waits within one of its calls.

#pragma once

#include <algorithm>
#include <vector>

#include "toolkit/message.h"

namespace platform {

// A script that prints or asks another program takes messages meanwhile. Events of timers wait until that has ended: a `commit` of theirs
// would close the cursor from which it goes on.
class HeldTimers {
public:
    HeldTimers() = default;
    ~HeldTimers() {
        for (const MSG& each : timers_) PostMessageA(each.window, each.message, each.word, each.value);
    }
    HeldTimers& operator=(HeldTimers&&) = delete;

    bool hold(const MSG& message) {   // true for that of a timer
        if (message.message != WM_TIMER) return false;
        const bool isHeld = std::any_of(timers_.begin(), timers_.end(), [&](const MSG& each) {
            return each.window == message.window && each.word == message.word;
        });
        if (!isHeld) timers_.push_back(message);
        return true;
    }

private:
    std::vector<MSG> timers_;
};

}   // namespace platform
