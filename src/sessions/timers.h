// Timing objects: a script starts one, and its Timer event fires until it is stopped.
//
// All running ones of the process stand in one list, which finds the object for a timer of the operating system. The
// list holds them as external places, so a destroyed object leaves a null there, and the next tick drops it. The lock
// of the list is never held while an event runs: a script may start and stop timers in it.
//
// A timer fires on the thread that started it, while that thread dispatches messages.

#pragma once

#include "objmgr/values/cell.h"
#include "platform/com.h"
#include "platform/types.h"

// System functions of the timing class (OB_NATIVE_FUNC). The result is 1, or -1 for an object that is already running
// or not running, and for an interval that isn't above 0 or has more than 4,294,967,295 milliseconds.
KZ_API int32_t timer_Start(obThis* session, int32_t argumentCount);   // seconds
KZ_API int32_t timer_Stop(obThis* session, int32_t argumentCount);

struct ob_timer_object_mgr;
KZ_API HRESULT ob_get_timer_object_mgr(ob_timer_object_mgr** out);   // made on first use
KZ_API void obTimerProc(HWND window, uint32_t message, uint32_t timer, uint32_t time);

inline namespace sessions {

void forgetTimers(obThis* session);      // which ends: its thread dispatches no more messages
void endUnheldTimers(obThis* session);   // those that only tick: nobody else holds them

}   // namespace sessions
