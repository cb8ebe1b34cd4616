// Functions for linked programs exist twice: a window's own form of one talks on behalf of that window.

#pragma once

#include <utility>

#include "sessions/runtime_data.h"
#include "toolkit/message.h"
#include "window/called_control.h"

namespace dde {

class OnBehalfOf {
public:
    explicit OnBehalfOf(obThis* session) : session_(session) {
        const CalledControl control(session);
        if (!control.isOpen() || !session->window_data) return;
        isOther_ = true;
        outer_ = std::exchange(session->window_data->eventWindow, control.window());
    }
    ~OnBehalfOf() {
        if (isOther_ && session_->window_data) session_->window_data->eventWindow = outer_;
    }
    OnBehalfOf(const OnBehalfOf&) = delete;
    OnBehalfOf& operator=(const OnBehalfOf&) = delete;

private:
    obThis* session_;
    HWND outer_ = 0;
    bool isOther_ = false;
};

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

#define WINDOW_FORM(name, function)            \
    SYSTEM_FUNCTION(name) {                    \
        const dde::OnBehalfOf window(session); \
        return function(session, count);       \
    }
