// A presentation with all its rows and their states as bytes: `.kwr` files, and what GetFullState and GetChanges give.
//
//     "rowscape 1\n"   text of the presentation   number of columns, their types   the rows of the three buffers
//
// Numbers are little-endian, and each text has its length before it. A row has its state, then for each column a byte that says what there
// is, its value, and when it was changed the retrieved one. Values have their full size also when they are null, so reading takes no more
// memory than a few times the bytes. These may come from anywhere: all counts are checked against what is there.

#pragma once

#include <string>
#include <string_view>

#include "presentation.h"

namespace presentation {

std::string fullState(const Presentation& presentation);
// What was wrong, or "". The presentation is as it was then. Its expressions may call no function of the application, unless the text is
// the one that it has.
std::string setFullState(Presentation& presentation, std::string_view state);

// A file also has what computed parts give that call the application (expressions/expression.h).
bool saveReport(Presentation& presentation, const char* file);
Held loadReport(const char* file, obThis* session);   // without rows; empty for what is no such file
bool loadRows(Presentation& presentation, const char* file);

// Only the rows that an update would send. They find theirs in the other presentation by its key columns, or by all without one, and
// come in as they are where there is no such row; what a filter keeps back here is shown there. Columns find theirs by name. One that only
// the other presentation has keeps its value, or its initial one in new rows. When a name is missing there, all columns go by their place.
std::string changes(const Presentation& presentation, uint32_t& count);
enum class Applied { done, damaged, conflict };   // in conflict is a row whose retrieved values are other ones
Applied applyChanges(Presentation& presentation, std::string_view changes,
                     bool evenInConflict);   // does all or nothing

// A number for the retrieved rows: the same for two presentations that have the same ones, in any order.
uint64_t fingerprint(const Presentation& presentation);

}   // namespace presentation
