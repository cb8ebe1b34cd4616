// The connected transaction objects of a session.
//
// A script works with a database through a Transaction object: its fields say what to connect to, and after each statement
// what became of it. While it is connected, a record here names its connection, what its database can do, and its open cursors.
// A failure of the database never raises a script error: it stands in the fields, and the script goes on.

#pragma once

#include <string>

#include "database/driver.h"
#include "engine/embedded_sql.h"
#include "objmgr/errors.h"
#include "objmgr/session/parents.h"

struct RTDB_CURSOR;

struct RTDB_TRANS_ENTRY {
    ob_obinst* object;   // not counted
    DBI_TRANS_BLOCK* block;
    SH_LIST* cursors;   // `RTDB_CURSOR`, also executed procedures; null for none
    bool autoCommit;
    bool isHosts;   // the block came from a host, which also disconnects it
    bool isBusy;    // a pipeline reads or writes through it: it can't be disconnected
    // What the driver has answered.
    bool updatesAtCursor, updatesOnCursorConnection, describesAtFetch, preparesFirst;
    int32_t bindingStyle;   // 0 literals, 1 ":n", else "?"
};

namespace embedded_sql {

inline constexpr int32_t not_found = 100;

// Fields of a Transaction object.
enum Field : uint32_t {
    field_dbms = 1,
    field_database = 2,
    field_user = 3,
    field_password = 4,
    field_log_id = 5,
    field_log_password = 6,
    field_server = 7,
    field_status = 8,
    field_rows = 9,
    field_database_code = 10,
    field_error_text = 11,
    field_lock = 12,
    field_auto_commit = 13,
    field_db_parm = 14,
    field_return_data = 15,
};

// ---- what became of a statement

void setStatus(obThis* session, ob_obinst* transaction, int32_t code, int32_t rows = 0, int32_t databaseCode = 0,
               const char* text = "");
void refuse(obThis* session, ob_obinst* transaction, uint32_t textNumber);   // status -1
// Takes over what the driver has left in the block; true when the request worked.
bool succeeded(obThis* session, DBI_TRANS_BLOCK* block, ob_obinst* transaction, bool wantsRows);
void takeReturnData(obThis* session, DBI_TRANS_BLOCK* block, ob_obinst* transaction);

// ---- who is connected

struct ConnectedTransactions {   // a part of the session
    SH_LIST* list = nullptr;     // of RTDB_TRANS_ENTRY; null without any
};
inline SH_LIST*& transactionsOf(obThis* session) {
    return partOf<ConnectedTransactions>(session).list;
}

RTDB_TRANS_ENTRY* find(obThis* session, const ob_obinst* transaction);
// The same, and the status tells when it isn't connected.
RTDB_TRANS_ENTRY* connected(obThis* session, ob_obinst* transaction);

// The transaction of a staging object, for which a statement was prepared; null without one.
ob_obinst* transactionOf(obThis* session, ob_obinst* staging);

// Whose pool of connections counts for the session.
inline obThis* poolOwner(obThis* session) {
    return session->parent && !hasEnded(session->parent) ? session->parent : session;
}

}   // namespace embedded_sql

// For other parts of the run time and for hosts.
KZ_API RTDB_TRANS_ENTRY* rtdb_transaction_resolve(obThis* session, ob_obinst* transaction, int32_t mustBeConnected);
inline DBI_TRANS_BLOCK* blockOf(const RTDB_TRANS_ENTRY* entry) {
    return entry->block;
}
KZ_API int32_t rtdb_reset_autocommit(obThis* session, RTDB_TRANS_ENTRY* entry, int32_t autoCommit);
// Connects the object to a host's block, or without one lets go of it. 1, or 0 when there was none.
KZ_API int32_t rtdb_set_transaction(obThis* session, ob_obinst* transaction, DBI_TRANS_BLOCK* block,
                                    int32_t autoCommit);
