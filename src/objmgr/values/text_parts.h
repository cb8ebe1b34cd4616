// Parts of texts, and places in them as scripts count them: from 1.
//
// A blank is the byte 0x20 alone: tabs and line ends are ordinary characters here.

#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace texts {

// Where a part begins that a script asks for: what lies before the text counts as its start, and what lies after it as
// its end.
inline size_t offsetOf(int32_t start, size_t length) {
    return start < 2 ? 0 : std::min(static_cast<size_t>(start - 1), length);
}

inline std::string_view part(std::string_view text, int32_t start, int32_t length) {
    const size_t offset = offsetOf(start, text.size());
    return {text.data() + offset, std::min<size_t>(text.size() - offset, std::max(length, 0))};
}
inline std::string_view atStart(std::string_view text, int32_t length) {
    return text.substr(0, std::max(length, 0));
}
inline std::string_view atEnd(std::string_view text, int32_t length) {
    return text.substr(text.size() - std::min<size_t>(std::max(length, 0), text.size()));
}

inline std::string_view withoutBlanks(std::string_view text, bool atStart, bool atEnd) {
    while (atStart && text.starts_with(' ')) text.remove_prefix(1);
    while (atEnd && text.ends_with(' ')) text.remove_suffix(1);
    return text;
}

// Where the pattern is found from a place on, or 0. Both have a NUL after them.
inline int32_t placeOf(std::string_view text, std::string_view pattern, int32_t start) {
    if (text.empty() || pattern.empty() || start < 1 || start > static_cast<int64_t>(text.size())) return 0;
    const char* from = text.data() + start - 1;
    const char* found = pattern.size() == 1 ? std::strchr(from, pattern[0]) : std::strstr(from, pattern.data());
    return found ? static_cast<int32_t>(found - text.data() + 1) : 0;
}

// Of the last one that begins within the text. 0 for none.
inline size_t lastPlaceOf(std::string_view text, std::string_view pattern) {
    return pattern.empty() ? 0 : text.rfind(pattern) + 1;
}

// ---- new texts, for which `make` gives room for so many characters, or null

template <class Make>
std::string_view replaced(std::string_view text, int32_t start, int32_t count, std::string_view by, Make make) {
    const size_t offset = offsetOf(start, text.size());
    const std::string_view rest = text.substr(std::min<size_t>(text.size(), offset + std::max(count, 0)));
    const size_t length = offset + by.size() + rest.size();
    char* made = make(length);
    if (!made) return {};
    std::memcpy(made, text.data(), offset);
    std::memcpy(made + offset, by.data(), by.size());
    std::memcpy(made + offset + by.size(), rest.data(), rest.size());
    return {made, length};
}

// The pattern again and again.
template <class Make>
std::string_view filled(std::string_view pattern, int32_t count, Make make) {
    const size_t length = pattern.empty() ? 0 : static_cast<size_t>(std::max(count, 0));
    char* made = make(length);
    if (!made) return {};
    for (size_t at = 0; at < length; at += pattern.size())
        std::memcpy(made + at, pattern.data(), std::min(pattern.size(), length - at));
    return {made, length};
}

}   // namespace texts
