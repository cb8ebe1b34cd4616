// Addresses of outside objects, as scripts hand them to functions of C libraries.
//
// A script's `long` has 32 bits, and the objects of other modules may lie anywhere. So a script gets the address of a small object
// down here: it answers for the other one, and holds it. Scripts can release any number, and only what was given out is looked at.

#pragma once

#include "platform/com.h"

namespace ole {

uint32_t giveNativePointer(IUnknown* object);   // with one reference; 0 without memory
bool releaseNativePointer(uint32_t address);    // false for anything else

}   // namespace ole
