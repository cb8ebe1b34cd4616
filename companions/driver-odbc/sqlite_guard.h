// SQLite itself, below its ODBC driver.
//
// It tells what a transaction has changed, and it keeps secured sessions to the file that their source names. SQL can open any file as a
// further database, load libraries, and read and write files by functions. No look at its text tells all of that, so SQLite itself asks
// here what a statement is about to do.

#pragma once

#include <memory>
#include <string>

struct sqlite3;

namespace odbc {

class SqliteConnection {
public:
    explicit SqliteConnection(sqlite3* handle) : handle_(handle) {}
    void close() { handle_ = nullptr; }

    void begin();   // a transaction
    // Anything since then. A statement that has met no row has locked the database all the same: where one can have changed nothing but
    // rows, or has failed, they tell, also those of triggers.
    bool hasChanged(bool onlyRows) const;

private:
    sqlite3* handle_;
    int32_t changedRows_ = 0;
};

// For connections that this thread opens meanwhile.
class SqliteGuard {
public:
    explicit SqliteGuard(bool isSecured);
    ~SqliteGuard();
    SqliteGuard& operator=(SqliteGuard&&) = delete;

    bool hasGuarded() const;   // false also where another SQLite than the machine's works in the driver
    std::shared_ptr<SqliteConnection> connection() const;   // null there, and for other databases
};

// Whether it leaves a function that is refused here in a trigger, a view or a table. That would run with the statements of others, whom
// nobody guards, and SQLite doesn't ask before.
bool storesRefused(const std::string& statement);

}   // namespace odbc
