// Keeps secured sessions to the file that their SQLite source names.
//
// SQL can open any file as a further database, load libraries, and read and write files by functions. No look at its text tells all of
// that, so SQLite itself asks here what a statement is about to do.

#pragma once

#include <string>

namespace odbc {

// Connections that this thread opens meanwhile are guarded.
class SqliteGuard {
public:
    explicit SqliteGuard(bool isWanted);
    ~SqliteGuard();
    SqliteGuard(const SqliteGuard&) = delete;
    SqliteGuard& operator=(const SqliteGuard&) = delete;

    bool hasGuarded() const;   // false also where another SQLite than the machine's works in the driver
};

// Whether it leaves a function that is refused here in a trigger, a view or a table. That would run with the statements of others, whom
// nobody guards, and SQLite doesn't ask before.
bool storesRefused(const std::string& statement);

}   // namespace odbc
