// A server for tests of requests over the Internet.

#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>

// Answers one request, and keeps what was asked.
class HttpServer {
public:
    // Port 0 lets the system choose a free one, which getsockname() reads back. Listening begins
    // before the thread starts, so a client may connect as soon as the constructor returns.
    explicit HttpServer(const char* answer) : socket_(socket(AF_INET, SOCK_STREAM, 0)), answer_(answer) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        EXPECT_EQ(bind(socket_, reinterpret_cast<sockaddr*>(&address), size), 0);
        EXPECT_EQ(listen(socket_, 1), 0);
        getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        thread_ = std::thread([this] { serve(); });
    }
    // Waits until the request has been answered. Call it exactly once before destruction: a second
    // join throws, and destroying an unjoined thread ends the program.
    std::string asked() {
        thread_.join();
        return asked_;
    }
    ~HttpServer() { close(socket_); }

    uint16_t port;

private:
    void serve() {
        const int client = accept(socket_, nullptr, nullptr);
        char part[4096];
        // Reads up to the blank line, then as much body as announced: headers ending at 100 with a
        // length of 20 need 124 bytes. Testing npos first keeps the sum from wrapping.
        for (size_t end = std::string::npos; end == std::string::npos || asked_.size() < end + 4 + bodyLength();) {
            const ssize_t count = read(client, part, sizeof part);
            if (count <= 0) break;
            asked_.append(part, static_cast<size_t>(count));
            end = asked_.find("\r\n\r\n");
        }
        const std::string answer =
            "HTTP/1.0 200 OK\r\nContent-Length: " + std::to_string(answer_.size()) + "\r\n\r\n" + answer_;
        EXPECT_EQ(write(client, answer.data(), answer.size()), static_cast<ssize_t>(answer.size()));
        close(client);
    }
    size_t bodyLength() const {
        const size_t place = asked_.find("Content-Length: ");
        // The name, colon and space take 16 characters; without that header the body counts as
        // empty.
        return place == std::string::npos ? 0 : std::stoul(asked_.substr(place + 16));
    }

    int socket_;
    std::string answer_, asked_;
    std::thread thread_;
};
