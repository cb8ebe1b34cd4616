// bench_database SOURCE DESTINATION: copies 1,000,000 rows of four columns between two databases, named by their connection strings.

#include "database/pipeline/pipeline.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <string>

#include "database/connection.h"
#include "database/statements.h"
#include "objmgr/session/session.h"

namespace {

constexpr char definition[] =
    R"x(PIPELINE(source_connect=a,destination_connect=b,type=replace,commit=1000,errors=1,keyname="copied_key")
SOURCE(name="speed",COLUMN(type=long,name="id",dbtype="integer",key=yes,nulls_allowed=no)
 COLUMN(type=varchar,name="name",dbtype="varchar(20)",nulls_allowed=yes)
 COLUMN(type=decimal,name="price",dbtype="decimal(18,2)",nulls_allowed=yes)
 COLUMN(type=date,name="day",dbtype="date",nulls_allowed=yes))
RETRIEVE(statement="select id, name, price, day from speed")
DESTINATION(name="copied",COLUMN(type=long,name="id",dbtype="integer",key=yes,nulls_allowed=no)
 COLUMN(type=varchar,name="name",dbtype="varchar(20)",nulls_allowed=yes)
 COLUMN(type=decimal,name="price",dbtype="decimal(18,2)",nulls_allowed=yes)
 COLUMN(type=date,name="day",dbtype="date",nulls_allowed=yes))
)x";

void check(const DBI_TRANS_BLOCK* block) {
    if (!block->databaseCode) return;
    std::fprintf(stderr, "%s\n", block->message);
    std::exit(1);
}

DBI_TRANS_BLOCK* connect(obThis& session, const char* connection) {
    DBI_TRANS_BLOCK* block = nullptr;
    DBI_LogIn(session.heap, "ODBC", "", "", "", ("ConnectString='" + std::string(connection) + "'").c_str(), 0, &block);
    DBI_Connect(block, "", "", "", "");
    check(block);
    return block;
}

}   // namespace

int main(int count, char** arguments) {
    if (count != 3) {
        std::fprintf(stderr, "usage: %s SOURCE DESTINATION (connection strings)\n", arguments[0]);
        return 2;
    }
    obThis session;
    session.heap = kzstg_begin(0);
    DBI_TRANS_BLOCK *source = connect(session, arguments[1]), *destination = connect(session, arguments[2]);
    DBI_Step(source, "drop table if exists speed");
    DBI_Step(source, "create table speed (id integer, name varchar(20), price decimal(18,2), day date)");
    DBI_Step(source,
             "insert into speed with recursive numbers(i) as (select 1 union all select i + 1 from numbers where i < "
             "1000000) select i, 'customer ' || i, i, '2024-01-01' from numbers");
    check(source);
    DBI_Commit(source);

    DP_INFO* pipeline = DP_RTCreatePipe(&session, nullptr);
    pipeline->source = source;
    pipeline->destination = destination;
    const auto begin = std::chrono::steady_clock::now();
    const std::clock_t processor = std::clock();
    if (DP_RTRunPipe(pipeline, definition)) std::fprintf(stderr, "%s\n", pipeline->message.c_str());
    const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - begin;
    std::printf("%d rows: %.0f ms, of the processor %.0f\n", pipeline->notify.rowsWritten, taken.count(),
                static_cast<double>(std::clock() - processor) * 1000 / CLOCKS_PER_SEC);
    DP_RTClosePipe(pipeline);
    DBI_Disconnect(source);
    DBI_Disconnect(destination);
    kzstg_end(session.heap);
}
