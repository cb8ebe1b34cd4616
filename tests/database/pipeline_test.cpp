// Copying tables from one database into another.

#include "database/pipeline/pipeline.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <thread>

#include "database/catalogue.h"
#include "database/connection.h"
#include "database/memory.h"
#include "database/request.h"
#include "database/statements.h"
#include "foundation/text/storage_text.h"
#include "objmgr/session/session.h"
#include "platform/module.h"
#include "toolkit/message.h"

namespace {

// The one % stands where copy() puts the type of the transfer, so the rest of the definition is
// the same for most tests. Its limits matter to the numbers below: a commit after 1000 rows and an
// end at 3 errors. The source allows a null customer but the destination doesn't, so its initial
// value "nobody" takes the null's place.
constexpr char orders[] =
    R"x(PIPELINE(source_connect=a,destination_connect=b,type=%,commit=1000,errors=3,keyname="copy_x")
SOURCE(name="orders",COLUMN(type=long,name="id",dbtype="integer",key=yes,nulls_allowed=no)
 COLUMN(type=varchar,name="customer",dbtype="varchar(20)",nulls_allowed=yes)
 COLUMN(type=decimal,name="price",dbtype="decimal(18,2)",nulls_allowed=yes)
 COLUMN(type=date,name="due",dbtype="date",nulls_allowed=yes))
RETRIEVE(statement="select id, customer, price, due from orders order by id")
DESTINATION(name="copy",COLUMN(type=long,name="id",dbtype="integer",key=yes,nulls_allowed=no)
 COLUMN(type=varchar,name="customer",dbtype="varchar(20)",nulls_allowed=no,initial_value="nobody")
 COLUMN(type=decimal,name="price",dbtype="decimal_text(18,2)",nulls_allowed=yes)
 COLUMN(type=date,name="due",dbtype="date",nulls_allowed=yes))
)x";

// Each test gets a fresh pair of databases in memory and a pipeline between them. A test fills the
// source with run(), starts a transfer with copy(), which collects in heard what the pipeline
// tells hear() meanwhile, and then compares content() of the destination with a string. The flags
// at the end make hear() interfere with a running transfer. A test that puts another connection
// into destination has to put the first one back, because the destructor disconnects whatever is
// there.
class Pipeline : public testing::Test {
protected:
    Pipeline() {
        // The heap comes first, since both connections are logged in with it and content() takes
        // its buffers from it.
        session.heap = kzstg_begin(0);
        source = connect();
        destination = connect();
        run(source, "create table orders (id integer, customer varchar(20), price decimal(18,2), due date)");
        run(source,
            "insert into orders values (1, 'O''Brien', 12.50, '2024-02-29'), (2, null, null, null), (3, 'Łódź', 7, "
            "'2025-01-01')");
        // The lambda captures nothing, so that it can be a plain function pointer; the fixture
        // comes back to it through notifyContext, which has to be set before a transfer runs.
        pipeline =
            DP_RTCreatePipe(&session, [](DP_NOTIFY* told, void* self) { static_cast<Pipeline*>(self)->hear(*told); });
        pipeline->notifyContext = this;
        pipeline->source = source;
        pipeline->destination = destination;
    }
    ~Pipeline() override {
        // The reverse of the constructor's order: the pipeline goes before the connections it
        // points to, and the heap after all that was made with it.
        DP_RTClosePipe(pipeline);
        DBI_Disconnect(source);
        DBI_Disconnect(destination);
        kzstg_end(session.heap);
    }

    // With ":memory:" each connection has a database of its own, so source and destination share
    // nothing. The file's name ends up inside the quoted ConnectString and can carry further
    // driver options, as in file + ";Timeout=2000"; what is in more follows the closing quote and
    // therefore has to begin with a comma.
    DBI_TRANS_BLOCK* connect(const std::string& file = ":memory:", const std::string& more = "",
                             const char* dbms = "ODBC") {
        DBI_TRANS_BLOCK* block = nullptr;
        const std::string options = "ConnectString='Driver=SQLite3;BigInt=1;Database=" + file + "'" + more;
        DBI_LogIn(session.heap, dbms, "", "", "", options.c_str(), 0, &block);
        DBI_Connect(block, "", "", "", "");
        EXPECT_EQ(block->databaseCode, 0) << block->message;
        return block;
    }
    static void run(DBI_TRANS_BLOCK* block, const char* sql) {
        DBI_Step(block, sql);
        EXPECT_EQ(block->databaseCode, 0) << sql << ": " << block->message;
    }
    int32_t copy(const char* type) {
        std::string definition = orders;
        definition.replace(definition.find('%'), 1, type);
        // Only heard starts anew for each transfer; failure keeps the last message until another
        // one comes.
        heard.clear();
        return DP_RTRunPipe(pipeline, definition.c_str());
    }
    // Runs inside DP_RTRunPipe, on its stack, so what it does here happens in the middle of a
    // transfer. Each notice becomes "kind/detail ", and the closing one is left out.
    void hear(const DP_NOTIFY& told) {
        if (told.kind == notify_progress && told.detail == progress_read && cancels) DP_RTCancelPipe(pipeline);
        if (told.kind == notify_progress && told.detail == progress_read && quits) PostQuitMessage(7);
        // A second run from within the first has to be turned away, not started; the result is
        // kept for the test to compare with pipeline_is_running.
        if (told.kind == notify_progress && told.detail == progress_read) inside = DP_RTRunPipe(pipeline, "");
        if (told.kind != notify_close) heard += std::to_string(told.kind) + "/" + std::to_string(told.detail) + " ";
        if (told.kind == notify_failure) failure = told.message;
        // Compares for equality, so diesAfter has to be a count that is really reported; one that
        // is passed over kills nothing. The -1 it starts with matches no count of rows.
        if (told.kind == notify_progress && told.rowsWritten == diesAfter) std::raise(SIGKILL);
    }
    // Everything in a table, by rows.
    std::string content(const char* query) {
        std::string all;
        DBI_Step(destination, query);
        EXPECT_EQ(destination->databaseCode, 0) << destination->message;
        SH_LIST* columns = nullptr;
        // The list of an earlier query goes before the new one is described, and again after the
        // last row, so that queries don't see each other's columns.
        DBI_CleanUpColumnList(destination);
        DBI_Describe(destination, 0, &columns);
        for (auto* column : itemsOf<DBI_COLUMN>(columns)) {
            // Each column is fetched as text whatever its type, so that a whole table can be
            // compared as one string: a space after each value, "; " after each row and "-" for a
            // null. A count of three thus reads "3 ; ".
            column->type = dbi_varchar;
            column->value = {0, 10, kzstg_alc(session.heap, 10, nullptr)};
        }
        // The comma fetches first and tests afterwards: the row is used only if its fetch left the
        // code at 0, and the first other code, as at the end of the rows, ends the loop.
        while (DBI_FetchNext(destination, &columns), !destination->databaseCode) {
            for (auto* column : itemsOf<DBI_COLUMN>(columns))
                all += (column->value.indicator == indicator_null ? "-" : static_cast<char*>(column->value.data)) +
                       std::string(" ");
            all += "; ";
        }
        DBI_CleanUpColumnList(destination);
        // Ends the query, so that the destination is free for the next statement.
        DBI_Cancel(destination);
        return all;
    }

    obThis session;
    DBI_TRANS_BLOCK *source, *destination;
    DP_INFO* pipeline;
    std::string heard, failure;
    bool cancels = false, quits = false;
    int32_t diesAfter = -1;   // so many rows
    int32_t inside = 0;
};

// The steps build on each other, each one meeting the table the last one left. Row 2 shows both
// ways of a null: the customer becomes "nobody", while price and date stay null and read "-".
TEST_F(Pipeline, MakesTheTableAndCopiesEachRow) {
    EXPECT_EQ(copy("create"), 0) << pipeline->message;
    EXPECT_EQ(heard, "1/1 0/50 0/51 2/2 ");
    EXPECT_EQ(inside, pipeline_is_running);
    EXPECT_EQ(content("select * from copy order by id"),
              "1 O'Brien 12.5 2024-02-29 ; 2 nobody - - ; 3 Łódź 7 2025-01-01 ; ");
    EXPECT_EQ(copy("create"), pipeline_table_exists);
    // All three rows are there already, so three refusals reach errors=3.
    EXPECT_EQ(copy("append"), pipeline_too_many_errors);   // its key is unique
    EXPECT_EQ(copy("replace"), 0);
    EXPECT_EQ(content("select count(*) from copy"), "3 ; ");
    // The definition still selects due, so the query fails before there are new rows. A replace
    // may not have dropped the old table by then.
    run(source, "alter table orders rename column due to day");
    EXPECT_EQ(copy("replace"), pipeline_source_failed);
    EXPECT_EQ(content("select count(*) from copy"), "3 ; ");   // the old table stays
}

// SQLite's numbers keep 15 digits.
TEST_F(Pipeline, AmountsAreNumbersWhereAllTheirDigitsStay) {
    // Only the destination's price has this type, the source says decimal(18,2), so the
    // replacement can't hit the wrong column. Twelve digits fit into a real and eighteen don't, so
    // those become text; decimal_text asks for text even with twelve. The first "replace" finds no
    // table yet and has to make one.
    constexpr std::string_view given = "decimal_text(18,2)";
    for (const auto& [type, kind] : {std::pair("decimal(12,2)", "real ; "),
                                     {"numeric(12,2)", "real ; "},
                                     {"decimal(18,2)", "text ; "},
                                     {"decimal_text(12,2)", "text ; "}}) {
        std::string definition = orders;
        definition.replace(definition.find(given), given.size(), type);
        definition.replace(definition.find('%'), 1, "replace");
        EXPECT_EQ(DP_RTRunPipe(pipeline, definition.c_str()), 0) << pipeline->message;
        EXPECT_EQ(content("select typeof(price) from copy where id = 1"), kind) << type;
    }
}

TEST_F(Pipeline, TheOldTableStaysWhenTheNewRowsFail) {
    EXPECT_EQ(copy("create"), 0);
    // The rows move to another name so that a view can be called orders. The definition stays as
    // it is, and each case decides what its query yields.
    run(source, "alter table orders rename to lines");
    const struct {
        const char* rows;
        int32_t result;
    } cases[] = {
        {"select id, case id when 3 then json('{') else customer end as customer, price, due from lines",
         pipeline_source_failed},
        {"select a.id, a.customer, a.price, a.due from lines a, lines b", pipeline_too_many_errors},
    };
    for (const auto& [rows, result] : cases) {
        run(source, (std::string("create view orders as ") + rows).c_str());
        for (const char* type : {"replace", "refresh"}) {
            EXPECT_EQ(copy(type), result) << type << ": " << rows;
            EXPECT_EQ(content("select id from copy order by id"), "1 ; 2 ; 3 ; ") << type << ": " << rows;
        }
        run(source, "drop view orders");
    }
}

// An update needs a table that exists. Row 1 is changed and row 4 added, but row 2 stays although
// the source has lost it, since an update takes nothing away. The refresh empties the table first,
// and only then is row 2 gone.
TEST_F(Pipeline, UpdatesWhatIsThereAndAddsTheRest) {
    EXPECT_EQ(copy("update"), pipeline_table_missing);
    EXPECT_EQ(copy("create"), 0);
    run(source, "update orders set customer = 'new', price = 1 where id = 1");
    run(source, "delete from orders where id = 2");
    run(source, "insert into orders values (4, 'four', 4, null)");
    EXPECT_EQ(copy("update"), 0) << pipeline->message;
    EXPECT_EQ(content("select id, customer, price from copy order by id"),
              "1 new 1 ; 2 nobody - ; 3 Łódź 7 ; 4 four 4 ; ");
    EXPECT_EQ(copy("refresh"), 0) << pipeline->message;
    EXPECT_EQ(content("select id from copy order by id"), "1 ; 3 ; 4 ; ");
}

// Bound to markers and as literals; the table's name is in quotes, and its date takes no time.
TEST_F(Pipeline, RowsThatAreAllKeyAreLeftAlone) {
    // Both columns are the key, so an update has nothing left to set. Inside the quotes ~ stands
    // before a quote that belongs to the name.
    constexpr char definition[] = R"x(PIPELINE(type=update)
SOURCE(name="moments",COLUMN(type=long,name="a",dbtype="integer") COLUMN(type=datetime,name="b",dbtype="timestamp"))
RETRIEVE(statement="select a, b from moments")
DESTINATION(name="~"main~".~"days~"",COLUMN(type=long,name="a",dbtype="integer",key=yes)
 COLUMN(type=date,name="b",dbtype="date",key=yes)))x";
    run(source, "create table moments (a integer, b timestamp)");
    run(source, "insert into moments values (1, '2024-05-06 07:08:09'), (2, null), (3, '2024-05-07 00:00:00')");
    DBI_TRANS_BLOCK* const first = destination;
    for (const char* binding : {",Answer253=2", ",Answer253=0"}) {
        pipeline->destination = destination = connect(":memory:", binding);
        // The table has no unique key, so nothing but the pipeline's own search keeps the second
        // run from adding the rows again. That search has to find the null of row 2 too, which a
        // plain = never does, and row 1 without its time of 07:08:09.
        run(destination, "create table days (a integer, b date)");
        // Fails each update of a row, so that even one which changes nothing would show up in
        // rowsInError.
        run(destination, "create trigger kept before update on days begin select raise(abort, 'kept'); end");
        for (const char* time : {"first", "again"}) {
            EXPECT_EQ(DP_RTRunPipe(pipeline, definition), 0) << binding << time << pipeline->message;
            EXPECT_EQ(pipeline->notify.rowsInError, 0) << binding << time;
            EXPECT_EQ(content("select * from days order by a"), "1 2024-05-06 ; 2 - ; 3 2024-05-07 ; ") << binding;
        }
        DBI_Disconnect(destination);
    }
    pipeline->destination = destination = first;
}

TEST_F(Pipeline, MarkersAreNumberedByTheirColumn) {
    // The second destination column has the initial value "exclude" and is left out of the insert;
    // table t doesn't even have an x. The others keep the number of their place in the source,
    // hence :1 and :3 and not :1 and :2.
    constexpr char definition[] = R"x(PIPELINE(type=append)
SOURCE(name="orders",COLUMN(type=long,name="id",dbtype="integer") COLUMN(type=long,name="id",dbtype="integer")
 COLUMN(type=long,name="id",dbtype="integer"))
RETRIEVE(statement="select id, id, id from orders where id in (:some)",arguments((some,Number array)))
DESTINATION(name="t",COLUMN(type=long,name="a",dbtype="integer")
 COLUMN(type=long,name="x",dbtype="integer",nulls_allowed=no,initial_value="exclude")
 COLUMN(type=long,name="b",dbtype="integer")))x";
    const std::string path = testing::TempDir() + "markers." + std::to_string(getpid());
    DBI_TRANS_BLOCK* const first = destination;
    pipeline->destination = destination = connect(":memory:", ",Answer253=1,TraceFile='" + path + "'", "TRACE ODBC");
    run(destination, "create table t (a integer, b integer)");
    // An array fills the one argument with two values. Only id 2 is in orders, 7 isn't, so one row
    // is read.
    const DP_ARGVALUES some = {{{2, true, {"2", "7"}}}};
    pipeline->arguments = &some;
    DP_RTRunPipe(pipeline, definition);
    EXPECT_EQ(pipeline->notify.rowsRead, 1);
    std::string undeclared = definition;
    // The colon makes the search hit the statement and not the declaration, so :none is used there
    // without being declared.
    undeclared.replace(undeclared.find(":some"), 5, ":none");
    EXPECT_EQ(DP_RTRunPipe(pipeline, undeclared.c_str()), pipeline_bad_arguments);
    // The trace is read only after its connection is closed, when all of it has been written.
    DBI_Disconnect(destination);
    pipeline->destination = destination = first;
    std::ifstream file(path);
    const std::string requests(std::istreambuf_iterator<char>(file), {});
    EXPECT_NE(requests.find("INSERT INTO t ( a, b ) VALUES ( :1, :3 )"), std::string::npos) << requests;
    std::filesystem::remove(path);
}

// Row 2 is still there and is refused for its key; 1 and 3 go in. One error is below the limit of
// 3, so the transfer still succeeds.
TEST_F(Pipeline, RowsThatAreRefusedAreCounted) {
    EXPECT_EQ(copy("create"), 0);
    run(destination, "delete from copy where id <> 2");
    EXPECT_EQ(copy("append"), 0);
    EXPECT_EQ(pipeline->notify.rowsInError, 1);
    EXPECT_EQ(pipeline->notify.rowsWritten, 2);
}

// The source has the ids 1 to 350, and 2 and 170 are already in the destination. That makes 2
// refused and 348 written, and a refused row may not take its neighbours along. The sum proves
// that no id is lost or doubled: 350 x 351 / 2 = 61425. Row 170 keeps "there", and the null of row
// 200 becomes "nobody".
TEST_F(Pipeline, ManyRowsGoTogetherAndARefusedOneAlone) {
    EXPECT_EQ(copy("create"), 0);
    run(source,
        "insert into orders with recursive n(i) as (select 4 union all select i + 1 from n where i < 350) select i, "
        "nullif('c' || i, 'c200'), i, '2024-05-06' from n");
    run(destination, "delete from copy where id <> 2");
    run(destination, "insert into copy values (170, 'there', 0, null)");
    EXPECT_EQ(copy("append"), 0) << pipeline->message;
    EXPECT_EQ(pipeline->notify.rowsInError, 2);
    EXPECT_EQ(pipeline->notify.rowsWritten, 348);
    EXPECT_EQ(content("select count(*), sum(id) from copy"), "350 61425 ; ");
    EXPECT_EQ(
        content("select * from copy where id in (3, 170, 199, 200, 350) order by id"),
        "3 Łódź 7 2025-01-01 ; 170 there 0 - ; 199 c199 199 2024-05-06 ; 200 nobody 200 2024-05-06 ; 350 c350 350 "
        "2024-05-06 ; ");
}

TEST_F(Pipeline, LeavesWholeCommitsWhenItsProcessIsKilled) {
    const std::string file = testing::TempDir() + "killed" + std::to_string(getpid()) + ".db";
    run(source,
        "insert into orders with recursive n(i) as (select 4 union all select i + 1 from n where i < 5000) select i, "
        "'c', i, null from n");
    const struct {
        int32_t killedAfter;
        const char* left;
    } cases[] = {{900, "0 ; "}, {1700, "1000 ; "}, {3000, "2000 ; "}, {4900, "4000 ; "}};
    // The commits come every 1000 rows, so 1700 written leave 1000. At 3000 the process dies when
    // the rows are reported but not yet committed, so 2000 are left. After 900 there are no rows,
    // but the table itself exists, or the count would fail.
    for (const auto& [killedAfter, left] : cases) {
        std::filesystem::remove(file);
        const pid_t child = fork();
        if (!child) {
            // Opened in the child, since an SQLite connection may not be carried across a fork.
            // The parent's pipeline keeps its own destination, because the child changes only its
            // copy.
            pipeline->destination = connect(file);
            diesAfter = killedAfter;
            copy("create");
            // Leaves without the destructors and the test runner's own end, which belong to the
            // parent. Who gets here wasn't killed, and WIFSIGNALED tells.
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_TRUE(WIFSIGNALED(status));
        DBI_TRANS_BLOCK* const memory = std::exchange(destination, connect(file));
        EXPECT_EQ(content("select count(*) from copy"), left) << killedAfter;
        DBI_Disconnect(std::exchange(destination, memory));
    }
    std::filesystem::remove(file);
    std::filesystem::remove(file + "-journal");
}

// A tool's way: what it makes from a query and a table is a definition that runs.
TEST_F(Pipeline, DefinitionsAreMadeFromWhatIsThere) {
    // Row 2 of orders has no customer and falls out of the join, so two groups remain. The columns
    // of lines have other names and types than the query's, and are filled by their order:
    // max(price) goes into price.
    run(source, "create table customers (name varchar(20) primary key, city varchar(20) not null, due date)");
    run(source, "insert into customers values ('O''Brien', 'Cork', '2024-05-06'), ('Łódź', 'Łódź', null)");
    run(destination,
        "create table lines (price decimal(18,2), customer varchar(20) primary key, city varchar(30) not "
        "null default 'none')");
    const DP_ARGUMENTS arguments = {{"least", 1}};
    const char query[] =
        " select max(price), customer, city from orders, customers where customer = customers.name and "
        "price > :least group by customer, city";
    // The caller owns the table that is made, and reset hands it to the pipeline. A null means
    // failure, with the reason in status and message.
    pipeline->sourceTable.reset(DP_genSQLData(pipeline, query, &arguments));
    ASSERT_TRUE(pipeline->sourceTable) << pipeline->message;
    EXPECT_EQ(pipeline->sourceTable->name, "orders/customers");
    EXPECT_EQ(pipeline->sourceTable->columns[0].name, "compute_0001");
    EXPECT_FALSE(pipeline->hasKeys);   // the customer's name isn't selected
    pipeline->destinationTable.reset(DP_getTblDef(pipeline, " lines"));
    ASSERT_EQ(pipeline->destinationTable->columns.size(), 3u);
    EXPECT_EQ(pipeline->destinationTable->keyName, "lines");
    EXPECT_TRUE(pipeline->destinationTable->columns[1].isKey);
    pipeline->type = Transfer::append;
    pipeline->sourceConnect = pipeline->destinationConnect = "shop";
    char* text = DP_BlocksToText(pipeline);
    ASSERT_TRUE(text);
    const DP_ARGVALUES least = {{{2, false, {"0"}}}};
    pipeline->arguments = &least;
    EXPECT_EQ(DP_RTRunPipe(pipeline, text), 0) << pipeline->message << text;
    EXPECT_EQ(content("select * from lines order by customer"), "12.5 O'Brien Cork ; 7 Łódź Łódź ; ");
    kzstg_fee(session.heap, text);

    // Here the primary key itself is selected, so the column is marked as key and the key gets a
    // name, unlike in the join above.
    const std::unique_ptr<DP_TABLE> both(DP_genSQLData(pipeline, "select name, city from customers", nullptr));
    ASSERT_TRUE(both) << pipeline->message;
    EXPECT_EQ(both->keyName, "customers_x");
    EXPECT_TRUE(both->columns[0].isKey);
    EXPECT_EQ(DP_genSQLData(pipeline, "select name from customers where city = :city", nullptr), nullptr);
    EXPECT_EQ(pipeline->status, pipeline_bad_arguments);
    EXPECT_EQ(DP_genSQLData(pipeline, "select nothing from nowhere", nullptr), nullptr);
    EXPECT_EQ(pipeline->origin, Origin::source);
    // A photograph goes into a column as the table has it.
    run(destination, "create table pictures (id integer, photo text)");
    const std::unique_ptr<DP_TABLE> pictures(DP_getTblDef(pipeline, "pictures"));
    std::vector<DP_BLOB> blobs(2);
    // The first blob names a column of the existing table and takes over its dbtype; the second
    // has no name, finds no column and stays a blob.
    blobs[0].destination.name = "photo";
    for (DP_BLOB& blob : blobs) blob.destination.type = dbi_blob;
    pipeline->existingDestination = pictures.get();
    auto* const types = reinterpret_cast<SH_LIST*>(database::query(destination, DBI_REQUEST::types));
    PDP_AdjustBlobtypes(pipeline, types, &blobs, 0);
    EXPECT_EQ(blobs[0].destination.dbtype, pictures->columns[1].dbtype);
    EXPECT_EQ(blobs[1].destination.type, dbi_blob);
    // A table that isn't there gives an empty definition and not a null, unlike DP_genSQLData, so
    // the result can be used without a test.
    const std::unique_ptr<DP_TABLE> missing(DP_getTblDef(pipeline, "missing"));
    EXPECT_TRUE(missing->columns.empty() && missing->name.empty());
    EXPECT_TRUE(std::unique_ptr<DP_TABLE>(DP_getTblDef(pipeline, nullptr))->columns.empty());
    EXPECT_EQ(DP_genSQLData(pipeline, nullptr, nullptr), nullptr);
    EXPECT_EQ(DP_RTRunPipe(pipeline, nullptr), pipeline_bad_definition);
}

TEST_F(Pipeline, StopsWhenItIsCancelledAndLeavesNothingBehind) {
    EXPECT_EQ(copy("create"), 0);
    run(destination, "delete from copy");
    // Makes the empty table final. Otherwise undoing the cancelled transfer could undo the delete
    // as well, and the three old rows would be back.
    DBI_Commit(destination);
    cancels = true;
    copy("append");
    EXPECT_EQ(heard, "1/1 0/50 2/52 ");
    EXPECT_EQ(content("select count(*) from copy"), "0 ; ");
    // The application's own loop hears that it has to end, too.
    cancels = false;
    quits = true;
    EXPECT_EQ(copy("append"), 0);
    EXPECT_EQ(heard, "1/1 0/50 2/52 ");
    MSG message = {};
    // The pipeline has seen the quit message and stopped, but the message has to be in the queue
    // again afterwards with its code 7, or the application's loop would go on.
    EXPECT_TRUE(PeekMessageA(&message, 0, 0, 0, PM_REMOVE));
    EXPECT_EQ(message.message, WM_QUIT);
    EXPECT_EQ(message.word, 7u);
}

TEST_F(Pipeline, TellsWhichDatabaseHasFailed) {
    run(source, "drop table orders");
    EXPECT_EQ(copy("create"), pipeline_source_failed);
    EXPECT_NE(failure.find("orders"), std::string::npos) << failure;
}

TEST_F(Pipeline, TheEndIsToldWhenTheTableCannotBeEmptied) {
    EXPECT_EQ(copy("create"), 0);
    // The trigger fires for each row deleted, so the table needs its three rows for the refresh to
    // fail.
    run(destination, "create trigger kept before delete on copy begin select raise(abort, 'kept'); end");
    EXPECT_EQ(copy("refresh"), pipeline_destination_failed);
    EXPECT_EQ(heard, "2/52 5/0 ");
    EXPECT_EQ(content("select count(*) from copy"), "3 ; ");
}

// A driver whose catalogue keeps a display format for each price.
int32_t driverWithFormats(DBI_TRANS_BLOCK* block) {
    const auto copied = [&](const char* text) { return kzstg_strdup(block->storage, text, nullptr); };
    const bool isSource = std::strstr(block->dbParm, "Formats");
    switch (block->request) {
    case DBI_REQUEST::display_formats: {
        if (!isSource) return 0;
        SH_HASH* formats = shhash_new(
            17, [](void* item, void*) -> void* { return static_cast<DBI_DEFINITION*>(item)->name; }, 0, 0,
            block->storage, nullptr);
        auto* money = database::newPiece<DBI_DEFINITION>(block->storage, nullptr);
        *money = {copied("money"), copied("#,##0 'EUR'"), nullptr, 2, 0, 0};
        shhash_insert(formats, money);
        block->result = reinterpret_cast<intptr_t>(formats);
        return 0;
    }
    case DBI_REQUEST::column_attributes: {
        auto* column = database::newPiece<DBI_COLUMN>(block->storage, nullptr);
        // A decimal column gets the format "money", which is also the key of the only entry in the
        // table of formats above.
        column->formatName = copied(static_cast<DBI_COLUMN*>(block->argument2)->type == dbi_decimal ? "money" : "");
        block->result = reinterpret_cast<intptr_t>(column);
        return 0;
    }
    case DBI_REQUEST::write_attributes_text:
        // Writes no real attributes but one insert per column as syntax lines, so that the test
        // can read in the table shown which name and format arrived.
        for (auto* column : itemsOf<DBI_COLUMN>(
                 static_cast<DBI_TABLE*>(shlist_get_first(static_cast<SH_LIST*>(block->argument2)))->columns)) {
            std::string text = "insert into shown values ('" + std::string(column->name) + "', '" +
                               (column->formatName ? column->formatName : "") + "')";
            char* line = text.data();
            DBI_AddSyntaxLine(block, &line);
        }
        return 0;
    default:
        return reinterpret_cast<DBI_ENTRY*>(GetProcAddress(static_cast<HMODULE>(block->module), "KZ_DB_Rout"))(block);
    }
}

// The price is selected twice, and both columns have to get the format under their destination
// names, net and gross. The format itself is copied once, with the quotes around EUR intact.
TEST_F(Pipeline, AttributesOfColumnsGoAlong) {
    constexpr char definition[] = R"x(PIPELINE(type=create,attributes=yes)
SOURCE(name="orders",COLUMN(type=long,name="id",dbtype="integer") COLUMN(type=decimal,name="price",dbtype="decimal(18,2)")
 COLUMN(type=decimal,name="price",dbtype="decimal(18,2)"))
RETRIEVE(statement="select id, price, price from orders where id > :least",arguments((least,Number)))
DESTINATION(name="t",COLUMN(type=long,name="id",dbtype="integer",nulls_allowed=yes)
 COLUMN(type=decimal,name="net",dbtype="decimal(18,2)",nulls_allowed=yes)
 COLUMN(type=decimal,name="gross",dbtype="decimal(18,2)",nulls_allowed=yes)))x";
    const DP_ARGVALUES least = {{{2, false, {"0"}}}};
    pipeline->arguments = &least;
    run(destination, "create table kzcatfmt (name varchar(20), text varchar(20), type integer, more integer)");
    run(destination, "create table shown (name varchar(20), format varchar(20))");
    // The parameter goes to the source alone; without it both connections would look like
    // destinations to the driver.
    DBI_NewDBParm(source, (std::string(source->dbParm) + ",Formats=1").c_str());
    source->entry = destination->entry = driverWithFormats;
    EXPECT_EQ(DP_RTRunPipe(pipeline, definition), 0) << pipeline->message;
    EXPECT_EQ(content("select * from shown"), "id  ; net money ; gross money ; ");
    EXPECT_EQ(content("select * from kzcatfmt"), "money #,##0 'EUR' 2 0 ; ");
    EXPECT_EQ(content("select count(*) from t"), "3 ; ");
}

// As an ordinary insert does, though the pipeline has looked into the catalogue before.
TEST_F(Pipeline, WaitsWhileOthersWrite) {
    const std::string file = testing::TempDir() + "busy" + std::to_string(getpid()) + ".db";
    std::filesystem::remove(file);
    DBI_TRANS_BLOCK *const other = connect(file), *const memory =
                                                      std::exchange(destination, connect(file + ";Timeout=2000"));
    pipeline->destination = destination;
    EXPECT_EQ(copy("create"), 0);
    // Writes without a commit, so the other connection holds the file's write lock until it
    // commits or disconnects.
    const auto keepLocked = [&] {
        run(other, "delete from copy");
        run(other, "insert into copy values (9, 'x', 1, null)");
    };
    keepLocked();
    // Gives the lock back after 200 ms, well within the 2000 ms that the destination waits. The
    // append then adds 1, 2 and 3 to row 9, which makes 4.
    std::thread colleague([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        DBI_Commit(other);
    });
    EXPECT_EQ(copy("append"), 0);
    colleague.join();
    EXPECT_EQ(pipeline->notify.rowsInError, 0);
    EXPECT_EQ(content("select count(*) from copy"), "4 ; ");
    // Ends what the query above has begun, so that the destination doesn't stand in the way of the
    // other's new lock.
    DBI_Commit(destination);
    // Who gets no turn in time hears it once, and not as a fault of each row.
    DBI_StartTran(other);
    keepLocked();
    // One millisecond instead of 2000, and this time nobody commits, so the append has to give up.
    run(destination, "pragma busy_timeout = 1");
    EXPECT_EQ(copy("append"), pipeline_destination_failed);
    EXPECT_EQ(pipeline->notify.rowsInError, 0);
    EXPECT_NE(failure.find("locked"), std::string::npos) << failure;
    DBI_Disconnect(other);
    DBI_Disconnect(std::exchange(destination, memory));
    std::filesystem::remove(file);
}

// If a transaction were still open after the transfer, the insert would belong to it and the
// rollback would take row 9 away. The count of 4 shows that it was committed on its own.
TEST_F(Pipeline, AutoCommitLeavesNoTransactionOpen) {
    pipeline->destinationAutoCommit = true;
    EXPECT_EQ(copy("create"), 0);
    run(destination, "insert into copy values (9, 'x', 1, null)");
    DBI_RollBack(destination);
    EXPECT_EQ(content("select count(*) from copy"), "4 ; ");
}

TEST_F(Pipeline, ADefinitionSurvivesBeingReadAndWritten) {
    const char text[] =
        R"x(PIPELINE(source_connect=a~,b,destination_connect=c,type=update,commit=5,errors=0)
SOURCE(name="t",COLUMN(type=varchar,name="say ~"hi~"",dbtype="varchar(10)",nulls_allowed=yes))
RETRIEVE(statement="select ~"a~" from t where b = :x",arguments((x,Number),(y,String array)))
DESTINATION(name="u",COLUMN(type=varchar,name="a",dbtype="varchar",key=yes,nulls_allowed=no,default_value="'x'"))
)x";
    std::string lines;
    // DP_BlocksToText ends its lines with \r\n, so the text has to have them too for the
    // comparison to hold character by character. The ~ before the comma and the quotes has to
    // survive the way there and back.
    for (const char character : std::string(text)) lines += character == '\n' ? "\r\n" : std::string(1, character);
    DP_TextToBlocks(pipeline, lines.c_str(), 0);
    ASSERT_EQ(pipeline->status, 0);
    EXPECT_EQ(pipeline->sourceTable->statement, "select \"a\" from t where b = :x");
    char* again = DP_BlocksToText(pipeline);
    EXPECT_EQ(again, lines);
    kzstg_fee(session.heap, again);
    // Among them are an empty text, a block that isn't closed, an unknown type and a definition
    // without its later blocks. A wrong one has to set the status even though a good one was read
    // just before.
    for (const char* wrong :
         {"", "PIPELINE(", "PIPELINE(type=copy)", "PIPELINE(type=create)SOURCE(name=\"t\")",
          "PIPELINE()SOURCE(name=t,COLUMN(type=x,name=a,dbtype=b))",
          "PIPELINE()SOURCE(name=t,COLUMN(type=int,name=a,dbtype=b),COLUMN(type=int,name=a,dbtype=b))"
          "RETRIEVE(statement=s)DESTINATION(name=t,COLUMN(type=int,name=a,dbtype=b))",
          "PIPELINE()SOURCE(name=t,COLUMN(type=int,name=a,dbtype=b))RETRIEVE(statement=s,arguments((x, Number)))"
          "DESTINATION(name=t,COLUMN(type=int,name=a,dbtype=b))"}) {
        DP_TextToBlocks(pipeline, wrong, 0);
        EXPECT_EQ(pipeline->status, pipeline_bad_definition) << wrong;
    }
}

}   // namespace
