// Streams of bytes to other processes: over the network (TCP), or within this computer (local sockets).
//
// All sockets here return at once when there is nothing to receive. Sending waits for a slow reader, and connecting for the other
// side, but not for ever. A failure sets the last error to a socket error: these have the numbers and the names of `strings.def`.
//
// A socket that several threads use is closed when none of them needs it any more. Until then `shutDown` ends it: that wakes whoever
// waits for it, here and at the other side.

#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/files/descriptor.h"

namespace sockets {

inline constexpr uint32_t error_in_use = 10048, error_unreachable = 10051, error_too_long = 10040, error_reset = 10054,
                          error_timed_out = 10060, error_refused = 10061, error_unknown_host = 11001;

// ---- TCP

// A port's number, or the name of a service that has one. 0 when there is none.
uint16_t portOf(const char* service);

// To a name or an address. All addresses of a name are tried in turn, and when each has refused, all of them again, `attempts` times.
platform::Descriptor connectTo(const char* host, uint16_t port, int32_t attempts, uint32_t milliseconds);

// Where to listen: at all addresses of this computer, at those that only this computer reaches, or at those of a name.
enum class Reach { everywhere, this_computer, host };
// A socket for each address; empty when one of them can't be had.
std::vector<platform::Descriptor> listenAt(Reach reach, const char* host, uint16_t port);

// Small messages are sent at once, instead of waiting for more to say.
bool sendAtOnce(int socket);

// ---- within this computer. Who may open the folder may connect.

// The user's own, or the one that $VELMORANDINE_PIPES names: then its rights say who may connect and listen.
std::string localFolder();

// The socket gets its name when it listens: before that it would look like that of a process that has ended. Empty when it can't be had.
platform::Descriptor listenUnder(const std::string& folder, const std::string& name);
platform::Descriptor connectToLocal(const std::string& folder, const std::string& name, uint32_t milliseconds);

// A name that belongs to one listener at a time, in all processes.
class LocalListener {
public:
    LocalListener(const std::string& folder, const std::string& name);   // without a socket when the name can't be had
    ~LocalListener();
    LocalListener& operator=(LocalListener&&) = delete;

    platform::Descriptor& socket() { return socket_; }

private:
    platform::Descriptor folder_, lock_, socket_;
    const std::string name_;
    bool hasName_ = false;
};

// ---- both

platform::Descriptor accept(int listener);   // empty also when nobody calls
bool isShortOfDescriptors();                 // by the last error: it passes when others close theirs

// As many bytes as have come, at most `size`. 0 at the end.
inline constexpr ptrdiff_t nothing_yet = -1, failed = -2;
ptrdiff_t receive(int socket, void* to, size_t size);

struct Piece {
    const void* data;
    size_t size;
};
// All of both. Gives up when the other side takes nothing for so long.
bool send(int socket, Piece first, Piece second, uint32_t milliseconds);

void shutDown(int socket);

// The other side: its address and port, or the number of its process on this computer. Empty when it has gone.
std::string peerOf(int socket);

// As many sockets as the computer's administrator allows, instead of the 1024 that most programs begin with.
void allowManySockets();

}   // namespace sockets
