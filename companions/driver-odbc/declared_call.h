// Procedures as scripts declare them: "name @a = ?, @b = 5 output".

#pragma once

#include <string>
#include <vector>

#include "database/driver.h"
#include "values.h"

namespace odbc {

// "name(a => ?, b => 5)", or an empty text when it is a statement that runs as it stands.
std::string declaredCall(const char* text);

// Runs such a call. Where arguments have no names, they go in the procedure's order.
void runDeclared(DBI_TRANS_BLOCK& block, std::string call, std::vector<Parameter> parameters);

}   // namespace odbc
