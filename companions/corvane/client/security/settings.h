// What is set for all secured connections of the process. Scripts do that through their `SSLServiceProvider`.

#pragma once

#include <optional>
#include <string>

#include "openssl.h"

namespace security {

enum class Setting {
    authorities_file,      // "CAFile": the certificates of those who are trusted; without it, whom the machine trusts
    certificates_folder,   // "Certificates": those that this client may show, by the names of their files
    callback_component,    // "callbackImpl": who answers questions
    user_data,             // "userData": whatever that component wants to keep here
};

std::optional<Setting> settingOf(const std::string& name);   // in any case
std::string valueOf(Setting setting);                        // "" for none
bool set(Setting setting, const std::string& value);         // false, and nothing changes, when the value can't be used

std::shared_ptr<X509_STORE> trustedAuthorities();   // null without memory

}   // namespace security
