// The events Constructor and Destructor of objects that nobody sees.
//
// An object begins with its event `create` and ends with `destroy`; both belong to the system. A class that writes a
// script for Constructor or Destructor gets a `create` or `destroy` of its own that fires it. Its descendants inherit
// that, and it fires theirs. Windows and controls get these events from the window layer.

#pragma once

#include "group_names.h"

namespace compiler {

// Adds the routines to the file, before it is declared. They have no text.
void addLifeEvents(SourceFile& file, GroupNames& names);

}   // namespace compiler
