/*
 * Runs statements through the driver and brings rows back, for cursors and procedures. beginCursor
 * runs the text and describes the rows, which gives the cursor its buffers; fetchRow binds these,
 * fetches and assigns to the outputs. Where a database describes nothing before the first fetch,
 * fetchRow makes the buffers itself. A cursor without items therefore either waits for its first
 * fetch or has nothing to give.
 */
#include "database/embedded/execution.h"

#include "database/request.h"
#include "database/statements.h"

using namespace database;

namespace embedded_sql {

namespace {

constexpr uint32_t text_column_mismatch = 25705, text_no_direction = 25714;

}   // namespace

bool Execution::run(const BoundStatement& statement, When when) const {
    // Such a driver only prepares now: with values DBI_PrepareWithParms is not followed by
    // execute_prepared, without values DBI_Prepare takes the place of DBI_RuntimeExecute. With
    // When::now this is false and the statement is executed in either case.
    const bool first = when == When::whenFetched && entry->preparesFirst;
    block->isProcedure = isProcedure;
    if (statement.values()) {
        DBI_PrepareWithParms(block, statement.text(), statement.values(), first ? nullptr : cursorName);
        if (!first && !block->databaseCode) ask(block, DBI_REQUEST::execute_prepared);
    } else if (first) {
        DBI_Prepare(block, statement.text(), 1);
    } else {
        DBI_RuntimeExecute(block, cursorName, isProcedure, statement.text());
    }
    // What the statement owns goes with it.
    block->statement = nullptr;
    block->argument2 = nullptr;
    block->isProcedure = false;
    takeReturnData(session, block, entry->object);
    return succeeded(session, block, entry->object, true);
}

bool Execution::run(std::string_view text, Places places, Inputs inputs, When when) const {
    if (!areValues(session, entry->object, inputs.cells, inputs.count)) return false;
    // A procedure with inputs may need another binding style than other statements. Style 0 is
    // kept without asking.
    int32_t style = entry->bindingStyle;
    if (style && isProcedure && inputs.count)
        style = static_cast<int32_t>(query(block, DBI_REQUEST::procedure_binding_style));
    return run(BoundStatement(session, block, text, places, inputs.cells, inputs.count, style), when);
}

// `cursor` may be closed on return, so callers must not use it afterwards.
void beginCursor(const Execution& execution, RTDB_CURSOR* cursor, std::string_view text, Places places, Inputs inputs,
                 bool describesAlways) {
    const auto& [session, entry, block, cursorName, isProcedure] = execution;
    bool works = execution.run(text, places, inputs, When::whenFetched);
    if (works && (describesAlways || isProcedure || !entry->describesAtFetch)) {
        cursor->items = describeRows(session, entry, block, cursorName, &cursor->count, true);
        // A quiet describeRows gives null both for no rows and for a failure; the code tells them
        // apart.
        works = !block->databaseCode;
        // So far this procedure was only prepared. Without rows no fetch will follow to execute
        // it, so it happens here.
        if (!cursor->items && works && isProcedure && entry->preparesFirst) {
            block->cursorName = cursorName;
            ask(block, DBI_REQUEST::execute_prepared);
            works = succeeded(session, block, entry->object, true);
        }
        if (works && !cursor->items && isProcedure) {
            // It gives no rows: it is over, and there is nothing to fetch.
            int32_t rows = 0;
            DBI_Rows(block, &rows);
            closeCursor(session, entry, cursor);
            return setStatus(session, entry->object, not_found);
        }
        // Puts the failure into the status, which the quiet description left out.
        if (!works) succeeded(session, block, entry->object, false);
    }
    if (!works) closeCursor(session, entry, cursor);
}

// Asks the driver only about first, prior and last; every other direction passes.
bool knowsDirection(obThis* session, RTDB_TRANS_ENTRY* entry, uint16_t direction) {
    const DBI_REQUEST question = direction == fetches_first   ? DBI_REQUEST::has_fetch_first
                                 : direction == fetches_prior ? DBI_REQUEST::has_fetch_prior
                                 : direction == fetches_last  ? DBI_REQUEST::has_fetch_last
                                                              : DBI_REQUEST::none;
    if (question == DBI_REQUEST::none || query(entry->block, question)) return true;
    refuse(session, entry->object, text_no_direction);
    return false;
}

namespace {

// Buffers that are made from the variables, for a database that describes nothing before the first row.
void makeBuffers(DBI_TRANS_BLOCK* block, RTDB_CURSOR* cursor, const Outputs& outputs) {
    constexpr int32_t short_value = 40;
    const auto textLength = static_cast<int32_t>(query(block, DBI_REQUEST::text_length)) + 1;
    DBI_SELECT_ITEM* const items = newItems(block, outputs.count());
    // Types come first, as the lengths depend on them, and addBuffers needs the lengths. A type of
    // fixed size gets 40; a text gets the limit plus 1, so 255 gives 256.
    outputs.setTypes(items);
    for (uint32_t i = 0; i < outputs.count(); ++i) {
        items[i].holdsNumbers = true;   // for all that is known
        items[i].length = sizeOf(items[i].type) ? short_value : textLength;
    }
    addBuffers(block, items, outputs.count());
    cursor->items = items;
    cursor->count = outputs.count();
}

}   // namespace

void fetchRow(obThis* session, RTDB_TRANS_ENTRY* entry, RTDB_CURSOR* cursor, uint16_t direction,
              const Outputs& outputs) {
    DBI_TRANS_BLOCK* block = connectionOf(entry, cursor);
    // Happens on the first fetch only, since the items then stay with the cursor.
    if (!cursor->items && entry->describesAtFetch && outputs.count()) makeBuffers(block, cursor, outputs);
    if (!cursor->items) return setStatus(session, entry->object, not_found);
    if (cursor->count != outputs.count()) {
        block->sqlCode = sql_code_error;
        return refuse(session, entry->object, text_column_mismatch);
    }
    // Repeated for each fetch, as the variables may differ from those of the last one.
    outputs.setTypes(cursor->items);
    DBI_BindSelectBuffer(block, cursor->items, cursor->count);
    switch (direction) {
    case fetches_first: DBI_FetchFirst(block); break;
    case fetches_prior: DBI_FetchPrev(block); break;
    case fetches_last: DBI_FetchLast(block); break;
    default: DBI_RuntimeFetchNext(block);
    }
    if (succeeded(session, block, entry->object, true)) return outputs.assign(cursor->items);
    // Only a procedure that has run out of rows goes on. This fetch still reports not_found; the
    // next one reads from the following result.
    if (block->sqlCode != not_found || cursor->kind != procedure_kind) return;
    // A procedure may give several results, one after the other, or fail between them.
    freeItems(block, cursor->items, cursor->count);
    // Cleared at once, so that a failure below does not leave the cursor with freed items.
    cursor->items = nullptr;
    DBI_GetNextResultSet(block);
    if (block->databaseCode && block->sqlCode != not_found) {
        succeeded(session, block, entry->object, true);
        return;
    }
    cursor->items = describeRows(session, entry, block, nullptr, &cursor->count, true);
}

}   // namespace embedded_sql
