// Functions for linked programs exist twice: a window's own form of one talks on behalf of that window.

#pragma once

#include "objmgr/handlers/call.h"
#include "objmgr/upper_layers.h"

namespace dde {

// The results that these functions share, beside 1 for success.
enum Result : int32_t {
    not_done = -1,    // nobody serves it, or there is nothing to be done
    refused = -2,     // or not answered in time
    not_ended = -3,   // the partner hasn't confirmed the end of the conversation
    null_given = -9,
    without_window = -10,
};

inline int32_t giveNullGiven(obThis* session) {
    return sysfunc::giveInteger(session, null_given, true);
}

}   // namespace dde

#define WINDOW_FORM(name, function)                                                         \
    SYSTEM_FUNCTION(name) {                                                                 \
        const upper_layers::WindowOfPosted window(session, sysfunc::calledObject(session)); \
        return function(session, count);                                                    \
    }
