// Waiting for many sockets at once, by several threads.
//
// Each socket has a key, its user's own. When something has come, or the other side has ended, one thread gets the key, and the socket
// rests until it is armed again. So no two threads read it, and one that has nothing to say costs nothing.

#pragma once

#include <atomic>
#include <cstdint>

#include "platform/files/descriptor.h"

namespace platform {

class Readiness {
public:
    Readiness();

    bool isUsable() const { return sockets_ && timer_; }
    bool add(int socket, void* key);   // armed
    void arm(int socket, void* key);
    void rest(int socket, void* key);
    void remove(int socket);

    void* wait();   // for the next key; null when the time has come
    void setTimer(uint32_t milliseconds);

private:
    bool control(int operation, int socket, uint32_t events, void* key);

    Descriptor sockets_, timer_;
    // What a thread did before it armed a socket has happened for the one that gets the key. The kernel sees to that, but the rules of the
    // language, and tools that check them, know only this.
    std::atomic<uint32_t> handedOver_{0};
};

}   // namespace platform
