#include "users.h"

#include <crypt.h>
#include <sys/random.h>
#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <mutex>

#include "common/log.h"

namespace server {

namespace {

// "name:hash:role,role" as its parts.
std::vector<std::string> partsOf(const std::string& text, char separator) {
    std::vector<std::string> parts;
    for (size_t at = 0; at <= text.size();) {
        const size_t end = std::min(text.find(separator, at), text.size());
        const size_t first = text.find_first_not_of(" \t\r", at), last = text.find_last_not_of(" \t\r", end - 1);
        parts.push_back(first < end ? text.substr(first, last - first + 1) : "");
        at = end + 1;
    }
    return parts;
}

bool isHashOf(const std::string& hash, const std::string& password) {
    const auto work = std::make_unique<crypt_data>();
    const char* made = crypt_r(password.c_str(), hash.c_str(), work.get());
    return made && made[0] == '$' && hash == made;
}

// Of no password.
constexpr char nobodys_hash[] = "$6$corvane$";

constexpr auto word_lifetime = std::chrono::minutes(1);
struct Word {
    std::shared_ptr<const User> user;
    std::chrono::steady_clock::time_point end;
};
std::mutex guard;   // of the words
std::map<std::string, Word> words;

}   // namespace

bool User::isInRole(const std::string& role) const {
    return std::ranges::find(roles, role) != roles.end();
}

std::shared_ptr<const User> logIn(const std::string& name, const std::string& password) {
    const char* folder = std::getenv("CORVANE");
    std::ifstream file(std::string(folder ? folder : "") + "/users");
    if (!file) server_log::write(std::string("The file \"users\" can't be read: ") + std::strerror(errno) + ".");
    std::string line, hash, first;
    auto user = std::make_shared<User>();
    while (std::getline(file, line)) {
        const std::vector<std::string> parts = partsOf(line, ':');
        if (parts.size() < 2 || parts[0].empty() || parts[0][0] == '#' || parts[1][0] != '$') continue;
        if (first.empty()) first = parts[1];
        if (parts[0] != name || !hash.empty()) continue;
        hash = parts[1];
        user->name = name;
        if (parts.size() > 2) user->roles = partsOf(parts[2], ',');
    }
    const bool isKnown = !hash.empty();
    // The same work for an unknown name, as the hashes of this file want it.
    const bool isRight = isHashOf(isKnown ? hash : first.empty() ? nobodys_hash : first, password);
    return isKnown && isRight ? user : nullptr;
}

std::string wordFor(const std::shared_ptr<const User>& user) {
    uint8_t bytes[16];
    if (getrandom(bytes, sizeof bytes, 0) != sizeof bytes) return {};
    std::string word;
    for (const uint8_t byte : bytes) {
        word += "0123456789abcdef"[byte >> 4];
        word += "0123456789abcdef"[byte & 15];
    }
    const auto now = std::chrono::steady_clock::now();
    std::lock_guard lock(guard);
    std::erase_if(words, [now](const auto& each) { return each.second.end < now; });
    words[word] = {user, now + word_lifetime};
    return word;
}

std::shared_ptr<const User> logInByWord(const std::string& name, const std::string& word) {
    std::lock_guard lock(guard);
    const auto found = words.find(word);
    if (found == words.end() || found->second.user->name != name ||
        found->second.end < std::chrono::steady_clock::now())
        return nullptr;
    std::shared_ptr<const User> user = found->second.user;
    words.erase(found);
    return user;
}

}   // namespace server
