// bench_presentations CONNECTION: what the database's driver alone needs to fetch and to change 100,000 rows of four columns. Makes their
// table, too. run.py beside this file puts it next to a DataStore.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "../measure.h"
#include "database/connection.h"
#include "database/statements.h"
#include "velmorandine/decimals.h"

namespace {

// Has to agree with the 100000 in both insert statements, since `changeAll` expects a row for each
// id up to this number.
constexpr int32_t rows = 100000;

// Lets success and the end of the rows pass. Any other code ends the program with the driver's
// message, so callers go on without testing anything.
void check(const DBI_TRANS_BLOCK* block) {
    if (block->databaseCode == database_code_none || block->databaseCode == database_code_no_more_rows) return;
    std::fprintf(stderr, "%s\n", block->message);
    std::exit(1);
}

void fetchAll(DBI_TRANS_BLOCK* block) {
    // In the order of the select list below, as the items are bound by position.
    constexpr DBI_TYPE_CODE types[] = {dbi_long_cell, dbi_varchar, dbi_decimal, dbi_date};
    constexpr int32_t room = 100;
    DBI_SELECT_ITEM items[4] = {};
    int32_t indicators[4];
    DBI_RuntimeExecute(block, nullptr, 0, "select id, name, price, day from speed order by id");
    check(block);
    for (int i = 0; i < 4; ++i) {
        items[i].type = types[i];
        items[i].length = room;
        // One buffer for each column serves all rows: a fetch overwrites the values of the row
        // before. The buffers may be freed only when the result has been cancelled.
        items[i].data = kzstg_alc(block->storage, room, nullptr);
        items[i].indicator = &indicators[i];
    }
    DBI_BindSelectBuffer(block, items, 4);
    while (!block->databaseCode) DBI_RuntimeFetchNext(block);
    // The loop ends at any code but zero, so this tells the normal end of the rows from a failure.
    check(block);
    DBI_Cancel(block);
    for (const DBI_SELECT_ITEM& item : items) kzstg_fee(block->storage, item.data);
}

// A row's price starts as its id and grows by one in each round. For id 7, round 1 sets 8 where it
// was 7, and round 2 sets 9 where it was 8. The rounds therefore have to start at 1 and follow
// each other without gaps.
void changeAll(DBI_TRANS_BLOCK* block, int32_t round) {
    SH_DEC price, before;
    int32_t id = 0;
    DBI_PARAMETER_VALUE values[3] = {};
    // The parameters point to the local variables, so the loop changes only these and keeps the
    // list. Their order is that of the question marks.
    values[0].data = &price;
    values[1].data = &id;
    values[2].data = &before;
    values[0].type = values[2].type = dbi_decimal;
    values[1].type = dbi_long_cell;
    SH_LIST* list = shlist_new(block->storage, nullptr);
    for (DBI_PARAMETER_VALUE& value : values) shlist_insert(list, &value);
    // One transaction spans all the updates, so the time contains a single commit.
    DBI_StartTran(block);
    for (id = 1; id <= rows; ++id) {
        ConvLongToDecimal(&price, id + round);
        ConvLongToDecimal(&before, id + round - 1);
        DBI_PrepareWithParms(block, "update speed set price = ? where id = ? and price = ?", list, nullptr);
        DBI_Execute(block, 0, nullptr);
        int32_t changed = 0;
        DBI_Rows(block, &changed);
        // An error is reported by `check`. If there was none, the row didn't have the expected
        // price, and the program ends without a message.
        if (changed != 1) check(block), std::exit(1);
    }
    DBI_Commit(block);
    shlist_delete(list);
}

}   // namespace

int main(int count, char** arguments) {
    if (count != 2) return std::fprintf(stderr, "usage: %s CONNECTION\n", arguments[0]), 2;
    STG_CONTEXT* storage = kzstg_begin(0);
    DBI_TRANS_BLOCK* block = nullptr;
    DBI_LogIn(storage, "ODBC", "", "", "", ("ConnectString='" + std::string(arguments[1]) + "'").c_str(), 0, &block);
    DBI_Connect(block, "", "", "", "");
    check(block);
    DBI_Step(block, "drop table if exists speed");
    DBI_Step(block, "create table speed (id integer primary key, name varchar(20), price decimal(18,2), day date)");
    // 79 has no factor in common with 100000, so each name occurs once, but not in the order of
    // the ids: id 2 gets "customer 158".
    DBI_Step(block,
             "insert into speed with recursive numbers(i) as (select 1 union all select i + 1 from numbers where i < "
             "100000) "
             "select i, 'customer ' || ((i * 79) % 100000), i, date '2024-01-01' from numbers");
    // A second try for databases that refuse the first statement: it gives the day as a plain
    // string instead of a date literal.
    if (block->databaseCode)
        DBI_Step(
            block,
            "insert into speed with recursive numbers(i) as (select 1 union all select i + 1 from numbers where i < "
            "100000) select i, 'customer ' || ((i * 79) % 100000), i, '2024-01-01' from numbers");
    check(block);
    // Larger than any real time, so the first round always replaces it. The best of five rounds
    // counts; dividing by 1e6 turns nanoseconds into milliseconds.
    double fetched = 1e300, changed = 1e300;
    for (int32_t round = 1; round <= 5; ++round) {
        fetched = std::min(fetched, nanoseconds([&] { fetchAll(block); }));
        changed = std::min(changed, nanoseconds([&] { changeAll(block, round); }));
    }
    std::printf("retrieve %.0f\nupdate %.0f\n", fetched / 1e6, changed / 1e6);
    DBI_Disconnect(block);
    kzstg_end(storage);
}
