/*
 * Fits secured connections into the broker, with OpenSSL's callbacks deciding what is shown and
 * who is accepted. A client's `Address` opens a `Handshake` on its thread and then connects; the
 * callbacks find it there and let it decide. A server's `Endpoint` accepts a socket and hands it
 * on as a line of its own, and the callbacks use the process's `server` instead. Both ends share
 * one context, so `greetClient` sets each server connection up by itself. Why a connection failed
 * is logged by a server and kept for the thread by a client.
 */
#include "transport.h"

#include <fcntl.h>
#include <unistd.h>
#include <cstring>
#include <memory>
#include <utility>

#include <openssl/err.h>

#include "appserver/client_library/client_library.h"
#include "openssl.h"

#include <omniORB4/CORBA.h>
#include <omniORB4/giopEndpoint.h>
#include <omniORB4/omniURI.h>
#include <omniORB4/sslContext.h>

#include <omniORB4/sslAddress.h>   // these need all above
#include <omniORB4/sslConnection.h>
#include <omniORB4/sslEndpoint.h>
#include <omniORB4/sslTransportImpl.h>

#include "../broker.h"
#include "../server_lines.h"
#include "handshake.h"
#include "identity.h"
#include "platform/lasting.h"
#include "provider.h"
#include "verification.h"

namespace security {

namespace {

// Threads may connect until the very end of the process, so nothing is taken from under them: neither OpenSSL's objects nor ours.
const int staysReady = OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);   // before anybody here uses it

// What this process shows to its clients.
struct Server {
    // Filled by `serveWith` before the broker starts and only read by handshakes, hence without a
    // lock. Null `clientAuthorities` mean that clients are asked for no certificate.
    Identity identity;
    Authorities clientAuthorities;
};
Server& server = platform::lasting<Server>();

thread_local const char* refusal = nullptr;   // why a connection of this thread has failed, or may fail soon

int verify(X509_STORE_CTX* presented, void*) {
    const auto* connection =
        static_cast<const SSL*>(X509_STORE_CTX_get_ex_data(presented, SSL_get_ex_data_X509_STORE_CTX_idx()));
    // Stays false for a client connection outside any `Handshake`, which is therefore refused.
    bool isGood = false;
    broker::guarded([&] {
        if (SSL_is_server(connection))
            isGood = doubtsAbout(presented, server.clientAuthorities.get(), nullptr).empty();
        else if (Handshake* handshake = Handshake::current())
            isGood = handshake->accepts(presented);
    });
    // The verdict and OpenSSL's error must agree. An expired certificate that is accepted all the
    // same gets X509_V_OK; when it is refused, its own error stays for `noteRefusal`. A refusal
    // without an error becomes "untrusted".
    if (isGood || X509_STORE_CTX_get_error(presented) == X509_V_OK)
        X509_STORE_CTX_set_error(presented, isGood ? X509_V_OK : X509_V_ERR_CERT_UNTRUSTED);
    return isGood;
}

int showCertificate(SSL* connection, void*) {
    if (SSL_is_server(connection)) return 1;   // `greetClient` has done it
    bool goesOn = false;
    broker::guarded([&] {
        Handshake* handshake = Handshake::current();
        goesOn = !handshake || handshake->showCertificate(connection);
    });
    // Noted in advance, because in TLS 1.3 the client can finish its handshake before the server's
    // refusal arrives.
    if (!SSL_get_certificate(connection)) refusal = "certificate required";
    return goesOn;
}

// One end's settings serve both directions: those of clients, unless a client has just said hello.
int greetClient(SSL* connection, int*, void*) {
    // Overrides the context's SSL_VERIFY_PEER for this connection. With authorities, a client that
    // shows nothing is refused.
    SSL_set_verify(connection,
                   server.clientAuthorities ? SSL_VERIFY_PEER | SSL_VERIFY_FAIL_IF_NO_PEER_CERT : SSL_VERIFY_NONE,
                   nullptr);
    return server.identity.useFor(connection) ? SSL_CLIENT_HELLO_SUCCESS : SSL_CLIENT_HELLO_ERROR;
}

// Each end tells the other that it refuses it, and knows best why.
void noteRefusal(const SSL* connection, int event, int alert) {
    // The high byte is the level, the low byte the alert itself: 0x0274 is fatal (2) with 116,
    // "certificate required". Warnings, such as an ordinary close, are passed over.
    if (!(event & SSL_CB_ALERT) || alert >> 8 != SSL3_AL_FATAL) return;
    const char* reason =
        (alert & 0xFF) == TLS13_AD_CERTIFICATE_REQUIRED ? "certificate required" : SSL_alert_desc_string_long(alert);
    // When this end sends the alert, it knows more than the alert says. The result of verification
    // comes first, then OpenSSL's latest error, which is only peeked at and stays in the queue.
    if (event & SSL_CB_WRITE) {
        const long verified = SSL_get_verify_result(connection);
        const unsigned long error = ERR_peek_last_error();
        if (ERR_GET_REASON(error) == SSL_R_UNEXPECTED_EOF_WHILE_READING) return;   // the other end has only left
        if (verified != X509_V_OK)
            reason = X509_verify_cert_error_string(verified);
        else if (const char* const own = ERR_reason_error_string(error))
            reason = own;
    }
    if (SSL_is_server(connection))
        CorvORB_log("A secured connection has failed: %s", reason);
    else
        refusal = reason;
}

// The empty overrides keep the base class from loading files into the context. Certificates and
// keys are given to each connection by the callbacks, and authorities are consulted in `verify`.
class Context final : public sslContext {
    void set_supported_versions() override { SSL_CTX_set_min_proto_version(get_SSL_CTX(), TLS1_2_VERSION); }
    void set_CA() override {}
    void set_certificate() override {}
    void set_privatekey() override {}
    int set_verify_mode() override {
        SSL_CTX_set_cert_verify_callback(get_SSL_CTX(), verify, nullptr);
        SSL_CTX_set_cert_cb(get_SSL_CTX(), showCertificate, nullptr);
        SSL_CTX_set_client_hello_cb(get_SSL_CTX(), greetClient, nullptr);
        return SSL_VERIFY_PEER;
    }
};

IIOP::Address addressOf(const char* host, CORBA::UShort port) {
    IIOP::Address made;
    made.host = host;
    made.port = port;
    return made;
}

constexpr unsigned long most_seconds = 8;   // for connecting, once all questions have been answered

// Copies share one `Host`, so the name and what was decided about it survive when the address
// itself becomes a number.
class Address final : public omni::sslAddress {
public:
    Address(const IIOP::Address& address, sslContext* context, std::shared_ptr<Host> host)
        : sslAddress(address, context), port_(address.port), context_(context), host_(std::move(host)) {}

    giopAddress* duplicate() const override { return duplicate(host()); }
    // The host's name has been looked up: this one has its address in place of that.
    giopAddress* duplicate(const char* resolved) const override {
        return new Address(addressOf(resolved, port_), context_, host_);
    }

    omni::giopActiveConnection* Connect(const omni_time_t& deadline, CORBA::ULong flags,
                                        CORBA::Boolean& timedOut) const override {
        // Must exist before connecting and through both tries, since `verify` and
        // `showCertificate` look for the thread's current one.
        Handshake handshake(*host_);
        omni::giopActiveConnection* made = sslAddress::Connect(deadline, flags, timedOut);
        if (!handshake.isWorthAnotherTry()) return made;
        // The first connection, if there is one, is dropped. The caller's deadline may have run
        // out while questions were answered, so the second try gets a new one, counted from now,
        // and `timedOut` starts afresh.
        if (made) made->getConnection().decrRefCount(true);
        omni_time_t later;
        omni_thread::get_time(later, most_seconds);
        timedOut = false;
        return sslAddress::Connect(later, flags, timedOut);
    }

private:
    CORBA::UShort port_;
    sslContext* context_;
    std::shared_ptr<Host> host_;
};

// Where a server listens. References to its objects name the host as its certificate does, or clients would refuse it.
class Endpoint final : public omni::sslEndpoint {
public:
    using sslEndpoint::sslEndpoint;

    CORBA::Boolean publish(const omni::orbServer::PublishSpecs& specs, CORBA::Boolean allSpecs, CORBA::Boolean allEnds,
                           omni::orbServer::EndpointList& published) override {
        bool isPublished = false;
        broker::guarded([&] {
            const std::string here = address();
            for (const std::string& name : hostsOf(server.identity.certificate.get())) {
                // Only the port is taken from the endpoint's address, after its last colon, since
                // the prefix has colons, too. An address ending in ":4433" and the name "host"
                // give "giop:ssl:host:4433".
                const std::string text = "giop:ssl:" + name + here.substr(here.rfind(':'));
                if (!omni::giopEndpoint::addToIOR(text.c_str())) continue;
                published.length(published.length() + 1);
                published[published.length() - 1] = text.c_str();
                isPublished = true;
            }
        });
        // Without a single name published, the base class publishes the address in its usual way.
        return isPublished || sslEndpoint::publish(specs, allSpecs, allEnds, published);
    }

    omni::giopConnection* AcceptAndMonitor(omni::giopConnection::notifyReadable_t notify, void* cookie) override {
        while (omni::giopConnection* made = sslEndpoint::AcceptAndMonitor(notify, cookie)) {
            auto* theirs = static_cast<omni::sslConnection*>(made);
            // A second descriptor for the same socket, because releasing the broker's connection
            // closes the first. It is not inherited by programs that this process starts.
            const int socket = fcntl(theirs->handle(), F_DUPFD_CLOEXEC, 0);
            SSL* const secured = socket < 0 ? nullptr : SSL_new(SSL_get_SSL_CTX(theirs->ssl_handle()));
            // With both directions marked as shut down, OpenSSL sends no closing alert when this
            // object goes. The client would receive it on the socket that is still in use.
            SSL_set_shutdown(theirs->ssl_handle(), SSL_SENT_SHUTDOWN | SSL_RECEIVED_SHUTDOWN);   // it has said nothing
            made->decrRefCount(true);
            if (secured) {
                SSL_set_fd(secured, socket);
                SSL_set_accept_state(secured);
                return new server_lines::LineOf<omni::sslConnection>(socket, secured, this);
            }
            // Only this client is lost; the loop waits for the next. It ends when the base class
            // returns null.
            if (socket >= 0) close(socket);
        }
        return nullptr;
    }
};

class Transport final : public omni::sslTransportImpl {
public:
    using sslTransportImpl::sslTransportImpl;

    omni::giopEndpoint* toEndpoint(const char* text) override { return new Endpoint(text, getContext()); }

    omni::giopAddress* toAddress(const char* text) override {
        CORBA::UShort port;
        const CORBA::String_var host = omni::omniURI::extractHostPort(text, port);
        if (!host.in()) return nullptr;
        // Each parsed address starts with a `Host` of its own, which its duplicates then share.
        return new Address(addressOf(host, port), getContext(), std::make_shared<Host>(host.in(), port));
    }
};

}   // namespace

void install() {
    // A second call changes nothing.
    if (sslContext::singleton) return;
    sslContext::info_callback = noteRefusal;
    sslContext::singleton = new Context;
    new Transport(sslContext::singleton);   // is the broker's now, which asks the first one that it was given
    offerProvider();
}

std::string serveWith(const char* certificate, const char* key, const char* authorities) {
    const std::string keyFile = key ? key : certificate;
    // The certificate must be read before the key, which is checked as belonging to it. Without a
    // file for the key, both are sought in the same one.
    if (readCertificates(certificate, server.identity) != Reading::done)
        return std::string("The server has no certificate: there is none in ") + certificate + ".";
    const auto nobodyToAsk = [](char*, int) { return 0; };
    switch (readKey(keyFile, nobodyToAsk, server.identity)) {
    case Reading::done: break;
    case Reading::wrong_pin: return "The key in " + keyFile + " has a PIN, and nobody is there to give it.";
    case Reading::no_certificate:
    case Reading::no_key: return "The key of the server's certificate is not in " + keyFile + ".";
    }
    // A file without certificates has to be an error: null `clientAuthorities` would admit clients
    // without asking for any.
    if (authorities && !(server.clientAuthorities = readAuthorities(authorities)))
        return std::string("No client can be admitted: there is no certificate in ") + authorities + ".";
    return "";
}

}   // namespace security

const char* CorvORB_refusal() {
    // Reading clears it, so a reason is told once, and only to the thread whose connection failed.
    return std::exchange(security::refusal, nullptr);
}
