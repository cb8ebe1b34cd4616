// The connected transaction objects of a session.
//
// A script works with a database through a Transaction object: its fields say what to connect to, and after each statement
// what became of it. While it is connected, a record here names its connection, what its database can do, and its open cursors.
// A failure of the database never raises a script error: it stands in the fields, and the script goes on.

#pragma once

#include <string>

#include "database/embedded/transaction_object.h"
#include "engine/embedded_sql.h"
#include "objmgr/errors.h"
#include "objmgr/session/parents.h"

namespace embedded_sql {

inline constexpr int32_t not_found = 100;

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
