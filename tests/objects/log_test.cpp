// Logs, and the process's manager of them.

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "fixture.h"
#include "foundation/objects/log.h"

TEST(LogManager, IsMadeOnceHoweverManyThreadsAskFirst) {
    std::vector<std::thread> threads;
    std::vector<ILogManager*> seen(16);
    for (auto& place : seen) threads.emplace_back([&place] { GetGlobalLM(&place); });
    for (auto& thread : threads) thread.join();
    ASSERT_TRUE(seen[0]);
    for (auto* manager : seen) EXPECT_EQ(manager, seen[0]);
}

TEST(LogManager, StaysUsableWhenReplaced) {
    ILogManager *old = nullptr, *current = nullptr;
    Counted<ILogManager> created;
    Counted<ILog> log;
    ASSERT_EQ(GetGlobalLM(&old), S_OK);
    ASSERT_EQ(CreateLogManager(created.out()), S_OK);
    ASSERT_EQ(GetGlobalLM(&current), S_OK);
    EXPECT_EQ(current, created.get());
    created = {};   // the process keeps its own reference
    for (ILogManager* manager : {old, current}) EXPECT_EQ(manager->GetLog(text("none").get(), log.out()), E_FAIL);
}
