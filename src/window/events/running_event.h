// What surrounds an event while its script runs: for code that fires events.

#pragma once

#include <initializer_list>
#include <utility>

#include "objmgr/session/session.h"
#include "platform/types.h"
#include "window/descriptor.h"

namespace running_event {

// The session knows in whose window a script runs: that of the object, or the one around it.
class EventWindow {
public:
    EventWindow(obThis* session, ob_obinst* instance);
    ~EventWindow();
    EventWindow& operator=(EventWindow&&) = delete;

private:
    obThis* session_;
    const FN_CTLDATA* control_;   // only to know whether there was one
    HWND outer_ = 0, interrupted_ = 0;
};

// Nothing is collected before the caller is done with what the event has left.
class CountedCall {
public:
    explicit CountedCall(obThis* session) : session_(session) { ++session->active_calls; }
    ~CountedCall();
    CountedCall& operator=(CountedCall&&) = delete;

private:
    obThis* session_;
};

int32_t takeAnswer(obThis* session);   // of the event that has just run; 0 for none

void tellMessage(obThis* session, std::initializer_list<std::pair<system_classes::Message::Field, intptr_t>> fields);

}   // namespace running_event
