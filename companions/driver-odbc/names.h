// Names as this database's SQL wants them.

#pragma once

#include <string>

#include "database/driver.h"

namespace odbc {

// In delimiters where the name needs them: a reserved word, one with blanks, or capitals that the database would fold.
std::string delimited(const DBI_TRANS_BLOCK& block, const std::string& name);

}   // namespace odbc
