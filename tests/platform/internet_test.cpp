// Requests over the Internet, against a server of the test's own.

#include "platform/internet.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>

namespace {

// Answers one request, and keeps what was asked.
class Server {
public:
    explicit Server(const char* answer) : socket_(socket(AF_INET, SOCK_STREAM, 0)), answer_(answer) {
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
    std::string asked() {
        thread_.join();
        return asked_;
    }
    ~Server() { close(socket_); }

    uint16_t port;

private:
    void serve() {
        const int client = accept(socket_, nullptr, nullptr);
        char part[4096];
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
        return place == std::string::npos ? 0 : std::stoul(asked_.substr(place + 16));
    }

    int socket_;
    std::string answer_, asked_;
    std::thread thread_;
};

}   // namespace

TEST(InternetTest, FetchesATextFromAnAddressWithBlanks) {
    Server server("what was wanted");
    const std::string address =
        internet::canonical(("http://127.0.0.1:" + std::to_string(server.port) + "/a b?c=d e").c_str());
    std::string answer;
    EXPECT_TRUE(internet::fetch(address, &answer));
    EXPECT_EQ(answer, "what was wanted");
    EXPECT_EQ(server.asked().find("GET /a%20b?c=d"), 0u);
}

TEST(InternetTest, PostsBytesWithTheCallersHeaders) {
    Server server("taken");
    std::string answer;
    const std::string address = "http://127.0.0.1/form";
    EXPECT_TRUE(internet::post({address, server.port, "X-One: 1\r\nContent-Type: text/plain", "a\0b", 3}, &answer));
    EXPECT_EQ(answer, "taken");
    const std::string asked = server.asked();
    EXPECT_EQ(asked.find("POST /form HTTP/1.0\r\n"), 0u);
    EXPECT_NE(asked.find("X-One: 1\r\n"), std::string::npos);
    EXPECT_NE(asked.find("Content-Type: text/plain\r\n"), std::string::npos);
    EXPECT_EQ(asked.substr(asked.size() - 3), std::string("a\0b", 3));
}

TEST(InternetTest, ReadsNoFilesAndNamesNoAddress) {
    std::string answer;
    EXPECT_FALSE(internet::fetch("file:///etc/hostname", &answer));
    EXPECT_EQ(answer, "");
    EXPECT_EQ(internet::canonical("no address at all"), "");
    EXPECT_EQ(internet::schemeOf("FTP://host/file"), "ftp");
}
