// What clients meet first: the session manager, which anybody may ask to log in. Whoever has done so gets a session, and from that all else.

#pragma once

#include <cstdint>

namespace server {

int32_t offerSessionManager();   // once, when the server listens; a status

}   // namespace server
