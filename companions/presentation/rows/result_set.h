// Rows that leave the presentation: a copy behind an interface, which other parts of the system read column by column.

#pragma once

#include "objmgr/instances/result_set.h"
#include "presentation.h"

namespace presentation {

// With one reference, and below 4 GB, since objects of scripts hold its address. Null without memory.
IResultSet* makeResultSet(const Presentation& presentation, Buffer buffer);
// A presentation of these columns, as a grid, with all rows, which are unchanged. What went wrong, or "".
std::string takeResultSet(Presentation& presentation, IResultSet& source);

}   // namespace presentation
