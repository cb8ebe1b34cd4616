// Messages with damage on their way, in both directions: neither the server nor its client may break down or wait for ever.
//
// A relay stands between them. It puts its own port into the references that the server gives, so that all calls come through it.

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <random>
#include <thread>

#include "fixture.h"

namespace {

class Relay {
public:
    explicit Relay(int serverPort)
        : serverPort_(serverPort), listening_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address = addressOf(0);
        socklen_t size = sizeof address;
        bind(listening_, reinterpret_cast<sockaddr*>(&address), size);
        getsockname(listening_, reinterpret_cast<sockaddr*>(&address), &size);
        port = ntohs(address.sin_port);
        listen(listening_, 100);
        accepting_ = std::thread([this] {
            for (int client; (client = accept4(listening_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
                clients_.push_back(client);
                connections_.emplace_back([this, client] { serve(client); });
            }
        });
    }
    ~Relay() {
        shutdown(listening_, SHUT_RDWR);
        accepting_.join();
        for (const int client : clients_) shutdown(client, SHUT_RDWR);   // which may keep its connection for long
        for (std::thread& connection : connections_) connection.join();
        for (const int client : clients_) close(client);
        close(listening_);
    }
    Relay& operator=(Relay&&) = delete;

    // Of the messages from now on, requests or replies, the one with that number is damaged.
    void damage(bool replies, int number, uint32_t seed) {
        random_.seed(seed);
        left_[!replies] = -1, left_[replies] = number;
    }

    int port = 0;

private:
    static sockaddr_in addressOf(int port) {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_port = htons(static_cast<uint16_t>(port));
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        return address;
    }

    void serve(int client) {
        const int server = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        const sockaddr_in address = addressOf(serverPort_);
        if (connect(server, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) {
            std::thread replies([&] { pass(server, client, true); });
            pass(client, server, false);
            replies.join();
        }
        close(server);
    }

    // Until the sender ends, or a message was damaged. A damaged request may ask for no reply, so its sender isn't left waiting.
    void pass(int from, int to, bool areReplies) {
        for (std::string message; read(from, message);) {
            if (areReplies) replacePort(message);
            const bool isDamaged = left_[areReplies]-- == 0;
            if (isDamaged) spoil(message);
            if (send(to, message.data(), message.size(), MSG_NOSIGNAL) < 0) break;
            if (!isDamaged) continue;
            if (!areReplies) std::this_thread::sleep_for(std::chrono::milliseconds(20));
            break;
        }
        shutdown(to, areReplies ? SHUT_WR : SHUT_RDWR);
    }

    static bool read(int from, std::string& message) {
        uint32_t size;
        message.resize(12);
        if (recv(from, message.data(), 12, MSG_WAITALL) != 12) return false;
        std::memcpy(&size, &message[8], sizeof size);
        message.resize(12 + size);
        return !size || recv(from, &message[12], size, MSG_WAITALL) == static_cast<ssize_t>(size);
    }

    void replacePort(std::string& message) const {
        const std::string host("127.0.0.1\0", 10);
        const auto mine = static_cast<uint16_t>(port), servers = static_cast<uint16_t>(serverPort_);
        for (size_t at = 0; (at = message.find(host, at)) != message.npos;) {
            at += host.size();
            if (std::memcmp(&message[at], &servers, sizeof servers) == 0) std::memcpy(&message[at], &mine, sizeof mine);
        }
    }

    // The size stays right, or whoever gets the message would wait for the rest.
    void spoil(std::string& message) {
        constexpr uint32_t numbers[] = {0, 1, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 70000};
        for (uint32_t faults = 1 + random_() % 4; faults && message.size() > 16; --faults) {
            const size_t at = 12 + random_() % (message.size() - 12);
            switch (random_() % 4) {
            case 0: message[at] = static_cast<char>(random_()); break;
            case 1:
                std::memcpy(&message[std::min(at & ~size_t{3}, message.size() - 4)], &numbers[random_() % 6], 4);
                break;
            case 2: message.resize(at); break;
            default: message.insert(at, 1 + random_() % 40, static_cast<char>(random_()));
            }
        }
        const auto size = static_cast<uint32_t>(message.size() - 12);
        std::memcpy(&message[8], &size, sizeof size);
    }

    const int serverPort_, listening_;
    std::thread accepting_;
    std::vector<int> clients_;
    std::vector<std::thread> connections_;
    std::atomic<int> left_[2] = {-1, -1};
    std::mt19937 random_;
};

constexpr const char* clerk = R"(global type clerk from NonVisualObject
end type
public function string Work ()
   Connection server
   cart c
   string told
   try
      server = create Connection
      server.DriverName = "Corvane"
      server.Location = "127.0.0.1:PORT"
      server.ApplicationName = "Sales"
      server.UserId = "till"
      server.Password = "till's secret"
      if server.ConnectToRemote() <> 0 then return "refused"
      if server.CreateInstance(c) <> 0 then return "no cart"
      told = String(c.Add(3)) + c.Who()
      c.Share(0)
   catch (DivideByZeroError e)
      return told + "divided"
   catch (RuntimeError r)
      return r.GetText()
   end try
   return told
end function
)";

}   // namespace

TEST(DamagedMessages, BreakNeitherServerNorClient) {
    const Server server;
    const int worker = server.worker();
    Relay relay(server.port);
    std::string source = clerk;
    source.replace(source.find("PORT"), 4, std::to_string(relay.port));
    Compiled client({{"cart.srx",
                      "global type cart from NonVisualObject\nend type\nforward prototypes\npublic:\n"
                      "   function long Add (long count)\n   function long Share (long persons)\n"
                      "   function string Who ()\nend prototypes\n"},
                     {"clerk.sru", source}});
    ASSERT_EQ(client.messages, "");
    const auto work = [&] { return client.call("clerk", "Work"); };
    ASSERT_TRUE(work().ends_with("divided"));
    for (uint32_t i = 0; i < 200; ++i) {
        relay.damage(i % 2, static_cast<int>(i / 2 % 8), i);
        work();
    }
    relay.damage(false, -1, 0);
    EXPECT_TRUE(work().ends_with("divided"));
    EXPECT_EQ(server.worker(), worker) << server.log();
    EXPECT_LT(server.state("VmRSS"), 500'000);
}
