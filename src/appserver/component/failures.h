// What follows when a component fails: a line in the server's log, a vote against its transaction, and what the administrator has
// chosen for failures that should never happen.
//
//     KZRollbackOnRTError   "no": a run-time error of a script doesn't vote
//     KZOnFatalError        "continue", "restart" or "shutdown": what becomes of the server's process
//
// Both are read from the environment once.

#pragma once

#include <atomic>

#include "appserver/component/component.h"

namespace corvane {

void handleRuntimeError();   // of a script
void handleFatalError();     // of the run time itself. May end the process

// The environment has a variable CORV_LOGFILE: then what components do is logged, too, and not only what goes wrong. Each new
// instance looks at it: asking the environment makes threads wait for each other.
inline std::atomic<bool> isTracing = false;
void lookForTracing();

}   // namespace corvane
