// Text in the process's code page: single bytes, or lead and trail bytes.
//
// The code page is 1252 unless the environment variable VELMORANDINE_CODEPAGE (or a test) chooses 932. The
// functions of the `_mbs` kind honour lead bytes; their plain companions do not. Wide text has 16 bits a unit.

#pragma once

#include <cstdarg>
#include <cstdint>

namespace platform {

// A character of a UTF-8 text. A byte that belongs to none counts as one of code page 1252, so every text has a meaning.
// Searching, copying and comparing for equality need none of this: no byte of a longer character is an ASCII one.
struct Character {
    uint32_t code;   // its number in Unicode
    uint32_t size;   // in bytes, 1 to 4
};

Character longCharacterAt(const char* text);
inline Character characterAt(const char* text) {   // the next one stands `size` further; the end is a character 0
    const auto byte = static_cast<int8_t>(*text);
    return byte >= 0 ? Character{static_cast<uint32_t>(byte), 1} : longCharacterAt(text);
}

// Where the character begins that the byte at `place` belongs to. With `place - 1`: the character before `place`.
uint32_t characterStart(const char* text, uint32_t place);
// How much of a text of at least `length` bytes to take, so that no character is cut in two.
uint32_t wholeCharacters(const char* text, uint32_t length);
char* putCharacter(char* out, uint32_t code);   // 1 to 4 bytes; returns the place after them

// The letters of Latin, Greek, Cyrillic and Armenian script; others stay. The other case may take more bytes or fewer.
uint32_t lowerCode(uint32_t code);
uint32_t upperCode(uint32_t code);

// The place of a character in the order of words. Texts are ordered by their letters; accents count only when all letters
// are equal. Upper case weighs what lower case does. Hyphens, apostrophes and the end of a text have letter 0.
struct Weight {
    uint32_t letter, accent;
};
Weight weightOf(uint32_t code);

}   // namespace platform

uint32_t GetACP();
namespace platform {

uint32_t maximumCharacterSize();   // bytes of the longest character: 1 or 2

}   // namespace platform
int32_t IsDBCSLeadByte(uint8_t byte);
namespace platform {

bool isTrailByte(uint8_t byte);   // whether it may follow a lead byte

}   // namespace platform

// Order by the words of the language: "a" before "B", and a case difference counts last. Negative, 0, positive.
// Only equal texts give 0, for `lstrcmpiA` texts that differ in nothing but case.
int32_t lstrcmpA(const char* a, const char* b);
int32_t lstrcmpiA(const char* a, const char* b);

// In place, accented letters too, also in UTF-8. They write only bytes that change.
char* CharLowerA(char* text);
char* CharUpperA(char* text);

namespace platform {

// One character, by the language's letters: also accented ones of the code page.
uint8_t lowerByte(uint8_t byte);
uint8_t upperByte(uint8_t byte);

}   // namespace platform

inline constexpr uint16_t C2_RIGHTTOLEFT = 2;
namespace platform {

uint16_t directionOf(uint8_t byte);   // C2_RIGHTTOLEFT for letters written from right to left

}   // namespace platform

// The platform's formatter: c s d i u x X p, with "-", "#", "0", width, precision and the sizes h and l;
// `%p` is eight upper-case digits. Writes at most 1,024 characters and a NUL; returns the length.
// Floating-point conversions and `%n` write nothing and store nothing.
int32_t wvsprintfA(char* out, const char* format, va_list arguments);
int32_t wsprintfA(char* out, const char* format, ...) __attribute__((format(printf, 2, 3)));

namespace platform {

// Conversions return the number of units written without the NUL, -1 for text that cannot be converted.
// A null `out` only measures. `room` counts the NUL; what does not fit is cut off after a whole character.
int32_t widenText(char16_t* out, const char* text, uint32_t room);
int32_t narrowText(char* out, const char16_t* text, uint32_t room);
uint32_t wideLength(const char16_t* text);

}   // namespace platform

// Without regard to lead bytes; letters are A to Z.
int32_t _stricmp(const char* a, const char* b);
int32_t _strnicmp(const char* a, const char* b, uint32_t length);
// Case changed in place. Only bytes that change are written, so a literal survives when there is nothing to change.
char* _strlwr(char* text);
char* _strupr(char* text);
char* _mbslwr(char* text);
char* _mbsupr(char* text);

int32_t _mbscmp(const char* a, const char* b);   // by character, unsigned
int32_t _mbsicmp(const char* a, const char* b);
char* _mbscpy(char* out, const char* text);
char* _mbschr(const char* text, uint32_t character);
char* _mbsrchr(const char* text, uint32_t character);
char* _mbsstr(const char* text, const char* pattern);
char* _mbsinc(const char* position);   // the next character
int32_t _ismbcdigit(uint32_t character);
int32_t _ismbcspace(uint32_t character);
int32_t _ismbcalpha(uint32_t character);

// Automation strings: 16-bit text after its byte length. Each is freed with SysFreeString.
using BSTR = char16_t*;
BSTR SysAllocString(const char16_t* text);
BSTR SysAllocStringLen(const char16_t* text, uint32_t length);
void SysFreeString(BSTR string);
uint32_t SysStringLen(BSTR string);
