// The entry points through which hosts run applications.
//
// An application's executable calls `FN_RunExecutable` once and gets back the exit code when the application has
// ended. Hosts that keep the run time in their own process create and destroy sessions instead.

#pragma once

#include "foundation/memory/storage.h"
#include "objmgr/upper_layers.h"
#include "platform/com.h"
#include "platform/types.h"
#include "sessions/runtime_data.h"

struct FN_EXECUTABLE {   // what an executable tells about its start
    HMODULE instance;
    HMODULE previousInstance;
    const char* commandLine;   // after the program's name
    int32_t showCommand;
    const char* iconName;   // or a number
    int32_t machineCode;    // 1: the application's routines are native code
};

// The long parameter of the Message object after the close event; 0 when the application can't be loaded.
KZ_API int32_t FN_RunExecutable(HMODULE instance, HMODULE previousInstance, const char* commandLine,
                                int32_t showCommand, const char* iconName, int32_t machineCode);
KZ_API int32_t FN_RunExecutableEx(const FN_EXECUTABLE* executable);
// The same, and tells whether the application ran to its end: not when it could not be loaded, or an error that nobody
// caught ended it.
KZ_API int32_t FN_RunExecutableChecked(const FN_EXECUTABLE* executable, int32_t* succeeded);

// `FN_RuntimeCreate` and `FN_RuntimeDestroy`, in objmgr/upper_layers.h, without a window layer and an application object.
KZ_API obThis* FN_RuntimeCreateMinimum(HMODULE instance, const char* application, const char* const* libraries,
                                       int32_t libraryCount, STG_CONTEXT* context, int32_t machineCode, obThis* parent,
                                       int32_t* status);
KZ_API int32_t FN_RuntimeDestroyMinimum(obThis* session);
// A secondary session of a running one. 0 or E_FAIL.
KZ_API HRESULT FN_RuntimeCreateChild(obThis* parent, obThis** out);

KZ_API int32_t FN_PluginPollLoop(obThis* session);   // as `FN_RunMessageLoop`, and until the thread gets WM_USER

KZ_API void FN_TerminateHelperApps();   // ends all that `FN_RunHelperApp` has begun

// Run an application in a development session. 1 when it could be linked. The second also gives it a command line, and
// tells its exit code and whether it ran to its end.
KZ_API int32_t FN_RunApplication(obThis* session, HMODULE executable, const char* library, const char* application,
                                 void* icon, void* smallIcon, uint32_t flags);
KZ_API int32_t FN_RunApplicationChecked(obThis* session, const char* library, const char* application,
                                        const char* commandLine, int32_t* exitCode, int32_t* succeeded);
// Runs an application from libraries of a folder, in a session of its own that stays until the process ends. Their names
// each end with a NUL, and an empty one comes after them; the first library has the application. 0 when it can't be loaded.
KZ_API int32_t FN_RunLibraries(const char* folder, const char* libraries, const char* application,
                               const char* commandLine, int32_t* exitCode, int32_t* succeeded);

// A debugger of the development environment runs an application's parts itself: the start only links the application and
// makes the session ready for it. 1 when it could be linked.
KZ_API int32_t FN_StartCorvaneDebug(obThis* session, HMODULE executable, const char* library, const char* application,
                                    void* icon, void* smallIcon, uint32_t flags, void* unused);
KZ_API int32_t FN_StopCorvaneDebug(obThis* session);   // 1
