// All walks go from the start of the text, since only the bytes before it tell a trail byte from a letter.
// Whatever follows a lead byte is its trail byte, except the end of the text.

#include "foundation/text/multibyte.h"

#include <algorithm>
#include <cstring>

using namespace text;

namespace {

uint8_t byteAt(const char* text) {
    return static_cast<uint8_t>(*text);
}

int32_t sizeAt(const char* text) {
    return _mbsinc(text) - text;
}

// Turns the case of the letters from `first` to `last`; returns the number of bytes examined.
int32_t turnCase(char* text, int32_t length, char first, char last) {
    int32_t at = 0;
    for (; at < length && text[at]; at += sizeAt(text + at))
        if (text[at] >= first && text[at] <= last) text[at] ^= 'a' ^ 'A';
    return std::min(at, std::max(length, 0));
}

}   // namespace

int32_t shIsDBCS() {
    static const bool doubleByte = platform::maximumCharacterSize() > 1;
    return doubleByte;
}

char* fjstrchr(const char* text, uint32_t character) {
    return _mbschr(text, character);
}

char* fjstrrchr(const char* text, uint32_t character) {
    return _mbsrchr(text, character);
}

char* fjstrmatch(const char* text, const char* set) {
    for (; *text; text = _mbsinc(text)) {
        uint32_t character = sizeAt(text) == 2 ? byteAt(text) * 256u + byteAt(text + 1) : byteAt(text);
        if (fjstrchr(set, character)) return const_cast<char*>(text);
    }
    return nullptr;
}

char* fjstrstr(const char* text, const char* pattern) {
    return _mbsstr(text, pattern);
}

char* fjstrlwr(char* text) {
    return _mbslwr(text);
}

char* fjstrupr(char* text) {
    return _mbsupr(text);
}

int32_t fjstrnlwr(char* text, int32_t length) {
    return turnCase(text, length, 'A', 'Z');
}

int32_t fjstrnupr(char* text, int32_t length) {
    return turnCase(text, length, 'a', 'z');
}

int32_t fmbsbtype(const char* text, int32_t index) {
    constexpr int32_t single = 0, lead = 1, trail = 2, invalid = -1;
    int32_t type = invalid;
    for (int32_t at = 0; text && at <= index && text[at]; ++at) {
        if (type == lead)
            type = platform::isTrailByte(byteAt(text + at)) ? trail : invalid;
        else
            type = IsDBCSLeadByte(byteAt(text + at)) ? lead : single;
    }
    return type;
}

int32_t fmbslen(const char* text) {
    return fmbsnccnt(text, INT32_MAX);
}

int32_t fmbsnbcnt(const char* text, int32_t characters) {
    const char* at = text;
    for (; text && characters > 0 && *at; --characters) at = _mbsinc(at);
    return at - text;
}

int32_t fmbsnccnt(const char* text, int32_t bytes) {
    int32_t count = 0;
    for (const char* at = text; text && *at && _mbsinc(at) - text <= bytes; at = _mbsinc(at)) ++count;
    return count;
}

int32_t issbdigit(uint8_t byte) {
    return isDigit(byte);
}

int32_t text::compareText(const char* a, const char* b) {
    return shIsDBCS() ? _mbscmp(a, b) : std::strcmp(a, b);
}

int32_t text::compareTextNoCase(const char* a, const char* b) {
    return shIsDBCS() ? _mbsicmp(a, b) : _stricmp(a, b);
}

char* text::lowerText(char* text) {
    return shIsDBCS() ? _mbslwr(text) : _strlwr(text);
}

char* text::upperText(char* text) {
    return shIsDBCS() ? _mbsupr(text) : _strupr(text);
}

bool text::isSpace(uint8_t byte) {
    return _ismbcspace(byte);
}

bool text::isDigit(uint8_t byte) {
    return _ismbcdigit(byte);
}

bool text::isLetter(uint8_t byte) {
    return _ismbcalpha(byte);
}
