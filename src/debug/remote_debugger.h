// Debugging scripts that run in an application server: a module of its own, "kzscr80.dll", knows the way there.
//
// It is loaded when it is first needed. Scripts choose the server and the components through it, and while the session is marked
// (`rt_set_remote_debug`), it also hears of breakpoints and watchpoints. Without the module all of that fails.

#pragma once

#include "velmorandine/debugger.h"

namespace remote_debugger {

bool setBreakpoint(obThis* session, RT_DEBUG_LOCATION* location);   // whether the server has taken it
bool clearBreakpoint(obThis* session, RT_DEBUG_LOCATION* location);
void setWatchpoint(OB_VAR_INFO* variable, int32_t id, int32_t extra);
void clearWatchpoint(int32_t id);

}   // namespace remote_debugger

// ---- for scripts, which declare them as native functions of this library

KZ_API int32_t rt_corvanedebugsetup(obThis* session, int32_t argumentCount);
KZ_API int32_t rt_setselectedcomponents(obThis* session, int32_t argumentCount);
KZ_API int32_t rt_corvanedebugrelease(obThis* session, int32_t argumentCount);

// ---- a breakpoint by names, as the development environment and the server exchange it

// 0, or E_FAIL when no library of the session has such an entry, or the entry no such class.
KZ_API int32_t rt_translateStringToBreak(obThis* session, const char* className, const char* entry, ob_vtable_id row,
                                         uint32_t line, int32_t serial, RT_DEBUG_LOCATION* location);
// The texts are the session's.
KZ_API int32_t rt_translateBreakToString(obThis* session, const RT_DEBUG_LOCATION* location, const char** className,
                                         const char** entry, uint16_t* row, uint32_t* line, int32_t* serial);
