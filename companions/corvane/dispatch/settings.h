// What is set for the server: $CORVANE/settings.
//
//     address       of this machine, on which it listens; without one, only programs on this machine reach it
//     port          9000
//     certificate   with `key` and `authorities` files in PEM form, for connections by TLS; named from $CORVANE
//     plain         "yes": on another address without a certificate, too. Passwords can then be read on their way
//     idle          seconds after which a client that calls nothing counts as gone; 1800

#pragma once

#include <chrono>
#include <cstdint>
#include <string>

namespace server {

struct Settings {
    std::string address = "127.0.0.1", certificate, key, authorities;
    uint16_t port = 9000;
    bool isPlainAllowed = false;
    std::chrono::seconds idle{1800};

    bool isForThisMachine() const;
};

// False, and a line in the log, when something is wrong with them.
bool readSettings(const std::string& folder, Settings& out);

}   // namespace server
