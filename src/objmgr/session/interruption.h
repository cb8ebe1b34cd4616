// An error that no script of the session has caught, while it isn't known yet whether the application goes on: its SystemError event runs, or
// whoever has called the session is told. Until then what ends, such as a connection, doesn't commit what the error has left half done. When
// SystemError halts, that holds to the end of the run.

#pragma once

#include "objmgr/session/session_parts.h"

struct Interruption {
    bool isOpen = false;
    bool hasHalted = false;   // SystemError: then it also holds for the shared objects, whose sessions end later
};

// For the length of a call whose errors go to the caller, who goes on with them.
class InterruptionWithin {
public:
    explicit InterruptionWithin(obThis* session)
        : interruption_(partOf<Interruption>(session)), wasOpen_(interruption_.isOpen) {}
    ~InterruptionWithin() { interruption_.isOpen = wasOpen_; }
    InterruptionWithin(const InterruptionWithin&) = delete;
    InterruptionWithin& operator=(const InterruptionWithin&) = delete;

private:
    Interruption& interruption_;
    bool wasOpen_;
};
