// Binds the code of a routine to the members of other libraries' classes as they are now (objmgr/classes/members.h): before its first
// run, when the numbers that the compiler has written are put right where another version of a library has others.

#pragma once

#include "objmgr/classes/class_records.h"

struct OB_MEMBER;
struct obThis;

namespace opcode {

// Loads the classes whose members the routine uses. One that isn't there is an error only where the code needs it. False when a member
// is missing, or has another type or other arguments than those that the code was compiled for: the routine must not run.
// `changed` is that member then.
bool bindMembers(obThis* session, OB_GROUP& group, const ob_routine& routine, const OB_MEMBER** changed = nullptr);

// Binds all routines of a group for good, before strangers' code is checked: routines share what names their members, and a forged one
// could change what another one was checked for.
void settleMembers(obThis* session, OB_GROUP& group);

}   // namespace opcode
