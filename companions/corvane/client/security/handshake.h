// What a client decides while a secured connection begins, on the thread that connects.
//
// What the application has answered holds for a host for as long as somebody has the record of it: nobody is asked again when the broker
// closes a connection and makes another one. A person may take longer than the other end waits. Then the connection has failed, and a
// second one, with the answers, succeeds.

#pragma once

#include <chrono>
#include <mutex>
#include <set>
#include <string>
#include <utility>

#include "identity.h"
#include "questions.h"
#include "session_info.h"

namespace security {

class Host {
public:
    Host(std::string hostName, uint16_t port) : name(std::move(hostName)), port(port) {}

    const std::string name;   // as references have it, or an address
    const uint16_t port;

private:
    friend class Handshake;
    std::mutex guard_;                                   // of what follows
    std::set<std::pair<std::string, Doubt>> accepted_;   // by the digest of the certificate
    std::shared_ptr<const Identity> identity_;           // what this process shows there; or null
};

class Handshake {
public:
    explicit Handshake(Host& host);   // the thread's current one, until it ends
    ~Handshake();
    Handshake& operator=(Handshake&&) = delete;

    static Handshake* current();   // or null

    bool accepts(X509_STORE_CTX* presented);
    bool showCertificate(SSL* connection);   // whoever has none shows none; false ends the connection

    // It may have failed since the answers took so long.
    bool isWorthAnotherTry() const { return !wasRefused_ && asked_ > std::chrono::seconds(2); }

private:
    template <class Ask>
    auto ask(Ask question);
    std::shared_ptr<LocalObject> facts(const SSL* connection, const Identity* own = nullptr) const;
    std::shared_ptr<const Identity> chooseIdentity(const SSL* connection);

    Host& host_;
    Handshake* const outer_;   // of a call that the application makes while it answers
    Certificates peers_;
    std::chrono::steady_clock::duration asked_{};
    bool wasRefused_ = false;
};

}   // namespace security
