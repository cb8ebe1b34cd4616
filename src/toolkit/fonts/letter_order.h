// Letters as they are seen: Hebrew and Arabic run from right to left, numbers and other scripts among them from left to right.
//
// Joined Arabic letters have characters of their own for each of their forms, which fonts draw like any others. So a line
// is a list of characters, each with the bytes that it stands for: those of lam and alef become one.
//
// The first letter decides where a line begins, unless the whole window is read from the right. Lines are broken first and
// ordered then.

#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/text.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

namespace platform::drawing {

struct OrderedLetter {
    uint32_t code;       // what is drawn
    uint32_t at, size;   // the bytes of the text that it stands for
    bool runsLeft;       // the next letter of the text stands at its left
};

enum class LetterOrder { typed, seen };
enum class Reading { by_first_letter, from_left, from_right };   // where a line begins

// Whether the text has letters that run from right to left. Few texts have bytes that such a letter may begin with.
bool hasLettersFromRight(std::string_view text);
inline bool runsFromRight(std::string_view text) {
    constexpr uint8_t first_of_hebrew = 0xD6;
    uint8_t highest = 0;
    for (const char byte : text) highest = std::max(highest, static_cast<uint8_t>(byte));
    return highest >= first_of_hebrew && hasLettersFromRight(text);
}

bool beginsAtRight(std::string_view text);   // its first letter runs from right to left

// Fills in at most one letter for each byte of the text; returns their number. The room is the caller's: modules have heaps of their own.
size_t orderLetters(std::string_view text, LetterOrder order, Reading reading, OrderedLetter* letters);

#pragma GCC visibility pop

inline std::vector<OrderedLetter> lettersOf(std::string_view text, LetterOrder order,
                                            Reading reading = Reading::by_first_letter) {
    std::vector<OrderedLetter> letters(text.size());
    letters.resize(orderLetters(text, order, reading, letters.data()));
    return letters;
}

// What is drawn for the letter that begins at each byte, so that lines can be broken by true widths. No character (0) where
// a letter is drawn together with the one before; nothing at all for texts that don't run from the right.
inline std::vector<uint32_t> joinedCodes(std::string_view text) {
    std::vector<uint32_t> codes;
    if (!runsFromRight(text)) return codes;
    codes.resize(text.size());
    for (const OrderedLetter& letter : lettersOf(text, LetterOrder::typed)) codes[letter.at] = letter.code;
    return codes;
}

// Calls `visit(code, at, size)` for each letter of any text.
template <class Visit>
void visitLetters(std::string_view text, LetterOrder order, Reading reading, Visit visit) {
    if (runsFromRight(text)) {
        for (const OrderedLetter& letter : lettersOf(text, order, reading)) visit(letter.code, letter.at, letter.size);
        return;
    }
    for (size_t i = 0; i < text.size();) {
        const auto [code, size] = characterIn(text, i);
        visit(code, i, size);
        i += size;
    }
}

}   // namespace platform::drawing
