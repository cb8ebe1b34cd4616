/*
 * Keeps the process-wide settings as texts, along with the authorities read from the file that one
 * of them names. A new value is checked first and stored under the mutex afterwards, so a refused
 * one changes nothing.
 */
#include "settings.h"

#include <strings.h>
#include <sys/stat.h>
#include <iterator>
#include <mutex>

#include "platform/lasting.h"
#include "verification.h"

namespace security {

namespace {

// In the order of `Setting`, whose numbers are the indexes here and in `values`. A new setting
// needs its place in both.
constexpr const char* names[] = {"CAFile", "Certificates", "callbackImpl", "userData"};

struct Settings {
    std::string values[std::size(names)];
    std::shared_ptr<X509_STORE> authorities;
};
Settings& settings = platform::lasting<Settings>();
std::mutex guard;   // of the settings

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
    return settings.values[static_cast<size_t>(setting)];
}

bool set(Setting setting, const std::string& value) {
    // Read before the lock is taken, so that a slow file doesn't hold up other threads.
    std::shared_ptr<X509_STORE> read;
    if (!value.empty()) {
        if (setting == Setting::authorities_file && !(read = readAuthorities(value))) return false;
        if (setting == Setting::certificates_folder && !isFolder(value)) return false;
    }
    std::lock_guard lock(guard);
    settings.values[static_cast<size_t>(setting)] = value;
    // An empty value leaves `read` null. That drops the old authorities, and `trustedAuthorities`
    // turns to the machine's own next time.
    if (setting == Setting::authorities_file) settings.authorities = std::move(read);
    return true;
}

std::shared_ptr<X509_STORE> trustedAuthorities() {
    std::lock_guard lock(guard);
    // Loaded at first need. Callers share ownership, so a store in use outlives its replacement.
    if (!settings.authorities) settings.authorities = systemAuthorities();
    return settings.authorities;
}

}   // namespace security
