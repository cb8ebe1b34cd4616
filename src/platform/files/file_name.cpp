// Names are compared character by character: the second byte of a double-byte character may look like
// a letter, but has no case.

#include "platform/file_name.h"

#include <algorithm>

#include "platform/files/host_text.h"
#include "platform/text.h"

using namespace platform;

namespace {

bool hasDriveLetter(std::string_view path) {
    const char letter = path.size() > 1 && path[1] == ':' ? static_cast<char>(path[0] | 0x20) : 0;
    return letter >= 'a' && letter <= 'z';
}

// From a place where a character begins.
size_t separatorFrom(std::string_view path, size_t at) {
    at = std::min(at, path.size());
    return at + paths::firstSeparator(path.substr(at));
}

// In code page 932 the second byte of a character may be that of a backslash; in UTF-8, which people here write, a
// slash is always a separator.
bool isEachSlashOne(std::string_view path) {
    return maximumCharacterSize() == 1 || isUtf8(path);
}

}   // namespace

size_t paths::characterSize(std::string_view text) {
    if (text.empty()) return 0;
    return text.size() > 1 && IsDBCSLeadByte(static_cast<uint8_t>(text[0])) ? 2 : 1;
}

size_t paths::firstSeparator(std::string_view path) {
    size_t at = std::ranges::find_if(path, isSeparator) - path.begin();
    if (isEachSlashOne(path.substr(0, at))) return at;
    for (at = 0; at < path.size() && !isSeparator(path[at]);) at += characterSize(path.substr(at));
    return at;
}

size_t paths::lastSeparator(std::string_view path) {
    if (isEachSlashOne(path)) {
        size_t after = path.size();
        while (after > 0 && !isSeparator(path[after - 1])) --after;
        return after - 1;
    }
    size_t last = std::string_view::npos;
    for (size_t at = separatorFrom(path, 0); at < path.size(); at = separatorFrom(path, at + 1)) last = at;
    return last;
}

bool paths::endsInSeparator(std::string_view path) {
    return !path.empty() && lastSeparator(path) == path.size() - 1;
}

std::string_view paths::driveOf(std::string_view path) {
    if (hasDriveLetter(path)) return path.substr(0, 2);
    if (!path.starts_with(R"(\\)")) return {};
    return path.substr(0, separatorFrom(path, separatorFrom(path, 2) + 1));
}

std::string_view paths::directoryOf(std::string_view path) {
    const size_t last = lastSeparator(path), drive = hasDriveLetter(path) ? 2 : 0;
    if (last == std::string_view::npos) return path.substr(0, drive);
    return path.substr(0, last == drive ? last + 1 : last);
}

std::string_view paths::lastName(std::string_view path) {
    const size_t last = lastSeparator(path);
    return path.substr(last != std::string_view::npos ? last + 1 : hasDriveLetter(path) ? 2 : 0);
}

std::string paths::joinPath(std::string_view directory, std::string_view name) {
    std::string path(directory);
    if (!path.empty() && !endsInSeparator(path)) path += '\\';
    return path += name;
}

std::string paths::withExtension(std::string_view path, std::string_view extension) {
    std::string full(path);
    if (lastName(path).find('.') == std::string_view::npos) full += extension;
    return full;
}

bool paths::sameName(std::string_view a, std::string_view b) {
    if (a.size() != b.size()) return false;
    for (size_t at = 0; at < a.size(); ++at) {
        auto x = static_cast<uint8_t>(a[at]), y = static_cast<uint8_t>(b[at]);
        if (x != y && lowerByte(x) != lowerByte(y)) return false;
        if (x < 0x80 || !IsDBCSLeadByte(x) || at + 1 == a.size()) continue;
        ++at;
        if (a[at] != b[at]) return false;
    }
    return true;
}

bool paths::matchesPattern(std::string_view name, std::string_view pattern) {
    if (pattern.ends_with(".*") && matchesPattern(name, pattern.substr(0, pattern.size() - 2))) return true;

    // After a mismatch the last star takes one more character, and matching goes on after it.
    bool starred = false;
    std::string_view nameBehindStar, patternBehindStar;
    while (!name.empty()) {
        if (pattern.starts_with('*')) {
            pattern.remove_prefix(1);
            starred = true;
            nameBehindStar = name;
            patternBehindStar = pattern;
            continue;
        }
        size_t size = characterSize(name), patternSize = characterSize(pattern);
        if (pattern.starts_with('?') || sameName(name.substr(0, size), pattern.substr(0, patternSize))) {
            name.remove_prefix(size);
            pattern.remove_prefix(patternSize);
            continue;
        }
        if (!starred) return false;
        nameBehindStar.remove_prefix(characterSize(nameBehindStar));
        name = nameBehindStar;
        pattern = patternBehindStar;
    }
    return pattern.find_first_not_of('*') == std::string_view::npos;
}

bool paths::nameBefore(std::string_view a, std::string_view b) {
    auto upper = [](char letter) { return upperByte(static_cast<uint8_t>(letter)); };
    return std::ranges::lexicographical_compare(a, b, {}, upper, upper);
}
