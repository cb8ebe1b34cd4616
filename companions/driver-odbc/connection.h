// A connection to a database, shared by all blocks that were cloned from the one that opened it.

#pragma once

#include <map>
#include <string>

#include "database/driver.h"
#include "odbc.h"

namespace odbc {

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
    bool isAlive() const;
    bool isOpen() const { return inTransaction_; }
    void begin();
    void end(bool commit);   // and goes on with a transaction for each statement

    // PostgreSQL gives up a transaction when a statement fails. Other databases go on, and so do scripts: a savepoint before each
    // statement leads back. Its driver would do the same, but takes the savepoints of scripts away with its own.
    void protect();                         // what comes next may fail
    void hasRun(const std::string& text);   // a statement
    void undo();                            // all since `protect`

    // What the database says of itself; the same question is asked once.
    const std::string& text(SQLUSMALLINT what);
    uint32_t number(SQLUSMALLINT what) const;
    bool isSqlite() { return text(SQL_DBMS_NAME) == "SQLite"; }

private:
    SQLHDBC handle_ = nullptr;   // first: scripts may hand the connection's address to functions that read it here
    uint32_t references_ = 1;
    bool inTransaction_ = false;
    bool protects_ = false, hasSavepoint_ = false, hasRun_ = false;   // since that savepoint
    bool runAside(const char* text);
    std::map<SQLUSMALLINT, std::string> texts_;
};

inline Connection& connectionOf(const DBI_TRANS_BLOCK& block) {
    if (!block.connection) refuse("There is no connection to a database");
    return *static_cast<Connection*>(block.connection);
}

// The value of an option in DBParm, or an empty text.
std::string optionOf(const DBI_TRANS_BLOCK& block, const char* name);

}   // namespace odbc
