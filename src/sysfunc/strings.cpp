// Functions on texts, counted in bytes. Those that count characters stand in character_strings.cpp.

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "foundation/text/multibyte.h"
#include "foundation/text/regexpr.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/text_parts.h"
#include "sysfunc/call.h"

using namespace sysfunc;

namespace {

int32_t giveChanged(obThis* session, int32_t count, char* (*change)(char* text)) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    char* copy = newText(session, text.size());
    std::memcpy(copy, text.data(), text.size());
    return takeText(session, change(copy));
}

int32_t giveTrimmed(obThis* session, int32_t count, bool atStart, bool atEnd) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, texts::withoutBlanks(text, atStart, atEnd));
}

// A double-byte character is passed over whole and leaves the state of the word as it is.
char* capitalise(char* text) {
    bool beginsWord = true;
    for (char* at = text; *at; ++at) {
        if (shIsDBCS() && IsDBCSLeadByte(static_cast<uint8_t>(*at)) && at[1]) {
            ++at;
        } else if (*at == ' ') {
            beginsWord = true;
        } else {
            beginsWord ? fjstrnupr(at, 1) : fjstrnlwr(at, 1);
            beginsWord = false;
        }
    }
    return text;
}

// The character position of the last match within the text.
int32_t lastPlaceOf(const char* pattern, const std::string& text) {
    const char* last = nullptr;
    for (const char* found = fjstrstr(text.c_str(), pattern); found; found = fjstrstr(found, pattern)) {
        last = found;
        found += shIsDBCS() && IsDBCSLeadByte(static_cast<uint8_t>(*found)) && found[1] ? 2 : 1;
    }
    return last ? fmbsnccnt(text.c_str(), static_cast<int32_t>(last - text.c_str())) + 1 : 0;
}

}   // namespace

SYSTEM_FUNCTION(fnAsc) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    return giveInteger(session, text.empty() ? 0 : static_cast<uint8_t>(text[0]));
}

SYSTEM_FUNCTION(fnChar) {
    OB_DATA_NODE* cell = Arguments(session, count).cellWithText();
    if (!cell || cell->isNull()) return giveCharacter(session, 0, true);
    if (isNumber(*cell)) return giveCharacter(session, static_cast<uint8_t>(ot_get_long_value(session, cell)));
    const std::string_view bytes = bytesOf(session, cell);
    return giveCharacter(session, bytes.empty() ? 0 : static_cast<uint8_t>(bytes[0]));
}

SYSTEM_FUNCTION(fnFill) {
    Arguments arguments(session, count);
    const std::string_view pattern = arguments.text();
    const size_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    if (pattern.empty()) return giveText(session, "");
    char* text = newText(session, length);
    for (size_t at = 0; at < length; at += pattern.size())
        std::memcpy(text + at, pattern.data(), std::min(pattern.size(), length - at));
    return takeText(session, text);
}

SYSTEM_FUNCTION(fnSpace) {
    Arguments arguments(session, count);
    const int32_t length = arguments.number();
    if (arguments.anyNull()) return takeText(session, nullptr, true);
    char* text = newText(session, std::max(length, 0));
    std::memset(text, ' ', std::max(length, 0));
    return takeText(session, text);
}

SYSTEM_FUNCTION(fnLastPos) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const char* pattern = arguments.text().data();
    const bool isLimited = arguments.hasMore();
    const int32_t limit = isLimited ? arguments.number() : 0;
    if (arguments.anyNull()) return giveLong(session, 0, true);
    if ((isLimited && limit <= 0) || !*pattern) return giveLong(session, 0);
    if (!shIsDBCS()) return giveLong(session, text.substr(0, isLimited ? limit : text.size()).rfind(pattern) + 1);
    std::string searched(text);
    if (isLimited && limit < fmbslen(text.data())) searched.resize(fmbsnbcnt(text.data(), limit));
    return giveLong(session, lastPlaceOf(pattern, searched));
}

SYSTEM_FUNCTION(fnLeft) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, texts::atStart(text, length));
}

SYSTEM_FUNCTION(fnRight) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, texts::atEnd(text, length));
}

SYSTEM_FUNCTION(fnMid) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const int32_t length = arguments.hasMore() ? arguments.number() : INT32_MAX;
    return arguments.anyNull() ? giveNullText(session) : giveText(session, texts::part(text, start, length));
}

SYSTEM_FUNCTION(fnReplace) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const int32_t length = std::max(arguments.number(), 0);
    const std::string_view replacement = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    const size_t offset = texts::offsetOf(start, text.size());
    return giveText(session, std::string(text).replace(offset, length, replacement));
}

SYSTEM_FUNCTION(fnPos) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const std::string_view pattern = arguments.text();
    const int32_t start = arguments.hasMore() ? arguments.number() : 1;
    if (arguments.anyNull()) return giveLong(session, 0, true);
    return giveLong(session, texts::placeOf(text, pattern, start));
}

SYSTEM_FUNCTION(fnLen) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cellWithText();
    if (arguments.anyNull()) return giveLong(session, 0, true);
    return giveLong(session, static_cast<int64_t>(bytesOf(session, cell).size()));
}

SYSTEM_FUNCTION(fnMatch) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const std::string_view pattern = arguments.text();
    if (arguments.anyNull()) return giveBoolean(session, false, true);
    if (text.empty() || pattern.empty()) return giveBoolean(session, false);
    std::vector<uint8_t> program(2 * pattern.size());
    int32_t status;
    while ((status = shregExprCmpl(program.data(), pattern.data(), static_cast<uint32_t>(program.size()))) ==
           regexpr_too_large)
        program.resize(program.size() + 10);
    return giveBoolean(session, status == 0 && shregExprMatch(text.data(), program.data()) != 0);
}

SYSTEM_FUNCTION(fnLower) {
    return giveChanged(session, count, shIsDBCS() ? fjstrlwr : CharLowerA);
}

SYSTEM_FUNCTION(fnUpper) {
    return giveChanged(session, count, shIsDBCS() ? fjstrupr : CharUpperA);
}

SYSTEM_FUNCTION(fnWordCap) {
    return giveChanged(session, count, capitalise);
}

SYSTEM_FUNCTION(fnLeftTrim) {
    return giveTrimmed(session, count, true, false);
}

SYSTEM_FUNCTION(fnRightTrim) {
    return giveTrimmed(session, count, false, true);
}

SYSTEM_FUNCTION(fnTrim) {
    return giveTrimmed(session, count, true, true);
}
