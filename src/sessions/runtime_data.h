// The window layer's record of a session: the state of the application that runs in it.
//
// `FN_Init` makes it and hangs it on the session (`window_data`), `FN_Uninit` ends it. Creating an application object
// sets the fields of a run anew, so an application that restarts begins like a new one.

#pragma once

#include "foundation/memory/storage.h"
#include "objmgr/values/cell.h"
#include "platform/types.h"

struct FN_FILEENTRY;

inline constexpr ob_class_hndl application_class = 16488;
inline constexpr uint32_t host_runs_executable = 2;   // of `flags`

struct FN_RUNTIME_DATA {
    int32_t showCommand;       // for the first window; -1 when the host gave none
    int32_t loopNesting;       // message loops within each other
    int32_t responseWindows;   // whose modal loops run
    int32_t restart;           // 1: a script asked for a new start
    int32_t isActive;          // 1 from the application object's creation to the session's end
    int32_t suspended;         // not 0: no event is fired
    int32_t isInProcess;       // 1: the host keeps the run time in its own process
    int32_t isPlugin;          // 1: its window lies within one of the host
    uint32_t startTick;        // of the application; secondary sessions have their top session's
    uint32_t flags;            // given by the host
    char* commandLine;         // the record's; null for none
    STG_CONTEXT* context;      // the session was created with
    HMODULE executable;        // of the application
    HMODULE hostInstance;
    HMODULE previousInstance;
    char** libraries;              // the deployed application's, with a null at the end; null in development
    Near<ob_obinst> application;   // registered with the object
    Near<ob_obinst> message;       // registered; what the running event was called with, and what it answers
    int32_t messageValue;          // what the last event was called with; a script may have written another one since
    int32_t eventText;             // the address of the text that a script has fired the running event with; 0 for none
    ob_group_class_id applicationClass;
    int32_t ddeTimeout;         // in milliseconds
    int32_t pendingLoopExits;   // each ends one message loop
    HWND activeWindow;          // the top-level window that last became active
    HWND eventWindow;           // the window for which a script runs: in its events, and in what was posted to it
    HWND interruptedWindow;     // the window in whose event a script runs, also while a posted one comes between
    HWND sheetArea;             // of the active frame
    HWND helperWindow;          // of the host that runs a helper application
    HICON icon, smallIcon;      // of the application
    HBRUSH pattern;             // every other pixel; there with the first window, but not in a host's process
    int32_t runsMenuPopup;      // while a menu's event runs before it opens
    uint32_t lastActivity;      // tick of what the person did last
    uint32_t idleInterval;      // in seconds, until the event Idle; 0 for none
    uint32_t idleTimer;         // its number
    FN_FILEENTRY* files;        // those that scripts opened, by number (sysfunc/files.h)
    uint32_t filePlaces;
};

KZ_API FN_RUNTIME_DATA* FN_Init(obThis* session, STG_CONTEXT* context, HMODULE executable, int32_t isInProcess);
KZ_API int32_t FN_Uninit(obThis* session);
