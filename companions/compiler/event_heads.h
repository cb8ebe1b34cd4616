// Events that a class has already: whoever writes one may leave out its result and its arguments.
//
// `event find.Clicked ()` means the event Clicked of the button's class, which gives a long. The head gets what the class
// declares, or its ancestor, under the names that stand there.

#pragma once

#include "life_events.h"
#include "objmgr/classes/prototypes.h"

namespace compiler {

// Before the routines are declared; the types are.
void completeEvents(SourceFile& file, GroupNames& names, const std::vector<DeclaredType>& types);

Prototype eventOf(GroupNames& names, const OB_PROTO_NAME& event);   // as if it stood in the text

}   // namespace compiler
