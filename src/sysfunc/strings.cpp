// Functions on texts. They count bytes; those whose names end in W count characters, and those in C count bytes, too, but leave characters
// whole.

#include <algorithm>
#include <cstring>
#include <string>

#include "objmgr/handlers/call.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/text_parts.h"

using namespace sysfunc;

namespace {

// ---- what the three kinds of a function have in common: its arguments

// `part` gives some of the text, by a length.
template <class Part>
int32_t givePart(obThis* session, int32_t count, Part part) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, part(text, length));
}

// The same from a place on. Without a length that is all the rest.
template <class Part>
int32_t givePartFrom(obThis* session, int32_t count, Part part) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const int32_t length = arguments.hasMore() ? arguments.number() : INT32_MAX;
    return arguments.anyNull() ? giveNullText(session) : giveText(session, part(text, start, length));
}

template <class Find>
int32_t givePlace(obThis* session, int32_t count, Find find) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const std::string_view pattern = arguments.text();
    const int32_t start = arguments.hasMore() ? arguments.number() : 1;
    return arguments.anyNull() ? giveLong(session, 0, true) : giveLong(session, find(text, pattern, start));
}

template <class Measure>
int32_t giveLength(obThis* session, int32_t count, Measure measure) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cellWithText();
    return arguments.anyNull() ? giveLong(session, 0, true) : giveLong(session, measure(bytesOf(session, cell)));
}

template <class Trim>
int32_t giveTrimmed(obThis* session, int32_t count, Trim trim, bool atStart, bool atEnd) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    return arguments.anyNull() ? giveNullText(session) : giveText(session, trim(text, atStart, atEnd));
}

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

// The pattern again and again. `measure` tells how many bytes that gives.
template <class Measure>
int32_t giveFilled(obThis* session, int32_t count, Measure measure) {
    Arguments arguments(session, count);
    const std::string_view pattern = arguments.text();
    const int32_t length = std::max(arguments.number(), 0);
    if (arguments.anyNull()) return giveNullText(session);
    const int64_t bytes = pattern.empty() ? 0 : measure(pattern, length);
    return giveMade(session, [=](auto make) { return texts::filled(pattern, bytes, make); });
}

// `locate` gives the part that makes way.
template <class Locate>
int32_t giveReplaced(obThis* session, int32_t count, Locate locate) {
    Arguments arguments(session, count);
    const std::string_view text = arguments.text();
    const int32_t start = arguments.number();
    const int32_t length = arguments.number();
    const std::string_view replacement = arguments.text();
    if (arguments.anyNull()) return giveNullText(session);
    const std::string_view part = locate(text, start, length);
    const auto place = static_cast<int32_t>(part.data() - text.data() + 1);
    return giveMade(session, [=](auto make) {
        return texts::replaced(text, place, static_cast<int32_t>(part.size()), replacement, make);
    });
}

// ---- characters

std::string_view charactersAt(std::string_view text, int32_t start, int32_t length) {
    return texts::charactersAt(text.data(), start, length);
}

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

std::string_view withoutWideBlanks(std::string_view text, bool atStart, bool atEnd) {
    while (size_t blank = atStart ? blankAtStart(text) : 0) text.remove_prefix(blank);
    while (size_t blank = atEnd ? blankAtEnd(text) : 0) text.remove_suffix(blank);
    return text;
}

char* capitalise(char* text) {
    return platform::capitalise(text, " ");
}

}   // namespace

// ---- single characters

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

// ---- parts

SYSTEM_FUNCTION(fnLeft) {
    return givePart(session, count, texts::atStart);
}
SYSTEM_FUNCTION(fnLeftW) {
    return givePart(session, count,
                    [](std::string_view text, int32_t length) { return charactersAt(text, 1, length); });
}
SYSTEM_FUNCTION(fnLeftC) {
    return givePart(session, count, [](std::string_view text, int32_t length) {
        return withoutCutCharacter(text, texts::atStart(text, length).size());
    });
}

SYSTEM_FUNCTION(fnRight) {
    return givePart(session, count, texts::atEnd);
}
SYSTEM_FUNCTION(fnRightW) {
    return givePart(session, count, texts::charactersAtEnd);
}
SYSTEM_FUNCTION(fnRightC) {
    return givePart(session, count, [](std::string_view text, int32_t length) {
        auto begin = static_cast<uint32_t>(text.size() - texts::atEnd(text, length).size());
        while (platform::characterStart(text.data(), begin) != begin) ++begin;
        return text.substr(begin);
    });
}

SYSTEM_FUNCTION(fnMid) {
    return givePartFrom(session, count, texts::part);
}
SYSTEM_FUNCTION(fnMidW) {
    return givePartFrom(session, count, charactersAt);
}
SYSTEM_FUNCTION(fnMidC) {
    return givePartFrom(session, count, [](std::string_view text, int32_t start, int32_t length) -> std::string_view {
        if (start < 1) return "";
        const size_t offset = texts::offsetOf(start, text.size());
        const size_t begin = platform::characterStart(text.data(), static_cast<uint32_t>(offset));
        const size_t end = begin + std::min<size_t>(std::max(length, 0), text.size() - begin);
        return withoutCutCharacter(text, end).substr(begin);
    });
}

SYSTEM_FUNCTION(fnLeftTrim) {
    return giveTrimmed(session, count, texts::withoutBlanks, true, false);
}
SYSTEM_FUNCTION(fnLeftTrimW) {
    return giveTrimmed(session, count, withoutWideBlanks, true, false);
}
SYSTEM_FUNCTION(fnRightTrim) {
    return giveTrimmed(session, count, texts::withoutBlanks, false, true);
}
SYSTEM_FUNCTION(fnRightTrimW) {
    return giveTrimmed(session, count, withoutWideBlanks, false, true);
}
SYSTEM_FUNCTION(fnTrim) {
    return giveTrimmed(session, count, texts::withoutBlanks, true, true);
}
SYSTEM_FUNCTION(fnTrimW) {
    return giveTrimmed(session, count, withoutWideBlanks, true, true);
}

// ---- places and lengths

SYSTEM_FUNCTION(fnPos) {
    return givePlace(session, count, texts::placeOf);
}
SYSTEM_FUNCTION(fnPosW) {
    return givePlace(session, count, texts::placeOfCharacters);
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

SYSTEM_FUNCTION(fnLen) {
    return giveLength(session, count, [](std::string_view text) { return static_cast<int64_t>(text.size()); });
}
SYSTEM_FUNCTION(fnLenW) {
    return giveLength(session, count, texts::characterCount);
}

// ---- new texts

SYSTEM_FUNCTION(fnFill) {
    return giveFilled(session, count, [](std::string_view, int32_t length) { return length; });
}
SYSTEM_FUNCTION(fnFillW) {
    return giveFilled(session, count, [](std::string_view pattern, int32_t length) {
        const int32_t characters = texts::characterCount(pattern);
        const size_t rest = charactersAt(pattern, 1, length % characters).size();
        return static_cast<int64_t>(length / characters * pattern.size() + rest);
    });
}
SYSTEM_FUNCTION(fnFillC) {
    return giveFilled(session, count, [](std::string_view pattern, int32_t length) {
        const size_t rest = length % pattern.size();
        return static_cast<int64_t>(length - rest + withoutCutCharacter(pattern, rest).size());
    });
}

SYSTEM_FUNCTION(fnSpace) {
    Arguments arguments(session, count);
    const int32_t length = arguments.number();
    return arguments.anyNull() ? giveNullText(session)
                               : giveMade(session, [=](auto make) { return texts::filled(" ", length, make); });
}

SYSTEM_FUNCTION(fnReplace) {
    return giveReplaced(session, count, texts::part);
}
SYSTEM_FUNCTION(fnReplaceW) {
    return giveReplaced(session, count, [](std::string_view text, int32_t start, int32_t length) {
        return charactersAt(text, std::max(start, 1), length);
    });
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
