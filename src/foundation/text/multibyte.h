// Text routines that modules of others know by name, and comparing names.
//
// Text is UTF-8 (platform/text.h), and a character code is its number in Unicode. `shIsDBCS` is the old question whether a
// character may have two bytes with letters among them. The answer is 0: who asks it may search and compare bytes.

#pragma once

#include "foundation/export.h"
#include "platform/text.h"

KZ_API int32_t shIsDBCS();

KZ_API char* fjstrchr(const char* text, uint32_t character);
KZ_API char* fjstrrchr(const char* text, uint32_t character);
KZ_API char* fjstrmatch(const char* text, const char* set);     // the first character that is one of the set
KZ_API char* fjstrstr(const char* text, const char* pattern);   // never from within a character
KZ_API char* fjstrlwr(char* text);                              // A to Z; they write only bytes that change
KZ_API char* fjstrupr(char* text);
KZ_API int32_t fjstrnlwr(char* text, int32_t length);
KZ_API int32_t fjstrnupr(char* text, int32_t length);
KZ_API int32_t fmbsbtype(const char* text, int32_t index);        // 0: a character, 1: its beginning, 2: its rest
KZ_API int32_t fmbslen(const char* text);                         // in characters
KZ_API int32_t fmbsnbcnt(const char* text, int32_t characters);   // bytes of the first characters
KZ_API int32_t fmbsnccnt(const char* text, int32_t bytes);        // whole characters in the first bytes
KZ_API int32_t issbdigit(uint8_t byte);

// Names of classes, variables and library entries: only A to Z have two cases, since libraries keep them in this order.
namespace text {

int32_t compareText(const char* a, const char* b);
inline int32_t compareTextNoCase(const char* a, const char* b) {
    return _stricmp(a, b);
}
inline char* lowerText(char* text) {   // writes only bytes that change
    return _strlwr(text);
}
inline char* upperText(char* text) {
    return _strupr(text);
}

constexpr bool isSpace(uint8_t byte) {
    return byte == ' ' || (byte >= '\t' && byte <= '\r');
}
constexpr bool isDigit(uint8_t byte) {
    return byte >= '0' && byte <= '9';
}
constexpr bool isLetter(uint8_t byte) {
    return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z');
}

constexpr uint8_t lowerByte(uint8_t byte) {
    return byte >= 'A' && byte <= 'Z' ? byte | 0x20 : byte;
}

}   // namespace text
