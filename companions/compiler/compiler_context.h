// What the compiler keeps of a session: the messages of its last runs.
//
// The session's record points at it. Messages stay until a tool has shown them and discards them.

#pragma once

#include "diagnostics.h"
#include "objmgr/groups/compiler_library.h"

struct CompilerContext {
    obThis* session;
    compiler::Diagnostics diagnostics;
};
