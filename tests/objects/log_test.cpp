// Logs, and the process's manager of them.

#include "velmorandine/utilities.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>
#include <thread>
#include <vector>

#include "fixture.h"
#include "platform/testing.h"

using namespace objects;

namespace {

// A log in a file of its own.
class DebugLog : public testing::Test {
protected:
    DebugLog() {
        testing_platform::setClock(2001, 2, 3, 4, 5, 6, 7);
        CreateDebugLog(path_.c_str(), log_.out());
    }

    std::string written() const {
        std::ifstream file(path_);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    testing_platform::TemporaryFolder folder_;
    std::string path_ = folder_.path() + "/log";
    Counted<ILog> log_;
};

Counted<ILog> eventLog(const char* source) {
    Counted<ILog> log;
    CreateNTEventLog(source, log.out());
    return log;
}

}   // namespace

TEST_F(DebugLog, WritesEnabledCategoriesAndEchoesAllWithTheFirst) {
    ASSERT_TRUE(log_);
    uint32_t old = 9;
    testing::internal::CaptureStderr();
    log_->Outdent();   // not below the margin
    log_->Indent();
    log_->SetIndent(2, &old);
    EXPECT_EQ(old, 1u);
    log_->Enable(5);
    EXPECT_EQ(log_->Log(5, "BEGINNING", "f", "c", nullptr), S_OK);
    EXPECT_EQ(log_->Log(6, "BEGINNING", "g", "c", "unheard"), S_OK);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");

    testing::internal::CaptureStderr();
    log_->Enable(1);
    log_->SetIndent(0, nullptr);
    log_->Log(5, "EVENT", "f", nullptr, "a message\n");
    log_->SetIndent(2, nullptr);
    log_->Log(1, "BEGINNING", "f", "", nullptr);
    log_->Log(1, "END", "f", "", nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "a message\n      Entering f\r\n      Leaving f\r\n");
    EXPECT_EQ(written(),
              "\t\t(5) BEGINNING | f | c | 2001.2.3 4:5:6.7"
              "(5) EVENT | f |  | 2001.2.3 4:5:6.7  a message\n"
              "\t\t(1) BEGINNING | f |  | 2001.2.3 4:5:6.7"
              "\t\t(1) END | f |  | 2001.2.3 4:5:6.7");
}

TEST_F(DebugLog, DisablesACategoryHoweverOftenItWasEnabled) {
    int32_t enabled = 9;
    log_->Enable(5);
    log_->Enable(5);
    EXPECT_EQ(log_->Disable(5), S_OK);
    EXPECT_EQ(log_->IsEnabled(5, &enabled), S_OK);
    EXPECT_EQ(enabled, 0);
    EXPECT_EQ(log_->Disable(5), E_FAIL);
}

TEST_F(DebugLog, ReportsAFileThatCannotBeOpened) {
    EXPECT_EQ(CreateDebugLog((path_ + "/none/log").c_str(), log_.out()), E_FAIL);
    EXPECT_FALSE(log_);
}

TEST(EventLog, ReportsFiveTextsUnderTheCategory) {
    auto log = eventLog("Source");
    ASSERT_TRUE(log);
    log->Log(7, "EVENT", "f", "c", "unheard");
    log->Enable(7);
    EXPECT_EQ(log->Log(7, "EVENT", "f", "c", nullptr), S_OK);
    EXPECT_EQ(log->Indent(), E_NOTIMPL);
    auto events = testing_platform::takeEvents();
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0].source, "Source");
    EXPECT_EQ(events[0].eventId, 7u);
    EXPECT_EQ(events[0].strings, (std::vector<std::string>{"Talvex Event Logger", "EVENT", "f", "c", ""}));
}

TEST(LogManager, GivesTheFirstLogOfAName) {
    auto first = eventLog("1"), second = eventLog("2");
    auto name = text("name");
    ILogManager* manager = nullptr;
    Counted<ILog> found;
    ASSERT_EQ(GetGlobalLM(&manager), S_OK);
    manager->AddLog(name.get(), first.get());
    manager->AddLog(name.get(), second.get());
    EXPECT_EQ(manager->GetLog(name.get(), found.out()), S_OK);
    EXPECT_EQ(found.get(), first.get());
    EXPECT_EQ(manager->RemoveLog(name.get()), S_OK);
    EXPECT_EQ(manager->GetLog(name.get(), found.out()), S_OK);
    EXPECT_EQ(found.get(), second.get());
    EXPECT_EQ(manager->RemoveLog(name.get()), S_OK);
    EXPECT_EQ(manager->RemoveLog(name.get()), S_OK);
    EXPECT_EQ(manager->GetLog(name.get(), found.out()), E_FAIL);
}

TEST(LogManager, IsMadeOnceHoweverManyThreadsAskFirst) {
    std::vector<std::thread> threads;
    std::vector<ILogManager*> seen(16);
    for (auto& place : seen) threads.emplace_back([&place] { GetGlobalLM(&place); });
    for (auto& thread : threads) thread.join();
    ASSERT_TRUE(seen[0]);
    for (auto* manager : seen) EXPECT_EQ(manager, seen[0]);
}

TEST(LogManager, AnswersWhileLogsComeAndGo) {
    Counted<ILogManager> manager;
    ASSERT_EQ(CreateLogManager(manager.out()), S_OK);
    const Counted<IString> stays = text("stays"), changes = text("changes");
    const Counted<ILog> log = eventLog("any");
    manager->AddLog(stays.get(), log.get());
    std::atomic<bool> done = false;
    std::vector<std::thread> threads;
    for (int i = 0; i < 3; ++i)
        threads.emplace_back([&] {
            while (!done) {
                Counted<ILog> found;
                ASSERT_EQ(manager->GetLog(stays.get(), found.out()), S_OK);
                ASSERT_EQ(found.get(), log.get());
            }
        });
    for (int i = 0; i < 20000; ++i) {
        manager->AddLog(changes.get(), log.get());
        manager->RemoveLog(changes.get());
    }
    done = true;
    for (auto& thread : threads) thread.join();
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
