// The multibyte switch, and text routines that honour lead bytes.
//
// `shIsDBCS` answers the same from the first question on. Code that handles text asks it and takes the `_mbs` routine
// (platform/text.h) or the plain one; the `fj` and `fmbs` routines are right in both worlds.
// A character code is a byte, or lead byte x 256 + trail byte.

#pragma once

#include "foundation/export.h"
#include "platform/text.h"

KZ_API int32_t shIsDBCS();

KZ_API char* fjstrchr(const char* text, uint32_t character);
KZ_API char* fjstrrchr(const char* text, uint32_t character);
KZ_API char* fjstrmatch(const char* text, const char* set);
KZ_API char* fjstrstr(const char* text, const char* pattern);
KZ_API char* fjstrlwr(char* text);   // these write only bytes that change, so a literal survives
KZ_API char* fjstrupr(char* text);
KZ_API int32_t fjstrnlwr(char* text, int32_t length);
KZ_API int32_t fjstrnupr(char* text, int32_t length);
KZ_API int32_t fmbsbtype(const char* text, int32_t index);
KZ_API int32_t fmbslen(const char* text);
KZ_API int32_t fmbsnbcnt(const char* text, int32_t characters);
KZ_API int32_t fmbsnccnt(const char* text, int32_t bytes);
KZ_API int32_t issbdigit(uint8_t byte);

namespace text {

// The pair that the switch chooses between, for the commonest cases.
int32_t compareText(const char* a, const char* b);         // `_mbscmp` or bytes
int32_t compareTextNoCase(const char* a, const char* b);   // `_mbsicmp` or `_stricmp`
char* lowerText(char* text);                               // `_mbslwr` or `_strlwr`; writes only bytes that change
char* upperText(char* text);
bool isSpace(uint8_t byte);
bool isDigit(uint8_t byte);
bool isLetter(uint8_t byte);

}   // namespace text
