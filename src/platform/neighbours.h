// Messages to other processes of the same person on this machine.
//
// Whoever wants to be called listens on a socket in a folder that only its user may open: `XDG_RUNTIME_DIR`, or the settings where
// there is none. Both ends make sure that the other process is the same user's. Names of processes that have ended are cleared away
// by the next caller.

#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/files/descriptor.h"
#include "platform/types.h"
#include "platform/wait.h"

namespace platform {

// A line to another process. One thread uses it at a time.
class Neighbour {
public:
    explicit Neighbour(Descriptor socket);
    ~Neighbour();
    Neighbour& operator=(Neighbour&&) = delete;

    bool send(const std::string& message);   // also a long one; false when the other one has gone
    std::optional<std::string> receive();    // the next message that has come whole
    bool hasGone() const { return hasGone_; }
    HANDLE arrival() const { return arrival_; }   // signalled when `receive` should be called

private:
    void takeIn();

    Descriptor socket_;
    HANDLE arrival_;
    std::string received_;
    bool hasGone_ = false;
};

// All that listen, but for this process.
std::vector<std::unique_ptr<Neighbour>> callNeighbours();

// Listens from now on, as long as the process runs. Each caller gets a thread of its own. Calls after the first do nothing.
void listenToNeighbours(void (*answer)(Neighbour& caller));

}   // namespace platform
