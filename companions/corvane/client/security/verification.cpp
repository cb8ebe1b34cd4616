/*
 * Checks a presented certificate against a store of authorities and gathers everything that speaks
 * against it. The check runs in a context of its own, whose callback notes a fault and lets the
 * search go on, so the set of doubts is the verdict and not OpenSSL's result. Stores come from the
 * machine's default places or from a PEM file.
 */
#include "verification.h"

#include <openssl/err.h>
#include <new>

namespace security {

namespace {

Doubt doubtOf(int error) {
    switch (error) {
    case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT:
    case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY:
    case X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT:
    case X509_V_ERR_SELF_SIGNED_CERT_IN_CHAIN:
    case X509_V_ERR_UNABLE_TO_VERIFY_LEAF_SIGNATURE:
    case X509_V_ERR_CERT_UNTRUSTED: return unknown_authority;
    case X509_V_ERR_CERT_HAS_EXPIRED: return has_expired;
    case X509_V_ERR_CERT_NOT_YET_VALID: return not_yet_valid;
    case X509_V_ERR_HOSTNAME_MISMATCH:
    case X509_V_ERR_IP_ADDRESS_MISMATCH: return other_host;
    // Errors without a case of their own still count against the certificate.
    default: return unsound;
    }
}

// Notes each fault and lets the search for others go on.
int noteFault(int isGood, X509_STORE_CTX* context) {
    if (isGood) return 1;
    // No exception may pass through OpenSSL's C code. Returning 0 ends the check, and
    // `doubtsAbout` then adds `unsound`.
    try {
        static_cast<std::set<Doubt>*>(X509_STORE_CTX_get_app_data(context))
            ->insert(doubtOf(X509_STORE_CTX_get_error(context)));
        return 1;
    } catch (const std::bad_alloc&) {
        return 0;
    }
}

}   // namespace

std::set<Doubt> doubtsAbout(X509_STORE_CTX* presented, X509_STORE* authorities, const char* host) {
    std::set<Doubt> doubts;
    const std::unique_ptr<X509_STORE_CTX, Frees<X509_STORE_CTX_free>> context(X509_STORE_CTX_new());
    if (!context || !authorities ||
        !X509_STORE_CTX_init(context.get(), authorities, X509_STORE_CTX_get0_cert(presented),
                             X509_STORE_CTX_get0_untrusted(presented)))
        return {unsound};
    // Sets the purpose that the certificate must serve: a server's when there is a host to
    // compare, otherwise a client's.
    X509_STORE_CTX_set_default(context.get(), host ? "ssl_server" : "ssl_client");
    X509_VERIFY_PARAM* wanted = X509_STORE_CTX_get0_param(context.get());
    // Tried as a numeric address first. A name such as "localhost" fails there and is then set as
    // a host name.
    if (host && !X509_VERIFY_PARAM_set1_ip_asc(wanted, host) && !X509_VERIFY_PARAM_set1_host(wanted, host, 0))
        return {unsound};
    X509_STORE_CTX_set_app_data(context.get(), &doubts);
    X509_STORE_CTX_set_verify_cb(context.get(), noteFault);
    // Faults that were noted still lead to 1 here; anything else means that the check itself broke
    // off. An expired certificate for another host gives 1 and the doubts 2 and 4.
    if (X509_verify_cert(context.get()) != 1) doubts.insert(unsound);
    // Handed back so that the connection can name the reason if it is refused.
    X509_STORE_CTX_set_error(presented, X509_STORE_CTX_get_error(context.get()));
    ERR_clear_error();   // otherwise the connection takes them for its own
    return doubts;
}

Authorities systemAuthorities() {
    Authorities made(X509_STORE_new());
    if (made) X509_STORE_set_default_paths(made.get());
    return made;
}

Authorities readAuthorities(const std::string& path) {
    const File file = openFile(path);
    Authorities made(X509_STORE_new());
    bool isEmpty = true;
    while (file && made) {
        const Certificate next(PEM_read_bio_X509_AUX(file.get(), nullptr, nullptr, nullptr));
        // Null at the end of the file, but also at a block that can't be read: what came before it
        // is kept, the rest ignored.
        if (!next) break;
        // The store holds its own reference, so `next` may go after each round.
        if (X509_STORE_add_cert(made.get(), next.get()) == 1) isEmpty = false;
    }
    // Reaching the end of the file leaves an error in OpenSSL's queue, which a later connection on
    // this thread would take for its own.
    ERR_clear_error();
    return isEmpty ? nullptr : std::move(made);
}

}   // namespace security
