// Functions on texts that count characters (their names end in W), and those that count bytes but leave characters whole
// (C).

#include <algorithm>
#include <cstring>
#include <string>

#include "objmgr/handlers/call.h"
#include "objmgr/values/text_parts.h"

using namespace sysfunc;

namespace {

std::string_view withoutCutCharacter(std::string_view text, size_t end) {
    return text.substr(0, platform::characterStart(text.data(), static_cast<uint32_t>(end)));
}

// A blank, or one of the wider spaces. Those that hold words together are none.
bool isBlank(uint32_t code) {
    constexpr uint32_t others[] = {0x1680, 0x2028, 0x2029, 0x205F, 0x3000}, no_break = 0x2007;
    return code == ' ' || (code >= 0x2000 && code <= 0x200A && code != no_break) ||
           std::ranges::find(others, code) != std::end(others);
}

size_t blankAtStart(std::string_view text) {
    const auto [code, size] = text.empty() ? platform::Character{} : platform::characterIn(text);
    return isBlank(code) ? size : 0;
}

size_t blankAtEnd(std::string_view text) {
    if (text.empty()) return 0;
    const size_t start = platform::characterStart(text.data(), static_cast<uint32_t>(text.size() - 1));
    return isBlank(platform::characterIn(text, start).code) ? text.size() - start : 0;
}

int32_t giveTrimmed(obThis* session, int32_t count, bool atStart, bool atEnd) {
    Arguments arguments(session, count);
    std::string_view text = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    while (size_t blank = atStart ? blankAtStart(text) : 0) text.remove_prefix(blank);
    while (size_t blank = atEnd ? blankAtEnd(text) : 0) text.remove_suffix(blank);
    return giveText(session, text);
}

}   // namespace

SYSTEM_FUNCTION(fnLeftW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, texts::charactersAt(text.data(), 1, length));
}

SYSTEM_FUNCTION(fnLeftC) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const size_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    return giveText(session, withoutCutCharacter(text, std::min(length, text.size())));
}

SYSTEM_FUNCTION(fnRightW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, texts::charactersAtEnd(text, length));
}

SYSTEM_FUNCTION(fnRightC) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const size_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    auto begin = static_cast<uint32_t>(text.size() - std::min(length, text.size()));
    while (platform::characterStart(text.data(), begin) != begin) ++begin;
    return giveText(session, text.substr(begin));
}

SYSTEM_FUNCTION(fnMidW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const int32_t length = arguments.hasMore() ? arguments.number() : INT32_MAX;
    if (arguments.anyNull()) return giveNullText(session);
    return giveText(session, texts::charactersAt(text.data(), start, length));
}

SYSTEM_FUNCTION(fnMidC) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const bool isLimited = arguments.hasMore();
    const size_t length = isLimited ? std::max(arguments.number(), 0) : text.size();
    if (arguments.anyNull()) return giveNullText(session);
    if (start < 1) return giveText(session, "");
    const size_t offset = texts::offsetOf(start, text.size());
    const size_t begin = platform::characterStart(text.data(), static_cast<uint32_t>(offset));
    const size_t end = isLimited ? begin + std::min(length, text.size() - begin) : text.size();
    return giveText(session, withoutCutCharacter(text, end).substr(begin));
}

SYSTEM_FUNCTION(fnReplaceW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const int32_t length = arguments.number();
    const std::string_view replacement = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    const std::string_view replaced = texts::charactersAt(text.data(), std::max(start, 1), length);
    const auto offset = static_cast<size_t>(replaced.data() - text.data());
    return giveText(session, std::string(text).replace(offset, replaced.size(), replacement));
}

SYSTEM_FUNCTION(fnPosW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const std::string_view pattern = arguments.text();
    const int32_t start = arguments.hasMore() ? arguments.number() : 1;
    if (arguments.anyNull()) return giveLong(session, 0, true);
    return giveLong(session, texts::placeOfCharacters(text, pattern, start));
}

SYSTEM_FUNCTION(fnLenW) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cellWithText();
    if (arguments.anyNull()) return giveLong(session, 0, true);
    return giveLong(session, texts::characterCount(bytesOf(session, cell)));
}

SYSTEM_FUNCTION(fnFillW) {
    Arguments arguments(session, count);
    const std::string_view pattern = arguments.text();
    const int32_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    const int32_t characters = texts::characterCount(pattern);
    if (characters == 0) return giveText(session, "");
    const std::string_view rest = texts::charactersAt(pattern.data(), 1, length % characters);
    const size_t whole = length / characters * pattern.size();
    char* text = newText(session, whole + rest.size());
    for (size_t at = 0; at < whole; at += pattern.size()) std::memcpy(text + at, pattern.data(), pattern.size());
    std::memcpy(text + whole, rest.data(), rest.size());
    return takeText(session, text);
}

// As Fill, but no character is cut at the end.
SYSTEM_FUNCTION(fnFillC) {
    Arguments arguments(session, count);
    const std::string_view pattern = arguments.text();
    const size_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    if (pattern.empty()) return giveText(session, "");
    const std::string_view rest = withoutCutCharacter(pattern, length % pattern.size());
    const size_t whole = length / pattern.size() * pattern.size();
    char* text = newText(session, whole + rest.size());
    for (size_t at = 0; at < whole; at += pattern.size()) std::memcpy(text + at, pattern.data(), pattern.size());
    std::memcpy(text + whole, rest.data(), rest.size());
    return takeText(session, text);
}

SYSTEM_FUNCTION(fnLeftTrimW) {
    return giveTrimmed(session, count, true, false);
}

SYSTEM_FUNCTION(fnRightTrimW) {
    return giveTrimmed(session, count, false, true);
}

SYSTEM_FUNCTION(fnTrimW) {
    return giveTrimmed(session, count, true, true);
}
