#include "database/embedded/pool.h"

#include <strings.h>

#include <cstring>
#include <utility>

#include "database/connection.h"
#include "database/embedded/transactions.h"
#include "database/memory.h"
#include "database/request.h"
#include "objmgr/handlers/call.h"
#include "objmgr/session/session_parts.h"
#include "platform/wait.h"
#include "sessions/lifetime.h"

using namespace database;

namespace embedded_sql {

namespace {

struct PooledConnection {
    DBI_TRANS_BLOCK* block;   // null while it is logged in or out
    STG_CONTEXT* storage;     // of the block alone
    bool inUse;
};

struct Pool {
    uint32_t maximum, minimum, timeout;   // milliseconds
    HANDLE free;                          // a semaphore with a count for each connection that may be taken
    STG_CONTEXT* storage;                 // of the records: the session's own is for its thread alone
    SH_LIST* connections;
    bool isShut;
};

struct SessionPool {
    Pool* pool = nullptr;   // null unless a script asked for one
};

Pool* poolOf(const obThis* owner) {
    Pool* pool = partOf<SessionPool>(owner).pool;
    return pool && !pool->isShut ? pool : nullptr;
}

PooledConnection* find(const Pool* pool, const DBI_TRANS_BLOCK* block) {
    for (auto* connection : itemsOf<PooledConnection>(pool ? pool->connections : nullptr))
        if (connection->block == block) return connection;
    return nullptr;
}

bool fits(const PooledConnection* connection, const Login& login, uint32_t flags) {
    const DBI_TRANS_BLOCK* block = connection->block;
    if (connection->inUse || !block) return false;
    // Names of files, users and databases that differ in case alone are others, and options may hold a password.
    const auto same = [](const char* has, const char* wants) { return std::strcmp(has ? has : "", wants) == 0; };
    return (block->loginFlags & login_secured) == (flags & login_secured) && strcasecmp(block->dbms, login.dbms) == 0 &&
           same(block->server, login.server) && same(block->logId, login.logId) &&
           same(block->database, login.database) && same(block->dbParm, login.dbParm) &&
           same(block->user, login.user) && same(block->lock, login.lock) &&
           same(block->logPassword, login.logPassword) && same(block->password, login.password);
}

// Nobody else finds its block from now on, though it keeps its place until it is logged out.
DBI_TRANS_BLOCK* takeOut(PooledConnection* connection) {
    connection->inUse = true;
    return std::exchange(connection->block, nullptr);
}

// Without the lock: others needn't wait for a server.
void logOut(DBI_TRANS_BLOCK* block, STG_CONTEXT* storage) {
    if (block && block->connection)
        DBI_Disconnect(block);
    else if (block)
        DBI_TerminateSQL(block);
    if (storage) kzstg_end(storage);
}

void remove(Pool* pool, PooledConnection* connection) {
    removeFrom(pool->connections, connection);
    kzstg_fee(pool->storage, connection);
}

// Whoever ends a connection holds its count until then.
void end(obThis* owner, Pool* pool, PooledConnection* connection, DBI_TRANS_BLOCK* block) {
    logOut(block, connection->storage);
    const SessionLocked locked(owner);
    remove(pool, connection);
    ReleaseSemaphore(pool->free, 1, nullptr);
}

uint32_t countLoggedIn(const Pool* pool) {
    uint32_t count = 0;
    for (const auto* connection : itemsOf<PooledConnection>(pool->connections)) count += connection->block != nullptr;
    return count;
}

// The idle connection that fits, now in use; null without one.
DBI_TRANS_BLOCK* takeIdle(Pool* pool, const Login& login, uint32_t flags) {
    for (auto* connection : itemsOf<PooledConnection>(pool->connections)) {
        if (!fits(connection, login, flags)) continue;
        connection->inUse = true;
        return connection->block;
    }
    return nullptr;
}

PooledConnection* firstIdle(const Pool* pool) {
    for (auto* connection : itemsOf<PooledConnection>(pool->connections))
        if (!connection->inUse) return connection;
    return nullptr;
}

// A place in the pool for a new login. When all are taken, it is that of an idle one that doesn't fit.
PooledConnection* makePlace(Pool* pool) {
    if (shlist_get_count(pool->connections) >= pool->maximum) return firstIdle(pool);
    auto* connection = newPiece<PooledConnection>(pool->storage, nullptr);
    if (connection && shlist_insert(pool->connections, connection)) return connection;
    kzstg_fee(pool->storage, connection);
    return nullptr;
}

DBI_TRANS_BLOCK* failedBlock(obThis* session) {
    auto* block = newPiece<DBI_TRANS_BLOCK>(session->heap, nullptr);
    if (!block) return nullptr;
    block->storage = session->heap;
    database::refuse(block, nullptr);
    return block;
}

}   // namespace

bool hasPool(const obThis* owner) {
    return poolOf(owner) != nullptr;
}
bool isPoolFull(obThis* owner) {
    const SessionLocked locked(owner);
    const Pool* pool = poolOf(owner);
    return pool && shlist_get_count(pool->connections) >= pool->maximum;
}
bool isPooled(obThis* owner, const DBI_TRANS_BLOCK* block) {
    const SessionLocked locked(owner);
    return find(poolOf(owner), block) != nullptr;
}

DBI_TRANS_BLOCK* connectFromPool(obThis* session, obThis* owner, const Login& login, uint32_t flags, bool& isNew) {
    Pool* pool = poolOf(owner);
    isNew = false;
    if (WaitForSingleObject(pool->free, pool->timeout) != WAIT_OBJECT_0) return failedBlock(session);
    PooledConnection* place = nullptr;
    DBI_TRANS_BLOCK *idle = nullptr, *other = nullptr;
    {
        const SessionLocked locked(owner);
        idle = takeIdle(pool, login, flags);
        if (!idle) place = makePlace(pool);
        if (place) other = takeOut(place);
    }
    if (idle) {
        ask(idle, DBI_REQUEST::reuse_connection);
        return idle;
    }
    if (!place) {
        ReleaseSemaphore(pool->free, 1, nullptr);
        return failedBlock(session);
    }
    logOut(other, place->storage);
    place->storage = kzstg_begin(0);
    DBI_TRANS_BLOCK* block = nullptr;
    if (place->storage)
        DBI_LogIn(place->storage, login.dbms, login.server, login.logId, login.logPassword, login.dbParm, flags,
                  &block);
    isNew = true;
    if (!block) return end(owner, pool, place, nullptr), nullptr;
    block->isPooled = true;
    const SessionLocked locked(owner);
    return place->block = block;
}

void giveBack(obThis* owner, DBI_TRANS_BLOCK* block, bool isReusable) {
    Pool* pool = nullptr;
    PooledConnection* connection = nullptr;
    if (isReusable) {
        ask(block, DBI_REQUEST::keep_connection);
        block->session = nullptr;
    }
    {
        const SessionLocked locked(owner);
        pool = poolOf(owner);
        connection = find(pool, block);
        if (connection && isReusable && countLoggedIn(pool) <= pool->minimum) {
            connection->inUse = false;
            ReleaseSemaphore(pool->free, 1, nullptr);
            return;
        }
        if (connection) takeOut(connection);
    }
    if (connection)
        end(owner, pool, connection, block);
    else
        logOut(block, nullptr);   // the pool was shut meanwhile
}

void shutPool(obThis* owner) {
    Pool* pool = nullptr;
    {
        const SessionLocked locked(owner);
        pool = poolOf(owner);
        if (!pool) return;
        pool->isShut = true;   // never opened again
    }
    while (true) {
        PooledConnection idle{};
        {
            const SessionLocked locked(owner);
            PooledConnection* first = firstIdle(pool);
            if (!first) break;
            idle = *first;
            remove(pool, first);
        }
        logOut(idle.block, idle.storage);
    }
    const SessionLocked locked(owner);
    if (shlist_get_count(pool->connections)) return;   // a server doesn't wait for ever: sessions still work with these
    shlist_delete(pool->connections);
    kzstg_end(pool->storage);
    CloseHandle(pool->free);
}

}   // namespace embedded_sql

using namespace embedded_sql;

// SetTransPool(minimum, maximum, seconds to wait)
SYSTEM_FUNCTION(rtdb_set_trans_pool) {
    sysfunc::Arguments arguments(session, count);
    if (count != 3) return sysfunc::giveInteger(session, -1);
    const int32_t minimum = arguments.shortNumber(), maximum = arguments.shortNumber(),
                  seconds = arguments.shortNumber();
    if (arguments.anyNull() || transactionsOf(session) || partOf<SessionPool>(session).pool || session->parent ||
        minimum <= 0 || maximum < minimum || seconds < 0)
        return sysfunc::giveInteger(session, -1);
    const SessionLocked locked(session);
    auto* pool = newPiece<Pool>(session->heap, nullptr);
    STG_CONTEXT* storage = pool ? kzstg_begin(0) : nullptr;
    SH_LIST* connections = storage ? shlist_new(storage, nullptr) : nullptr;
    if (!connections) throw std::bad_alloc();
    pool->storage = storage;
    pool->maximum = static_cast<uint32_t>(maximum);
    pool->minimum = static_cast<uint32_t>(minimum);
    pool->timeout = static_cast<uint32_t>(seconds) * 1000;
    pool->connections = connections;
    pool->free = CreateSemaphoreA(maximum, maximum);
    partOf<SessionPool>(session).pool = pool;
    return sysfunc::giveInteger(session, 1);
}
