// Texts as they are typed: each character goes over the one at its place, and literals may be typed or not.

#include <algorithm>

#include "controls/masks/typing.h"
#include "platform/text.h"

namespace masks {

std::optional<char32_t> accepted(const Mask& mask, size_t place, char32_t typed) {
    const auto when = [=](bool fits) { return fits ? std::optional(typed) : std::nullopt; };
    switch (mask.inputAt(place)) {
    case Input::digit: return when(isDigit(typed));
    case Input::letterOrDigit: return when(isDigit(typed) || isLetter(typed));
    case Input::any: return typed;
    case Input::upper: return platform::upperCode(typed);
    case Input::lower: return platform::lowerCode(typed);
    default: return std::nullopt;
    }
}

Edited typeText(const Mask& mask, const Edited& now, char32_t typed) {
    const auto& places = mask.places();
    Edited next = now;
    if (now.caret >= places.size()) return next;
    const size_t first = mask.nextInput(0);
    if (mask.inputAt(next.caret) == Input::literal) next.caret = std::max(next.caret, first);
    if (const std::optional<char32_t> letter = accepted(mask, next.caret, typed)) {
        next.text.replace(next.caret, 1, 1, *letter);
        if (mask.nextInput(++next.caret) == places.size())
            next.outcome = Edited::filled;
        else
            next.caret = mask.nextInput(next.caret);
        return next;
    }
    const auto isTyped = [&](size_t place) {
        return places[place].input == Input::literal && !places[place].isEscaped && places[place].literal == typed;
    };
    if (now.caret > first && places[now.caret - 1].input == Input::literal && places[now.caret - 1].literal == typed)
        return now;   // the caret has passed it by itself
    // One that stands further on leads behind it.
    size_t place = mask.inputAt(next.caret) == Input::literal ? places.size() : next.caret;
    while (place < places.size() && !isTyped(place)) ++place;
    if (place >= std::min(places.size(), now.text.size())) return {now.text, now.caret, Edited::refused};
    next.caret = std::min(mask.nextInput(place + 1), now.text.size());
    return next;
}

}   // namespace masks
