/*
 * Decodes a text into characters with their bytes and, through FriBidi, joins Arabic letters and
 * puts a line into the order seen. `orderLetters` first fills the caller's array as typed;
 * `ordered` then works on copies and writes back into the same array, with fewer entries where
 * letters were joined. Without the library or without memory, the typed list stands.
 */
#include "toolkit/fonts/letter_order.h"

#include <fribidi/fribidi.h>

#include <numeric>
#include <span>

#include "platform/late/late.h"
#include "platform/text.h"
#include "platform/within_memory.h"

namespace platform::drawing {

namespace {

constexpr uint32_t joined_to_next = FRIBIDI_CHAR_FILL;   // what is left of a letter that was drawn into the next one

// Without the library, whose absence has been told then, texts run from left to right.
bool canOrder() {
    // Looked for once, at the first call; later calls reuse the answer.
    static const bool isThere = libraryIsThere("libfribidi.so.0");
    return isThere;
}

// The letters are there as they were typed. Returns how many are left.
size_t ordered(std::span<OrderedLetter> letters, LetterOrder order, Reading reading) {
    // FriBidi wants one array for each property, all with one index: the place as typed. `letters`
    // stays untouched until the last loop, so each early return leaves the typed list whole.
    std::vector<FriBidiChar> codes;
    for (const OrderedLetter& letter : letters) codes.push_back(letter.code);
    const auto count = static_cast<FriBidiStrIndex>(codes.size());
    std::vector<FriBidiCharType> types(codes.size());
    std::vector<FriBidiBracketType> brackets(codes.size());
    std::vector<FriBidiLevel> levels(codes.size());
    std::vector<FriBidiJoiningType> joining(codes.size());
    fribidi_get_bidi_types(codes.data(), count, types.data());
    fribidi_get_bracket_types(codes.data(), count, types.data(), brackets.data());
    FriBidiParType base = reading == Reading::from_right  ? FRIBIDI_PAR_RTL
                          : reading == Reading::from_left ? FRIBIDI_PAR_LTR
                                                          : FRIBIDI_PAR_ON;
    if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), count, &base, levels.data()))
        return codes.size();   // there is no memory
    fribidi_get_joining_types(codes.data(), count, joining.data());
    fribidi_join_arabic(types.data(), count, levels.data(), joining.data());
    // Replaces codes by their joined forms. The first letter of a joined pair becomes the filler
    // and the second one the joined character.
    fribidi_shape(FRIBIDI_FLAGS_DEFAULT | FRIBIDI_FLAGS_ARABIC, levels.data(), count, joining.data(), codes.data());

    std::vector<FriBidiStrIndex> places(codes.size());
    // Each place stands for itself at first, so typed order needs no further step; for the order
    // seen, the library rearranges this list.
    std::iota(places.begin(), places.end(), 0);
    // Points have no width and are drawn over what follows: seen from the left, they stand before their letter.
    constexpr FriBidiFlags points_first = 0;
    if (order == LetterOrder::seen &&
        !fribidi_reorder_line(points_first, types.data(), count, 0, base, levels.data(), nullptr, places.data()))
        return codes.size();
    // A copy, because the loop writes to the front of `letters` while it may still need what stood
    // there.
    const std::vector<OrderedLetter> typed(letters.begin(), letters.end());
    size_t filled = 0;
    for (const FriBidiStrIndex place : places) {
        const auto i = static_cast<size_t>(place);
        if (codes[i] == joined_to_next) continue;
        OrderedLetter letter = typed[i];
        letter.code = codes[i];
        letter.runsLeft = FRIBIDI_LEVEL_IS_RTL(levels[i]);
        // `i` counts as typed even when the order is as seen, so `i - 1` is the letter's partner.
        // Lam at byte 0 and alef at byte 2, two bytes each, give one letter at 0 with size 4.
        if (i && codes[i - 1] == joined_to_next) {
            letter.at = typed[i - 1].at;
            letter.size += typed[i - 1].size;
        }
        letters[filled++] = letter;
    }
    return filled;
}

}   // namespace

bool hasLettersFromRight(std::string_view text) {
    for (size_t i = 0; i < text.size();) {
        const auto [code, size] = characterIn(text, i);
        if (isRightToLeft(code)) return true;
        i += size;
    }
    return false;
}

bool beginsAtRight(std::string_view text) {
    // The test of the bytes comes first, so plain texts never ask for the library.
    if (!runsFromRight(text) || !canOrder()) return false;
    for (size_t i = 0; i < text.size();) {
        const auto [code, size] = characterIn(text, i);
        const FriBidiCharType type = fribidi_get_bidi_type(code);
        // Digits, spaces and signs are no letters here and are passed over: "12" before a Hebrew
        // word begins at the right, a Latin letter before it doesn't.
        if (FRIBIDI_IS_LETTER(type)) return FRIBIDI_IS_RTL(type);
        i += size;
    }
    return false;
}

size_t orderLetters(std::string_view text, LetterOrder order, Reading reading, OrderedLetter* letters) {
    size_t count = 0;
    for (size_t i = 0; i < text.size();) {
        const auto [code, size] = characterIn(text, i);
        // `at` counts bytes, not characters. `runsLeft` is false until `ordered` knows better.
        letters[count++] = {code, static_cast<uint32_t>(i), size, false};
        i += size;
    }
    if (!count || !canOrder()) return count;
    return withinMemory(count, [&] { return ordered({letters, count}, order, reading); });   // else as they were typed
}

}   // namespace platform::drawing
