// Instances of the native interface, and what their session tells them while a routine runs.

#pragma once

#include <string>

#include "native/cells.h"

namespace native {

// The calls that a session's instances have in progress, one within the other. An error that no script catches is told to the
// newest one, whose call then fails.
struct RunningCall {
    explicit RunningCall(obThis* session);
    ~RunningCall();
    RunningCall(const RunningCall&) = delete;
    RunningCall& operator=(const RunningCall&) = delete;

    obThis* const session;
    RunningCall* const outer;
    bool failed = false;
    int32_t number = 0;
    std::string text;
};

// The session's error hook: remembers the error, shows nothing, and goes on.
int32_t tellRunningCall(RT_ERROR_STRUCT* error, int32_t* shows, int32_t* action);

void raiseErrorInfo(const std::string& text, int32_t number);   // for `KZUtil_GetErrorInfo`

int32_t wrapInstance(const Place& place, ob_obinst* instance, IKZIInstance** out);

}   // namespace native
