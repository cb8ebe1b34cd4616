// A certificate as callers see it: the object with the interface KtxSecurity::X509Certificate.
//
// Dates are modified Julian days in UTC, with the time as a fraction, like those of result sets. Bytes of numbers come with the highest
// first. What a certificate doesn't have is empty.

#pragma once

#include <memory>

#include "../local_object.h"
#include "openssl.h"

namespace security {

std::shared_ptr<LocalObject> makeCertificateObject(X509* certificate);   // which stays the caller's

}   // namespace security
