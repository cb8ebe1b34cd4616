// ODBC's functions, with failures as exceptions.
//
// Texts go through the narrow functions in UTF-8: the drivers of SQLite and PostgreSQL take and give them unchanged.

#pragma once

// Its headers would name types of the platform too.
#define HWND SQLHWND_of_odbc
#define GUID GUID_of_odbc
#include <sql.h>
#include <sqlext.h>
#undef HWND
#undef GUID

#include <strings.h>

#include <cstdint>
#include <cstring>
#include <stdexcept>
#include <string>

namespace odbc {

// What a request ends with when the database or the driver refuses it.
struct Failure : std::runtime_error {
    Failure(int32_t code, const std::string& text) : std::runtime_error(text), databaseCode(code) {}
    int32_t databaseCode;
};

// The database's error numbers begin here: 1, 2 and 100 would read as success and as the end of the rows.
inline constexpr int32_t first_error_code = 10000, error_without_number = 999;

[[noreturn]] void failWith(SQLSMALLINT kind, SQLHANDLE handle);
[[noreturn]] inline void refuse(const std::string& text) {
    throw Failure(first_error_code + error_without_number, text);
}

// Whether there was something: SQL_NO_DATA gives false, all other failures end the request.
inline bool check(SQLRETURN result, SQLSMALLINT kind, SQLHANDLE handle) {
    if (SQL_SUCCEEDED(result)) return true;
    if (result == SQL_NO_DATA) return false;
    failWith(kind, handle);
}

inline SQLCHAR* chars(const char* text) {   // ODBC's arguments are not const, though it doesn't write to them
    return reinterpret_cast<SQLCHAR*>(const_cast<char*>(text));
}
inline SQLPOINTER number(uintptr_t value) {
    return reinterpret_cast<SQLPOINTER>(value);
}

}   // namespace odbc
