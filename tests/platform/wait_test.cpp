// Events, semaphores, mutexes and the waits for them.

#include "platform/wait.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <thread>
#include <vector>

#include "platform/testing.h"
#include "platform/thread.h"
#include "toolkit/message.h"

using namespace platform;

namespace {

constexpr uint32_t long_enough = 60000;   // a wait that takes this long has lost its wake-up

TEST(Wait, EndsByAnEventAMessageADescriptorOrTheClock) {
    int pipeEnds[2];
    ASSERT_EQ(pipe(pipeEnds), 0);
    uint32_t self = GetCurrentThreadId();
    HANDLE event = CreateEventA(0, 0), idle = CreateEventA(0, 0), input = watchDescriptor(pipeEnds[0]);
    MSG message;
    PeekMessageA(&message, 0, 0, 0, 0);       // from here on others can post
    testing_platform::setTicks(0xFFFFFF00);   // the ticks wrap on the way

    struct Case {
        const char* name;
        uint32_t result;
        HANDLE second;   // a thread sleeps in one way with a descriptor, in another without
        std::function<void()> cause;
    } cases[] = {
        {"event", WAIT_OBJECT_0, idle, [&] { SetEvent(event); }},
        {"event, beside a descriptor", WAIT_OBJECT_0, input, [&] { SetEvent(event); }},
        {"descriptor", WAIT_OBJECT_0 + 1, input, [&] { EXPECT_EQ(write(pipeEnds[1], "x", 1), 1); }},
        {"message", WAIT_OBJECT_0 + 2, idle, [&] { PostThreadMessageA(self, WM_USER, 0, 0); }},
        {"message, beside a descriptor", WAIT_OBJECT_0 + 2, input, [&] { PostThreadMessageA(self, WM_USER, 0, 0); }},
        {"clock", WAIT_TIMEOUT, idle, [] { testing_platform::advanceClock(long_enough); }},
        {"clock, beside a descriptor", WAIT_TIMEOUT, input, [] { testing_platform::advanceClock(long_enough); }},
    };
    for (auto& each : cases) {
        SCOPED_TRACE(each.name);
        HANDLE objects[] = {event, each.second};
        auto wait = [&](uint32_t milliseconds) { return MsgWaitForMultipleObjects(2, objects, milliseconds); };
        auto cleanUp = [&] {
            char byte;
            if (wait(0) == WAIT_OBJECT_0 + 1 && read(pipeEnds[0], &byte, 1) != 1) FAIL();
            PeekMessageA(&message, 0, 0, 0, PM_REMOVE);
            EXPECT_EQ(wait(0), WAIT_TIMEOUT);
        };
        std::atomic<bool> ended{false};
        std::thread later([&] {
            do {   // a clock that went on before the wait began doesn't end it
                usleep(5000);
                each.cause();
            } while (each.result == WAIT_TIMEOUT && !ended);
        });
        EXPECT_EQ(wait(long_enough), each.result);
        ended = true;
        later.join();
        cleanUp();
        each.cause();
        EXPECT_EQ(wait(0), each.result);
        cleanUp();
    }
}

TEST(Wait, ASemaphoreLetsAsManyThroughAsItCounts) {
    HANDLE semaphore = CreateSemaphoreA(0, 5);
    EXPECT_EQ(WaitForSingleObject(semaphore, 0), WAIT_TIMEOUT);
    std::thread waiting([&] { EXPECT_EQ(WaitForSingleObject(semaphore, long_enough), WAIT_OBJECT_0); });
    EXPECT_EQ(ReleaseSemaphore(semaphore, 2, nullptr), 1);
    waiting.join();
    int32_t left = 0;
    EXPECT_EQ(ReleaseSemaphore(semaphore, 4, &left), 1);
    EXPECT_EQ(left, 1);
    EXPECT_EQ(ReleaseSemaphore(semaphore, 1, nullptr), 0);   // over its maximum
}

TEST(Wait, AnEventOpensForOneOrForEveryone) {
    for (bool manualReset : {false, true}) {
        HANDLE event = CreateEventA(manualReset, 0);
        std::atomic<int> through = 0;
        std::vector<std::thread> threads;
        for (int i = 0; i < 5; ++i)
            threads.emplace_back([&] {
                EXPECT_EQ(WaitForSingleObject(event, long_enough), WAIT_OBJECT_0);
                ++through;
            });
        usleep(2000);
        SetEvent(event);
        for (int expected = 1; !manualReset && expected <= 5; ++expected) {
            while (through < expected) sched_yield();
            usleep(1000);
            EXPECT_EQ(through, expected);
            if (expected < 5) SetEvent(event);
        }
        for (auto& thread : threads) thread.join();
        EXPECT_EQ(WaitForSingleObject(event, 0), manualReset ? WAIT_OBJECT_0 : WAIT_TIMEOUT);
    }
}

TEST(Wait, RefusesWhatCannotBeWaitedFor) {
    HANDLE event = CreateEventA(1, 1);
    std::vector<HANDLE> many(65, event);
    EXPECT_EQ(WaitForMultipleObjects(65, many.data(), 0), WAIT_FAILED);
    EXPECT_EQ(WaitForMultipleObjects(64, many.data(), 0), WAIT_OBJECT_0);
    CloseHandle(event);
    EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_FAILED);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
}

// Each event is a thing that one thread may have; they are taken alone, and as the first free one.
TEST(Wait, GivesEachSignalToOneThreadHoweverItIsTaken) {
    HANDLE things[] = {CreateEventA(0, 1), CreateEventA(0, 1)};
    std::atomic<int> owners[2] = {}, mistakes = 0;
    auto own = [&](uint32_t thing) {
        mistakes += ++owners[thing] != 1;
        sched_yield();   // so that a second owner would be seen
        --owners[thing];
        SetEvent(things[thing]);
    };
    auto work = [&](uint32_t thread) {
        for (uint32_t round = 0; round < 20000 && !mistakes; ++round) {
            uint32_t way = (thread + round) % 3;
            uint32_t by = way < 2 ? WaitForSingleObject(things[way], long_enough)
                                  : WaitForMultipleObjects(2, things, long_enough);
            mistakes += by > 1;
            own(way < 2 ? way : by);
        }
    };
    std::vector<std::thread> threads;
    for (uint32_t i = 0; i < 6; ++i) threads.emplace_back(work, i);
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(mistakes, 0);
    for (HANDLE thing : things) EXPECT_EQ(WaitForSingleObject(thing, 0), WAIT_OBJECT_0);
}

// Each receiver waits in every way at once, and two senders at a time wait for its answer to each call.
TEST(Wait, LosesNoWakeUpAmongManyThreads) {
    constexpr uint32_t receiver_count = 4, rounds = 4000;
    std::atomic<int> lost = 0;

    auto receive = [&] {
        HANDLE events[] = {CreateEventA(0, 0), CreateEventA(0, 0)};
        HANDLE answers[] = {CreateEventA(0, 0), CreateEventA(0, 0)};
        HANDLE semaphores[] = {CreateSemaphoreA(0, 1), CreateSemaphoreA(0, 1)};
        int pipeEnds[2];
        ASSERT_EQ(pipe(pipeEnds), 0);
        HANDLE objects[] = {events[0], events[1], semaphores[0], semaphores[1], watchDescriptor(pipeEnds[0])};
        uint32_t self = GetCurrentThreadId();
        MSG message;
        PeekMessageA(&message, 0, 0, 0, 0);

        auto send = [&](uint8_t sender) {
            for (uint32_t round = 0; round < rounds && !lost; ++round) {
                if (round % 4 == 0) SetEvent(events[sender]);
                if (round % 4 == 1) ReleaseSemaphore(semaphores[sender], 1, nullptr);
                if (round % 4 == 2) PostThreadMessageA(self, WM_USER, sender, 0);
                if (round % 4 == 3) lost += write(pipeEnds[1], &sender, 1) != 1;
                lost += WaitForSingleObject(answers[sender], long_enough) != WAIT_OBJECT_0;
            }
        };
        std::thread first(send, 0), second(send, 1);
        for (uint32_t received = 0; received < 2 * rounds && !lost; ++received) {
            uint32_t by = MsgWaitForMultipleObjects(5, objects, long_enough);
            uint8_t sender = by % 2;
            if (by == 4) lost += read(pipeEnds[0], &sender, 1) != 1;
            if (by == 5) lost += PeekMessageA(&message, 0, 0, 0, PM_REMOVE) != 1;
            if (by == 5) sender = static_cast<uint8_t>(message.word);
            lost += by > 5;
            SetEvent(answers[sender]);
        }
        first.join();
        second.join();
    };
    std::vector<std::thread> receivers;
    for (uint32_t i = 0; i < receiver_count; ++i) receivers.emplace_back(receive);
    for (auto& receiver : receivers) receiver.join();
    EXPECT_EQ(lost, 0);
}

}   // namespace
