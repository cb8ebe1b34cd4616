// An error that no script of the session has caught, while it isn't known yet whether the application goes on: its SystemError event runs, or
// whoever has called the session is told. Until then what ends, such as a connection, doesn't commit what the error has left half done. When
// SystemError halts, that holds to the end of the run.

#pragma once

#include <utility>
#include <vector>

#include "objmgr/session/session_parts.h"

struct Interruption {
    bool isOpen = false;
    uint32_t count = 0;       // of all so far: what began in this one isn't half done
    bool hasHalted = false;   // SystemError: then it also holds for the shared objects, whose sessions end later
    std::vector<const void*> waiting;   // frames: see below

    bool open() {   // whether it was
        count += !isOpen;
        return std::exchange(isOpen, true);
    }
};

// The routines that run now wait, and events come. What those throw is told, and reaches no try block of the routines that wait.
void beginWaiting(obThis* session);   // engine/loop/exceptions.cpp
void endWaiting(obThis* session);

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
