// Settings of secured connections, as scripts set and read them through their service `SSLProvider`.
//
// They are the client library's (companions/corvane/client/security/settings.h), and hold for the whole process.

#pragma once

#include <string>
#include <vector>

#include "objmgr/session/session.h"

// What scripts get as results.
enum SSL_PROPERTY_RESULT : int32_t {
    ssl_done = 0,
    ssl_unknown_property = -1,
    ssl_refused_property = -2,
    ssl_refused_value = -3,   // or the property has none
    ssl_unavailable = -10,
    ssl_missing_argument = -11,
};

// The session may be null. One is needed to name a class in "callbackimpl".
int32_t kzsslsp_set_global_property(obThis* session, const std::string& name, const std::string& value);
int32_t kzsslsp_get_global_property(const std::string& name, std::vector<std::string>* out);
