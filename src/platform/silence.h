// A computer that vanishes from the network says nothing: whoever waits for an answer would wait for ever.

#pragma once

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

namespace sockets {

// Its silence ends the connection within a minute, whether something is on its way to it or not.
inline void noticeSilence(int socket) {
    constexpr int options[][3] = {{SOL_SOCKET, SO_KEEPALIVE, 1},
                                  {IPPROTO_TCP, TCP_KEEPIDLE, 20},
                                  {IPPROTO_TCP, TCP_KEEPINTVL, 10},
                                  {IPPROTO_TCP, TCP_KEEPCNT, 3},
                                  {IPPROTO_TCP, TCP_USER_TIMEOUT, 45000}};
    for (const auto& [level, option, value] : options) setsockopt(socket, level, option, &value, sizeof value);
}

}   // namespace sockets
