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
#include "velmorandine/inspection.h"

struct DBI_TRANS_BLOCK;
namespace context {
struct Provider;
}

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

// An application within a window of the host, which keeps what the last parameters receive and hands it back to the stop. Without a
// class no object is created; its window opens when that is asked for and *window is 0.
enum FN_PLUGIN_STATUS : int32_t {
    plugin_started = 0,
    plugin_without_memory = -1,
    plugin_without_session = -2,
    plugin_without_window = -3,   // these two still need the stop
    plugin_without_object = -4,
};
KZ_API int32_t FN_PluginStart(HMODULE instance, const char* application, const char* const* libraries,
                              int32_t libraryCount, int32_t opensWindow, int32_t width, int32_t height,
                              int32_t machineCode, obThis* parent, HWND parentWindow, const char* className,
                              const char* commandLine, STG_CONTEXT** context, obThis** session, ob_obinst** object,
                              HWND* window, context::Provider* internet /* may be null */);
KZ_API int32_t FN_PluginStop(obThis** session, STG_CONTEXT** context, ob_obinst** object, HWND* window);   // 0
KZ_API int32_t FN_PluginPollLoop(obThis* session);   // as `FN_RunMessageLoop`, and until the thread gets WM_USER

KZ_API void FN_TerminateHelperApps();   // ends all that `FN_RunHelperApp` has begun

// Run an application in a development session. 1 when it could be linked. The second also gives it a command line, and
// tells its exit code and whether it ran to its end.
KZ_API int32_t FN_RunApplication(obThis* session, HMODULE executable, const char* library, const char* application,
                                 void* icon, void* smallIcon, uint32_t flags);
KZ_API int32_t FN_RunApplicationChecked(obThis* session, const char* library, const char* application,
                                        const char* commandLine, int32_t* exitCode, int32_t* succeeded);
// Opens a window of the application in place of firing its open event, with that value for `FN_RtSuspend`. 1 when it opened, -1
// when it didn't, 0 when the application can't be linked.
KZ_API int32_t FN_RunWindow(obThis* session, HMODULE executable, const char* library, const char* application,
                            uint32_t flags, ob_group_class_id window, int32_t suspended);
// Shows a window that a painter tool works on, within the tool's own frame. 1, or 0 when it can't be.
struct FN_FORM {
    uint32_t unused;
    HWND reference;   // whose place it takes
    HWND activeWindow, sheetArea;
    uint32_t unused4;
    Near<DBI_TRANS_BLOCK> transaction;   // of "sqlca"
    uint32_t value;                      // kept with the window
    uint32_t unused7, unused8;
    Near<HMENU(struct WindowCreation* creation, HWND window, int32_t one, intptr_t value, int32_t zero)> callback;
    ob_group_class_id type;
};
static_assert(sizeof(FN_FORM) == 44);
KZ_API int32_t FN_RunForm(obThis* session, const FN_FORM* form);

// Runs an application from libraries of a folder, in a session of its own that stays until the process ends. Their names
// each end with a NUL, and an empty one comes after them; the first library has the application. 0 when it can't be loaded.
KZ_API int32_t FN_RunLibraries(const char* folder, const char* libraries, const char* application,
                               const char* commandLine, int32_t* exitCode, int32_t* succeeded);

// A debugger of the development environment runs an application's parts itself: the start only links the application and
// makes the session ready for it. 1 when it could be linked.
KZ_API int32_t FN_StartCorvaneDebug(obThis* session, HMODULE executable, const char* library, const char* application,
                                    void* icon, void* smallIcon, uint32_t flags, void* unused);
KZ_API int32_t FN_StopCorvaneDebug(obThis* session);   // 1

// ---- about windows that are open

// Those whose class has a global variable with an object; the second tells of their menus. The array is the caller's
// (`ob_free_memory`); null for none.
KZ_API OB_VAR_INFO* FN_RtWndInfo(obThis* session, uint32_t* count);
KZ_API OB_VAR_INFO* FN_RtMenuInfo(obThis* session, uint32_t* count);
KZ_API HACCEL FN_RtWndAccel(HWND window);   // 0 for another window, as the next one
KZ_API HMENU FN_RtWndMenu(HWND window);
// The line of help for the item that WM_MENUSELECT tells of with this word; null for none.
KZ_API const char* FN_RtWndMenuSelect(HWND window, uint32_t word, HMENU menu);
KZ_API void FN_RunSetHelperWindow(obThis* session, HWND window);   // the host's, to which the application belongs
KZ_API int32_t FN_GetDataStoreHWNDUsage();                         // 1: DataStores have windows of their own
