// Procedures as scripts declare them: "name @a = ?, @b = 5 output".

#pragma once

#include <string>

namespace odbc {

// "name(a => ?, b => 5)", or an empty text when it is a statement that runs as it stands.
std::string declaredCall(const char* text);

}   // namespace odbc
