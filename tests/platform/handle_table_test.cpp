// Handles and the lifetime of what they stand for.

#include "platform/handle_table.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "platform/wait.h"

using namespace platform;

namespace {

struct Probe : Object {
    explicit Probe(std::atomic<int>& alive) : alive(alive) { ++alive; }
    ~Probe() override { --alive; }
    std::atomic<int>& alive;
};

struct OtherKind : Object {};

TEST(HandleTable, AnObjectLivesUntilItsLastUserIsDone) {
    std::atomic<int> alive = 0;
    HANDLE handle = handle_table::insert(new Probe(alive));
    EXPECT_GE(handle, 3);
    Held<Probe> user = handle_table::findAs<Probe>(handle);
    EXPECT_EQ(CloseHandle(handle), 1);
    EXPECT_EQ(alive, 1);
    user = {};
    EXPECT_EQ(alive, 0);
    EXPECT_FALSE(handle_table::find(handle));
}

TEST(HandleTable, RefusesWhatIsNotOpenOrOfAnotherKind) {
    HANDLE handle = handle_table::insert(new OtherKind);
    EXPECT_FALSE(handle_table::findAs<Probe>(handle));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
    CloseHandle(handle);
    for (HANDLE closed : {handle, HANDLE{0}, HANDLE{2}, INVALID_HANDLE_VALUE, HANDLE{1000000}}) {
        SetLastError(0);
        EXPECT_EQ(CloseHandle(closed), 0) << closed;
        EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE) << closed;
    }
}

TEST(HandleTable, RefusesAnObjectWhenAllNumbersAreInUse) {
    std::atomic<int> alive = 0;
    Held<Probe> probe(new Probe(alive));
    std::vector<HANDLE> open;
    do {
        probe->retain();
        open.push_back(handle_table::insert(probe.get()));
    } while (open.back());
    EXPECT_EQ(GetLastError(), ERROR_TOO_MANY_OPEN_FILES);
    open.pop_back();
    EXPECT_GE(open.size(), 1000000u);
    EXPECT_EQ(CloseHandle(open[7]), 1);
    probe->retain();
    EXPECT_EQ(handle_table::insert(probe.get()), open[7]);
    for (HANDLE handle : open) CloseHandle(handle);
    EXPECT_EQ(alive, 1);
    probe = {};
    EXPECT_EQ(alive, 0);
}

TEST(HandleTable, ThreadsOpenFindAndCloseAtOnce) {
    std::atomic<int> alive = 0, mistakes = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            for (int n = 0; n < 5000; ++n) {
                auto* mine = new Probe(alive);
                HANDLE handle = handle_table::insert(mine);
                if (handle_table::find(handle).get() != mine) ++mistakes;
                handle_table::find(handle + 1);
                if (!handle_table::close(handle)) ++mistakes;
            }
        });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(mistakes, 0);
    EXPECT_EQ(alive, 0);
}

}   // namespace
