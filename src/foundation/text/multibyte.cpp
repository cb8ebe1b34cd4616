#include "foundation/text/multibyte.h"

#include <cstring>

using namespace platform;

namespace {

// Turns the case of the letters from `first` to `last`; returns the number of bytes examined.
int32_t turnCase(char* text, int32_t length, char first, char last) {
    int32_t at = 0;
    for (; at < length && text[at]; ++at)
        if (text[at] >= first && text[at] <= last) text[at] ^= 'a' ^ 'A';
    return at;
}

}   // namespace

int32_t shIsDBCS() {
    return 0;
}

char* fjstrchr(const char* text, uint32_t character) {
    if (character < 0x80) return const_cast<char*>(std::strchr(text, static_cast<int>(character)));
    for (; *text; text += characterAt(text).size)
        if (characterAt(text).code == character) return const_cast<char*>(text);
    return nullptr;
}

char* fjstrrchr(const char* text, uint32_t character) {
    if (character == 0) return const_cast<char*>(text + std::strlen(text));
    const char* last = nullptr;
    for (; *text; text += characterAt(text).size)
        if (characterAt(text).code == character) last = text;
    return const_cast<char*>(last);
}

char* fjstrmatch(const char* text, const char* set) {
    for (; *text; text += characterAt(text).size)
        if (fjstrchr(set, characterAt(text).code)) return const_cast<char*>(text);
    return nullptr;
}

char* fjstrstr(const char* text, const char* pattern) {
    for (const char* found = text; (found = std::strstr(found, pattern)); ++found) {
        const auto place = static_cast<uint32_t>(found - text);
        if (characterStart(text, place) == place) return const_cast<char*>(found);
    }
    return nullptr;
}

char* fjstrlwr(char* text) {
    return _strlwr(text);
}

char* fjstrupr(char* text) {
    return _strupr(text);
}

int32_t fjstrnlwr(char* text, int32_t length) {
    return turnCase(text, length, 'A', 'Z');
}

int32_t fjstrnupr(char* text, int32_t length) {
    return turnCase(text, length, 'a', 'z');
}

int32_t fmbsbtype(const char* text, int32_t index) {
    constexpr int32_t single = 0, lead = 1, trail = 2, invalid = -1;
    if (!text || !*text || index < 0) return invalid;
    const auto place = static_cast<uint32_t>(strnlen(text, static_cast<size_t>(index) + 1) - 1);
    const uint32_t start = characterStart(text, place);
    return start < place ? trail : characterAt(text + start).size > 1 ? lead : single;
}

int32_t fmbslen(const char* text) {
    return fmbsnccnt(text, INT32_MAX);
}

int32_t fmbsnbcnt(const char* text, int32_t characters) {
    const char* at = text;
    for (; text && characters > 0 && *at; --characters) at += characterAt(at).size;
    return static_cast<int32_t>(at - text);
}

int32_t fmbsnccnt(const char* text, int32_t bytes) {
    int32_t count = 0;
    for (const char* at = text; text && *at && at + characterAt(at).size - text <= bytes; at += characterAt(at).size)
        ++count;
    return count;
}

int32_t issbdigit(uint8_t byte) {
    return text::isDigit(byte);
}

int32_t text::compareText(const char* a, const char* b) {
    return std::strcmp(a, b);
}
