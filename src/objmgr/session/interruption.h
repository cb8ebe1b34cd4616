// An error that no script of the session has caught, while it isn't known yet whether the application goes on: its SystemError event runs, or
// whoever has called the session is told. Until then what ends, such as a connection, doesn't commit what the error has left half done. When
// SystemError halts, that holds to the end of the run.

#pragma once

#include <algorithm>
#include <vector>

#include "objmgr/session/session_parts.h"

struct OpenInterruption {
    bool isOpen = false;
    const void* frame = nullptr;   // a clause there or further out may still take what a finally block throws instead
};

struct Interruption : OpenInterruption {
    uint32_t count = 0;       // of all so far: what began in this one isn't half done
    bool hasHalted = false;   // SystemError: then it also holds for the shared objects, whose sessions end later
    std::vector<const void*> waiting;   // frames: see below

    void open(const void* leftFrame = nullptr) {
        count += !isOpen;
        frame = isOpen ? std::min(frame, leftFrame) : leftFrame;
        isOpen = true;
    }
    void restore(const OpenInterruption& before) { static_cast<OpenInterruption&>(*this) = before; }
};

// The routines that run now wait, and events come. What those throw is told, and reaches no try block of the routines that wait.
void beginWaiting(obThis* session);   // engine/loop/exceptions.cpp
void endWaiting(obThis* session);

class WaitingScripts {   // for the length of a block
public:
    explicit WaitingScripts(obThis* session) : session_(session) { beginWaiting(session); }
    ~WaitingScripts() { endWaiting(session_); }
    WaitingScripts(const WaitingScripts&) = delete;
    WaitingScripts& operator=(const WaitingScripts&) = delete;

private:
    obThis* session_;
};

// For the length of a call whose errors go to the caller, who goes on with them.
class InterruptionWithin {
public:
    explicit InterruptionWithin(obThis* session)
        : interruption_(partOf<Interruption>(session)), before_(interruption_) {}
    ~InterruptionWithin() { interruption_.restore(before_); }
    InterruptionWithin(const InterruptionWithin&) = delete;
    InterruptionWithin& operator=(const InterruptionWithin&) = delete;

private:
    Interruption& interruption_;
    OpenInterruption before_;
};
