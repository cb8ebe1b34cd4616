// The characters of UTF-8 texts, and what is known of letters.
//
// UTF-8 tells at each byte whether a character begins there. So a walk may start anywhere, and a byte that is out of place
// spoils only itself.

#include <algorithm>
#include <iterator>

#include "platform/text.h"

using namespace platform;

namespace {

struct Letter {
    uint16_t lower, upper;   // codes
    uint16_t place;          // 0 for what is passed over in the order of words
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

// Code page 1252 from 0x80 to 0x9F; all its other bytes are their own number in Unicode.
constexpr uint16_t western_middle[32] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178,
};

constexpr uint32_t first_half = 0xD800, after_halves = 0xE000;   // the units of UTF-16 pairs are no characters
constexpr uint32_t last_code = 0x10FFFF, replacement = 0xFFFD;

}   // namespace

Character platform::longCharacterAt(const char* text) {
    const auto first = static_cast<uint8_t>(*text);
    const uint32_t size = first < 0xC2 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : first < 0xF5 ? 4 : 1;
    constexpr uint32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    uint32_t code = first & (0x7Fu >> size), taken = 1;
    for (; taken < size && (text[taken] & 0xC0) == 0x80; ++taken) code = code << 6 | (text[taken] & 0x3F);
    const bool isWhole = size > 1 && taken == size && code >= smallest[size] && code <= last_code &&
                         (code < first_half || code >= after_halves);
    if (isWhole) return {code, size};
    const bool isOther = first >= 0x80 && first < 0xA0;
    return {isOther ? western_middle[first - 0x80] : uint32_t{first}, 1};
}

uint32_t platform::characterStart(const char* text, uint32_t place) {
    constexpr uint32_t longest = 4;
    uint32_t start = place;
    while (start > 0 && place - start < longest - 1 && (text[start] & 0xC0) == 0x80) --start;
    return start + characterAt(text + start).size > place ? start : place;
}

char* platform::putCharacter(char* out, uint32_t code) {
    if (code < 0x80) {
        *out++ = static_cast<char>(code);
        return out;
    }
    if (code > last_code || (code >= first_half && code < after_halves)) code = replacement;
    const uint32_t size = code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
    for (uint32_t i = size - 1; i > 0; --i, code >>= 6) out[i] = static_cast<char>(0x80 | (code & 0x3F));
    out[0] = static_cast<char>(0xF00u >> size | code);   // as many leading ones as the character has bytes
    return out + size;
}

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
