// What passes between database drivers, the server's connection manager `libcvcm.dll`, and the server, which ends transactions.
//
// Within a transaction each login to a database has one connection, whoever asks for it: components that work together see each other's
// changes and don't lock each other out. A driver asks for it through the run time (`KZROI_TxnServerGetConnection`), which hands these
// words on as they are: what they mean is agreed on here alone. The manager keeps the connection until the server ends the transaction,
// also when all who used it have disconnected. For a while afterwards it waits for the next transaction that logs in the same way, since
// connecting takes longer than most calls.

#pragma once

#include <cstdint>

#include "velmorandine/export.h"

using CacheWord = uintptr_t;

// A driver's connection that works in a transaction. All but `release` come while no call runs in it, on any thread, and throw nothing.
class EnlistedConnection {
public:
    virtual const char* database() const = 0;   // for the log, as "PostgreSQL orders on db.example"
    // Before anything is committed. `unsure`: nothing speaks against it, but only the commit itself will tell.
    enum class Readiness : uint8_t { ready, unsure, failed };
    virtual Readiness prepare() = 0;
    // `unknown`: the connection was lost while the database worked on it.
    enum class Commit : uint8_t { done, rolled_back, unknown };
    virtual Commit commit() = 0;
    virtual void rollBack() = 0;
    virtual const char* failure() const = 0;   // why one of these didn't work; "" when all did
    // After its transaction: it forgets what its users have set, and begins to work in another one, maybe much later. Both are false when
    // only a new connection will do.
    virtual bool rest() = 0;
    virtual bool resume() = 0;
    virtual void release() = 0;   // the last call

protected:
    ~EnlistedConnection() = default;
};

// login, its length, maker, the maker's argument, 0, 0, 0, 0: the `EnlistedConnection` of the calling thread's transaction. Where it has none
// for this login, the maker makes it; null then is the answer. The login is everything that tells whom the database will see, and is
// forgotten at once. It stays the manager's, and is there as long as the transaction.
KZ_API CacheWord CorvCmGetConnectionEx(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                       CacheWord);
using ConnectionMaker = EnlistedConnection*(void* argument);

// The thread's transaction, all bytes 0 for none. It costs no more than a comparison: drivers ask before each request.
KZ_API void CorvCmCurrentTransaction(uint8_t out[16]);

// For the server. All databases in which the transaction has worked; `committed` when there are none.
enum class TransactionOutcome : int32_t {
    committed,
    rolled_back,   // all of them, also when a commit was asked for
    mixed,         // some have committed, and others couldn't
    unknown,       // of one nobody knows, and none of the others is known to have committed
};
KZ_API TransactionOutcome CorvCmEndTransaction(const uint8_t transaction[16], int32_t commit);
KZ_API void CorvCmCloseUnused(
    int32_t all);   // the connections that nobody has needed for a minute, or all that nobody uses

// Known to the run time by name. No driver here has a use for them, so the manager hasn't got them.
KZ_API CacheWord CorvCmGetCachebyUser(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord);
KZ_API CacheWord CorvCmGetCachebyName(CacheWord, CacheWord);
KZ_API CacheWord CorvCmGetConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord);
KZ_API CacheWord CorvCmGetProxyConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                          CacheWord);
KZ_API CacheWord CorvCmReleaseConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord);

// The same words, through the run time; 0 outside a server.
KZ_API CacheWord KZROI_TxnServerGetCachebyUser(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord);
KZ_API CacheWord KZROI_TxnServerGetCachebyName(CacheWord, CacheWord);
KZ_API CacheWord KZROI_TxnServerGetConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                              CacheWord, CacheWord);
KZ_API CacheWord KZROI_TxnServerGetProxyConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                                   CacheWord, CacheWord);
KZ_API CacheWord KZROI_TxnServerReleaseConnection(CacheWord, CacheWord, CacheWord, CacheWord, CacheWord, CacheWord,
                                                  CacheWord);
