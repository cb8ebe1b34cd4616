// An error that no script of the session has caught, while it isn't known yet whether the application goes on: its SystemError event runs, or
// whoever has called the session is told. Until then what ends, such as a connection, doesn't commit what the error has left half done. When
// SystemError halts, that holds to the end of the run.

#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "objmgr/session/session_parts.h"

struct OpenInterruption {
    bool isOpen = false;
    const void* frame = nullptr;   // a clause there or further out may still take what a finally block throws instead
};

struct Wait {
    const void* frame;   // of the newest routine that waits
    uint32_t number;     // in the order of their beginning
};

struct Interruption : OpenInterruption {
    uint32_t count = 0;           // of all so far: what began in this one isn't half done
    bool hasHalted = false;       // SystemError: then it also holds for the shared objects, whose sessions end later
    const void* left = nullptr;   // the outermost routine that an error has left, until a script goes on or it is told
    std::vector<Wait> waiting;
    uint32_t waits = 0;   // of all so far

    void open(const void* leftFrame = nullptr) {
        count += !isOpen;
        frame = isOpen ? std::min(frame, leftFrame) : leftFrame;
        isOpen = true;
    }
    void restore(const OpenInterruption& before) { static_cast<OpenInterruption&>(*this) = before; }
};

// The routines that run now wait, and events come. What those throw is told, and reaches no try block of the routines that wait.
uint32_t beginWaiting(obThis* session);   // engine/loop/exceptions.cpp. The number
void endWaiting(obThis* session, uint32_t number);

// Rolls back what routines have begun on their own connections that an error has ended.
void abandonLeft(obThis* session);   // engine/loop/exceptions.cpp

class WaitingScripts {   // for the length of a block
public:
    explicit WaitingScripts(obThis* session) : session_(session), number_(beginWaiting(session)) {}
    ~WaitingScripts() { endWaiting(session_, number_); }
    WaitingScripts(const WaitingScripts&) = delete;
    WaitingScripts& operator=(const WaitingScripts&) = delete;

private:
    obThis* session_;
    uint32_t number_;
};

// For the length of a call whose errors go to the caller, who goes on with them.
class InterruptionWithin {
public:
    explicit InterruptionWithin(obThis* session)
        : session_(session),
          interruption_(partOf<Interruption>(session)),
          before_(interruption_),
          left_(std::exchange(interruption_.left, nullptr)) {}
    ~InterruptionWithin() {
        abandonLeft(session_);
        interruption_.left = left_;
        interruption_.restore(before_);
    }
    InterruptionWithin(const InterruptionWithin&) = delete;
    InterruptionWithin& operator=(const InterruptionWithin&) = delete;

private:
    obThis* session_;
    Interruption& interruption_;
    OpenInterruption before_;
    const void* left_;
};
