// What the loop does before each instruction while somebody watches: traces, breakpoints and steps.

#pragma once

#include "objmgr/session/session.h"

namespace debugging {

// Whether traces, an activity file or a debugger want to see each instruction of the routine that begins.
bool isWatched(const obThis* session);

void traceInstruction(obThis* session, const uint16_t* instruction, uint32_t offset);

// Stops for the debugger when there is a reason to. False when the debugger ends the routine.
bool passes(obThis* session, uint16_t opcode);

}   // namespace debugging
