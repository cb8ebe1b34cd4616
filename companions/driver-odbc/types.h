// The types that columns of a new table can have.
//
// What the database itself lists can't be used: SQLite's list has no decimal, so money would become a floating-point number,
// and PostgreSQL's has only a time stamp with a time zone, in which some hours of a year don't exist.

#pragma once

#include "connection.h"
#include "database/driver.h"

namespace odbc {

SH_LIST* typesOf(Connection& connection);                                 // of `DBI_TYPE`; the driver's own
std::string typeText(Connection& connection, const DBI_COLUMN& column);   // "varchar(40)"

}   // namespace odbc
