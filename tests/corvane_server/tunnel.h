// Another way to a server: a port of this machine that leads to the server's, and keeps what clients send.

#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>
#include <atomic>
#include <string>
#include <thread>
#include <vector>

class Tunnel {
public:
    explicit Tunnel(int to) {
        sockaddr_in address = placeOf(0);
        socklen_t size = sizeof address;
        const int door = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        if (bind(door, reinterpret_cast<sockaddr*>(&address), size) || listen(door, 5)) std::abort();
        getsockname(door, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        thread_ = std::thread([=, this] { carry(door, to); });
    }
    ~Tunnel() { close(); }
    Tunnel& operator=(Tunnel&&) = delete;

    const std::string& close() {
        isClosing_ = true;
        if (thread_.joinable()) thread_.join();
        return sent_;
    }

    int port = 0;

private:
    static sockaddr_in placeOf(int number) {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_port = htons(static_cast<uint16_t>(number));
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        return address;
    }

    void carry(int door, int to) {
        const sockaddr_in server = placeOf(to);
        std::vector<pollfd> ends = {{door, POLLIN, 0}};   // after the door a client, and the server for it, and so on
        while (!isClosing_) {
            poll(ends.data(), ends.size(), 20);
            if (ends[0].revents) {
                ends.push_back({accept4(door, nullptr, nullptr, SOCK_CLOEXEC), POLLIN, 0});
                ends.push_back({socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), POLLIN, 0});
                connect(ends.back().fd, reinterpret_cast<const sockaddr*>(&server), sizeof server);
                ends[ends.size() - 2].revents = ends.back().revents = 0;
            }
            for (size_t i = 1; i < ends.size(); ++i) {
                if (!ends[i].revents) continue;
                char piece[4096];
                const ssize_t size = recv(ends[i].fd, piece, sizeof piece, 0);
                const int other = ends[i % 2 ? i + 1 : i - 1].fd;
                if (size <= 0) {
                    shutdown(other, SHUT_WR);
                    ends[i].events = 0, ends[i].fd = ~ends[i].fd;   // isn't looked at again
                    continue;
                }
                if (i % 2) sent_.append(piece, static_cast<size_t>(size));
                send(other, piece, static_cast<size_t>(size), MSG_NOSIGNAL);
            }
        }
        for (const pollfd& end : ends) ::close(end.fd < 0 ? ~end.fd : end.fd);
    }

    std::atomic<bool> isClosing_ = false;
    std::string sent_;   // by clients
    std::thread thread_;
};
