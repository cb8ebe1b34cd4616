// Parts of texts, and places in them as scripts count them: from 1.
//
// A blank is the byte 0x20 alone: tabs and line ends are ordinary characters here.

#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <string_view>

#include "platform/text.h"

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

// ---- the same counted in characters (platform/text.h)

inline const char* afterCharacters(const char* text, int32_t count) {   // or the end
    for (; count > 0 && *text; --count) text += platform::characterAt(text).size;
    return text;
}

inline int32_t characterCount(std::string_view text) {   // also of bytes that have a NUL among them
    size_t at = 0, longer = 0;                           // the bytes that characters have after their first one
    while (at < text.size()) {
        uint64_t next = ~uint64_t{0};
        if (text.size() - at >= sizeof next) std::memcpy(&next, text.data() + at, sizeof next);
        if (!(next & 0x8080808080808080)) {   // most texts have long parts of ASCII
            at += sizeof next;
            continue;
        }
        const uint32_t size = platform::characterIn(text, at).size;
        at += size;
        longer += size - 1;
    }
    return static_cast<int32_t>(text.size() - longer);
}

inline std::string_view charactersAt(const char* text, int32_t start, int32_t length) {   // nothing before the text
    const char* from = start < 1 ? text : afterCharacters(text, start - 1);
    return {from, start < 1 ? 0 : static_cast<size_t>(afterCharacters(from, length) - from)};
}
inline std::string_view charactersAtEnd(std::string_view text, int32_t length) {
    auto from = static_cast<uint32_t>(text.size());
    for (; length > 0 && from > 0; --length) from = platform::characterStart(text.data(), from - 1);
    return text.substr(from);
}

inline int32_t placeOfCharacters(std::string_view text, std::string_view pattern, int32_t start) {
    if (pattern.empty() || start < 1) return 0;
    const char* from = afterCharacters(text.data(), start - 1);
    const char* found = *from ? std::strstr(from, pattern.data()) : nullptr;
    while (found && platform::characterStart(text.data(), static_cast<uint32_t>(found - text.data())) !=
                        static_cast<uint32_t>(found - text.data()))
        found = std::strstr(found + 1, pattern.data());   // it began within a character
    return found ? start + characterCount({from, found}) : 0;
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
std::string_view filled(std::string_view pattern, int64_t count, Make make) {
    const size_t length = pattern.empty() ? 0 : static_cast<size_t>(std::max<int64_t>(count, 0));
    char* made = make(length);
    if (!made) return {};
    for (size_t at = 0; at < length; at += pattern.size())
        std::memcpy(made + at, pattern.data(), std::min(pattern.size(), length - at));
    return {made, length};
}

}   // namespace texts
