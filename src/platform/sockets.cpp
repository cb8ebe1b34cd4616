// Sockets of both kinds: what is sent and received, accepted and ended. `tcp.cpp` and `local_sockets.cpp` have the rest.

#include "platform/sockets.h"

#include <netdb.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include "platform/clock.h"
#include "platform/files/host_file.h"
#include "platform/socket_errors.h"
#include "platform/types.h"

using platform::Descriptor;

namespace sockets {

// The first pair with the host's number decides. Several share a result: EPIPE gives 10054 as
// ECONNRESET does, and ENOMEM gives 10055 as ENOBUFS does, so callers test one number for such a
// group.
void setError(int error) {
    static constexpr struct {
        int host;
        uint32_t number;
    } numbers[] = {
        {EINTR, 10004},           {EFAULT, 10014},        {EINVAL, 10022},       {EWOULDBLOCK, 10035},
        {EINPROGRESS, 10036},     {EALREADY, 10037},      {ENOTSOCK, 10038},     {EDESTADDRREQ, 10039},
        {EMSGSIZE, 10040},        {EPROTOTYPE, 10041},    {ENOPROTOOPT, 10042},  {EPROTONOSUPPORT, 10043},
        {ESOCKTNOSUPPORT, 10044}, {EOPNOTSUPP, 10045},    {EPFNOSUPPORT, 10046}, {EAFNOSUPPORT, 10047},
        {EADDRINUSE, 10048},      {EADDRNOTAVAIL, 10049}, {ENETDOWN, 10050},     {ENETUNREACH, 10051},
        {ENETRESET, 10052},       {ECONNABORTED, 10053},  {ECONNRESET, 10054},   {ENOBUFS, 10055},
        {EISCONN, 10056},         {ENOTCONN, 10057},      {ESHUTDOWN, 10058},    {ETOOMANYREFS, 10059},
        {ETIMEDOUT, 10060},       {ECONNREFUSED, 10061},  {ELOOP, 10062},        {ENAMETOOLONG, 10063},
        {EHOSTDOWN, 10064},       {EHOSTUNREACH, 10065},  {ENOTEMPTY, 10066},    {EUSERS, 10068},
        {EDQUOT, 10069},          {ESTALE, 10070},        {EREMOTE, 10071},      {EPIPE, 10054},
        {ENOMEM, 10055},          {EACCES, 10013},        {EPERM, 10013},        {EMFILE, 10024},
        {ENFILE, 10024},
    };
    for (const auto& known : numbers)
        if (known.host == error) return SetLastError(known.number);
    // A number that the table lacks is passed on unchanged.
    SetLastError(static_cast<uint32_t>(error));
}

// True doesn't promise success: poll also reports a socket that has failed or hung up, and the
// caller's next call on it learns which.
bool awaitSocket(int socket, short events, uint32_t milliseconds) {
    pollfd awaited{socket, events, 0};
    const uint64_t until = GetTickCount64() + milliseconds;
    // `until` is fixed before the loop, so signals don't lengthen the wait: of 1000 milliseconds,
    // a signal after 300 leaves 700 for the next poll. When the time is up, poll gets 0 and still
    // looks once.
    for (uint64_t now = until - milliseconds;; now = GetTickCount64()) {
        const int ready = poll(&awaited, 1, now < until ? static_cast<int>(until - now) : 0);
        if (ready > 0) return true;
        if (ready == 0 || errno != EINTR) break;
    }
    SetLastError(error_timed_out);
    return false;
}

Descriptor accept(int listener) {
    for (;;) {
        // Accepted sockets don't inherit these flags from the listener on Linux, so they are asked
        // for here.
        Descriptor caller(accept4(listener, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
        // One that has gone again, or whose network has: the next one is as good.
        if (caller || (errno != EINTR && errno != ECONNABORTED && errno != EPROTO && errno != ENETDOWN &&
                       errno != EHOSTDOWN && errno != EHOSTUNREACH && errno != ENETUNREACH && errno != ENONET)) {
            if (!caller) setError(errno);
            return caller;
        }
    }
}

bool isShortOfDescriptors() {
    // 10024 stands for EMFILE and ENFILE, 10055 for ENOBUFS and ENOMEM; see `setError`.
    return GetLastError() == 10024 || GetLastError() == 10055;
}

ptrdiff_t receive(int socket, void* to, size_t size) {
    const ssize_t count = platform::uninterrupted([&] { return recv(socket, to, size, MSG_DONTWAIT); });
    if (count >= 0) return count;
    // Nothing to read is no failure, so the last error stays as it was.
    if (errno == EAGAIN) return nothing_yet;
    setError(errno);
    return failed;
}

// The time limit begins anew at each wait, so a reader that keeps taking a little may hold the
// caller longer in all. After false, a part may already have gone out.
bool send(int socket, Piece first, Piece second, uint32_t milliseconds) {
    iovec pieces[] = {{const_cast<void*>(first.data), first.size}, {const_cast<void*>(second.data), second.size}};
    for (size_t at = 0; at < 2;) {
        msghdr message{};
        message.msg_iov = pieces + at;
        message.msg_iovlen = 2 - at;
        // Without MSG_NOSIGNAL, writing to a connection that the other side has closed raises
        // SIGPIPE, which by default ends the process.
        const ssize_t count = sendmsg(socket, &message, MSG_DONTWAIT | MSG_NOSIGNAL);
        if (count < 0) {
            if (errno == EINTR || (errno == EAGAIN && awaitSocket(socket, POLLOUT, milliseconds))) continue;
            if (errno != EAGAIN) setError(errno);
            return false;
        }
        size_t sent = static_cast<size_t>(count);
        // The system may take less than was offered. With pieces of 10 and 100 bytes and 30 sent,
        // the first is done, `at` becomes 1, and the second goes on 20 bytes further with 80 left.
        // Empty pieces are passed over here, too.
        for (; at < 2 && sent >= pieces[at].iov_len; ++at) sent -= pieces[at].iov_len;
        if (at == 2) break;
        pieces[at].iov_base = static_cast<char*>(pieces[at].iov_base) + sent;
        pieces[at].iov_len -= sent;
    }
    return true;
}

void shutDown(int socket) {
    // The descriptor stays open, so its number can't go to another file while other threads still
    // use it.
    shutdown(socket, SHUT_RDWR);
}

std::string peerOf(int socket) {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    if (getpeername(socket, reinterpret_cast<sockaddr*>(&address), &size) != 0) return {};
    if (address.ss_family == AF_UNIX) {
        ucred process{};
        size = sizeof process;
        const bool isKnown = getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &process, &size) == 0;
        return isKnown ? "process " + std::to_string(process.pid) : "";
    }
    char host[NI_MAXHOST], port[NI_MAXSERV];
    // Numeric only: a name would have to be asked for over the network.
    if (getnameinfo(reinterpret_cast<sockaddr*>(&address), size, host, sizeof host, port, sizeof port,
                    NI_NUMERICHOST | NI_NUMERICSERV) != 0)
        return {};
    const std::string plain = std::string(host).starts_with("::ffff:") ? host + 7 : host;   // IPv4 at a door for both
    // An IPv6 address has colons of its own, so brackets set the port apart: "[::1]:80".
    return (plain.find(':') == std::string::npos ? plain : "[" + plain + "]") + ":" + port;
}

void allowManySockets() {
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur == limit.rlim_max) return;
    // Raising the soft limit up to the hard one needs no privilege. If it fails, the old limit
    // stays.
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
}

}   // namespace sockets
