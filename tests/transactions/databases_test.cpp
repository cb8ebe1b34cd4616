// Databases in transactions of an application server: the driver and the server's connection manager, without the server itself.

#include <thread>

#include "appserver/client_library/binding.h"
#include "appserver/transactions/connection_cache.h"
#include "appserver/transactions/hosting_server.h"
#include "appserver/transactions/transaction_number.h"
#include "login.h"
#include "platform/testing.h"

namespace {

template <class Function>
Function* functionIn(HMODULE module, const char* name) {
    auto* found = reinterpret_cast<Function*>(GetProcAddress(module, name));
    EXPECT_TRUE(found) << name;
    return found;
}

std::string serverLog;

class DatabaseTransactions : public testing::Test {
protected:
    void SetUp() override {
        server = LoadLibraryA(PROGRAMS "/in_place/libcvdispatch.dll");
        ASSERT_TRUE(server);
        KZROI_TxnServerFigureOutWhich();
        manager = LoadLibraryA("libcvcm.dll");
        ASSERT_TRUE(manager);
        serverLog.clear();
        CorvServerSettings settings = {};
        corvane::functionOfLibrary<decltype(CorvServer_open)>("CorvServer_open")(
            &settings, [](const char* line) { serverLog.append(line).append("\n"); });
        outside();
        for (const std::string& database : {first, second}) Login(database).makeTables();
    }

    // Calls of this thread come in that transaction from now on.
    void within(uint8_t number) {
        CorvCallContext context = {};
        context.transaction[0] = number;
        corvane::functionOfLibrary<decltype(CorvORB_setCallContext)>("CorvORB_setCallContext")(&context);
        functionIn<void(int32_t)>(server, "workInTransaction")(number);
    }
    void outside() { within(0); }
    TransactionOutcome end(uint8_t number, bool commit) {
        outside();
        const uint8_t bytes[16] = {number};
        return functionIn<decltype(CorvCmEndTransaction)>(manager, "CorvCmEndTransaction")(bytes, commit);
    }
    int32_t itemsIn(const std::string& database) { return Login(database).items(); }

    testing_platform::TemporaryFolder folder;
    const std::string first = fileDatabase(folder.path() + "/first.db"),
                      second = secondDatabase(folder.path() + "/second.db");
    HMODULE server = {}, manager = {};
};

TEST_F(DatabaseTransactions, EndAllAtOnce) {
    for (const bool commit : {false, true}) {
        within(1);
        for (const std::string& database : {first, second}) {
            Login one(database, false);
            one.run("insert into item values (1, null)");
            DBI_Commit(one.block);   // a vote, no more
            EXPECT_EQ(one.block->databaseCode, 0) << one.block->message;
            one.disconnect();
            Login other(database);   // another component, on the same connection
            EXPECT_EQ(other.items(), 1);
        }
        outside();
        EXPECT_EQ(itemsIn(first) + itemsIn(second), 0);
        EXPECT_EQ(end(1, commit), commit ? TransactionOutcome::committed : TransactionOutcome::rolled_back);
        EXPECT_EQ(itemsIn(first), commit);
        EXPECT_EQ(itemsIn(second), commit);
    }
    EXPECT_EQ(serverLog, "");
}

TEST_F(DatabaseTransactions, NobodyGetsTheConnectionOfAnotherLogin) {
    within(1);
    Login one(first);
    one.run("insert into item values (1, null)");
    EXPECT_EQ(itemsIn(first + ";PWD=guessed"), 0);
    EXPECT_EQ(end(1, true), TransactionOutcome::committed);
}

// A commit that fails takes all others back, as long as that can be known in time.
TEST_F(DatabaseTransactions, DoNotCommitWhatAnotherOneRefuses) {
    within(1);
    Login good(second), bad(first);
    good.run("insert into item values (1, null)");
    bad.run("insert into item values (1, 77)");   // there is no such owner
    if (std::getenv("VELMORANDINE_SERVER")) {
        EXPECT_EQ(end(1, true), TransactionOutcome::rolled_back);
        EXPECT_EQ(itemsIn(second), 0);
    } else {
        EXPECT_EQ(end(1, true), TransactionOutcome::mixed);
        EXPECT_EQ(itemsIn(second), 1);
        EXPECT_NE(serverLog.find("Committed: SQLite " + folder.path() + "/second.db. Rolled back: SQLite " +
                                 folder.path() + "/first.db."),
                  std::string::npos)
            << serverLog;
    }
    EXPECT_EQ(itemsIn(first), 0);
}

TEST_F(DatabaseTransactions, AreGoneWithAConnection) {
    if (!std::getenv("VELMORANDINE_SERVER")) GTEST_SKIP() << "a file has no connections to lose";
    within(1);
    Login one(first), other(second);
    one.run("insert into item values (1, null)");
    other.run("insert into item values (1, null)");
    outside();
    Login(second).open(
        "select pg_terminate_backend(pid) from pg_stat_activity "
        "where backend_type = 'client backend' and pid <> pg_backend_pid()");
    EXPECT_EQ(end(1, true), TransactionOutcome::rolled_back);
    EXPECT_EQ(itemsIn(first) + itemsIn(second), 0);
    EXPECT_NE(serverLog.find("PostgreSQL postgres on "), std::string::npos) << serverLog;
}

// The next one gets the connection, and finds nothing of what was set on it.
TEST_F(DatabaseTransactions, LeaveTheirConnectionsToTheNext) {
    if (!std::getenv("VELMORANDINE_SERVER")) GTEST_SKIP() << "a file is opened anew";
    within(1);
    {
        Login one(second);
        one.run("create temporary table mine (id integer)");
        one.run("insert into item select pg_backend_pid(), null");
    }
    EXPECT_EQ(end(1, true), TransactionOutcome::committed);
    within(2);
    {
        Login next(second), other(second + ";ApplicationName=other");
        DBI_Step(next.block, "select * from mine");
        EXPECT_NE(next.block->databaseCode, 0);
        next.run("delete from item where id <> pg_backend_pid()");
        EXPECT_EQ(next.items(), 1);
        other.run("delete from item where id = pg_backend_pid()");
        EXPECT_EQ(other.items(), 1);
    }
    EXPECT_EQ(end(2, true), TransactionOutcome::committed);
}

// A component stays connected from call to call, in and outside of transactions.
TEST_F(DatabaseTransactions, LeaveWhatWasDoneOutside) {
    if (!std::getenv("VELMORANDINE_SERVER")) GTEST_SKIP() << "a file has one writer";
    Login stays(second, false);
    stays.run("insert into item values (1, null)");
    within(1);
    EXPECT_EQ(stays.items(), 0);   // with another connection
    stays.run("insert into item values (2, null)");
    within(2);
    EXPECT_EQ(stays.items(), 0);
    outside();
    EXPECT_EQ(stays.items(), 1);
    EXPECT_EQ(end(1, false), TransactionOutcome::rolled_back);
    DBI_Commit(stays.block);
    EXPECT_EQ(end(2, true), TransactionOutcome::committed);
    EXPECT_EQ(itemsIn(second), 1);

    // One that has connected within a transaction begins its own afterwards.
    within(3);
    Login later(second, false);
    later.run("insert into item values (3, null)");
    EXPECT_EQ(end(3, true), TransactionOutcome::committed);
    later.run("insert into item values (4, null)");
    EXPECT_EQ(itemsIn(second), 2);
    DBI_RollBack(later.block);
    EXPECT_EQ(itemsIn(second), 2);
}

TEST_F(DatabaseTransactions, TakeTheirRowsAlong) {
    within(1);
    Login reader(second);
    reader.run("insert into item values (1, null)");
    reader.run("insert into item values (2, null)");
    reader.open("select * from item");
    DBI_RuntimeFetchNext(reader.block);
    EXPECT_EQ(reader.block->databaseCode, 0);
    EXPECT_EQ(end(1, true), TransactionOutcome::committed);
    DBI_RuntimeFetchNext(reader.block);   // not just the end of the rows
    EXPECT_NE(std::strstr(reader.block->message, "24000"), nullptr) << reader.block->message;
    EXPECT_EQ(reader.items(), 2);
}

TEST_F(DatabaseTransactions, TakeCallsOfSeveralThreads) {
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([&] {
            within(1);
            Login login(second);
            for (int i = 0; i < 50; ++i) {
                login.run("insert into item values (1, null)");
                DBI_Step(login.block, "insert into nowhere values (1)");   // takes only itself back
                EXPECT_GT(login.items(), i);
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(end(1, true), TransactionOutcome::committed);
    EXPECT_EQ(itemsIn(second), 200);
}

TEST_F(DatabaseTransactions, RunSideBySide) {
    if (!std::getenv("VELMORANDINE_SERVER")) GTEST_SKIP() << "a file has one writer";
    std::atomic<int32_t> kept = 0;
    std::vector<std::thread> threads;
    for (uint8_t thread = 1; thread <= 8; ++thread)
        threads.emplace_back([&, thread] {
            for (int i = 0; i < 50; ++i) {
                within(thread);
                {
                    Login login(second);
                    login.run("insert into item values (" + std::to_string(thread) + ", null)");
                }
                const bool commits = (i + thread) % 3;
                kept += commits;
                EXPECT_EQ(end(thread, commits),
                          commits ? TransactionOutcome::committed : TransactionOutcome::rolled_back);
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(itemsIn(second), kept);
    // One connection for each of them, and this one.
    Login asks(second);
    asks.run("delete from item");
    asks.run("insert into item select pid, null from pg_stat_activity where backend_type = 'client backend'");
    EXPECT_LE(asks.items(), 10);
}

}   // namespace
