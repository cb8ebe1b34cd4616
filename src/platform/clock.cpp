// Ticks count from the start of the machine, the calendar is the machine's. A clock that a test has
// stopped is two numbers in their place; moving it wakes every wait with a time limit to look again.

#include "platform/clock.h"

#include <ctime>

#include <algorithm>
#include <atomic>

#include "platform/testing.h"
#include "platform/threads/waitable.h"

using namespace platform;

namespace {

std::atomic<bool> stopped;
std::atomic<uint64_t> stopped_ticks;
std::atomic<int64_t> stopped_calendar;   // milliseconds since 1970

int64_t millisecondsOf(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1000000;
}

int64_t calendar() {
    return stopped ? stopped_calendar.load() : millisecondsOf(CLOCK_REALTIME);
}

void localTime(int64_t milliseconds, SYSTEMTIME* out) {
    time_t seconds = static_cast<time_t>(milliseconds / 1000);
    tm local{};
    localtime_r(&seconds, &local);
    auto word = [](int value) { return static_cast<uint16_t>(value); };
    *out = {word(local.tm_year + 1900), word(local.tm_mon + 1), word(local.tm_wday), word(local.tm_mday),
            word(local.tm_hour),        word(local.tm_min),     word(local.tm_sec),  word(milliseconds % 1000)};
}

void stopAt(uint64_t ticks, int64_t milliseconds) {
    stopped_ticks = ticks;
    stopped_calendar = milliseconds;
    stopped = true;
    wakeForClock();
}

}   // namespace

uint64_t GetTickCount64() {
    return stopped ? stopped_ticks.load() : static_cast<uint64_t>(millisecondsOf(CLOCK_MONOTONIC));
}

uint32_t GetTickCount() {
    return static_cast<uint32_t>(GetTickCount64());
}

uint32_t platform::ticksLately() {
    return static_cast<uint32_t>(stopped ? stopped_ticks.load() : millisecondsOf(CLOCK_MONOTONIC_COARSE));
}

uint32_t platform::realTimeUntil(uint64_t ticks) {
    uint64_t now = GetTickCount64();
    if (ticks <= now) return 0;
    return stopped ? INFINITE : static_cast<uint32_t>(std::min<uint64_t>(ticks - now, INFINITE));
}

void GetLocalTime(SYSTEMTIME* out) {
    localTime(calendar(), out);
}

uint32_t platform::secondsSince1970() {
    return static_cast<uint32_t>(calendar() / 1000);
}

void platform::localTimeOf(uint32_t seconds, SYSTEMTIME* out) {
    localTime(int64_t{seconds} * 1000, out);
}

void testing_platform::setClock(uint16_t year, uint16_t month, uint16_t day, uint16_t hour, uint16_t minute,
                                uint16_t second, uint16_t milliseconds) {
    tm local{};
    local.tm_year = year - 1900;
    local.tm_mon = month - 1;
    local.tm_mday = day;
    local.tm_hour = hour;
    local.tm_min = minute;
    local.tm_sec = second;
    local.tm_isdst = -1;
    stopAt(GetTickCount64(), int64_t{mktime(&local)} * 1000 + milliseconds);
}

void testing_platform::setTicks(uint32_t ticks) {
    stopAt(ticks, calendar());
}

void testing_platform::advanceClock(uint32_t milliseconds) {
    stopAt(GetTickCount64() + milliseconds, calendar() + milliseconds);
}

void testing_platform::releaseClock() {
    stopped = false;
    wakeForClock();
}
