// The real driver, without a script: the catalogue, generated SQL, and the order of requests.

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <future>

#include "database/catalogue.h"
#include "database/connection.h"
#include "database/definitions.h"
#include "database/graphical_query.h"
#include "database/memory.h"
#include "database/request.h"
#include "database/sql_text.h"
#include "database/statement_cache.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"
#include "platform/module.h"
#include "platform/testing.h"

namespace {

class Driver : public testing::Test {
protected:
    Driver() : storage(kzstg_begin(0)) {}
    ~Driver() override {
        if (block) DBI_Disconnect(block);
        kzstg_end(storage);
    }
    void connect(const char* dbms = "ODBC", const std::string& more = "") {
        tryToConnect("Driver=SQLite3;Database=:memory:;BigInt=1", dbms, more);
        ASSERT_EQ(block->databaseCode, 0) << block->message;
    }
    void tryToConnect(const std::string& text, const char* dbms, const std::string& more = "", uint32_t flags = 0) {
        if (block) block = DBI_Disconnect(block);
        DBI_LogIn(storage, dbms, "", "", "", ("ConnectString='" + text + "'" + more).c_str(), flags, &block);
        ASSERT_EQ(block->databaseCode, 0) << block->message;
        DBI_Connect(block, "", "", "", "");
    }
    void connectSecured();
    int32_t count(const char* table) {
        int32_t rows = 0;
        DBI_Prepare(block, (std::string("select * from ") + table).c_str(), 0);
        DBI_Execute(block, 0, nullptr);
        for (DBI_RuntimeFetchNext(block); !block->databaseCode; DBI_RuntimeFetchNext(block)) ++rows;
        DBI_Cancel(block);
        return rows;
    }
    void run(const char* sql) {
        DBI_Step(block, sql);
        EXPECT_EQ(block->databaseCode, 0) << sql << ": " << block->message;
    }
    DBI_TABLE* table(const char* name) {
        SH_LIST* tables = nullptr;
        DBI_TableLoad(block, name, &tables);
        auto* found = tables ? static_cast<DBI_TABLE*>(shlist_get_first(tables)) : nullptr;
        if (tables) shlist_delete(tables);
        if (found) DBI_TableExplode(block, found, 1);
        return found;
    }

    STG_CONTEXT* storage;
    DBI_TRANS_BLOCK* block = nullptr;
};

TEST_F(Driver, TellsWhatATableConsistsOf) {
    connect();
    run("create table customer (id integer primary key, name varchar(40) not null)");
    run("create table order_1 (nr integer, pos integer, customer integer references customer (id), price decimal(18,2) "
        "default 0, primary key (pos, nr))");
    run("create table orderx1 (nr integer)");   // a pattern would find it too
    run("create unique index by_price on order_1 (price, nr)");
    DBI_TABLE* found = table("order_1");
    ASSERT_TRUE(found);
    std::string columns, keys;
    for (auto* column : itemsOf<DBI_COLUMN>(found->columns))
        columns += std::string(column->name) + " " + std::to_string(column->type) + " " +
                   std::to_string(column->length) + "," + std::to_string(column->scale) + "; ";
    EXPECT_NE(columns.find("price 4 18,2; "), std::string::npos) << columns;
    ASSERT_TRUE(found->primaryKey);
    EXPECT_EQ(found->primaryKey->columnCount, 2u);
    EXPECT_EQ(found->primaryKey->columns[0], 2);   // pos, then nr
    EXPECT_EQ(found->primaryKey->columns[1], 1);
    for (auto* key : itemsOf<DBI_FOREIGN_KEY>(found->foreignKeys))
        keys += std::string(key->table) + "." + static_cast<char*>(shlist_get_first(key->referencedColumns));
    EXPECT_EQ(keys, "customer.id");
    database::freeTable(storage, found);
    EXPECT_FALSE(block->owner);   // it was the table's
    EXPECT_FALSE(table("orders"));
}

// For functions of other modules that scripts call: they find ODBC's handle at that address.
TEST_F(Driver, GivesItsHandleAway) {
    connect();
    void* handle = nullptr;
    DBI_DBHandle(block, 0, &handle);
    ASSERT_TRUE(handle);
    auto* ask = reinterpret_cast<int16_t (*)(void*, int32_t, void*, int32_t, int32_t*)>(
        GetProcAddress(LoadLibraryA("libodbc.so.2"), "SQLGetConnectAttr"));
    ASSERT_TRUE(ask);
    uint32_t commitsAll = 0;
    constexpr int32_t auto_commit = 102;
    EXPECT_EQ(ask(*static_cast<void**>(handle), auto_commit, &commitsAll, 0, nullptr), 0);
    EXPECT_EQ(commitsAll, 1u);
}

TEST_F(Driver, NamesAreDelimitedWhereTheyNeedIt) {
    connect();
    const std::pair<const char*, const char*> cases[] = {
        {"name", ""},           {"Order", "\"Order\""}, {"my table", "\"my table\""},
        {"a\"b", "\"a\"\"b\""}, {"größe", ""},          {"1st", "\"1st\""}};
    for (const auto& [word, expected] : cases) {
        char out[100];
        DBI_DelimitReservedWord(block, word, out);
        EXPECT_STREQ(out, expected);
    }
}

TEST_F(Driver, DescribingAStatementDoesNotRunIt) {
    connect();
    run("create table t (id integer, name varchar(10))");
    run("insert into t values (1, 'a')");
    DBI_DescribeInput(block, "delete from t where id = ? and name <> '?'");
    EXPECT_EQ(block->databaseCode, 0) << block->message;
    EXPECT_EQ(shlist_get_count(block->columns), 1u);
    DBI_CleanUpColumnList(block);
    run("delete from t");
    int32_t rows = 0;
    DBI_Rows(block, &rows);
    EXPECT_EQ(rows, 1);
}

TEST_F(Driver, DescribedColumnsKnowTheirTables) {
    connect();
    run("create table a (id integer, name varchar(10))");
    run("create table b (id integer, price decimal(18,2))");
    const char sql[] = "select x.name, b.price, 1 + 1 from a x, b";
    DBI_Prepare(block, sql, 0);
    SH_LIST* columns = nullptr;
    DBI_Describe(block, 0, &columns);
    DBI_DescribeExtra(block, sql, &columns);
    ASSERT_TRUE(columns) << block->message;
    std::string tables;
    for (auto* column : itemsOf<DBI_COLUMN>(columns))
        tables += std::string(column->table ? column->table->name : "-") + "." + column->name + " ";
    EXPECT_EQ(tables, "a.name b.price -.1 + 1 ");
    DBI_CleanUpColumnList(block);
    DBI_DescribeExtra(block, sql, &columns);
    EXPECT_STREQ(block->message, "Where is my column list?!");
}

TEST_F(Driver, EditStylesArePutTogetherFromTheirRows) {
    connect();
    block->styles = shhash_new(
        17, [](void* item, void*) -> void* { return static_cast<DBI_DEFINITION*>(item)->name; }, 0, 0, storage,
        nullptr);
    const auto add = [&](const char* name, const char* value, const char* options, int32_t kind, uint32_t flags = 0) {
        auto* row = database::newPiece<DBI_DEFINITION>(storage, nullptr);
        *row = {kzstg_strdup(storage, name, nullptr),
                kzstg_strdup(storage, value, nullptr),
                kzstg_strdup(storage, options, nullptr),
                kind,
                0,
                flags};
        shhash_insert(block->styles, row);
    };
    add("yes", "Paid/due", "", style_check_box);
    add("yes", "Y", "", 0);
    add("yes", "N", "", 0);
    add("short", "Paid", "", style_check_box);
    add("phone", "###-####", "21x", style_mask);
    DBI_EDIT_STYLE_REQUEST request = {storage, nullptr, nullptr};
    DBI_EditStyleInfo(block, &request, "yes");
    ASSERT_TRUE(request.style);
    EXPECT_STREQ(request.style->codeTable, "Paid//due\tY/Paid//due\tN");
    DBI_EditStyleInfo(block, &request, "short");
    EXPECT_FALSE(request.style);
    DBI_EditStyleInfo(block, &request, "phone");
    ASSERT_TRUE(request.style);
    EXPECT_EQ(request.style->maskKind, 4);
    EXPECT_TRUE(request.style->flag);
    EXPECT_EQ(request.style->option, 'x');
}

TEST_F(Driver, GraphicalQueriesBecomeSql) {
    connect();
    const std::pair<const char*, const char*> cases[] = {
        {R"x(KZSELECT(VERSION(400) TABLE(NAME="orders" ) DISTINCT() COLUMN(NAME="orders.id") COMPUTE(NAME="count(*)")
            WHERE(EXP1="orders.id" OP=">" EXP2=":least" LOGIC="and") WHERE(EXP1="orders.x" OP="in" EXP2="1, 2")
            GROUP(NAME="orders.id")) ORDER(NAME="orders.id" ASC=yes) ARG(NAME="least" TYPE=number))x",
         "SELECT DISTINCT orders.id , count(*) FROM orders WHERE ( orders.id > :least ) and ( orders.x in (1, 2) ) "
         "GROUP BY orders.id ORDER BY orders.id ASC "},
        {R"x(KZSELECT(TABLE(NAME="a") TABLE(NAME="b" ALIAS="x") TABLE(NAME="c") COLUMN(NAME="a.id")
            JOIN(LEFT="a.id" OP="=" RIGHT="x.id" OUTER1="a.id") JOIN(LEFT="a.id" OP="=" RIGHT="c.id")))x",
         "SELECT a.id FROM \"a\" LEFT OUTER JOIN \"b\" \"x\" ON \"a\".\"id\" = \"x\".\"id\" , c WHERE ( a.id = c.id "
         ") "},
    };
    for (const auto& [query, expected] : cases) {
        char *sql = nullptr, *squished = nullptr;
        DBI_KZToSQL(query, storage, nullptr, block, &sql);
        EXPECT_EQ(block->databaseCode, 0) << block->message;
        DBI_SquishSyntax(storage, nullptr, sql, &squished);
        EXPECT_STREQ(database::skipBlanks(squished), expected);
    }
    char* sql = nullptr;
    DBI_KZToSQL("KZSELECT(TABLE(", storage, nullptr, block, &sql);
    EXPECT_STREQ(sql, "KZSELECT(TABLE(");
    EXPECT_NE(block->databaseCode, 0);
    char arguments[] = "KZSELECT() ARG(NAME=\"x\" TYPE=string) ARG(NAME=\"y\" TYPE=datelist)";
    DBI_QUERY_ARGUMENTS* read = nullptr;
    DBI_KZToArgs(arguments, storage, nullptr, &read);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->count, 2);
    EXPECT_EQ(read->items[1].type, 8);
}

TEST_F(Driver, TheTraceHasEachRequest) {
    const std::string path = testing::TempDir() + "requests." + std::to_string(getpid());
    connect("TRACE ODBC", ",TraceFile='" + path + "'");
    DBI_StartTran(block);
    DBI_Step(block, "select 1\nfrom nowhere");
    DBI_Commit(block);
    block = DBI_Disconnect(block);
    std::ifstream file(path);
    std::string line, codes, failure;
    while (std::getline(file, line)) {
        codes += line.substr(0, line.find(' ')) + " ";
        if (line.find("->") != std::string::npos) failure = line;
    }
    EXPECT_EQ(codes, "35 3 58 2 1 4 219 ");
    EXPECT_NE(failure.find("select 1 from nowhere -> "), std::string::npos) << failure;
    std::remove(path.c_str());
}

// On a full disk SQLite takes back the whole transaction by itself.
TEST_F(Driver, NothingOutlivesATransactionThatTheDatabaseTookBack) {
    connect();
    run("create table t (a text)");
    run("pragma max_page_count = 20");
    constexpr char large[] = "insert into t values (zeroblob(1000000))", small[] = "insert into t values ('a')";
    for (const bool commits : {false, true}) {
        DBI_StartTran(block);
        run(small);
        DBI_Step(block, large);
        EXPECT_NE(block->databaseCode, 0);
        run(small);
        commits ? DBI_Commit(block) : DBI_RollBack(block);
        EXPECT_EQ(block->databaseCode != 0, commits) << block->message;
        EXPECT_EQ(count("t"), 0);
    }
    DBI_StartTran(block);
    run(small);
    DBI_RollBack(block);
    EXPECT_EQ(count("t"), 0);
    DBI_StartTran(block);
    run(small);
    DBI_Commit(block);
    EXPECT_EQ(block->databaseCode, 0) << block->message;
    EXPECT_EQ(count("t"), 1);
}

// Who works beside others in a SQLite file holds them up only with what he has changed, and that waits for his commit.
TEST_F(Driver, WhatHasChangedNothingHoldsNobodyUp) {
    const std::string file = testing::TempDir() + "shared." + std::to_string(getpid()) + ".db";
    const auto remove = [&] {
        for (const char* end : {"", "-wal", "-shm"}) std::filesystem::remove(file + end);
    };
    remove();
    const std::string login = "Driver=SQLite3;Database=" + file + ";JournalMode=WAL;Timeout=1";
    tryToConnect(login, "ODBC");
    DBI_TRANS_BLOCK* const other = std::exchange(block, nullptr);
    tryToConnect(login, "ODBC");
    run("create table t (id integer primary key, n integer)");
    run("insert into t values (1, 1)");
    run("create view v as select * from t");
    run("create trigger change instead of update on v begin update t set n = new.n where id = old.id; end");
    const std::pair<std::vector<const char*>, bool> cases[] = {
        {{"create table if not exists t (id integer)"}, false},
        {{"drop table if exists u", "pragma user_version", "select * from t"}, false},
        {{"update t set n = 2 where id = 9", "delete from t where id = 9"}, false},
        {{"insert into t select * from t where id = 9"}, false},
        {{"create table if not exists u (id integer)"}, true},
        {{"pragma user_version = 5"}, true},
        {{"update t set n = 2 where id = 9", "update v set n = 2"}, true},
        {{"insert into t values (2, 2)", "update t set n = 2 where id = 9"}, true},
    };
    for (const auto& [statements, holdsUp] : cases) {
        DBI_StartTran(block);
        DBI_Step(block, "create table t (id integer)");   // is refused
        for (const char* statement : statements) run(statement);
        DBI_Cancel(block);
        block->endsReadingSince = {};
        database::ask(block, DBI_REQUEST::end_reading);
        DBI_Step(other, "update t set n = n + 1");
        EXPECT_EQ(other->databaseCode != 0, holdsUp) << statements[0];
        run("update t set n = 0");   // what others have saved meanwhile doesn't matter
        DBI_RollBack(block);
    }
    DBI_StartTran(block);
    run("savepoint begun");
    database::ask(block, DBI_REQUEST::end_reading);
    run("release begun");
    DBI_RollBack(block);
    DBI_Disconnect(other);
    block = DBI_Disconnect(block);
    remove();
}

void Driver::connectSecured() {
    // SQLite's driver loads it for a moment, and what it remembers of these files would be lost with it each time.
    EXPECT_TRUE(LoadLibraryA("libodbcinst.so.2"));
    const std::string folder = testing::TempDir() + "sources." + std::to_string(getpid());
    const std::string file = folder + "/a.db", source = "\nDriver=SQLite3\nDatabase=" + file + "\n";
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "/odbc.ini") << "[orders]" << source << "[both]" << source;
    std::ofstream(folder + "/own.ini") << "[both]" << source << "[own]" << source;
    std::ofstream(folder + "/odbcinst.ini") << "[SQLite3]\nDriver=libsqlite3odbc.so\n";
    setenv("ODBCSYSINI", folder.c_str(), 1);
    setenv("ODBCINI", (folder + "/own.ini").c_str(), 1);
    const std::pair<const char*, bool> cases[] = {
        {"DSN=orders;UID=me;PWD=secret", true},
        {"DSN=orders;Database=/tmp/other.db", false},
        {"Driver=/tmp/evil.so", false},
        {"Driver=SQLite3;Database=/tmp/other.db", false},
        {"DSN=own", false},
        {"DSN=both", false},
        {"DSN=orders;DSN=own", false},
        {"FILEDSN=/tmp/evil.dsn", false},
        {"UID=me", false},
    };
    for (const auto& [text, works] : cases) {
        tryToConnect(text, "ODBC", "", login_secured);
        EXPECT_EQ(block->databaseCode == 0, works) << text << ": " << block->message;
    }
    tryToConnect("DSN=orders", "TRACE ODBC", ",TraceFile='" + folder + "/trace'", login_secured);
    run("create table t (attach text)");
    run("insert into t values ('vacuum cleaner'), ('load_extension')");
    run("vacuum");
    const std::string other = folder + "/other";
    for (const std::string& statement : std::vector<std::string>{
             "attach database '" + other + "' as x", "/* */ ATTACH '" + other + "' as x",
             "\xEF\xBB\xBF"
             "attach '" +
                 other + "' as x",
             "{call attach database '" + other + "' as x}", "attach '" + folder + "' || '/other' as x",
             "vacuum into '" + other + "'", "select load_extension('" + other + "')",
             "select blob_export('text', '" + other + "')", "insert into t select Blob_Import('" + other + "')",
             "select fts3_tokenizer('simple', x'4141414141414141')", "pragma writable_schema = on",
             "create trigger later after insert on t begin select \"blob_export\"('text', '" + other + "'); end",
             "/* */ create view later as select blob_import('" + other + "')", "pragma temp_store_directory = '/'"}) {
        DBI_Step(block, statement.c_str());
        EXPECT_NE(block->databaseCode, 0) << statement;
        EXPECT_FALSE(std::filesystem::exists(other)) << statement;
    }
    EXPECT_EQ(count("t"), 2);
    block = DBI_Disconnect(block);
    EXPECT_FALSE(std::filesystem::exists(folder + "/trace"));
    std::filesystem::remove_all(folder);
}

// ODBC looks for its files once in a process, so this needs its own.
TEST_F(Driver, SecuredSessionsReachDataSourcesOfTheMachineAlone) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT((connectSecured(), std::exit(HasFailure())), testing::ExitedWithCode(0), "");
}

// The client library of MariaDB sends files that a statement names. Needs the server of with_mariadb.sh, and a process of its own.
TEST_F(Driver, SecuredSessionsSendNoFiles) {
    const char* server = getenv("VELMORANDINE_SERVER");
    if (!server) GTEST_SKIP() << "no server";
    testing_platform::TemporaryFolder folder;
    std::string source = server;
    std::ranges::replace(source, ';', '\n');
    std::ofstream(folder.path() + "/odbc.ini") << "[shop]\n" << source << "\n";
    std::filesystem::copy("/etc/odbcinst.ini", folder.path() + "/odbcinst.ini");
    const std::string file = folder.path() + "/secret";
    std::ofstream(file) << "secret\n";
    setenv("ODBCSYSINI", folder.path().c_str(), 1);
    const std::string load = "load data local infile '" + file + "' into table t";
    for (const bool isSecured : {true, false}) {
        tryToConnect("DSN=shop;UID=root", "ODBC", "", isSecured ? login_secured : 0);
        ASSERT_EQ(block->databaseCode, 0) << block->message;
        run("create table t (a varchar(20))");
        for (const std::string begin : {"", " ", "-- x\n", "/* x */", "{", "\v"}) {
            DBI_Step(block, (begin + load + (begin == "{" ? "}" : "")).c_str());
            EXPECT_TRUE(!isSecured || block->databaseCode) << begin;
        }
        EXPECT_EQ(count("t") == 0, isSecured);
        run("drop table t");
    }
}

// A server needs longer for that question than for a row, and a list may ask it with each one. Needs the server of with_mariadb.sh.
TEST_F(Driver, AServerTellsOnceWhatItsFunctionsHaveDone) {
    const char* server = getenv("VELMORANDINE_SERVER");
    if (!server) GTEST_SKIP() << "no server";
    tryToConnect(server, "ODBC");
    DBI_StartTran(block);
    run("set global log_output = 'TABLE'");
    run("set global general_log = 1");
    DBI_Commit(block);
    DBI_StartTran(block);
    for (int rows = 0; rows < 2; ++rows) {
        EXPECT_GT(count("information_schema.engines where length(engine) > 0"), 0);
        for (int i = 0; i < 3; ++i) EXPECT_EQ(database::query(block, DBI_REQUEST::may_begin_anew), 1);
    }
    run("set global general_log = 0");
    EXPECT_EQ(count("mysql.general_log where argument like 'select 1 from dual%' and command_type <> 'Prepare'"), 2);
}

TEST_F(Driver, AnUnknownDatabaseSystemIsRefused) {
    for (const char* dbms : {"XYZ", "SQL Server", "../", "TRACE TRACE ODBC"}) {
        DBI_LogIn(storage, dbms, "", "", "", "", 0, &block);
        EXPECT_TRUE(database::failed(block)) << dbms;
        EXPECT_NE(std::string(block->message).find(dbms), std::string::npos) << block->message;
        DBI_TerminateSQL(block);
    }
    block = nullptr;
}

TEST_F(Driver, NobodyWaitsForAServerThatDoesNotAnswerAnother) {
    sockaddr_in address = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    const int door = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(bind(door, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(door, 1), 0);
    ASSERT_EQ(getsockname(door, reinterpret_cast<sockaddr*>(&address), &size), 0);
    const std::string silent = "Driver=PostgreSQL Unicode;Server=127.0.0.1;UID=x;Database=x;Port=";
    const auto logIn = [](const std::string& text) {
        STG_CONTEXT* storage = kzstg_begin(0);
        DBI_TRANS_BLOCK* block = nullptr;
        DBI_LogIn(storage, "ODBC", "", "", "", ("ConnectString='" + text + "'").c_str(), 0, &block);
        DBI_Connect(block, "", "", "", "");
        const bool isIn = !database::failed(block);
        DBI_Disconnect(block);
        kzstg_end(storage);
        return isIn;
    };
    auto waiting = std::async(std::launch::async, logIn, silent + std::to_string(ntohs(address.sin_port)));
    const int guest = accept(door, nullptr, nullptr);
    auto other = std::async(std::launch::async, logIn, "Driver=SQLite3;Database=:memory:");
    EXPECT_EQ(other.wait_for(std::chrono::seconds(20)), std::future_status::ready);
    EXPECT_EQ(waiting.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
    close(door);
    close(guest);
    EXPECT_TRUE(other.get());
    EXPECT_FALSE(waiting.get());
}

TEST_F(Driver, ManyMayComeAndGoAtOnce) {
    std::vector<std::future<int>> visitors;
    for (int i = 0; i < 16; ++i)
        visitors.push_back(std::async(std::launch::async, [] {
            int wereIn = 0;
            for (int visit = 0; visit < 300; ++visit) {
                STG_CONTEXT* storage = kzstg_begin(0);
                DBI_TRANS_BLOCK* block = nullptr;
                DBI_LogIn(storage, "ODBC", "", "", "", "ConnectString='Driver=SQLite3;Database=:memory:'", 0, &block);
                DBI_Connect(block, "", "", "", "");
                wereIn += !database::failed(block);
                DBI_Disconnect(block);
                kzstg_end(storage);
            }
            return wereIn;
        }));
    for (auto& visitor : visitors) EXPECT_EQ(visitor.get(), 300);
}

TEST_F(Driver, TheStatementCacheKeepsTheLastOnes) {
    connect("ODBC", ",SQLCache=2");
    DBI_STATEMENT_CACHE* cache = block->statementCache;
    for (const char* text : {"a", "  b", "c"}) {
        DBI_CACHED_STATEMENT* entry = nullptr;
        DBI_SQLCacheRegisterSQLStatement(block, text, nullptr, &entry);
        DBI_SQLCacheMakeSQLStatementAvailable(block, entry, cache);
    }
    DBI_CACHED_STATEMENT* found = nullptr;
    DBI_SQLCacheRequestSqlStatement(nullptr, cache, "a", &found);
    EXPECT_FALSE(found);
    DBI_SQLCacheRequestSqlStatement(nullptr, cache, "\n b", &found);
    ASSERT_TRUE(found);
    EXPECT_STREQ(DBI_SQLCacheStatistics(block, 0), "1 Cache Hits,1 Cache Misses,1 entries in Cache");
    DBI_SQLCacheMakeSQLStatementAvailable(block, found, cache);
}

}   // namespace
