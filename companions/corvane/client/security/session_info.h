// What a secured connection is about while it begins: the object that goes along with each question, KtxSecurity::SSLSessionInfo.
//
// Its properties are "host", "port", "protocol" and "cipherSuite". It has what was known when it was made, also when the connection has
// gone by then.

#pragma once

#include <map>
#include <memory>
#include <string>

#include "../local_object.h"
#include "openssl.h"

namespace security {

struct SessionFacts {
    Certificates
        own;   // what this end has shown, and that of the other one: the certificate first, then its authorities. Or null
    Certificates peers;
    std::map<std::string, std::string> properties;
};
std::shared_ptr<LocalObject> makeSessionInfo(SessionFacts facts);

}   // namespace security
