// Addresses of outside objects, as scripts hand them to functions of C libraries.
//
// A script's `long` has 32 bits, and the objects of other modules may lie anywhere. So a script gets the address of a small object
// down here: it answers for the other one, and holds it. Scripts can release any number, and only what was given out is looked at.

#pragma once

#include "objmgr/values/cell.h"
#include "platform/com.h"

namespace ole {

uint32_t giveNativePointer(IUnknown* object);   // with one reference; 0 without memory
// Releases the one in the variable, which becomes 0. 0, or -1 for anything else.
int32_t releaseNativePointer(obThis* session, OT_REFPAK* variable);

}   // namespace ole
