#include "server_lines.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <cstring>
#include <mutex>
#include <unordered_map>

#include <omniORB4/omniURI.h>

#include <omniORB4/internal/giopStream.h>

#include <omniORB4/internal/giopStrand.h>

#include <omniORB4/internal/GIOP_S.h>   // needs both
#include <omniORB4/tcpEndpoint.h>

#include "broker.h"

namespace server_lines {

namespace {

constexpr uint32_t most_waits = 1000;   // of one network's strangers; a whole office may have a single address
constexpr size_t least_bytes_a_second = 1000;

uint32_t secondsOfStandstill = 30;

std::mutex guard;   // of all waits for strangers
// By network: who has come last is the last one. Threads may wait until the very end of the process.
std::unordered_map<uint64_t, std::list<Line::Wait*>>& waits() {
    static auto* made = new std::unordered_map<uint64_t, std::list<Line::Wait*>>;
    return *made;
}

// The address, or the half of a long one that a provider gives to a customer.
uint64_t networkOf(int socket) {
    sockaddr_storage address = {};
    socklen_t size = sizeof address;
    getpeername(socket, reinterpret_cast<sockaddr*>(&address), &size);
    if (address.ss_family != AF_INET6) return reinterpret_cast<const sockaddr_in&>(address).sin_addr.s_addr;
    const in6_addr& bytes = reinterpret_cast<const sockaddr_in6&>(address).sin6_addr;
    uint64_t network;
    std::memcpy(&network, bytes.s6_addr + (IN6_IS_ADDR_V4MAPPED(&bytes) ? 8 : 0), sizeof network);
    return network;
}

class PlainEndpoint final : public omni::tcpEndpoint {
public:
    using tcpEndpoint::tcpEndpoint;

    omni::giopConnection* AcceptAndMonitor(omni::giopConnection::notifyReadable_t notify, void* cookie) override {
        while (omni::giopConnection* made = tcpEndpoint::AcceptAndMonitor(notify, cookie)) {
            const int socket = fcntl(static_cast<omni::tcpConnection*>(made)->handle(), F_DUPFD_CLOEXEC, 0);
            made->decrRefCount(true);
            if (socket >= 0) return new LineOf<omni::tcpConnection>(socket, this);
        }
        return nullptr;
    }
};

class PlainTransport final : public omni::giopTransportImpl {
public:
    PlainTransport() : giopTransportImpl(plain_transport) {}

    omni::giopEndpoint* toEndpoint(const char* place) override { return new PlainEndpoint(place); }
    CORBA::Boolean isValid(const char* place) override { return omni::omniURI::validHostPortRange(place); }
    // What follows is asked of the broker's own transport, since that is what the endpoint says it has.
    omni::giopAddress* toAddress(const char*) override { return nullptr; }
    CORBA::Boolean addToIOR(const char*, omni::IORPublish*) override { return false; }
    const omnivector<const char*>* getInterfaceAddress() override { return nullptr; }
};

}   // namespace

void install(uint32_t seconds) {
    secondsOfStandstill = seconds;
    new PlainTransport;   // is the broker's now
}

void isNoStranger(omni::IOP_S* call) {
    if (auto* line = dynamic_cast<Line*>(static_cast<omni::GIOP_S*>(call)->strand().connection)) line->isNoStranger();
}

bool Limit::moveOn() {
    if (!given_ || moved_ < least_bytes_a_second * secondsOfStandstill) return false;
    omni_thread::get_time(moment_, secondsOfStandstill);
    moved_ = 0;
    return true;
}

Line::Line(int socket) : socket_(socket), network_(networkOf(socket)) {}

Line::Wait::Wait(const Line& line) : line_(line), isStrangers_(line.isStranger_) {
    if (isStrangers_) enter();
}

void Line::Wait::enter() {
    broker::guarded([this] {   // without memory it doesn't count
        std::lock_guard lock(guard);
        std::list<Wait*>& all = waits()[line_.network_];
        if (all.size() >= most_waits) {
            Wait& longest = *all.front();
            shutdown(longest.line_.socket_, SHUT_RDWR);   // its thread learns of it
            longest.isCounted_ = false;
            all.pop_front();
        }
        place_ = all.insert(all.end(), this);
        isCounted_ = true;
    });
}

void Line::Wait::leave() {
    std::lock_guard lock(guard);
    if (!isCounted_) return;
    const auto found = waits().find(line_.network_);
    found->second.erase(place_);
    if (found->second.empty()) waits().erase(found);
}

}   // namespace server_lines
