// What a word is in a field, for the caret, double clicks and searching.
//
// Inline: also modules that don't see the toolkit's own functions have fields.

#pragma once

#include <string_view>

#include "platform/text.h"

namespace platform {

enum class TextKind : uint8_t { blank, sign, word };

// Letters of all scripts with their accents, digits and "_".
inline bool isWordCharacter(uint32_t code) {
    const uint32_t letter = weightOf(code).letter;
    return letter ? letter >= weightOf('0').letter || code == '_' : code >= 0x80 && (code < 0x2000 || code >= 0x2C00);
}

// An apostrophe between letters belongs to their word, as in "don't", and what stands between the digits of a number, a date or a
// time to it: whoever types after a double click on "30,72" replaces the whole price.
inline TextKind textKindAt(std::string_view text, size_t place) {
    constexpr uint32_t blanks[] = {' ', '\t', '\v', '\r', '\n', 0xA0}, curved_apostrophe = 0x2019;
    const auto [code, size] = characterIn(text, place);
    for (const uint32_t blank : blanks)
        if (code == blank) return TextKind::blank;
    if (isWordCharacter(code)) return TextKind::word;
    const bool joinsLetters = code == '\'' || code == curved_apostrophe,
               joinsDigits = code == ',' || code == '.' || code == ':';
    if ((!joinsLetters && !joinsDigits) || !place || place + size >= text.size()) return TextKind::sign;
    size_t before = place - 1;
    while (before && (text[before] & 0xC0) == 0x80) --before;
    const auto fits = [&](size_t at) {
        const uint32_t neighbour = characterIn(text, at).code;
        return joinsLetters ? isWordCharacter(neighbour) : neighbour >= '0' && neighbour <= '9';
    };
    return fits(before) && fits(place + size) ? TextKind::word : TextKind::sign;
}

}   // namespace platform
