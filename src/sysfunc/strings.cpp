// Functions on texts, counted in bytes. Those that count characters stand in character_strings.cpp.

#include <algorithm>
#include <cstring>
#include <string>

#include "objmgr/handlers/call.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/text_parts.h"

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

// What a function of `texts` makes.
template <class Function>
int32_t giveMade(obThis* session, Function function) {
    char* made = nullptr;
    function([&](size_t length) { return made = newText(session, length); });
    return takeText(session, made);
}

int32_t giveTrimmed(obThis* session, int32_t count, bool atStart, bool atEnd) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, texts::withoutBlanks(text, atStart, atEnd));
}

char* capitalise(char* text) {
    return platform::capitalise(text, " ");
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
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session)
                               : giveMade(session, [=](auto make) { return texts::filled(pattern, length, make); });
}

SYSTEM_FUNCTION(fnSpace) {
    Arguments arguments(session, count);
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session)
                               : giveMade(session, [=](auto make) { return texts::filled(" ", length, make); });
}

SYSTEM_FUNCTION(fnLastPos) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const char* pattern = arguments.text().data();
    const bool isLimited = arguments.hasMore();
    const int32_t limit = isLimited ? arguments.number() : 0;
    if (arguments.anyNull()) return giveLong(session, 0, true);
    if ((isLimited && limit <= 0) || !*pattern) return giveLong(session, 0);
    return giveLong(session, texts::lastPlaceOf(text.substr(0, isLimited ? limit : text.size()), pattern));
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
    const int32_t length = arguments.number();
    const std::string_view replacement = arguments.text();
    return arguments.anyNull()
               ? giveNullText(session)
               : giveMade(session, [=](auto make) { return texts::replaced(text, start, length, replacement, make); });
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

SYSTEM_FUNCTION(fnLower) {
    return giveChanged(session, count, CharLowerA);
}

SYSTEM_FUNCTION(fnUpper) {
    return giveChanged(session, count, CharUpperA);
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
