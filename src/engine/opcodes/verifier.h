// Checks the code of a routine before its first run, so that running it never has to: what a damaged file says must not
// make the system read or free what isn't there.
//
// The code is run once on a stack that has, in place of values, what is known of them: the type, where the value lies and
// whether it may be freed. `opcodes.def` tells for each opcode what it takes and leaves. A value whose type the code
// alone doesn't tell, such as a field of a class that isn't loaded, passes for anything.

#pragma once

#include "objmgr/classes/class_records.h"

struct obThis;

namespace opcode {

// False for a routine that must not run.
bool isSound(obThis* session, OB_GROUP& group, const ob_class_entry& entry, const ob_routine& routine);

}   // namespace opcode
