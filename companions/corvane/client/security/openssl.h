// What belongs to OpenSSL's library, held so that it is freed.

#pragma once

#define crypt cryptOfOpenSsl   // an old macro of the broker's header and the C library have the same name
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#undef crypt
#include <memory>
#include <string>

namespace security {

template <auto free>
struct Frees {
    template <class Object>
    void operator()(Object* object) const {
        free(object);
    }
};
inline void freeCertificates(STACK_OF(X509) * certificates) {
    sk_X509_pop_free(certificates, X509_free);
}

using File = std::unique_ptr<BIO, Frees<BIO_free>>;
using Certificate = std::unique_ptr<X509, Frees<X509_free>>;
using Certificates = std::unique_ptr<STACK_OF(X509), Frees<freeCertificates>>;
using PrivateKey = std::unique_ptr<EVP_PKEY, Frees<EVP_PKEY_free>>;   // its memory is wiped then
using Authorities = std::unique_ptr<X509_STORE, Frees<X509_STORE_free>>;

inline Certificate shared(X509* certificate) {   // held by one more; null for null
    if (certificate) X509_up_ref(certificate);
    return Certificate(certificate);
}

File openFile(const std::string& path);            // to read; null when that fails. In any form of paths
std::string pathOfHost(const std::string& path);   // for functions of others

}   // namespace security
