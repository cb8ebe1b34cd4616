// The time, as ticks and by the calendar. A test can stop and move it (platform/testing.h).

#pragma once

#include <cstdint>

#pragma GCC visibility push(default)   // modules beside the library call these, too

struct SYSTEMTIME {
    uint16_t year, month /* 1..12 */, dayOfWeek /* 0 Sunday */, day, hour, minute, second, milliseconds;
};

uint32_t GetTickCount();     // milliseconds; wraps after 49 days, so compare by difference
uint64_t GetTickCount64();   // the same ticks without the wrap
void GetLocalTime(SYSTEMTIME* out);

// For measuring. Tests don't stop these: the processor's own counter where the kernel relies on it, else nanoseconds.
uint64_t QueryPerformanceCounter();
uint64_t QueryPerformanceFrequency();   // its ticks a second
namespace platform {

// What the processor has worked for this process, or for the calling thread: in 100 nanoseconds.
uint64_t timeOfProcess();
uint64_t timeOfThread();

uint32_t ticksLately();        // as `GetTickCount`, up to some milliseconds ago, and had for a fraction of its time
uint32_t secondsSince1970();   // as stored in files

// Whether input from that tick is older than something that came at the other one. It never waits for an hour, but what it is compared
// with may stand for weeks, until the difference looks like that of an earlier one.
inline bool isInputBefore(uint32_t time, uint32_t moment) {
    constexpr uint32_t an_hour = 3600 * 1000;
    return time != moment && moment - time < an_hour;
}

void localTimeOf(uint32_t seconds, SYSTEMTIME* out);   // the local calendar time of such a stamp

// How many milliseconds the kernel has to wait until those ticks: INFINITE while a test has stopped the clock.
uint32_t realTimeUntil(uint64_t ticks);

}   // namespace platform

#pragma GCC visibility pop
