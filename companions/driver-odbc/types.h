// The types that columns of a new table can have, as the run time asks for them.

#pragma once

#include <string>

#include "databases.h"
#include "odbc.h"

namespace odbc {

SH_LIST* typesOf(const Database& database);                                 // of `DBI_TYPE`; the driver's own
std::string typeText(const Database& database, const DBI_COLUMN& column);   // "varchar(40)"

}   // namespace odbc
