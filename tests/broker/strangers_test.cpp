// A server is open to anybody: strangers that say nothing, half of something, or nonsense keep nobody out, and take no memory.

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>
#include <algorithm>
#include <chrono>
#include <fstream>
#include <functional>
#include <random>

#include <gtest/gtest.h>

#include "probes.h"

using namespace probes;
using corvane::Reference;
using corvane::StubCall;

namespace {

class Stranger {
public:
    Stranger(uint16_t port, const std::string& says) : socket_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_port = htons(port);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        if (connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0)
            send(socket_, says.data(), says.size(), MSG_NOSIGNAL);
    }
    Stranger(Stranger&& other) noexcept : socket_(std::exchange(other.socket_, -1)) {}
    void says(const std::string& more) { send(socket_, more.data(), more.size(), MSG_NOSIGNAL); }
    bool isLeft() {   // the server has closed the connection
        char any;
        const ssize_t size = recv(socket_, &any, 1, MSG_DONTWAIT);
        return size == 0 || (size < 0 && errno != EAGAIN);
    }
    std::string hears() {   // one reply
        char reply[512];
        const ssize_t size = recv(socket_, reply, sizeof reply, 0);
        return std::string(reply, size > 0 ? static_cast<size_t>(size) : 0);
    }
    ~Stranger() {
        if (socket_ >= 0) close(socket_);
    }

private:
    int socket_;
};

// A request of GIOP 1.2, for "repeat" with "ab" and 2. Its header may announce more bytes than there are, and more may follow.
std::string request(uint32_t announced = 0, size_t more = 0) {
    std::string message("GIOP\x01\x02\x01\x00", 8);
    const auto number = [&message](uint32_t value) { message.append(reinterpret_cast<const char*>(&value), 4); };
    number(0);                               // the size, which is written below
    number(7);                               // its own number
    message.append("\x03\x00\x00\x00", 4);   // a reply is wanted
    message.append("\x00\x00\x00\x00", 4);   // by key
    number(5), message.append("Probe\0\0\0", 8);
    number(7), message.append("repeat\0\0", 8);
    number(0);   // no contexts
    message.resize((message.size() + 7) & ~size_t{7});
    number(3), message.append("ab\0\0", 4);
    number(2);
    message.append(more, 'x');
    if (!announced) announced = static_cast<uint32_t>(message.size()) - 12;
    std::memcpy(&message[8], &announced, 4);
    return message;
}

uint32_t kilobytesOf(int process) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmRSS:")) return static_cast<uint32_t>(std::stoul(line.substr(6)));
    return 0;
}

Reference probeOf(const OtherProcess& server) {
    int32_t status;
    return Reference(corvane::library().CorvORB_string_to_object(&status, nullptr, server.reference.c_str()));
}

std::string answerOf(const Reference& probe) {
    StubCall call("Probe", "notes", probe.get());
    call.send();
    corvane::ReceivedText text;
    call->readString(text.out());
    call.finish();
    return text.get();
}

uint16_t portOf(const OtherProcess& server) {
    return static_cast<uint16_t>(std::stoul(server.reference.substr(server.reference.rfind(':') + 1)));
}

}   // namespace

TEST(Strangers, KeepNobodyOut) {
    const OtherProcess server(serveOwnProbe);
    std::vector<Stranger> strangers;
    for (int i = 0; i < 300; ++i) strangers.emplace_back(portOf(server), "");
    for (int i = 0; i < 150; ++i) strangers.emplace_back(portOf(server), request(500));
    const uint32_t before = kilobytesOf(server.process);
    for (int i = 0; i < 50; ++i) strangers.emplace_back(portOf(server), request(1'900'000'000));
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(answerOf(probeOf(server)), "");
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
    EXPECT_LT(kilobytesOf(server.process), before + 500'000);   // they announce 95 GB
}

// They hold a part of the threads only, and who has waited for longest leaves, so that others get in.
TEST(Strangers, OfOneNetworkMakeRoomForOthers) {
    const OtherProcess server(serveOwnProbe);
    std::vector<Stranger> strangers;
    for (int i = 0; i < 1100; ++i) strangers.emplace_back(portOf(server), request(500));
    const auto left = [&] { return std::ranges::count_if(strangers, &Stranger::isLeft); };
    for (int i = 0; i < 500 && left() < 100; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(left(), 100);
    // On a busy machine, neighbours may begin to wait in another order than they came.
    EXPECT_EQ(std::count_if(strangers.begin(), strangers.begin() + 550, std::mem_fn(&Stranger::isLeft)), 100);
    EXPECT_EQ(answerOf(probeOf(server)), "");
}

// A line may be slow, but neither stand still nor bring a byte now and then.
TEST(Strangers, MayTakeTheirTimeWhileTheirMessageMoves) {
    const OtherProcess server([] {
        setenv("CALL_SECONDS", "2", 1);
        serveOwnProbe();
    });
    const std::string message = request(0, 60'000);
    Stranger slow(portOf(server), ""), trickling(portOf(server), request(5000));
    for (size_t sent = 0; sent < message.size(); sent += 5000) {
        slow.says(message.substr(sent, 5000));
        for (int i = 0; i < 4; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            trickling.says("x");
        }
    }
    EXPECT_NE(slow.hears().find("abab"), std::string::npos);
    for (int i = 0; i < 100 && !trickling.isLeft(); ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        trickling.says("x");
    }
    EXPECT_TRUE(trickling.isLeft());
}

TEST(Strangers, SendDamagedMessagesInVain) {
    const OtherProcess server(serveOwnProbe);
    std::mt19937 random(7);
    const std::string sound = request();
    EXPECT_NE(Stranger(portOf(server), sound).hears().find("abab"), std::string::npos);
    for (int i = 0; i < 3000; ++i) {
        std::string damaged = sound + std::string(random() % 40, 'x');
        for (uint32_t faults = 1 + random() % 4; faults; --faults)
            damaged[random() % damaged.size()] = static_cast<char>(random());
        Stranger(portOf(server), damaged);
    }
    EXPECT_EQ(answerOf(probeOf(server)), "");
}
