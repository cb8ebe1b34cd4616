// Locks under threads.

#include "platform/lock.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

TEST(Lock, KeepsThreadsApartAndCountsItsOwner) {
    CRITICAL_SECTION lock;
    int total = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            for (int n = 0; n < 20000; ++n) {
                EnterCriticalSection(&lock);
                EnterCriticalSection(&lock);
                ++total;
                LeaveCriticalSection(&lock);
                LeaveCriticalSection(&lock);
            }
        });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(total, 160000);

    EnterCriticalSection(&lock);
    EXPECT_EQ(TryEnterCriticalSection(&lock), 1);
    std::thread([&] { EXPECT_EQ(TryEnterCriticalSection(&lock), 0); }).join();
    LeaveCriticalSection(&lock);
    LeaveCriticalSection(&lock);
    std::thread([&] {
        EXPECT_EQ(TryEnterCriticalSection(&lock), 1);
        LeaveCriticalSection(&lock);
    }).join();
}
