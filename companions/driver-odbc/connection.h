// A connection to a database, shared by all blocks that were cloned from the one that opened it.

#pragma once

#include <map>
#include <string>

#include "database/driver.h"
#include "databases.h"
#include "odbc.h"

namespace odbc {

class ConnectionString;

class Connection {
public:
    explicit Connection(const DBI_TRANS_BLOCK& block);   // connects
    ~Connection();                                       // rolls back what is open, and disconnects
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    void share() { ++references_; }
    void release() {
        if (!--references_) delete this;
    }

    SQLHDBC handle() const { return handle_; }
    bool isDead() const;   // as far as the ODBC driver knows
    void begin();
    void end(bool commit);   // and goes on with a transaction for each statement

    // Scripts go on after a statement that fails, and so does their transaction, whatever the database does to it then
    // (`AfterFailure`). PostgreSQL would give it up: a savepoint before each statement leads back.
    void protect();                         // what comes next may fail
    void hasRun(const std::string& text);   // a statement
    void undo();                            // it has failed: back to `protect`

    // Between two users of a pool: when the one has left, and when the next one comes, which may be long after. Both are false when
    // only a new connection is like one after its login.
    bool forget();
    bool renew();

    bool isSecured() const { return isSecured_; }

    // What the database says of itself; the same question is asked once.
    const std::string& text(SQLUSMALLINT what);
    uint32_t number(SQLUSMALLINT what) const;
    const Database& database() const { return *database_; }

private:
    void logIn(ConnectionString& wanted, const Database& expected);
    void rememberLogin();
    bool runAside(const char* text);
    bool isOver();   // the transaction; then an empty one has begun

    SQLHDBC handle_ = nullptr;   // first: scripts may hand the connection's address to functions that read it here
    uint32_t references_ = 1;
    const Database* database_ = nullptr;
    bool isSecured_ = false;
    bool inTransaction_ = false, isLost_ = false;   // isLost_: a part of it is, so it can't be committed
    bool protects_ = false, hasSavepoint_ = false, hasRun_ = false;   // since that savepoint
    std::string loginSettings_;
    std::map<SQLUSMALLINT, std::string> texts_;
};

inline Connection& connectionOf(const DBI_TRANS_BLOCK& block) {
    if (!block.connection) refuse("There is no connection to a database");
    return *static_cast<Connection*>(block.connection);
}

// The value of an option in DBParm, or an empty text.
std::string optionOf(const DBI_TRANS_BLOCK& block, const char* name);

}   // namespace odbc
