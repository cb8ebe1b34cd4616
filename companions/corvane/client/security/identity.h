// A certificate with its private key: what one end of a secured connection shows of itself.
//
// Files are in PEM form: the certificate first, then those of its authorities, and the key in the same file or in one of its own. A PIN
// may protect the key. It is wiped as soon as the key is there.

#pragma once

#include <functional>
#include <string>
#include <vector>

#include "openssl.h"

namespace security {

struct Identity {
    Certificate certificate;
    Certificates authorities;   // from the one that signed it upwards
    PrivateKey key;

    bool useFor(SSL* connection) const;
    bool useFor(SSL_CTX* context) const;
};

enum class Reading { done, no_certificate, no_key, wrong_pin };

// The names and addresses of the host that has that certificate: how references must name it. None when the certificate doesn't tell.
std::vector<std::string> hostsOf(X509* certificate);

// `askPin` fills in the PIN and returns its length, or 0 when there is none to be had.
using AskPin = std::function<int(char* pin, int size)>;
Reading readCertificates(const std::string& path, Identity& out);
Reading readKey(const std::string& path, const AskPin& askPin, Identity& out);   // of the certificate that was read

}   // namespace security
