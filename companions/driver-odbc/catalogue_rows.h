// Rows that ODBC's catalogue functions give: tables, columns, indexes, keys and procedures alike. Also those of a plain question.

#pragma once

#include <string>

#include "connection.h"

namespace odbc {

class CatalogueRows {
public:
    // `ask` calls the catalogue function on the statement.
    template <class Ask>
    CatalogueRows(Connection& connection, Ask ask) {
        check(SQLAllocHandle(SQL_HANDLE_STMT, connection.handle(), &handle_), SQL_HANDLE_DBC, connection.handle());
        const SQLRETURN result = ask(handle_);
        if (SQL_SUCCEEDED(result)) return;
        try {
            failWith(SQL_HANDLE_STMT, handle_);
        } catch (...) {
            SQLFreeHandle(SQL_HANDLE_STMT, handle_);
            throw;
        }
    }
    CatalogueRows(Connection& connection, const char* question)   // a SELECT
        : CatalogueRows(connection, [&](SQLHSTMT handle) { return SQLExecDirect(handle, chars(question), SQL_NTS); }) {}
    ~CatalogueRows() { SQLFreeHandle(SQL_HANDLE_STMT, handle_); }
    CatalogueRows& operator=(CatalogueRows&&) = delete;

    bool next() { return check(SQLFetch(handle_), SQL_HANDLE_STMT, handle_); }
    std::string text(SQLUSMALLINT column) const {   // empty for null; names are never longer
        char value[1024] = "";
        SQLLEN length = 0;
        SQLGetData(handle_, column, SQL_C_CHAR, value, sizeof value, &length);
        return length == SQL_NULL_DATA ? "" : value;
    }
    int32_t number(SQLUSMALLINT column) const {
        SQLINTEGER value = 0;
        SQLLEN length = 0;
        SQLGetData(handle_, column, SQL_C_SLONG, &value, sizeof value, &length);
        return length == SQL_NULL_DATA ? 0 : value;
    }

private:
    SQLHSTMT handle_ = nullptr;
};

// The answer of one value, empty also after a failure, which does the transaction no harm.
std::string asked(Connection& connection, const std::string& question);

// A name as the catalogue has it: one without capitals may have been folded when the table was made.
struct TableName {
    std::string owner, name;
};

// A name as an argument that may be left out.
struct Argument {
    explicit Argument(const std::string& text)
        : characters(text.empty() ? nullptr : chars(text.c_str())),
          length(text.empty() ? SQLSMALLINT{0} : static_cast<SQLSMALLINT>(text.size())) {}
    SQLCHAR* characters;
    SQLSMALLINT length;
};

}   // namespace odbc
