// Rows from a database, and back: through the run time's `DBI_` functions alone.

#pragma once

#include <span>
#include <string>

struct obThis;
struct ob_obinst;
struct OB_DATA_NODE;

namespace presentation {

struct Presentation;

// The number of rows, or -1 after a failure. Sends RetrieveStart, SqlSending, RetrieveRow, RetrieveEnd and DbError. An argument is a
// cell of the call, and may be an array.
int64_t retrieve(Presentation& presentation, std::span<OB_DATA_NODE* const> arguments);
// 1, or -1: then the database and all states are as they were. With `resetStates` all is unchanged afterwards.
int32_t update(Presentation& presentation, bool resetStates);

// The presentation's own statement, as SQL, with `:name` for arguments.
std::string selectOf(Presentation& presentation);

}   // namespace presentation
