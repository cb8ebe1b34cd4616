// What an ODBC driver is told to connect: `name=value` with semicolons between.

#pragma once

#include <string>

#include "database/driver.h"
#include "odbc.h"

namespace odbc {

// From DBParm and the fields of the connection. In a secured session it names one of the machine's own data sources, and who connects,
// and nothing else: a driver is a library, and its settings name files.
class ConnectionString {
public:
    ConnectionString(const DBI_TRANS_BLOCK& block, SQLHENV environment);
    ~ConnectionString() { explicit_bzero(text_.data(), text_.size()); }   // it has the password
    ConnectionString& operator=(ConnectionString&&) = delete;

    const std::string& text() const { return text_; }
    bool has(std::string_view name) const;
    std::string_view value(std::string_view name) const;   // empty when it isn't there
    void add(std::string_view setting);                    // "name=value"
    std::string take(std::string_view name);               // gives the value, and leaves the name out from now on

private:
    void addField(const char* name, const char* value);
    void checkSecured(SQLHENV environment) const;

    std::string text_;
};

}   // namespace odbc
