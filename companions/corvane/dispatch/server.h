// The server's process, from its settings to its end. The program `corvane` runs it.
//
//     server.cpp            the settings, the port, the end
//     users.h               who may log in, and with which roles
//     client.h              what there is for each client, until it is done or has vanished
//     session_manager.cpp   what a client meets: the login, and looking up a component
//     component_object.cpp  a component as its client has it
//     definition.h          the instances of a component, and those that wait for their next client
//     current_call.h        what a component learns of the call that it works for
//     transactions.h        the transaction of a call
//
// Calls come on any thread, several at a time, and a component may run any script: so no lock is held over one. What fails goes back to the
// client as an exception.

#pragma once

#include <cstdint>

#include "velmorandine/export.h"

enum ServerEnd : int32_t { ended_as_asked = 0, ended_by_fault = 1, ended_to_restart = 2 };

// Serves until the process is asked to end. Returns one of the above, which is the process's exit code.
KZ_API int32_t CorvServer_run();
