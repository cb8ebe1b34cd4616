// Names are compared character by character: the second byte of a double-byte character may look like
// a letter, but has no case.

#include "platform/file_name.h"

#include <algorithm>

#include "platform/files/host_text.h"
#include "platform/text.h"

using namespace platform;

size_t paths::characterSize(std::string_view text) {
    if (text.empty()) return 0;
    return text.size() > 1 && IsDBCSLeadByte(static_cast<uint8_t>(text[0])) ? 2 : 1;
}

// In code page 932 the second byte of a character may be that of a backslash; in UTF-8, which people here write, a
// slash is always one.
size_t paths::firstSeparator(std::string_view path) {
    size_t at = std::min(path.find_first_of("/\\"), path.size());
    if (maximumCharacterSize() == 1 || isUtf8(path.substr(0, at))) return at;
    for (at = 0; at < path.size() && !paths::isSeparator(path[at]);) at += characterSize(path.substr(at));
    return at;
}

std::string_view paths::lastName(std::string_view path) {
    for (size_t end; (end = firstSeparator(path)) < path.size();) path.remove_prefix(end + 1);
    return path.substr(path.rfind(':') + 1);   // no character holds a colon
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
