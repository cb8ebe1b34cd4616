#include "toolkit/fonts/letter_order.h"

#include <fribidi/fribidi.h>

#include "platform/late/late.h"
#include "platform/text.h"

namespace platform::drawing {

namespace {

constexpr uint32_t joined_to_next = FRIBIDI_CHAR_FILL;   // what is left of a letter that was drawn into the next one

// Without the library, whose absence has been told then, texts run from left to right.
bool canOrder() {
    static const bool isThere = libraryIsThere("libfribidi.so.0");
    return isThere;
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

std::vector<OrderedLetter> lettersOf(std::string_view text, LetterOrder order, bool isReadFromRight) {
    std::vector<OrderedLetter> letters;
    std::vector<FriBidiChar> codes;
    for (size_t i = 0; i < text.size();) {
        const auto [code, size] = characterIn(text, i);
        letters.push_back({code, static_cast<uint32_t>(i), size, false});
        codes.push_back(code);
        i += size;
    }
    if (letters.empty() || !canOrder()) return letters;

    const auto count = static_cast<FriBidiStrIndex>(codes.size());
    std::vector<FriBidiCharType> types(codes.size());
    std::vector<FriBidiBracketType> brackets(codes.size());
    std::vector<FriBidiLevel> levels(codes.size());
    std::vector<FriBidiJoiningType> joining(codes.size());
    fribidi_get_bidi_types(codes.data(), count, types.data());
    fribidi_get_bracket_types(codes.data(), count, types.data(), brackets.data());
    FriBidiParType base = isReadFromRight ? FRIBIDI_PAR_RTL : FRIBIDI_PAR_ON;
    if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), count, &base, levels.data()))
        return letters;   // there is no memory
    fribidi_get_joining_types(codes.data(), count, joining.data());
    fribidi_join_arabic(types.data(), count, levels.data(), joining.data());
    fribidi_shape(FRIBIDI_FLAGS_DEFAULT | FRIBIDI_FLAGS_ARABIC, levels.data(), count, joining.data(), codes.data());

    for (size_t i = 0; i < letters.size(); ++i) {
        letters[i].code = codes[i];
        letters[i].runsLeft = FRIBIDI_LEVEL_IS_RTL(levels[i]);
        if (!i || codes[i - 1] != joined_to_next) continue;
        letters[i].at = letters[i - 1].at;
        letters[i].size += letters[i - 1].size;
    }
    const auto isGone = [](const OrderedLetter& letter) { return letter.code == joined_to_next; };
    if (order == LetterOrder::typed) {
        std::erase_if(letters, isGone);
        return letters;
    }
    std::vector<FriBidiStrIndex> places(codes.size());
    for (size_t i = 0; i < places.size(); ++i) places[i] = static_cast<FriBidiStrIndex>(i);
    if (!fribidi_reorder_line(FRIBIDI_FLAGS_DEFAULT, types.data(), count, 0, base, levels.data(), nullptr,
                              places.data()))
        return letters;
    std::vector<OrderedLetter> seen;
    seen.reserve(letters.size());
    for (const FriBidiStrIndex place : places)
        if (!isGone(letters[static_cast<size_t>(place)])) seen.push_back(letters[static_cast<size_t>(place)]);
    return seen;
}

}   // namespace platform::drawing
