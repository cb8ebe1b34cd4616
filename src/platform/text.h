// Text is UTF-8: what the system keeps, what scripts and hosts hand over, names, titles, what a person types.
//
// No byte of a longer character is an ASCII one. So searching for a backslash or for another text, copying and comparing
// for equality are plain C; only what counts, cuts, shows or changes characters needs the functions below. What a file
// format prescribes otherwise is converted where the file is read or written. Wide text has 16-bit units.

#pragma once

#include <cstdarg>
#include <cstdint>
#include <string_view>

#pragma GCC visibility push(default)   // modules beside the library call these, too

namespace platform {

// A byte that belongs to no character counts as one of code page 1252, so every text has a meaning.
struct Character {
    uint32_t code;   // its number in Unicode
    uint32_t size;   // in bytes, 1 to 4
};

Character longCharacterAt(const char* text);
inline Character characterAt(const char* text) {   // the next one stands `size` further; the end is a character 0
    const auto byte = static_cast<int8_t>(*text);
    return byte >= 0 ? Character{static_cast<uint32_t>(byte), 1} : longCharacterAt(text);
}

// The same for a part of a text, which may end anywhere.
Character longCharacterIn(std::string_view text);
inline Character characterIn(std::string_view text, size_t place = 0) {
    const auto byte = static_cast<int8_t>(text[place]);
    return byte >= 0 ? Character{static_cast<uint32_t>(byte), 1} : longCharacterIn(text.substr(place));
}

// Where the character begins that the byte at `place` belongs to. With `place - 1`: the character before `place`.
uint32_t characterStart(const char* text, uint32_t place);
// The length without a character that lacks its end: for a text that was cut there. What follows it is not read.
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

// Order by the words of the language: "a" before "B", and a case difference counts last. Negative, 0, positive.
// Only equal texts give 0, for `lstrcmpiA` texts that differ in nothing but case.
int32_t lstrcmpA(const char* a, const char* b);
int32_t lstrcmpiA(const char* a, const char* b);

// In place. They write only bytes that change, so a literal survives when there is nothing to change. Letters that take
// more or fewer bytes in the other case stay, and so do bytes that belong to no character: halves stay halves.
char* CharLowerA(char* text);
char* CharUpperA(char* text);

namespace platform {

char* capitalise(char* text, std::string_view blanks);   // the first letter of each word; the others become lower case

bool isRightToLeft(uint32_t code);   // a letter of Hebrew, Arabic and other scripts that are written so
// A character of Chinese, Japanese or Korean: it is as wide as it is high, and a line may be wrapped before and after it.
bool isSquare(uint32_t code);

}   // namespace platform

// The platform's formatter: c s d i u x X p, with "-", "#", "0", width, precision and the sizes h and l;
// `%p` is eight upper-case digits. Writes at most 1,024 characters and a NUL; returns the length.
// Floating-point conversions and `%n` write nothing and store nothing.
int32_t wvsprintfA(char* out, const char* format, va_list arguments);
int32_t wsprintfA(char* out, const char* format, ...) __attribute__((format(printf, 2, 3)));

namespace platform {

// UTF-16, where characters after U+FFFF are pairs. Both return the number of units written without the NUL; a null `out`
// only measures. `room` counts the NUL; what does not fit is cut off after a whole character.
uint32_t widenText(char16_t* out, const char* text, uint32_t room);
uint32_t narrowText(char* out, const char16_t* text, uint32_t room);   // up to 3 bytes for each unit
uint32_t wideLength(const char16_t* text);

}   // namespace platform

// Only A to Z have two cases here: names of the language, of library entries and of window classes are compared so.
int32_t _stricmp(const char* a, const char* b);
int32_t _strnicmp(const char* a, const char* b, uint32_t length);
char* _strlwr(char* text);   // in place, as above
char* _strupr(char* text);

#pragma GCC visibility pop
