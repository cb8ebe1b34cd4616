// The subjects of the driver, each with the requests that it answers. They return false for a request of another subject, and
// end one that fails with an exception.

#pragma once

#include "database/driver.h"

namespace odbc {

bool answerQuery(DBI_TRANS_BLOCK& block);   // what the database can do; changes no status
bool answerText(DBI_TRANS_BLOCK& block);    // texts of values and names; changes no status
bool handleConnection(DBI_TRANS_BLOCK& block);
bool handleStatement(DBI_TRANS_BLOCK& block);
bool handleCatalogue(DBI_TRANS_BLOCK& block);
bool handleProcedures(DBI_TRANS_BLOCK& block);
bool writeSyntax(DBI_TRANS_BLOCK& block);   // SQL that makes tables, indexes and keys

}   // namespace odbc
