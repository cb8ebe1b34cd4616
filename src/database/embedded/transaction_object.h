// A connected Transaction object as other parts of the run time, companions and hosts see it.

#pragma once

#include "database/driver.h"
#include "velmorandine/near.h"

struct ob_obinst;
struct RTDB_CURSOR;

struct RTDB_TRANS_ENTRY {
    Near<ob_obinst> object;   // registered: it stays while it is connected; null when a script destroyed it
    DBI_TRANS_BLOCK* block;
    SH_LIST* cursors;   // `RTDB_CURSOR`, also executed procedures; null for none
    bool autoCommit;
    bool isHosts;   // the block came from a host, which also disconnects it
    bool isBusy;    // a pipeline or a presentation works with it: it can't be disconnected
    // What the driver has answered.
    bool updatesAtCursor, updatesOnCursorConnection, describesAtFetch, preparesFirst;
    int32_t bindingStyle;   // 0 literals, 1 ":n", else "?"
};

namespace embedded_sql {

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

}   // namespace embedded_sql

// For other parts of the run time and for hosts.
KZ_API uint32_t rtdb_login_flags(obThis* session);   // for its calls of `DBI_LogIn`
KZ_API RTDB_TRANS_ENTRY* rtdb_transaction_resolve(obThis* session, ob_obinst* transaction, int32_t mustBeConnected);
inline DBI_TRANS_BLOCK* blockOf(const RTDB_TRANS_ENTRY* entry) {
    return entry->block;
}
KZ_API int32_t rtdb_reset_autocommit(obThis* session, RTDB_TRANS_ENTRY* entry, int32_t autoCommit);
// Connects the object to a host's block, or without one lets go of it. 1, or 0 when there was none.
KZ_API int32_t rtdb_set_transaction(obThis* session, ob_obinst* transaction, DBI_TRANS_BLOCK* block,
                                    int32_t autoCommit);
