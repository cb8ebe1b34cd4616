// The characters of UTF-8 texts, and wide text.
//
// UTF-8 tells at each byte whether a character begins there. So a walk may start anywhere, and a byte that is out of place
// spoils only itself.

#include <string>

#include "platform/code_page.h"
#include "platform/text.h"

using namespace platform;

namespace {

constexpr uint32_t last_code = 0x10FFFF, replacement = 0xFFFD;

// UTF-16 has two units for a character after U+FFFF. Alone they are no characters.
constexpr uint32_t first_pair = 0x10000, first_half = 0xD800, second_half = 0xDC00, after_halves = 0xE000;

constexpr bool isHalf(uint32_t code) {
    return code >= first_half && code < after_halves;
}

constexpr bool goesOn(char byte) {   // a character that began before
    return (byte & 0xC0) == 0x80;
}

using platform::characterAt, platform::putCharacter;   // beside those for wide text

Character characterAt(const char16_t* text) {   // its size in units
    const bool isPair =
        text[0] >= first_half && text[0] < second_half && text[1] >= second_half && text[1] < after_halves;
    if (isPair) return {first_pair + ((text[0] - first_half) << 10) + (text[1] - second_half), 2};
    return {text[0], 1};
}

char16_t* putCharacter(char16_t* out, uint32_t code) {
    if (code >= first_pair) {
        *out++ = static_cast<char16_t>(first_half + ((code - first_pair) >> 10));
        code = second_half + (code & 0x3FF);
    }
    *out++ = static_cast<char16_t>(code);
    return out;
}

constexpr uint32_t longest = 4;

uint32_t sizeAfter(uint8_t first) {   // of a character that begins so
    return first < 0xC2 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : first < 0xF5 ? 4 : 1;
}

template <class To, class From>
uint32_t convert(To* out, const From* text, uint32_t room) {
    uint64_t length = 0;
    while (*text) {
        const auto [code, size] = characterAt(text);
        To character[longest];
        const auto units = static_cast<uint32_t>(putCharacter(character, code) - character);
        if (out && length + units >= room) break;
        if (out) std::char_traits<To>::copy(out + length, character, units);
        length += units;
        text += size;
    }
    if (out && room > 0) out[length] = 0;
    return static_cast<uint32_t>(length);
}

}   // namespace

Character platform::longCharacterAt(const char* text) {
    const auto first = static_cast<uint8_t>(*text);
    const uint32_t size = sizeAfter(first);
    if (size == 2 && goesOn(text[1])) return {(first & 0x1Fu) << 6 | (text[1] & 0x3F), 2};   // most letters of Europe
    constexpr uint32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    uint32_t code = first & (0x7Fu >> size), taken = 1;
    for (; taken < size && goesOn(text[taken]); ++taken) code = code << 6 | (text[taken] & 0x3F);
    const bool isWhole = size > 1 && taken == size && code >= smallest[size] && code <= last_code && !isHalf(code);
    return isWhole ? Character{code, size} : Character{codeOf(first, CodePage::western), 1};
}

Character platform::longCharacterIn(std::string_view text) {
    if (text.size() >= longest) return longCharacterAt(text.data());
    char bytes[longest + 1] = {};   // what follows the part may not be read
    text.copy(bytes, sizeof bytes - 1);
    return longCharacterAt(bytes);
}

uint32_t platform::characterStart(const char* text, uint32_t place) {
    uint32_t start = place;
    while (start > 0 && place - start < longest - 1 && goesOn(text[start])) --start;
    return start + platform::characterAt(text + start).size > place ? start : place;
}

uint32_t platform::wholeCharacters(const char* text, uint32_t length) {
    uint32_t after = length;   // the last byte that may begin a character
    while (after > 0 && length - after < longest - 1 && goesOn(text[after - 1])) --after;
    const bool isCut = after > 0 && sizeAfter(static_cast<uint8_t>(text[after - 1])) > length - after + 1;
    return isCut ? after - 1 : length;
}

char* platform::putCharacter(char* out, uint32_t code) {
    if (code < 0x80) {
        *out++ = static_cast<char>(code);
        return out;
    }
    if (code > last_code || isHalf(code)) code = replacement;
    const uint32_t size = code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
    for (uint32_t i = size - 1; i > 0; --i, code >>= 6) out[i] = static_cast<char>(0x80 | (code & 0x3F));
    out[0] = static_cast<char>(0xF00u >> size | code);   // as many leading ones as the character has bytes
    return out + size;
}

uint32_t platform::widenText(char16_t* out, const char* text, uint32_t room) {
    return convert(out, text, room);
}

uint32_t platform::narrowText(char* out, const char16_t* text, uint32_t room) {
    return convert(out, text, room);
}

uint32_t platform::wideLength(const char16_t* text) {
    return static_cast<uint32_t>(std::char_traits<char16_t>::length(text));
}
