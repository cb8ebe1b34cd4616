// Threads, their slots and their clock.

#include "platform/thread.h"

#include <gtest/gtest.h>

#include "platform/clock.h"
#include "platform/testing.h"
#include "platform/wait.h"

using namespace platform;

namespace {

// Checks threads, their slots and the clock that tests can set. Thread bodies hand their findings
// back as exit codes, which the test reads after waiting for the handle. The clock tests stop time
// and move it by hand, so that results do not depend on how fast the machine runs.
TEST(Thread, EndsWithItsCodeAndSignalsItsHandle) {
    static HANDLE go = CreateEventA(0, 0);
    static uint32_t told = 0;
    HANDLE thread = beginThread(
        [](void* argument) {
            // Waiting here lets the test look at a running thread first, and ensures that
            // beginThread has returned and stored the id in told before it is compared.
            WaitForSingleObject(go, INFINITE);
            EXPECT_EQ(GetCurrentThreadId(), told);
            return *static_cast<uint32_t*>(argument) + 1;
        },
        &told, &told);
    ASSERT_NE(thread, 0);
    uint32_t code = 0;
    EXPECT_EQ(GetExitCodeThread(thread, &code), 1);
    // 259 is the code that stands for a thread still running.
    EXPECT_EQ(code, 259u);
    EXPECT_EQ(WaitForSingleObject(thread, 0), WAIT_TIMEOUT);
    SetEvent(go);
    EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
    GetExitCodeThread(thread, &code);
    EXPECT_EQ(code, told + 1);
    EXPECT_NE(told, GetCurrentThreadId());
    EXPECT_EQ(CloseHandle(thread), 1);
}

TEST(Thread, ASlotIsEmptyOnEveryThreadEvenWhenItIsUsedAgain) {
    static uint32_t slot = TlsAlloc();
    int value = 0;
    auto inAnother = [](void*) { return static_cast<uint32_t>(TlsGetValue(slot) != nullptr); };
    EXPECT_EQ(TlsSetValue(slot, &value), 1);
    HANDLE thread = beginThread(inAnother, nullptr);
    WaitForSingleObject(thread, INFINITE);
    uint32_t found = 1;
    GetExitCodeThread(thread, &found);
    EXPECT_EQ(found, 0u);
    EXPECT_EQ(TlsGetValue(slot), &value);
    EXPECT_EQ(TlsFree(slot), 1);
    // The freed slot may be handed out again, and the old pointer must not show through.
    slot = TlsAlloc();
    EXPECT_EQ(TlsGetValue(slot), nullptr);
}

TEST(Clock, StandsAndMovesForCalendarAndTicks) {
    testing_platform::setClock(2039, 12, 31, 23, 59, 59, 250);
    uint32_t ticks = GetTickCount(), seconds = secondsSince1970();
    // 250 and 750 milliseconds make a full second, which carries through every field into Sunday,
    // 1 January 2040.
    testing_platform::advanceClock(750);
    SYSTEMTIME now;
    GetLocalTime(&now);
    EXPECT_EQ(now.year, 2040);
    EXPECT_EQ(now.month, 1);
    EXPECT_EQ(now.day, 1);
    EXPECT_EQ(now.dayOfWeek, 0);
    EXPECT_EQ(now.hour + now.minute + now.second + now.milliseconds, 0);
    EXPECT_EQ(GetTickCount() - ticks, 750u);
    EXPECT_EQ(secondsSince1970() - seconds, 1u);
    localTimeOf(seconds, &now);
    EXPECT_EQ(now.second, 59);
    testing_platform::releaseClock();
    EXPECT_LT(secondsSince1970(), seconds);
}

TEST(Clock, SleepersFollowIt) {
    // The ticks start 16 before they wrap. A sleep of 750 ends at 734 or later, and the unsigned
    // difference 734 - 0xFFFFFFF0 is still 750.
    testing_platform::setTicks(0xFFFFFFF0);
    HANDLE sleeper = beginThread([](void*) { return Sleep(750), GetTickCount(); }, nullptr);
    while (WaitForSingleObject(sleeper, 0) == WAIT_TIMEOUT) testing_platform::advanceClock(1);
    uint32_t woke = 0;
    GetExitCodeThread(sleeper, &woke);
    EXPECT_GE(woke - 0xFFFFFFF0, 750u);
}

}   // namespace
