// Handing statements to the driver, and fetching rows into variables. What static and dynamic SQL have in common.

#pragma once

#include "database/embedded/cursors.h"

namespace embedded_sql {

struct Inputs {
    const OB_DATA_NODE* cells;
    uint32_t count;
};

// `now` executes also where the driver would first only prepare, since rows are expected.
enum class When { now, whenFetched };

struct Execution {
    obThis* session;
    RTDB_TRANS_ENTRY* entry;
    DBI_TRANS_BLOCK* block;   // the transaction's, or a cursor's own
    const char* cursorName = nullptr;
    bool isProcedure = false;

    // The status tells how it went; so does the result.
    bool run(const BoundStatement& statement, When when) const;
    bool run(std::string_view text, Places places, Inputs inputs, When when) const;
};

// What every statement begins with. `work` gets the connected transaction; without one the status tells it.
template <class Work>
int32_t withTransaction(obThis* session, ob_obinst* transaction, Work work) {
    if (!transaction) return rt_error(session, error_null_object);
    try {
        if (RTDB_TRANS_ENTRY* entry = connected(session, transaction)) work(entry);
        return 1;
    } catch (const std::exception&) {
        return rt_error(session, error_no_memory);
    }
}

// A cursor that is declared for a staging object gets that in place of the transaction. An error was raised when it has none.
inline bool resolveStaging(obThis* session, const RTDB_STATEMENT* declaration, ob_obinst*& object, int32_t& result) {
    if (!object) return result = rt_error(session, error_null_object), false;
    if (declaration->staging != for_staging_object) return true;
    object = transactionOf(session, object);
    if (!object) result = rt_error(session, error_not_prepared);
    return object != nullptr;
}

template <class Work>
int32_t atCursor(obThis* session, ob_obinst* object, const RTDB_STATEMENT* declaration, Work work) {
    int32_t result = 1;
    if (!resolveStaging(session, declaration, object, result)) return result;
    return withTransaction(session, object, work);
}

// Runs the statement of a cursor or procedure and describes its rows; after a failure the cursor is closed again.
void beginCursor(const Execution& execution, RTDB_CURSOR* cursor, std::string_view text, Places places, Inputs inputs,
                 bool describesAlways);

// One row into the variables. `cursor` may get buffers, or those of a procedure's next result set.
void fetchRow(obThis* session, RTDB_TRANS_ENTRY* entry, RTDB_CURSOR* cursor, uint16_t direction,
              const Outputs& outputs);
bool knowsDirection(obThis* session, RTDB_TRANS_ENTRY* entry, uint16_t direction);   // else the status tells

}   // namespace embedded_sql
