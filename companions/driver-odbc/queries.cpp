// What the run time asks about the database, and what this driver answers.
//
// An option in DBParm replaces an answer: with Answer223=0 values become literals in the SQL instead of being bound. So one
// driver can show every behaviour that the run time knows.

#include <array>

#include "link.h"
#include "requests.h"
#include "statement.h"
#include "types.h"

namespace odbc {

namespace {

struct Answer {
    DBI_REQUEST question;
    intptr_t value;
};

constexpr Answer answers[] = {
    {DBI_REQUEST::cursors_are_clones, 1},   // on one connection: the same transaction, and no lock between them
    {DBI_REQUEST::needs_result_connection, 1},
    {DBI_REQUEST::result_connection_is_clone, 1},
    {DBI_REQUEST::has_positioned_updates, 0},
    {DBI_REQUEST::prepares_first, 0},
    {DBI_REQUEST::describes_at_fetch, 0},
    {DBI_REQUEST::query_86, 0},
    {DBI_REQUEST::text_length, 32766},
    {DBI_REQUEST::binding_style, 2},   // "?"
    {DBI_REQUEST::procedure_binding_style, 2},
    {DBI_REQUEST::row_binding_style, 2},
    {DBI_REQUEST::binds_rows_itself, 0},
    {DBI_REQUEST::has_fetch_first, 1},
    {DBI_REQUEST::has_fetch_prior, 1},
    {DBI_REQUEST::has_fetch_last, 1},
    {DBI_REQUEST::rewrites_decimals, 0},
    {DBI_REQUEST::rewrites_numbers, 0},
    {DBI_REQUEST::commits_each_row, 1},
    {DBI_REQUEST::key_is_constraint, 0},
    {DBI_REQUEST::query_269, 0},
    {DBI_REQUEST::query_274, 0},
    {DBI_REQUEST::source_blobs_need_connection, 0},
    {DBI_REQUEST::destination_blobs_need_connection, 0},
    {DBI_REQUEST::keeps_case, 1},
    {DBI_REQUEST::matches_columns, 0},
    {DBI_REQUEST::builds_columns, 0},
    {DBI_REQUEST::analyses_where, 0},
    {DBI_REQUEST::tells_system_procedures, 0},
    {DBI_REQUEST::joins_in_from, 1},
    {DBI_REQUEST::joins_need_owner, 0},
    {DBI_REQUEST::joins_need_outer, 0},
};

// Words that SQL analysis looks for, each list ended by an empty text.
const char* const words_after_from[] = {"limit", "offset", "fetch", "window", "except", "intersect", ""};
const char* const table_hints[] = {""};
const char* const words_before_table[] = {"only", "lateral", ""};

// Their places by the question's number, since each request passes here.
constexpr auto places = [] {
    std::array<int8_t, 400> table{};
    table.fill(-1);
    for (size_t i = 0; i < std::size(answers); ++i)
        table[static_cast<size_t>(answers[i].question)] = static_cast<int8_t>(i);
    return table;
}();

// False when the answer depends on nothing that is known here.
bool answerOf(DBI_TRANS_BLOCK& block, intptr_t& out) {
    const auto question = static_cast<size_t>(block.request);
    if (question < places.size() && places[question] >= 0) return out = answers[places[question]].value, true;
    const auto ofDatabase = [&](const char* Database::*text) {
        out = block.connection ? reinterpret_cast<intptr_t>(connectionOf(block).database().*text) : 0;
        return true;
    };
    switch (block.request) {
    case DBI_REQUEST::words_after_from: return out = reinterpret_cast<intptr_t>(words_after_from), true;
    case DBI_REQUEST::table_hints: return out = reinterpret_cast<intptr_t>(table_hints), true;
    case DBI_REQUEST::words_before_table: return out = reinterpret_cast<intptr_t>(words_before_table), true;
    case DBI_REQUEST::joins_server_transaction: return out = isInCorvane(), true;   // then COMMIT is only a vote
    case DBI_REQUEST::may_begin_anew:
        out = block.connection && !isInCorvane() && connectionOf(block).mayBeginAnew();
        return true;
    case DBI_REQUEST::takes_no_more:
        return out = block.connection && connectionOf(block).takesNoMore(block.databaseCode), true;
    case DBI_REQUEST::exact_text: return ofDatabase(&Database::exactText);
    case DBI_REQUEST::row_lock: return ofDatabase(&Database::rowLock);
    case DBI_REQUEST::default_row: return ofDatabase(&Database::defaultRow);
    case DBI_REQUEST::types:
        out = block.connection ? reinterpret_cast<intptr_t>(typesOf(connectionOf(block).database())) : 0;
        return true;
    case DBI_REQUEST::creates_in_transaction:
        out = block.connection && connectionOf(block).number(SQL_TXN_CAPABLE) == SQL_TC_ALL;
        return true;
    case DBI_REQUEST::leaves_owner_out:
        out = !block.connection || connectionOf(block).number(SQL_SCHEMA_USAGE) == 0;
        return true;
    default: return false;
    }
}

}   // namespace

bool answerQuery(DBI_TRANS_BLOCK& block) {
    if (block.request == DBI_REQUEST::row_count) {
        block.result = block.statementState ? statementOf(block).rows() : 0;
        return true;
    }
    if (block.request == DBI_REQUEST::describe_parameters_next || block.request == DBI_REQUEST::describe_columns_next) {
        statementOf(block).isDescribing = true;
        block.result = 1;
        return true;
    }
    intptr_t value = 0;
    if (!answerOf(block, value)) return false;
    const std::string replaced =
        optionOf(block, ("Answer" + std::to_string(static_cast<int32_t>(block.request))).c_str());
    block.result = replaced.empty() ? value : std::atol(replaced.c_str());
    return true;
}

}   // namespace odbc
