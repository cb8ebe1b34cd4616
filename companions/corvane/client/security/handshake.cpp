/*
 * Decides during a TLS handshake whether the other end's certificate is accepted and which
 * certificate this process shows. Each Handshake is the current one of its thread while it exists,
 * and nested ones form a chain. Doubts and choices go to the application as questions, with the
 * session's facts, and the answers are kept in the Host, which several connections may share. Its
 * mutex is held while the answers are looked up or stored, but not while a question is open.
 */
#include "handshake.h"

#include <algorithm>
#include <filesystem>

#include "settings.h"

namespace security {

namespace {

thread_local Handshake* innermost = nullptr;

constexpr int most_tries = 3;   // of a PIN

// Sorted, since a directory has no defined order. Errors don't throw: a folder that can't be read
// gives an empty list, and an entry that can't be examined is passed over.
std::vector<std::string> labelsIn(const std::string& folder) {
    std::vector<std::string> labels;
    std::error_code error;
    for (std::filesystem::directory_iterator next(pathOfHost(folder), error), end; !error && next != end;
         next.increment(error))
        if (next->is_regular_file(error)) labels.push_back(next->path().filename());
    std::sort(labels.begin(), labels.end());
    return labels;
}

std::string digestOf(const X509* certificate) {
    uint8_t digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    X509_digest(certificate, EVP_sha256(), digest, &size);
    return std::string(reinterpret_cast<const char*>(digest), size);
}

}   // namespace

// Becomes the thread's current one and remembers the one before, which the destructor puts back.
// So they have to end on the thread where they began, the newest first.
Handshake::Handshake(Host& host) : host_(host), outer_(std::exchange(innermost, this)) {}
Handshake::~Handshake() {
    innermost = outer_;
}
Handshake* Handshake::current() {
    return innermost;
}

// Adds up how long answers take, from which isWorthAnotherTry judges whether the other end may
// have given up.
template <class Ask>
auto Handshake::ask(Ask question) {
    const auto start = std::chrono::steady_clock::now();
    auto answer = question();
    asked_ += std::chrono::steady_clock::now() - start;
    return answer;
}

std::shared_ptr<LocalObject> Handshake::facts(const SSL* connection, const Identity* own) const {
    // The negotiated cipher isn't in force yet at this point, so the pending one is asked for. It
    // may be null.
    const SSL_CIPHER* cipher = SSL_get_pending_cipher(connection);
    SessionFacts facts;
    facts.peers.reset(peers_ ? X509_chain_up_ref(peers_.get()) : nullptr);
    if (own) {
        // The chain is a copy with references of its own, so putting the own certificate in front
        // doesn't change the identity. If that fails, the reference wasn't taken over and is freed
        // here.
        facts.own.reset(X509_chain_up_ref(own->authorities.get()));
        if (X509* first = shared(own->certificate.get()).release(); !sk_X509_unshift(facts.own.get(), first))
            X509_free(first);
    }
    facts.properties = {{"host", host_.name},
                        {"port", std::to_string(host_.port)},
                        {"protocol", SSL_get_version(connection)},
                        {"cipherSuite", cipher ? SSL_CIPHER_get_name(cipher) : ""}};
    return makeSessionInfo(std::move(facts));
}

bool Handshake::accepts(X509_STORE_CTX* presented) {
    X509* certificate = X509_STORE_CTX_get0_cert(presented);
    const std::set<Doubt> doubts = doubtsAbout(presented, trustedAuthorities().get(), host_.name.c_str());
    STACK_OF(X509)* chain = X509_STORE_CTX_get0_untrusted(presented);
    // Set before any question, because facts() passes it on, and kept for the questions that
    // showCertificate may ask later.
    peers_.reset(chain ? X509_chain_up_ref(chain) : nullptr);
    if (doubts.empty()) return true;

    const auto* connection =
        static_cast<const SSL*>(X509_STORE_CTX_get_ex_data(presented, SSL_get_ex_data_X509_STORE_CTX_idx()));
    const std::string digest = digestOf(certificate);
    // Each doubt is a question of its own. If there are two and the first was accepted earlier for
    // this certificate, just the second is asked. Another certificate of the same host has another
    // digest, so its doubts are asked anew.
    for (const Doubt doubt : doubts) {
        {
            std::lock_guard lock(host_.guard_);
            if (host_.accepted_.contains({digest, doubt})) continue;
        }
        // An application that calls somebody while it answers isn't asked about that as well: it might never end.
        wasRefused_ = outer_ || !ask([&] { return Questions(facts(connection)).trusts(doubt); });
        if (wasRefused_) return false;
        std::lock_guard lock(host_.guard_);
        host_.accepted_.insert({digest, doubt});
    }
    return true;
}

bool Handshake::showCertificate(SSL* connection) {
    std::shared_ptr<const Identity> identity;
    {
        std::lock_guard lock(host_.guard_);
        identity = host_.identity_;
    }
    if (!identity && !outer_) identity = ask([&] { return chooseIdentity(connection); });
    // Having no identity is fine if there was nothing to choose or nothing was chosen. After a
    // choice that couldn't be used, wasRefused_ is set and the connection ends.
    if (!identity) return !wasRefused_;
    std::lock_guard lock(host_.guard_);
    host_.identity_ = identity;
    return identity->useFor(connection);
}

std::shared_ptr<const Identity> Handshake::chooseIdentity(const SSL* connection) {
    const std::string folder = valueOf(Setting::certificates_folder);
    const std::vector<std::string> labels = folder.empty() ? std::vector<std::string>() : labelsIn(folder);
    if (labels.empty()) return nullptr;
    const std::string label = Questions(facts(connection)).chooseCertificate(labels);
    if (label.empty()) return nullptr;

    wasRefused_ = true;   // unless all that follows succeeds
    const auto identity = std::make_shared<Identity>();
    const std::string path = folder + "/" + label;
    // The answer must be one of the labels offered. Something like "../other" would lead out of
    // the folder.
    if (std::find(labels.begin(), labels.end(), label) == labels.end()) return nullptr;
    if (readCertificates(path, *identity) != Reading::done) return nullptr;
    const Questions questions(facts(connection, identity.get()));
    for (int i = 0; i < most_tries; ++i) {
        // Stays true if the key needs no PIN. readKey answers wrong_pin also when no PIN was
        // given, and this tells the two apart: an empty answer ends the attempts, a wrong one
        // leads to the next, up to three.
        bool hasPin = true;
        const AskPin askPin = [&](char* pin, int size) {
            const int length = questions.pin(i > 0, pin, size);
            hasPin = length > 0;
            return length;
        };
        const Reading reading = readKey(path, askPin, *identity);
        if (reading == Reading::done) {
            wasRefused_ = false;
            return identity;
        }
        if (reading != Reading::wrong_pin || !hasPin) return nullptr;
    }
    return nullptr;
}

}   // namespace security
