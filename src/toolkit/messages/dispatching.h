// Which message from its queue a thread handles, who else has to know of that, and texts that are posted with a message.
//
// A message has room for a number alone. A posted text is a copy whose address the message has; whoever takes the message from
// the queue and hands it over frees the copy afterwards. What is never taken goes with the process.

#pragma once

#include "toolkit/message.h"

namespace platform {

// A thread asks for messages, or handles one: what runs now is no part of what it was doing. Whoever runs scripts sets both
// functions; the first one gives what the second one gets, or null for none.
inline void* (*beginEvents)() = nullptr;
inline void (*endEvents)(void* begun) = nullptr;
// Does what scripts have posted, unless one runs now, which has posted it for later. What a person does waits for its end.
inline void (*finishPosted)() = [] {};
class EventsFromOutside {
public:
    explicit EventsFromOutside(bool areFromOutside = true)
        : begun_(areFromOutside && beginEvents ? beginEvents() : nullptr) {}
    ~EventsFromOutside() {
        if (begun_) endEvents(begun_);
    }
    EventsFromOutside& operator=(EventsFromOutside&&) = delete;

private:
    void* begun_;
};

// Why scripts run now.
enum class Cause : uint8_t {
    person,      // somebody has done something here
    call_back,   // he has, and what his script has called calls back before it answers
    outside      // a timer, or what another program wants: `isUnprompted`
};
__attribute__((visibility("default"))) Cause cause();

class __attribute__((visibility("default"))) Unprompted {   // while it is there, `cause` has this answer
public:
    explicit Unprompted(Cause cause);
    explicit Unprompted(bool isUnprompted) : Unprompted(isUnprompted ? Cause::outside : Cause::person) {}
    ~Unprompted();
    Unprompted& operator=(Unprompted&&) = delete;

private:
    Cause outer_;
};

class Dispatching {
public:
    explicit Dispatching(const MSG& message);
    ~Dispatching();
    Dispatching& operator=(Dispatching&&) = delete;

private:
    EventsFromOutside events_;
    Unprompted isUnprompted_;
    const MSG* outer_;
    intptr_t value_;   // the message may be written over meanwhile
};

}   // namespace platform
