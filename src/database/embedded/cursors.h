// Open cursors and executed procedures, and the rows that they give.

#pragma once

#include "database/embedded/host_variables.h"
#include "database/embedded/transactions.h"

enum RTDB_CURSOR_KIND : int32_t { cursor_kind = 1, procedure_kind = 3 };

struct RTDB_CURSOR {
    DBI_SELECT_ITEM* items;   // a column each, with its buffer; null until the rows are described
    uint32_t count;
    DBI_TRANS_BLOCK* connection;   // its own; null when it uses the transaction's
    RTDB_CURSOR_KIND kind;
    char* name;
    uint32_t key;   // with the name, tells the declaration
};

namespace embedded_sql {

// Null when there is none, and then the status tells.
RTDB_CURSOR* openCursor(obThis* session, RTDB_TRANS_ENTRY* entry, const RTDB_STATEMENT* declaration,
                        RTDB_CURSOR_KIND kind);
// Whether it is open already, which the status tells then.
bool isOpen(obThis* session, RTDB_TRANS_ENTRY* entry, const RTDB_STATEMENT* declaration, RTDB_CURSOR_KIND kind);

RTDB_CURSOR* addCursor(obThis* session, RTDB_TRANS_ENTRY* entry, const RTDB_STATEMENT* declaration,
                       RTDB_CURSOR_KIND kind);   // null without memory
void closeCursor(obThis* session, RTDB_TRANS_ENTRY* entry, RTDB_CURSOR* cursor);
void closeAllCursors(obThis* session, RTDB_TRANS_ENTRY* entry);

inline DBI_TRANS_BLOCK* connectionOf(const RTDB_TRANS_ENTRY* entry, const RTDB_CURSOR* cursor) {
    return cursor->connection ? cursor->connection : entry->block;
}

// ---- buffers for the columns of a result set

// Null when there is none, or a failure, which the status tells unless `quiet`.
DBI_SELECT_ITEM* describeRows(obThis* session, RTDB_TRANS_ENTRY* entry, DBI_TRANS_BLOCK* block, const char* cursorName,
                              uint32_t* count, bool quiet);
DBI_SELECT_ITEM* newItems(DBI_TRANS_BLOCK* block, uint32_t count);                 // without buffers
void addBuffers(DBI_TRANS_BLOCK* block, DBI_SELECT_ITEM* items, uint32_t count);   // as long as the items say
void freeItems(DBI_TRANS_BLOCK* block, DBI_SELECT_ITEM* items, uint32_t count);

}   // namespace embedded_sql
