// What the sources of `sockets.h` share.

#pragma once

#include <cstdint>

namespace sockets {

void setError(int error);   // the last error, from the host's number

// Until there is input (POLLIN) or room (POLLOUT), or the socket has ended. False, with the error set, after so long.
bool awaitSocket(int socket, short events, uint32_t milliseconds);

}   // namespace sockets
