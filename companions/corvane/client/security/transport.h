// Secured connections of the broker: `iiops://host:port`, and a server that has a certificate.
//
// The broker makes the connections and knows nothing of the names behind addresses. So addresses are of a class of our own, which
// remembers the name while it connects, and what was decided about that host. What it decides holds as long as the process has
// references that lead there. A handshake runs on the thread that makes the call.

#pragma once

#include <string>

namespace security {

void install();   // before the broker starts

// Before the broker starts, too. A text says what is wrong; "" when all is well. `authorities` may be null: then clients show no certificate.
std::string serveWith(const char* certificate, const char* key, const char* authorities);

}   // namespace security
