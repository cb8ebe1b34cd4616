// The code page, its letters, and text functions that walk by character.
//
// A character is a byte, or a lead byte with the byte after it, whatever that is; a lead byte before the
// terminator stands alone, so no walk runs over the end of a text. Only code page 932 has lead bytes.

#include "platform/text.h"

#include <array>
#include <atomic>
#include <cstdlib>
#include <cstring>

#include "platform/files/host_text.h"
#include "platform/testing.h"

using namespace platform;

namespace {

constexpr uint32_t western = 1252, japanese = 932;

// 0 until the first use, which may come from the initialisation of another file's global objects.
std::atomic<uint32_t> chosen_page{0};

uint32_t codePage() {
    uint32_t page = chosen_page.load(std::memory_order_relaxed);
    if (page != 0) return page;
    const char* setting = secure_getenv("VELMORANDINE_CODEPAGE");
    page = setting && std::strcmp(setting, "932") == 0 ? japanese : western;
    chosen_page.store(page, std::memory_order_relaxed);
    return page;
}

constexpr uint8_t lowerLetter(uint8_t byte) {
    return byte >= 'A' && byte <= 'Z' ? byte + 32 : byte;
}

constexpr uint8_t upperLetter(uint8_t byte) {
    return byte >= 'a' && byte <= 'z' ? byte - 32 : byte;
}

constexpr std::array<uint8_t, 256> lower_western = [] {
    std::array<uint8_t, 256> lower{};
    for (uint32_t i = 0; i < 256; ++i) lower[i] = lowerLetter(static_cast<uint8_t>(i));
    for (uint32_t i = 0xC0; i <= 0xDE; ++i)
        if (i != 0xD7) lower[i] = static_cast<uint8_t>(i + 32);   // 0xD7 is the multiplication sign
    lower[0x8A] = 0x9A;
    lower[0x8C] = 0x9C;
    lower[0x8E] = 0x9E;
    lower[0x9F] = 0xFF;
    return lower;
}();

constexpr std::array<uint8_t, 256> upper_western = [] {
    std::array<uint8_t, 256> upper{};
    for (uint32_t i = 0; i < 256; ++i) upper[i] = static_cast<uint8_t>(i);
    for (uint32_t i = 0; i < 256; ++i)
        if (lower_western[i] != i) upper[lower_western[i]] = static_cast<uint8_t>(i);
    return upper;
}();

uint32_t bytesAt(const char* position) {
    return IsDBCSLeadByte(static_cast<uint8_t>(*position)) && position[1] ? 2 : 1;
}

uint32_t codeAt(const char* position) {
    uint8_t first = static_cast<uint8_t>(*position);
    return bytesAt(position) == 2 ? first * 256u + static_cast<uint8_t>(position[1]) : first;
}

char* mapBytes(char* text, uint8_t (*map)(uint8_t)) {
    for (char* at = text; *at; ++at) {
        char mapped = static_cast<char>(map(static_cast<uint8_t>(*at)));
        if (mapped != *at) *at = mapped;
    }
    return text;
}

char* mapCharacters(char* text, uint8_t (*map)(uint8_t)) {
    for (char* at = text; *at; at += bytesAt(at)) {
        if (bytesAt(at) == 2) continue;
        char mapped = static_cast<char>(map(static_cast<uint8_t>(*at)));
        if (mapped != *at) *at = mapped;
    }
    return text;
}

// Of a text that is UTF-8 (files/host_text.h): also the accented letters that follow 0xC3 there, since the western code
// page has them in the same order. Others stay.
void mapUtf8(char* text, uint8_t (*map)(uint8_t)) {
    constexpr uint8_t before_accented = 0xC3, accented = 0xC0, difference = 0x40;
    for (; *text; ++text) {
        const auto byte = static_cast<uint8_t>(*text);
        uint8_t mapped = byte < 0x80 ? map(byte) : byte;
        if (byte == before_accented) {
            const auto letter = static_cast<uint8_t>(*++text);
            mapped = map(letter | difference);
            mapped = mapped < accented ? letter : mapped & ~difference;
        }
        if (static_cast<char>(mapped) != *text) *text = static_cast<char>(mapped);
    }
}

char* changeCase(char* text, uint8_t (*map)(uint8_t)) {
    char* rest = text;   // after the plain letters that most texts consist of
    for (; static_cast<int8_t>(*rest) > 0; ++rest) {
        const char mapped = static_cast<char>(map(static_cast<uint8_t>(*rest)));
        if (mapped != *rest) *rest = mapped;
    }
    if (!*rest) return text;
    if (codePage() == western && isUtf8(rest))
        mapUtf8(rest, map);
    else
        mapCharacters(rest, map);
    return text;
}

uint32_t same(uint32_t character) {
    return character;
}

uint32_t lowerCharacter(uint32_t character) {
    return character < 256 ? lowerLetter(static_cast<uint8_t>(character)) : character;
}

int32_t compareCharacters(const char* a, const char* b, uint32_t (*map)(uint32_t)) {
    for (;; a += bytesAt(a), b += bytesAt(b)) {
        uint32_t x = map(codeAt(a)), y = map(codeAt(b));
        if (x != y) return x < y ? -1 : 1;
        if (x == 0) return 0;
    }
}

}   // namespace

void testing_platform::setCodePage(uint32_t page) {
    chosen_page = page;
}

// ---- the code page and its letters

uint32_t GetACP() {
    return codePage();
}

uint32_t platform::maximumCharacterSize() {
    return codePage() == japanese ? 2 : 1;
}

int32_t IsDBCSLeadByte(uint8_t byte) {
    return byte >= 0x81 && codePage() == japanese && (byte <= 0x9F || (byte >= 0xE0 && byte <= 0xFC));
}

bool platform::isTrailByte(uint8_t byte) {
    return codePage() == japanese && byte >= 0x40 && byte <= 0xFC && byte != 0x7F;
}

uint32_t platform::wholeCharacters(const char* text, uint32_t length) {
    if (codePage() == western) return characterStart(text, length);
    uint32_t whole = 0;
    while (whole < length) whole += IsDBCSLeadByte(static_cast<uint8_t>(text[whole])) ? 2 : 1;
    return whole > length ? length - 1 : length;
}

uint8_t platform::lowerByte(uint8_t byte) {
    return codePage() == western ? lower_western[byte] : lowerLetter(byte);
}

uint8_t platform::upperByte(uint8_t byte) {
    return codePage() == western ? upper_western[byte] : upperLetter(byte);
}

char* CharLowerA(char* text) {
    return changeCase(text, lowerByte);
}

char* CharUpperA(char* text) {
    return changeCase(text, upperByte);
}

uint16_t platform::directionOf(uint8_t) {
    return 0;   // neither code page holds letters that are written from right to left
}

// ---- bytes

int32_t _stricmp(const char* a, const char* b) {
    return _strnicmp(a, b, UINT32_MAX);
}

int32_t _strnicmp(const char* a, const char* b, uint32_t length) {
    for (uint32_t i = 0; i < length; ++i) {
        uint8_t x = lowerLetter(static_cast<uint8_t>(a[i])), y = lowerLetter(static_cast<uint8_t>(b[i]));
        if (x != y) return x < y ? -1 : 1;
        if (x == 0) break;
    }
    return 0;
}

char* _strlwr(char* text) {
    return mapBytes(text, lowerLetter);
}

char* _strupr(char* text) {
    return mapBytes(text, upperLetter);
}

// ---- characters

char* _mbslwr(char* text) {
    return mapCharacters(text, lowerLetter);
}

char* _mbsupr(char* text) {
    return mapCharacters(text, upperLetter);
}

int32_t _mbscmp(const char* a, const char* b) {
    return compareCharacters(a, b, same);
}

int32_t _mbsicmp(const char* a, const char* b) {
    return compareCharacters(a, b, lowerCharacter);
}

char* _mbscpy(char* out, const char* text) {
    return std::strcpy(out, text);
}

char* _mbschr(const char* text, uint32_t character) {
    for (;; text += bytesAt(text)) {
        uint32_t found = codeAt(text);
        if (found == character) return const_cast<char*>(text);
        if (found == 0) return nullptr;
    }
}

char* _mbsrchr(const char* text, uint32_t character) {
    const char* last = nullptr;
    for (;; text += bytesAt(text)) {
        uint32_t found = codeAt(text);
        if (found == character) last = text;
        if (found == 0) return const_cast<char*>(last);
    }
}

char* _mbsstr(const char* text, const char* pattern) {
    size_t length = std::strlen(pattern);
    for (;; text += bytesAt(text)) {
        if (std::strncmp(text, pattern, length) == 0) return const_cast<char*>(text);
        if (*text == 0) return nullptr;
    }
}

char* _mbsinc(const char* position) {
    return const_cast<char*>(position + bytesAt(position));
}

int32_t _ismbcdigit(uint32_t character) {
    return character >= '0' && character <= '9';
}

int32_t _ismbcspace(uint32_t character) {
    return character == ' ' || (character >= '\t' && character <= '\r');
}

int32_t _ismbcalpha(uint32_t character) {
    return character < 256 && upperLetter(static_cast<uint8_t>(character)) >= 'A' &&
           upperLetter(static_cast<uint8_t>(character)) <= 'Z';
}
