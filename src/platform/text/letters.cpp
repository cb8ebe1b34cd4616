// Letters: their case, their direction, and the order of words, as a reader expects it in a list.
//
// Every character has a letter, an accent and a case. Texts are ordered by their letters; only when these are all equal by
// the first accent that differs, then by the first difference of case. Hyphens and apostrophes count last of all, so that
// "co-op" stands beside "coop". Punctuation comes before digits and digits before letters. The order depends on no setting.
//
// So texts of the same letters, accents and cases still have one order: by what makes them different, a hyphen after
// anything else. Only equal bytes are equal texts, also where a byte counts as the character that others make.

#include <algorithm>
#include <iterator>
#include <span>

#include "platform/text.h"

using namespace platform;

namespace {

struct Letter {
    uint16_t lower, upper;   // codes
    uint16_t place;          // 0 for what is passed over
    uint8_t accent;
};

constexpr Letter letters[] = {
#include "platform/text/letters.inc"
};
constexpr uint32_t end_of_first_part = 0x590, second_part = 0x1E00, end_of_second_part = 0x2000;
static_assert(std::size(letters) == end_of_first_part + end_of_second_part - second_part);

const Letter* letterOf(uint32_t code) {
    if (code < end_of_first_part) return &letters[code];
    if (code >= second_part && code < end_of_second_part) return &letters[code - second_part + end_of_first_part];
    return nullptr;
}

using Form = uint16_t Letter::*;   // one of the two cases

char* changeCharacter(char* at, Form form) {   // returns the next one
    if (static_cast<int8_t>(*at) >= 0) {
        const char changed = static_cast<char>(letters[static_cast<uint8_t>(*at)].*form);
        if (changed != *at) *at = changed;
        return at + 1;
    }
    const auto [code, size] = characterAt(at);
    const Letter* letter = letterOf(code);
    if (letter && letter->*form != code) {
        char character[4];
        const auto newSize = static_cast<uint32_t>(putCharacter(character, letter->*form) - character);
        if (newSize == size) std::copy_n(character, size, at);
    }
    return at + size;
}

char* changeText(char* text, Form form) {
    for (char* at = text; *at;) at = changeCharacter(at, form);
    return text;
}

struct Part {   // of Unicode
    uint32_t first, last;
};

bool liesIn(std::span<const Part> parts, uint32_t code) {
    return std::ranges::any_of(parts, [&](const Part& part) { return code >= part.first && code <= part.last; });
}

// ---- order

struct Weighed {
    uint32_t letter = 0, accent = 0, upper = 0;   // letter 0 at the end of a text
};

Weighed takeLetter(const char*& text) {
    while (*text) {
        const auto [code, size] = characterAt(text);
        text += size;
        const Letter* letter = letterOf(code);
        if (!letter) return {weightOf(code).letter, 0, 0};
        if (letter->place) return {letter->place, letter->accent, letter->lower != code};
    }
    return {};
}

int32_t orderOfRest(const char* a, const char* b, bool caseCounts) {
    for (;;) {
        const Character x = characterAt(a), y = characterAt(b);
        const uint32_t codeX = caseCounts ? x.code : lowerCode(x.code), codeY = caseCounts ? y.code : lowerCode(y.code);
        const bool isByteX = x.code >= 0x80 && x.size == 1, isByteY = y.code >= 0x80 && y.size == 1;
        if (codeX != codeY || isByteX != isByteY) {
            const bool joinsX = x.code && !weightOf(x.code).letter, joinsY = y.code && !weightOf(y.code).letter;
            if (joinsX != joinsY) return joinsX ? 1 : -1;
            if (codeX != codeY) return codeX < codeY ? -1 : 1;
            return isByteX ? 1 : -1;
        }
        if (x.code == 0) return 0;
        a += x.size;
        b += y.size;
    }
}

int32_t orderOf(const char* a, const char* b, bool caseCounts) {
    uint32_t common = 0;
    for (; a[common] == b[common]; ++common)
        if (a[common] == 0) return 0;
    // Most texts are told apart by their first difference.
    const auto byteX = static_cast<uint8_t>(a[common]), byteY = static_cast<uint8_t>(b[common]);
    if ((byteX | byteY) < 0x80) {
        const uint16_t x = letters[byteX].place, y = letters[byteY].place;
        if (x && y && x != y) return x < y ? -1 : 1;
    }
    common = std::min(characterStart(a, common), characterStart(b, common));   // it may end within a character
    a += common;
    b += common;

    const char *restOfA = a, *restOfB = b;
    int32_t accent = 0, upper = 0;
    for (;;) {
        const Weighed x = takeLetter(restOfA), y = takeLetter(restOfB);
        if (x.letter != y.letter) return x.letter < y.letter ? -1 : 1;
        if (x.letter == 0) break;
        if (accent == 0) accent = static_cast<int32_t>(x.accent - y.accent);
        if (upper == 0) upper = static_cast<int32_t>(x.upper - y.upper);
    }
    if (accent != 0) return accent;
    if (caseCounts && upper != 0) return upper;
    return orderOfRest(a, b, caseCounts);
}

// ---- A to Z

constexpr char lowerPlain(char byte) {
    return byte >= 'A' && byte <= 'Z' ? static_cast<char>(byte + 32) : byte;
}

constexpr char upperPlain(char byte) {
    return byte >= 'a' && byte <= 'z' ? static_cast<char>(byte - 32) : byte;
}

char* mapBytes(char* text, char (*map)(char byte)) {
    for (char* at = text; *at; ++at)
        if (const char mapped = map(*at); mapped != *at) *at = mapped;
    return text;
}

}   // namespace

uint32_t platform::lowerCode(uint32_t code) {
    const Letter* letter = letterOf(code);
    return letter ? letter->lower : code;
}

uint32_t platform::upperCode(uint32_t code) {
    const Letter* letter = letterOf(code);
    return letter ? letter->upper : code;
}

Weight platform::weightOf(uint32_t code) {
    if (const Letter* letter = letterOf(code)) return {letter->place, letter->accent};
    constexpr uint32_t after_table =
        0x10000;   // scripts that it lacks; the signs from U+2000 on stand before all letters
    const bool isSign = (code >= 0x2000 && code < 0x2C00) || (code >= 0x3000 && code < 0x3040);
    return {isSign ? code : after_table + code, 0};
}

bool platform::isRightToLeft(uint32_t code) {
    constexpr Part parts[] = {{0x591, 0x5F4},   {0x608, 0x65F},     {0x66D, 0x8FF},    {0xFB1D, 0xFDFF},
                              {0xFE70, 0xFEFC}, {0x10800, 0x10FFF}, {0x1E800, 0x1EFFF}};
    return code >= parts[0].first && liesIn(parts, code);
}

bool platform::isSquare(uint32_t code) {
    constexpr Part parts[] = {{0x1100, 0x115F}, {0x2E80, 0xA4CF}, {0xAC00, 0xD7A3},  {0xF900, 0xFAFF},
                              {0xFF00, 0xFF60}, {0xFFE0, 0xFFE6}, {0x20000, 0x3FFFD}};
    return code >= parts[0].first && liesIn(parts, code);
}

char* CharLowerA(char* text) {
    return changeText(text, &Letter::lower);
}

char* CharUpperA(char* text) {
    return changeText(text, &Letter::upper);
}

char* platform::capitalise(char* text, std::string_view blanks) {
    bool beginsWord = true;
    for (char* at = text; *at;) {
        const bool isBlank = blanks.find(*at) != blanks.npos;
        at = isBlank ? at + 1 : changeCharacter(at, beginsWord ? &Letter::upper : &Letter::lower);
        beginsWord = isBlank;
    }
    return text;
}

int32_t lstrcmpA(const char* a, const char* b) {
    return orderOf(a, b, true);
}

int32_t lstrcmpiA(const char* a, const char* b) {
    return orderOf(a, b, false);
}

int32_t _stricmp(const char* a, const char* b) {
    return _strnicmp(a, b, UINT32_MAX);
}

int32_t _strnicmp(const char* a, const char* b, uint32_t length) {
    for (uint32_t i = 0; i < length; ++i) {
        const auto x = static_cast<uint8_t>(lowerPlain(a[i])), y = static_cast<uint8_t>(lowerPlain(b[i]));
        if (x != y) return x < y ? -1 : 1;
        if (x == 0) break;
    }
    return 0;
}

char* _strlwr(char* text) {
    return mapBytes(text, lowerPlain);
}

char* _strupr(char* text) {
    return mapBytes(text, upperPlain);
}
