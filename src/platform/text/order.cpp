// The order of words, as a reader of the language expects it in a list.
//
// Every byte has three weights: its letter, its accent, its case. Texts are ordered by their letters;
// only when these are all equal by the first accent that differs, then by the first difference of case.
// Hyphens and apostrophes count last of all, so that "co-op" stands beside "coop". Punctuation comes
// before digits and digits before letters. The order belongs to the code page and to no other setting.

#include <array>
#include <string_view>

#include "platform/text.h"

using namespace platform;

namespace {

struct Weight {
    uint16_t letter;   // 0 at the end of a text, and for the hyphen and the apostrophe
    uint8_t accent;
    uint8_t upper;
};

// Digits and lower-case letters of code page 1252 in their order, each followed by its accented forms.
constexpr std::string_view alphabet =
    "0 1\xB9 2\xB2 3\xB3 4 5 6 7 8 9 "
    "a\xE1\xE0\xE2\xE4\xE3\xE5\xAA \xE6 b c\xE7 d \xF0 e\xE9\xE8\xEA\xEB f\x83 g h i\xED\xEC\xEE\xEF j k l m n\xF1 "
    "o\xF3\xF2\xF4\xF6\xF5\xF8\xBA \x9C p q r s\x9A \xDF t \xFE u\xFA\xF9\xFB\xFC v w x y\xFD\xFF z\x9E";
constexpr uint16_t first_letter = 256;   // punctuation has its own byte as weight
constexpr uint16_t first_kana = 0x400;   // the single bytes of code page 932 from 0x80

constexpr std::array<Weight, 256> lower_weights = [] {
    std::array<Weight, 256> weights{};
    for (uint16_t i = 1; i < 256; ++i) weights[i].letter = i;
    weights['-'].letter = weights['\''].letter = 0;
    Weight weight{first_letter, 0, 0};
    for (char character : alphabet) {
        if (character == ' ') {
            weight = {static_cast<uint16_t>(weight.letter + 1), 0, 0};
            continue;
        }
        weights[static_cast<uint8_t>(character)] = weight;
        ++weight.accent;
    }
    return weights;
}();

constexpr bool isJoiner(char byte) {
    return byte == '-' || byte == '\'';
}

// The letter weights of ASCII characters. What may need a second look has none.
constexpr int16_t unknown = -1;
constexpr std::array<int16_t, 256> plain_letters = [] {
    std::array<int16_t, 256> letters{};
    letters.fill(unknown);
    for (uint8_t i = 0; i < 0x80; ++i)
        if (!isJoiner(static_cast<char>(i)))
            letters[i] = static_cast<int16_t>(lower_weights[i >= 'A' && i <= 'Z' ? i + 32 : i].letter);
    return letters;
}();

// Takes the next character that has a letter weight; stays at the end of the text.
Weight nextWeight(const char*& text, bool doubleByte) {
    while (isJoiner(*text)) ++text;
    if (*text == 0) return {};
    uint8_t byte = static_cast<uint8_t>(*text++);
    if (doubleByte && byte >= 0x80) {
        if (!IsDBCSLeadByte(byte) || *text == 0) return {static_cast<uint16_t>(first_kana + byte), 0, 0};
        return {static_cast<uint16_t>(byte * 256 + static_cast<uint8_t>(*text++)), 0, 0};
    }
    uint8_t lower = lowerByte(byte);
    Weight weight = lower_weights[lower];
    weight.upper = lower != byte;
    return weight;
}

// For texts that differ in nothing but hyphens and apostrophes: whoever has one first comes later.
int32_t orderOfJoiners(const char* a, const char* b) {
    while (*a && lowerByte(static_cast<uint8_t>(*a)) == lowerByte(static_cast<uint8_t>(*b))) ++a, ++b;
    if (isJoiner(*a) != isJoiner(*b)) return isJoiner(*a) ? 1 : -1;
    return *a - *b;
}

int32_t orderOf(const char* a, const char* b, bool caseCounts) {
    bool doubleByte = maximumCharacterSize() == 2;
    if (!doubleByte) {
        for (; *a == *b; ++a, ++b)
            if (*a == 0) return 0;
        const int16_t x = plain_letters[static_cast<uint8_t>(*a)], y = plain_letters[static_cast<uint8_t>(*b)];
        if (x != unknown && y != unknown && x != y) return x < y ? -1 : 1;
    }

    const char *restOfA = a, *restOfB = b;
    int32_t accent = 0, upper = 0;
    for (;;) {
        Weight x = nextWeight(restOfA, doubleByte), y = nextWeight(restOfB, doubleByte);
        if (x.letter != y.letter) return x.letter < y.letter ? -1 : 1;
        if (x.letter == 0) break;
        if (accent == 0) accent = x.accent - y.accent;
        if (upper == 0) upper = x.upper - y.upper;
    }
    if (accent != 0) return accent;
    if (caseCounts && upper != 0) return upper;
    return orderOfJoiners(a, b);
}

}   // namespace

int32_t lstrcmpA(const char* a, const char* b) {
    return orderOf(a, b, true);
}

int32_t lstrcmpiA(const char* a, const char* b) {
    return orderOf(a, b, false);
}
