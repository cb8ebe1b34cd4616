#include "settings.h"

#include <unistd.h>
#include <cerrno>
#include <charconv>

#include "common/log.h"
#include "common/settings_file.h"

namespace server {

namespace {

template <class Number>
bool readNumber(const std::string& text, Number lowest, Number& out) {
    Number number;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, number);
    if (error != std::errc() || stop != end || number < lowest) return false;
    out = number;
    return true;
}

bool readFile(const std::string& folder, const std::string& name, std::string& out) {
    out = name.starts_with('/') ? name : folder + "/" + name;
    return access(out.c_str(), R_OK) == 0;
}

// What is wrong with it; "" for nothing.
std::string take(const settings_file::Setting& setting, const std::string& folder, Settings& out) {
    const auto& [name, value, line] = setting;
    if (name == "address") {
        out.address = value;
        return value.empty() ? "names none" : "";
    }
    if (name == "port") return readNumber<uint16_t>(value, 1, out.port) ? "" : "is no number from 1 to 65535";
    if (name == "certificate") return readFile(folder, value, out.certificate) ? "" : "names a file that can't be read";
    if (name == "key") return readFile(folder, value, out.key) ? "" : "names a file that can't be read";
    if (name == "authorities") return readFile(folder, value, out.authorities) ? "" : "names a file that can't be read";
    if (name == "plain") {
        out.isPlainAllowed = settings_file::isYes(value);
        return "";
    }
    if (name == "idle") {
        uint32_t seconds = 0;
        if (!readNumber<uint32_t>(value, 1, seconds)) return "is no number of seconds";
        out.idle = std::chrono::seconds(seconds);
        return "";
    }
    return "is unknown";
}

}   // namespace

bool Settings::isForThisMachine() const {
    return address.starts_with("127.") || address == "localhost" || address == "::1" || address == "[::1]";
}

bool readSettings(const std::string& folder, Settings& out) {
    std::vector<settings_file::Setting> settings;
    const std::string file = folder + "/settings";
    bool isRight = settings_file::read(file, settings) || (access(file.c_str(), R_OK) != 0 && errno == ENOENT);
    if (!isRight) server_log::write(file + " can't be read.");   // but nobody needs to have one
    for (const settings_file::Setting& setting : settings) {
        const std::string fault = take(setting, folder, out);
        if (fault.empty()) continue;
        server_log::write(folder + "/settings, line " + std::to_string(setting.line) + ": the setting \"" +
                          setting.name + "\" " + fault + ".");
        isRight = false;
    }
    if (isRight && !out.isForThisMachine() && out.certificate.empty() && !out.isPlainAllowed) {
        server_log::write("To listen on " + out.address +
                          " the server needs a certificate, or \"plain=yes\" in its settings.");
        isRight = false;
    }
    return isRight;
}

}   // namespace server
