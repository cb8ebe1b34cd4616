// Connections that the sessions of an application share, one after the other.
//
// The top session has the pool; sessions on other threads take connections from it and give them back. Each connection in use
// holds one count of the semaphore, however it was come by, so nobody waits while one is free. A connection fits when all that
// was said at its login is the same.

#pragma once

#include "database/driver.h"
#include "objmgr/session/session.h"

namespace embedded_sql {

struct Login {
    const char *dbms, *server, *logId, *logPassword, *dbParm, *database, *user, *password, *lock;
};

bool hasPool(const obThis* owner);
bool isPoolFull(obThis* owner);
bool isPooled(obThis* owner, const DBI_TRANS_BLOCK* block);

// The block tells when it failed, also by waiting in vain. A new one is logged in, but not connected. Null without memory.
DBI_TRANS_BLOCK* connectFromPool(obThis* session, obThis* owner, const Login& login, uint32_t flags, bool& isNew);
// Ends it when it isn't reusable, or the pool has enough, or has none of it.
void giveBack(obThis* owner, DBI_TRANS_BLOCK* block, bool isReusable);
void shutPool(obThis* owner);   // for the rest of the session

}   // namespace embedded_sql
