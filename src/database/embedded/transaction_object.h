// A connected Transaction object as other parts of the run time, companions and hosts see it.

#pragma once

#include <cstdint>

#include "class_fields.h"
#include "database/driver.h"
#include "velmorandine/near.h"

struct ob_obinst;
struct RTDB_CURSOR;

enum class TransactionEnd : uint8_t { none, committed, rolled_back };

struct RTDB_TRANS_ENTRY {
    Near<ob_obinst> object;   // registered; null when a script has destroyed it
    DBI_TRANS_BLOCK* block;
    SH_LIST* cursors;   // `RTDB_CURSOR`, also executed procedures; null for none
    bool autoCommit;
    bool isHosts;          // the block came from a host, which also disconnects it
    uint32_t begunAfter;   // so many interruptions of the session: those that come later break off its work
    bool wasHeld;          // by more than its connection, when the last error left its first routine
    // The first one since a pipeline or a presentation has begun to write: what became of its rows.
    TransactionEnd end;
    bool isBusy;   // a pipeline or a presentation works with it: it can't be disconnected
    // What the driver has answered.
    bool updatesAtCursor, updatesOnCursorConnection, describesAtFetch, preparesFirst;
    int32_t bindingStyle;   // 0 literals, 1 ":n", else "?"
};

namespace embedded_sql {

// Fields of a Transaction object.
enum Field : uint32_t {
    field_dbms = system_classes::Transaction::DBMS,
    field_database = system_classes::Transaction::Database,
    field_user = system_classes::Transaction::UserId,
    field_password = system_classes::Transaction::DatabasePassword,
    field_log_id = system_classes::Transaction::LogId,
    field_log_password = system_classes::Transaction::LogPassword,
    field_server = system_classes::Transaction::ServerName,
    field_status = system_classes::Transaction::StatusCode,
    field_rows = system_classes::Transaction::RowCount,
    field_database_code = system_classes::Transaction::DBErrorCode,
    field_error_text = system_classes::Transaction::ErrorText,
    field_lock = system_classes::Transaction::Lock,
    field_auto_commit = system_classes::Transaction::AutoCommit,
    field_db_parm = system_classes::Transaction::DBParm,
    field_return_data = system_classes::Transaction::ReturnData,
};

}   // namespace embedded_sql

// For other parts of the run time and for hosts.
KZ_API uint32_t rtdb_login_flags(obThis* session);   // for its calls of `DBI_LogIn`
KZ_API RTDB_TRANS_ENTRY* rtdb_transaction_resolve(obThis* session, ob_obinst* transaction, int32_t mustBeConnected);
inline DBI_TRANS_BLOCK* blockOf(const RTDB_TRANS_ENTRY* entry) {
    return entry->block;
}
// Whether others may wait for the rows of a transaction: a script has worked in it, and neither committed nor rolled back.
KZ_API int32_t rtdb_has_open_work(obThis* session);
KZ_API int32_t rtdb_reset_autocommit(obThis* session, RTDB_TRANS_ENTRY* entry, int32_t autoCommit);
// Connects the object to a host's block, or without one lets go of it. 1, or 0 when there was none.
KZ_API int32_t rtdb_set_transaction(obThis* session, ob_obinst* transaction, DBI_TRANS_BLOCK* block,
                                    int32_t autoCommit);
