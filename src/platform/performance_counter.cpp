// Times for measuring how long something takes.
//
// The processor counts its ticks at an even rate on most machines, and reading that takes half as long as asking the kernel. The
// kernel itself relies on it where it has found all processors to count alike. How many ticks a second has is measured once,
// beside the kernel's clock: for a fifth of a millisecond, which makes it exact to a few parts in ten thousand.

#include <ctime>

#include <cstdio>
#include <cstring>

#include "platform/clock.h"

namespace {

constexpr uint64_t nanoseconds_a_second = 1000000000;

uint64_t nanosecondsOf(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return static_cast<uint64_t>(now.tv_sec) * nanoseconds_a_second + static_cast<uint64_t>(now.tv_nsec);
}

#if defined(__x86_64__)

uint64_t ticks() {
    return __builtin_ia32_rdtsc();
}

bool kernelRelies() {
    char name[16] = "";
    if (FILE* file = std::fopen("/sys/devices/system/clocksource/clocksource0/current_clocksource", "re")) {
        if (!std::fgets(name, sizeof name, file)) *name = 0;
        std::fclose(file);
    }
    return std::strncmp(name, "tsc", 3) == 0;
}

// Both clocks at the same moment: of a few tries the one that took the least time.
struct Moment {
    uint64_t nanoseconds = 0, ticks = 0;

    Moment() {
        uint64_t least = UINT64_MAX;
        for (int i = 0; i < 8; ++i) {
            const uint64_t before = ::ticks(), now = nanosecondsOf(CLOCK_MONOTONIC), after = ::ticks();
            if (after - before >= least) continue;
            least = after - before;
            nanoseconds = now;
            ticks = before + least / 2;
        }
    }
};

// 0 where the counter is of no use.
uint64_t ticksPerSecond() {
    if (!kernelRelies()) return 0;
    constexpr uint64_t measured = 200000;
    const Moment first;
    while (nanosecondsOf(CLOCK_MONOTONIC) - first.nanoseconds < measured) {
    }
    const Moment last;
    const double seconds = static_cast<double>(last.nanoseconds - first.nanoseconds) / nanoseconds_a_second;
    return static_cast<uint64_t>(static_cast<double>(last.ticks - first.ticks) / seconds);
}

#else

uint64_t ticks() {
    return 0;
}
uint64_t ticksPerSecond() {
    return 0;
}

#endif

uint64_t rate() {
    static const uint64_t known = ticksPerSecond();
    return known;
}

}   // namespace

uint64_t QueryPerformanceCounter() {
    return rate() ? ticks() : nanosecondsOf(CLOCK_MONOTONIC);
}

uint64_t QueryPerformanceFrequency() {
    return rate() ? rate() : nanoseconds_a_second;
}

uint64_t platform::timeOfProcess() {
    return nanosecondsOf(CLOCK_PROCESS_CPUTIME_ID) / 100;
}
uint64_t platform::timeOfThread() {
    return nanosecondsOf(CLOCK_THREAD_CPUTIME_ID) / 100;
}
