// What differs between databases: a record for each that is known, and one for all others.
//
// Most of it ODBC tells by itself (`Connection::text` and `number`). What it leaves out, or tells wrongly, stands here and nowhere
// else in the driver, so one more database is one more record.

#pragma once

#include <span>
#include <string_view>

#include "database/driver.h"

namespace odbc {

// A type that columns of new tables can have. The first of a kind is the one that they get.
struct ColumnType {
    const char* name;
    DBI_TYPE_CODE type;
    bool hasLength = false, hasScale = false;
    int32_t mostDigits = 0;   // a column with more gets the next type; 0 for no limit
};

// What a statement that fails does to its transaction.
enum class AfterFailure {
    goes_on,
    is_spoilt,     // until it goes back to a savepoint
    may_be_over,   // the database has taken it back, as on a full disk, and the ODBC driver doesn't notice
};

// What a database makes of a marker's text where no column tells its type (markers.h).
enum class UntypedTexts {
    are_understood,
    stay_texts,
    become_floating,   // numbers when they are worked with; else they stay texts
    are_guessed,       // by what stands beside them
};

struct Database {
    std::string_view name = {};             // as it calls itself; empty for all others
    std::string_view driver = {};           // how the names of its ODBC drivers begin
    std::string_view driverSetting = {};    // in the connection string, unless that has it and failures go on
    const char* loginStatement = nullptr;   // runs first in each session
    // The setting with the milliseconds for which a locked statement waits, and the statement that tells them to the database. Its ODBC
    // driver would also wait where others have changed what the transaction has read, and that never helps.
    std::string_view waitSetting = {};
    const char* waitStatement = nullptr;
    // Gives a row where a transaction would go on reading what others have changed since, and needn't: then it reads committed rows.
    const char* readsOldRows = nullptr;
    std::span<const ColumnType> types = {};
    AfterFailure afterFailure = AfterFailure::goes_on;
    int32_t lockedError = 0;   // its number for "locked", where what a transaction has read keeps others from writing
    const char* othersChanges = nullptr;   // there: gives another number when others have changed anything
    const char* isIdle = nullptr;          // elsewhere: gives a row when no transaction has changed anything
    // For others that lock what is read, so that nobody can alter its table: gives a row when the functions that queries have called
    // neither changed nor locked anything either. `$` stands for their names.
    const char* hasOnlyRead = nullptr;
    bool seesDefinitions = false;   // so does it for `create table if not exists`, which may have made nothing
    // Gives a row when the change of rows that has just failed has left nothing behind: then it counts as if it had only read.
    const char* hasLeftNothing = nullptr;
    size_t mostMarkers = UINT16_MAX;    // of a statement; with more its ODBC driver writes where it shouldn't
    bool columnsHoldAnything = false;   // also a text in a column of numbers
    bool keepsRows = false;             // that are being read, when their transaction ends
    bool fillsTexts = false;            // those of the type `char`, with blanks that don't count
    bool writesIdsSmall = false;        // those of the type `uuid`, which its ODBC driver gives in capitals
    UntypedTexts untypedTexts = UntypedTexts::are_understood;
    bool addsKeys = true;   // to a table that is there
    // ODBC's `{call f(?)}` also runs functions, and arguments have names. Elsewhere functions stand in a SELECT, and a procedure takes
    // a marker for each output.
    bool callsFunctions = true;
    // Where Anna may be equal to anna: what stands behind `=` to find that very text, with `$` for its marker.
    const char* exactText = nullptr;
    const char* rowLock = nullptr;   // ends a query whose rows nobody else is to change until the transaction ends
    // A statement that runs before such a query, where the database knows no `for update`.
    const char* fileLock = nullptr;
    const char* defaultRow = nullptr;   // in place of `default values`
    const char* lastKey = nullptr;      // asks for the key that the last new row got
    const char* newRow = nullptr;       // the condition that finds the row which was inserted last
    const char* ownRow = nullptr;       // the condition for rows that the transaction has written; views don't know it
    // Where triggers may have made other rows since: a function of a table and its column that names the sequence of their keys.
    const char* sequenceOf = nullptr;
    // Where names without delimiters lose their capitals: asks whether anything has the name that follows, with its capitals; whether
    // it is a table that needs no schema before it; one of the schema that takes the place of `$`; or a column of such a table.
    const char *hasName = nullptr, *hasTable = nullptr, *hasTableOf = nullptr, *hasColumn = nullptr;
    const char* ownSchema = nullptr;      // asks where names without a schema are found first
    const char* schemaOf = nullptr;       // asks where the table is that needs no schema before the name that follows
    const char* beforeCommit = nullptr;   // fails when a commit would
    // Before another user gets the connection: a statement that takes back all settings, and a question for calls of functions
    // that make those of the login again. Without them the other user gets a new connection.
    const char *forget = nullptr, *loginSettings = nullptr;
    bool needsGuard = false;          // its SQL reaches files of this machine (sqlite_guard.h)
    std::string_view fileWord = {};   // only for a statement that begins so does its client send a file of this machine
};

// These last as long as the program; a database that has no record gets the one for all others.
const Database& databaseNamed(std::string_view name);
const Database& databaseOfDriver(std::string_view driver);

}   // namespace odbc
