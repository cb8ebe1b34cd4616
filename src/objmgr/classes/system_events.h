// The system events: the kinds of messages for which a script can declare an event.
//
// Each has a name that begins with "kzm_" and a token, a number that is stored in libraries. Names are found in any
// case. A system event brings the arguments with which it is fired.

#pragma once

#include "foundation/export.h"

#include <cstdint>

KZ_API int32_t FN_SysEvtSrch(const char* name);     // the token, or -1
KZ_API const char* FN_SysEvtName(uint16_t token);   // null for a number that is no event's
KZ_API uint32_t FN_SysEvtPattern(uint16_t token);   // how its arguments are filled; 0 without any
KZ_API uint32_t FN_SysEvtCount();
KZ_API const char* FN_SysEvtNameSorted(uint32_t row);   // in the order of their names; null after the last
// With argument -1 the number of arguments and the type of the result; else one argument, counted from 0. Returns 1.
// What is no event, or no argument of it, has no arguments and the type 0.
KZ_API int32_t FN_LookupEventDecl(int32_t token, int32_t* count, int32_t* type, int32_t* byReference, const char** name,
                                  int32_t argument);
