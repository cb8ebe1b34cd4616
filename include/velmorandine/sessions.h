// Running applications in a program of one's own.
//
// A session is all that one running application has. It is made in steps, so that a program can do something before the
// application begins, such as attach a debugger (debugger.h):
//
//     STG_CONTEXT* memory = kzstg_begin(0);
//     obThis* session = ob_mgr_init(sh_dbg_init(memory), memory);
//     rt_init(session, memory);
//     FN_Init(session, memory, nullptr, 1);
//     ob_set_liblist(session, libraries, libraryCount);                   // files from `kz build`; the first has the application
//     ob_open_typedef_group(session, "rari80.dll", "_typedef.grp", 0);    // the system classes
//     ob_set_default_appl(session, libraries[0], "bank");
//     FN_RunApplicationChecked(session, libraries[0], "bank", "", &exitCode, &succeeded);
//
// All of it runs within `os_call_near`: what scripts see must lie below 4 GB, and a program's own stack doesn't. A session is used
// on the thread that made it.

#pragma once

#include <cstdint>

#include "velmorandine/export.h"

struct obThis;
struct STG_CONTEXT;
struct SH_DBG;
struct FN_RUNTIME_DATA;
struct LoadedModule;

KZ_API int32_t os_call_near(void (*call)(void* argument), void* argument);   // 0 without memory: nothing was called

KZ_API STG_CONTEXT* kzstg_begin(
    uint32_t pageSize);   // memory for a session; null when there is none. 0 is the usual size
KZ_API int32_t kzstg_end(STG_CONTEXT* memory);
KZ_API SH_DBG* sh_dbg_init(STG_CONTEXT* memory);   // its developer trace, which is off

KZ_API obThis* ob_mgr_init(SH_DBG* trace, STG_CONTEXT* memory);   // null without memory
KZ_API obThis* rt_init(obThis* session, STG_CONTEXT* memory);
KZ_API FN_RUNTIME_DATA* FN_Init(obThis* session, STG_CONTEXT* memory, LoadedModule* executable, int32_t isInProcess);
KZ_API int32_t ob_set_liblist(obThis* session, const char* const* libraries, int32_t count);
KZ_API int32_t ob_open_typedef_group(obThis* session, const char* library, const char* entry,
                                     int32_t create);   // 1 when done
KZ_API void ob_set_default_appl(obThis* session, const char* library, const char* application);

// From the event Open until the last window closes. 1, or 0 when the application can't be linked.
KZ_API int32_t FN_RunApplicationChecked(obThis* session, const char* library, const char* application,
                                        const char* commandLine, int32_t* exitCode, int32_t* succeeded);

KZ_API int32_t FN_Uninit(obThis* session);
KZ_API void ob_mgr_terminate(obThis* session);   // before its memory ends
