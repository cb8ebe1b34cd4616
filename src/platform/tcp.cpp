// Addresses and connections of TCP.

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>

#include <cstdlib>
#include <cstring>
#include <memory>

#include "platform/clock.h"
#include "platform/silence.h"
#include "platform/socket_errors.h"
#include "platform/sockets.h"
#include "platform/thread.h"
#include "platform/wait.h"

using platform::Descriptor;

namespace sockets {

namespace {

// The address list of a name, which another thread may still be looking up when its asker has given up.
struct Lookup {
    // Copies the name, since the caller's text may be gone while the thread still looks it up.
    explicit Lookup(const char* name) : name(name) {}
    ~Lookup() {
        if (found) freeaddrinfo(found);
    }

    bool run(int flags) {
        addrinfo wanted{};
        // Without a socket type, getaddrinfo would list each address once for every type.
        wanted.ai_socktype = SOCK_STREAM;
        wanted.ai_flags = flags;
        return getaddrinfo(name.c_str(), nullptr, &wanted, &found) == 0;
    }

    const std::string name;
    addrinfo* found = nullptr;
};

// Takes over the heap-allocated share that `addressesOf` hands it, and gives it up at the end. The
// result, 1 or 0, becomes the thread's exit code. AI_ADDRCONFIG leaves out families for which the
// computer has no address; loopback doesn't count there, so a second try without it still finds
// names on a computer that is offline.
uint32_t lookUp(void* argument) {
    const std::unique_ptr<std::shared_ptr<Lookup>> lookup(static_cast<std::shared_ptr<Lookup>*>(argument));
    return (*lookup)->run(AI_ADDRCONFIG) || (*lookup)->run(0);
}

// A name server that doesn't answer takes longer than anybody wants to wait, and can't be interrupted. So names are looked up by a
// thread of their own. Null when there is no such host, or no answer in time.
std::shared_ptr<Lookup> addressesOf(const char* host, uint32_t milliseconds) {
    auto lookup = std::make_shared<Lookup>(host);
    // An address in digits needs no name server, hence no thread and no waiting. That is why
    // `listenAt` can pass 0 milliseconds for its own addresses.
    if (lookup->run(AI_NUMERICHOST)) return lookup;
    auto given = std::make_unique<std::shared_ptr<Lookup>>(lookup);
    const HANDLE thread = platform::beginThread(lookUp, given.get());
    if (!thread) return nullptr;
    // From here on the thread owns this share. Had it not begun, `given` would have freed it.
    given.release();
    uint32_t hasFound = 0;
    // The list is read only after the thread has ended. On a timeout `hasFound` stays 0 and null
    // is returned; the thread keeps its share, and the list is freed with the last one.
    if (WaitForSingleObject(thread, milliseconds) == WAIT_OBJECT_0) GetExitCodeThread(thread, &hasFound);
    CloseHandle(thread);
    return hasFound == 1 ? lookup : nullptr;
}

struct Address {
    // Lookups ask for no service, so the port is filled in here, in network byte order. It has a
    // different type to go through in each family.
    Address(const addrinfo& found, uint16_t port) : size(found.ai_addrlen) {
        std::memcpy(&storage, found.ai_addr, size);
        if (storage.ss_family == AF_INET6)
            reinterpret_cast<sockaddr_in6&>(storage).sin6_port = htons(port);
        else
            reinterpret_cast<sockaddr_in&>(storage).sin_port = htons(port);
    }
    const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&storage); }

    sockaddr_storage storage{};
    socklen_t size;
};

// Not blocking, so that `connect` returns at once and `awaitSocket` can limit the wait.
Descriptor newSocket(int family) {
    return Descriptor(socket(family, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
}

bool setOption(int socket, int level, int option, int value) {
    return setsockopt(socket, level, option, &value, sizeof value) == 0;
}

Descriptor connectOnce(const Address& address, uint32_t milliseconds) {
    Descriptor line = newSocket(address.storage.ss_family);
    if (!line) {
        setError(errno);
        return line;
    }
    if (connect(*line, address.get(), address.size) == 0) return line;
    int error = errno;
    if (error == EINPROGRESS) {
        // The socket becomes writable when the attempt has ended, well or badly; SO_ERROR then
        // tells which. On a timeout `awaitSocket` has set the error already.
        if (!awaitSocket(*line, POLLOUT, milliseconds)) return Descriptor();
        socklen_t size = sizeof error;
        if (getsockopt(*line, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0) return line;
    }
    setError(error);
    return Descriptor();
}

// Binds, and listens. Port and address must be free: but for connections of a former listener, which may still be ending.
Descriptor listenAtOne(const Address& address, bool isForBothFamilies) {
    Descriptor door = newSocket(address.storage.ss_family);
    // Both options must be set before `bind` to have an effect on it. The chain stops at the first
    // call that fails, so `errno` below is that call's.
    if (door && setOption(*door, SOL_SOCKET, SO_REUSEADDR, 1) &&
        (address.storage.ss_family != AF_INET6 || setOption(*door, IPPROTO_IPV6, IPV6_V6ONLY, !isForBothFamilies)) &&
        bind(*door, address.get(), address.size) == 0 && listen(*door, SOMAXCONN) == 0) {
        noticeSilence(*door);   // accepted sockets take it over
        return door;
    }
    setError(errno);
    return Descriptor();
}

bool isOfOtherNetwork(uint32_t error) {   // such as IPv6 on a computer that has none
    return error == 10047 || error == 10049;
}

}   // namespace

uint16_t portOf(const char* service) {
    char* end;
    const unsigned long number = std::strtoul(service, &end, 10);
    // Digits to the end are a number: "80" gives 80, "70000" gives 0. Anything else, such as
    // "80x", is looked up as a service.
    if (end != service && !*end) return number <= UINT16_MAX ? static_cast<uint16_t>(number) : 0;
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_socktype = SOCK_STREAM;
    // Only IPv4 is asked for, so the result can be read as a `sockaddr_in` below.
    wanted.ai_family = AF_INET;
    if (getaddrinfo(nullptr, service, &wanted, &found) != 0) return 0;
    const uint16_t port = ntohs(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_port);
    freeaddrinfo(found);
    return port;
}

Descriptor connectTo(const char* host, uint16_t port, int32_t attempts, uint32_t milliseconds) {
    // One deadline covers the lookup and all rounds. Of 5000 milliseconds, a lookup of 2000 and a
    // refusal after 500 leave 2500 for the next address. A silent address may use up all that is
    // left.
    const uint64_t until = GetTickCount64() + milliseconds;
    const auto addresses = addressesOf(host, milliseconds);
    if (!addresses) {
        SetLastError(error_unknown_host);
        return Descriptor();
    }
    for (; attempts > 0; --attempts) {
        bool hasRefused = false;
        for (const addrinfo* found = addresses->found; found; found = found->ai_next) {
            const uint64_t now = GetTickCount64();
            if (now >= until) {
                SetLastError(error_timed_out);
                return Descriptor();
            }
            Descriptor line = connectOnce(Address(*found, port), static_cast<uint32_t>(until - now));
            if (line) {
                noticeSilence(*line);
                return line;
            }
            hasRefused |= GetLastError() == error_refused;
        }
        // Another round follows only if at least one address refused. Otherwise the error of the
        // last address stands.
        if (!hasRefused) return Descriptor();
        SetLastError(error_refused);   // says more than what another address answered
    }
    return Descriptor();
}

std::vector<Descriptor> listenAt(Reach reach, const char* host, uint16_t port) {
    std::vector<Descriptor> doors;
    if (reach == Reach::everywhere) {
        sockaddr_in6 six{};
        sockaddr_in four{};
        six.sin6_family = AF_INET6;   // the address of zeros is any
        four.sin_family = AF_INET;
        addrinfo any{};
        any.ai_addr = reinterpret_cast<sockaddr*>(&six);
        any.ai_addrlen = sizeof six;
        // One IPv6 socket takes IPv4 callers as well. A socket for IPv4 alone is tried only when
        // IPv6 is lacking; a port in use, for instance, is final.
        Descriptor door = listenAtOne(Address(any, port), true);
        if (!door && isOfOtherNetwork(GetLastError())) {
            any.ai_addr = reinterpret_cast<sockaddr*>(&four);
            any.ai_addrlen = sizeof four;
            door = listenAtOne(Address(any, port), false);
        }
        if (door) doors.push_back(std::move(door));
        return doors;
    }
    std::vector<std::shared_ptr<Lookup>> lookups;
    if (reach == Reach::host) {
        lookups.push_back(addressesOf(host, 10000));
    } else {
        for (const char* own : {"127.0.0.1", "::1"}) lookups.push_back(addressesOf(own, 0));
    }
    for (const auto& lookup : lookups) {
        if (!lookup) {
            SetLastError(error_unknown_host);
            return {};
        }
        for (const addrinfo* found = lookup->found; found; found = found->ai_next) {
            Descriptor door = listenAtOne(Address(*found, port), false);
            if (door)
                doors.push_back(std::move(door));
            else if (!isOfOtherNetwork(GetLastError()))
                return {};
        }
    }
    return doors;
}

bool sendAtOnce(int socket) {
    // This turns off Nagle's algorithm, which holds small data back while earlier data is
    // unacknowledged.
    if (setOption(socket, IPPROTO_TCP, TCP_NODELAY, 1)) return true;
    setError(errno);
    return false;
}

}   // namespace sockets
