// The clock is the machine's own, also while a test has stopped the system's: other processes go on.

#include "platform/settings_mark.h"

#include <atomic>
#include <ctime>

using namespace platform;

namespace {

constexpr int64_t longest_use = 50;

std::atomic<uint32_t> changes{1};

int64_t milliseconds() {
    timespec now;
    clock_gettime(CLOCK_MONOTONIC_COARSE, &now);
    return int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1'000'000;
}

}   // namespace

bool SettingsMark::isOld() {
    // Both are taken before the settings are read, so a change in the meantime is not missed.
    uint32_t present = changes.load(std::memory_order_acquire);
    int64_t now = milliseconds();
    if (present == changes_ && now < goodUntil_) return false;
    changes_ = present;
    goodUntil_ = now + longest_use;
    return true;
}

void platform::settingsChanged() {
    changes.fetch_add(1, std::memory_order_release);
}
