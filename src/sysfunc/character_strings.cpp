// Functions on texts that count characters (their names end in W), and those that count bytes but leave double-byte
// characters whole (C). They differ from the plain ones in a code page with double bytes alone.

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "foundation/text/multibyte.h"
#include "foundation/text/regexpr.h"
#include "objmgr/values/text_parts.h"
#include "sysfunc/call.h"

using namespace sysfunc;

namespace {

bool isLead(char byte) {
    return shIsDBCS() && IsDBCSLeadByte(static_cast<uint8_t>(byte));
}

bool isTrailAt(std::string_view text, size_t offset) {
    return offset > 0 && offset < text.size() && shIsDBCS() &&
           fmbsbtype(text.data(), static_cast<int32_t>(offset)) == 2;
}

// A part of the text, given in characters.
std::string_view part(std::string_view text, size_t offset, size_t length) {
    const size_t begin = fmbsnbcnt(text.data(), static_cast<int32_t>(offset));
    const size_t characters = fmbslen(text.data()) - std::min<size_t>(offset, fmbslen(text.data()));
    return text.substr(begin,
                       fmbsnbcnt(text.data() + begin, static_cast<int32_t>(std::min<size_t>(length, characters))));
}

// Leaves out a lead byte that the end has parted from its trail byte.
std::string_view withoutCutCharacter(std::string_view text, size_t end) {
    return text.substr(0, end > 0 && end < text.size() && isTrailAt(text, end) ? end - 1 : end);
}

constexpr std::string_view wide_blank = "\x81\x40";

size_t blankAtStart(std::string_view text) {
    if (text.starts_with(' ')) return 1;
    return text.starts_with(wide_blank) ? wide_blank.size() : 0;
}

size_t blankAtEnd(std::string_view text) {
    if (text.ends_with(' ')) return 1;
    return text.ends_with(wide_blank) && (!shIsDBCS() || isTrailAt(text, text.size() - 1)) ? wide_blank.size() : 0;
}

int32_t giveTrimmed(obThis* session, int32_t count, bool atStart, bool atEnd) {
    Arguments arguments(session, count);
    std::string_view text = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    while (size_t blank = atStart ? blankAtStart(text) : 0) text.remove_prefix(blank);
    while (size_t blank = atEnd ? blankAtEnd(text) : 0) text.remove_suffix(blank);
    return giveText(session, text);
}

std::u16string wideCharacters(std::string_view text) {
    std::u16string out;
    for (size_t i = 0; i < text.size(); ++i) {
        auto code = static_cast<uint8_t>(text[i]);
        if (isLead(text[i]) && i + 1 < text.size())
            out += static_cast<char16_t>(code << 8 | static_cast<uint8_t>(text[++i]));
        else
            out += static_cast<char16_t>(code);
    }
    return out;
}

}   // namespace

SYSTEM_FUNCTION(fnLeftW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, part(text, 0, std::max(length, 0)));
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
    const int32_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    const int32_t all = fmbslen(text.data());
    return giveText(session, part(text, all - std::min(length, all), length));
}

SYSTEM_FUNCTION(fnRightC) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const size_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    size_t begin = text.size() - std::min(length, text.size());
    if (isTrailAt(text, begin)) ++begin;
    return giveText(session, text.substr(begin));
}

SYSTEM_FUNCTION(fnMidW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const int32_t length = arguments.hasMore() ? arguments.number() : INT32_MAX;
    if (arguments.anyNull()) return giveNullText(session);
    if (start < 1) return giveText(session, "");
    return giveText(session, part(text, texts::offsetOf(start, fmbslen(text.data())), std::max(length, 0)));
}

SYSTEM_FUNCTION(fnMidC) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const bool isLimited = arguments.hasMore();
    const size_t length = isLimited ? std::max(arguments.number(), 0) : text.size();
    if (arguments.anyNull()) return giveNullText(session);
    if (start < 1) return giveText(session, "");
    size_t begin = texts::offsetOf(start, text.size());
    size_t end = begin + std::min(length, text.size() - begin);
    if (isTrailAt(text, begin)) {
        --begin;
        if (isLimited) --end;
    }
    return giveText(session, withoutCutCharacter(text, std::max(begin, end)).substr(begin));
}

SYSTEM_FUNCTION(fnReplaceW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const int32_t length = std::max(arguments.number(), 0);
    const std::string_view replacement = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    const size_t offset = texts::offsetOf(start, fmbslen(text.data()));
    const std::string_view before = part(text, 0, offset), replaced = part(text, offset, length);
    return giveText(session, std::string(text).replace(before.size(), replaced.size(), replacement));
}

SYSTEM_FUNCTION(fnPosW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const std::string_view pattern = arguments.text();
    const int32_t start = arguments.hasMore() ? arguments.number() : 1;
    if (arguments.anyNull()) return giveLong(session, 0, true);
    if (text.empty() || pattern.empty() || start < 1 || start > fmbslen(text.data())) return giveLong(session, 0);
    const char* found = fjstrstr(text.data() + fmbsnbcnt(text.data(), start - 1), pattern.data());
    return giveLong(session, found ? fmbsnccnt(text.data(), static_cast<int32_t>(found - text.data())) + 1 : 0);
}

SYSTEM_FUNCTION(fnLenW) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cellWithText();
    if (arguments.anyNull()) return giveLong(session, 0, true);
    return giveLong(session, static_cast<int64_t>(wideCharacters(bytesOf(session, cell)).size()));
}

SYSTEM_FUNCTION(fnFillW) {
    Arguments arguments(session, count);
    const std::string_view pattern = arguments.text();
    const int32_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    const int32_t characters = fmbslen(pattern.data());
    if (characters == 0) return giveText(session, "");
    const std::string_view rest = part(pattern, 0, length % characters);
    const size_t whole = length / characters * pattern.size();
    char* text = newText(session, whole + rest.size());
    for (size_t at = 0; at < whole; at += pattern.size()) std::memcpy(text + at, pattern.data(), pattern.size());
    std::memcpy(text + whole, rest.data(), rest.size());
    return takeText(session, text);
}

// As Fill, but no double-byte character is cut at the end.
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

SYSTEM_FUNCTION(fnMatchW) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const std::string_view pattern = arguments.text();
    if (arguments.anyNull()) return giveBoolean(session, false, true);
    if (text.empty() || pattern.empty()) return giveBoolean(session, false);
    const std::u16string widePattern = wideCharacters(pattern);
    std::vector<uint16_t> program(2 * pattern.size());
    int32_t status;
    while ((status = shregExprCmplW(program.data(), widePattern.c_str(), static_cast<uint32_t>(program.size()))) ==
           regexpr_too_large)
        program.resize(program.size() + 10);
    return giveBoolean(session, status == 0 && shregExprMatchW(wideCharacters(text).c_str(), program.data()) != 0);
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
