// Whether the certificate that the other end shows is good: signed by a known authority, valid today, and made for that host.

#pragma once

#include <set>

#include "openssl.h"

namespace security {

// What speaks against a certificate. Scripts get these numbers.
enum Doubt : int32_t {
    unknown_authority = 1,
    has_expired = 2,
    not_yet_valid = 3,
    other_host = 4,
    unsound = 5,   // a wrong signature, a certificate for other purposes, …
};

// Of `presented`, as the connection's handshake has it. A client is asked for no name: `host` is null.
std::set<Doubt> doubtsAbout(X509_STORE_CTX* presented, X509_STORE* authorities, const char* host);

Authorities systemAuthorities();                        // those that this machine trusts
Authorities readAuthorities(const std::string& path);   // null without any

}   // namespace security
