#include "settings.h"

#include <strings.h>
#include <sys/stat.h>
#include <iterator>
#include <mutex>

#include "verification.h"

namespace security {

namespace {

constexpr const char* names[] = {"CAFile", "Certificates", "callbackImpl", "userData"};

std::mutex guard;   // of both
std::shared_ptr<X509_STORE> authorities;
std::string* values() {
    static auto* made = new std::string[std::size(names)];   // connections may be made until the very end
    return made;
}

bool isFolder(const std::string& path) {
    struct stat status;
    return stat(pathOfHost(path).c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

}   // namespace

std::optional<Setting> settingOf(const std::string& name) {
    for (size_t i = 0; i < std::size(names); ++i)
        if (strcasecmp(names[i], name.c_str()) == 0) return static_cast<Setting>(i);
    return std::nullopt;
}

std::string valueOf(Setting setting) {
    std::lock_guard lock(guard);
    return values()[static_cast<size_t>(setting)];
}

bool set(Setting setting, const std::string& value) {
    std::shared_ptr<X509_STORE> read;
    if (!value.empty()) {
        if (setting == Setting::authorities_file && !(read = readAuthorities(value))) return false;
        if (setting == Setting::certificates_folder && !isFolder(value)) return false;
    }
    std::lock_guard lock(guard);
    values()[static_cast<size_t>(setting)] = value;
    if (setting == Setting::authorities_file) authorities = std::move(read);
    return true;
}

std::shared_ptr<X509_STORE> trustedAuthorities() {
    std::lock_guard lock(guard);
    if (!authorities) authorities = systemAuthorities();
    return authorities;
}

}   // namespace security
