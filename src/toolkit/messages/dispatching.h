// Which message from its queue a thread handles, and texts that are posted with a message.
//
// A message has room for a number alone. A posted text is a copy whose address the message has; whoever takes the message from
// the queue and hands it over frees the copy afterwards. What is never taken goes with the process.

#pragma once

#include "toolkit/message.h"

namespace platform {

class Dispatching {
public:
    explicit Dispatching(const MSG& message);
    ~Dispatching();
    Dispatching(const Dispatching&) = delete;
    Dispatching& operator=(const Dispatching&) = delete;

private:
    const MSG* outer_;
    intptr_t value_;   // the message may be written over meanwhile
};

}   // namespace platform
