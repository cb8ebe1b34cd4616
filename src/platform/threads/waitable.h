// What a thread can wait for, and the one place where threads sleep.
//
// The thread that changes an object also ends the waits that this allows: it takes the object in the name
// of the sleeper, writes down the result and only then wakes it. So one signal goes to exactly one wait,
// nothing is lost between looking and sleeping, and a woken thread need not look again.
//
// One lock guards the state of all waitable objects. It makes a wait for several objects as simple as
// one for a single object, and is held for moments only: an object that is signalled already is taken,
// and one that nobody waits for is signalled, without a system call. An event does both without the lock.

#pragma once

#include <span>

#include "platform/handle_table.h"
#include "platform/lock.h"

namespace platform {

class Wait;

}   // namespace platform
struct pollfd;

namespace platform {

struct WaitLink {   // a wait's place in the ring of an object's waits
    WaitLink* next;
    WaitLink* previous;
    Wait* wait;
};

// Its operations are called with the lock held, but for `takeAtOnce`.
class Waitable : public Object {
public:
    static constexpr uint64_t never = ~uint64_t{0};

    virtual bool isSignalled() = 0;
    virtual void take() {}                            // uses the signal up
    virtual uint64_t dueAt() { return never; }        // the ticks at which it becomes signalled by itself
    virtual bool watches(pollfd*) { return false; }   // true, and filled in, for one that stands for a descriptor

    // Called without the lock: takes the signal when there is one and nobody else may have a claim to it.
    virtual bool takeAtOnce() { return false; }

protected:
    bool isWaitedFor() const { return waits_.next != &waits_; }

private:
    friend class Wait;
    friend class WaitLock;
    friend void wakeForClock();
    WaitLink waits_{&waits_, &waits_, nullptr};   // in the order in which they began
};

// Holds the lock. The threads whose waits end meanwhile are woken after it has been left.
class WaitLock {
public:
    WaitLock();
    void changed(Waitable& object);   // ends the waits that the object's new state allows

private:
    struct Ended {
        ~Ended();
        Wait* first = nullptr;
    };
    Ended ended_;   // destroyed, and so woken, after the lock has been left
    Locked lock_;
};

inline constexpr size_t maximum_wait_objects = 64;

// Waits for the first of the objects, or for `other`, which counts as the object after the last. Results are those of wait.h.
uint32_t waitFor(std::span<Waitable* const> objects, uint32_t milliseconds, Waitable* other = nullptr);

// The same for what handles stand for; WAIT_FAILED, with the error set, when one is no object to wait for.
uint32_t waitForHandles(std::span<const HANDLE> handles, uint32_t milliseconds, Waitable* other);

// The clock was moved: sleeping threads compute their time limits anew.
void wakeForClock();

}   // namespace platform
