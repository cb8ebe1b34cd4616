// A port for a test that listens. The machine chooses one that is free. Another program may take it before the test does, which then
// asks for another.

#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>

#include "distrib/transport/listener.h"

inline std::string freePort() {
    const int one = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(one, reinterpret_cast<sockaddr*>(&address), size), 0);
    getsockname(one, reinterpret_cast<sockaddr*>(&address), &size);
    close(one);
    return std::to_string(ntohs(address.sin_port));
}

// Starts a listener at the port, or at another one when that is taken.
inline HRESULT listenAt(SMI_LISTENER* listener, std::string* port, int32_t idleTimeOut = 0) {
    for (int tries = 0;; *port = freePort()) {
        listener->SetProperty(property_application, port->c_str());
        const HRESULT result = listener->StartListening(idleTimeOut);
        if (result >= 0 || ++tries == 20 ||
            std::string(listener->GetErrorText()).find("WSAEADDRINUSE") == std::string::npos)
            return result;
    }
}
