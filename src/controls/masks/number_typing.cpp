// Numbers as they are typed: "1,234.50" grows to the left of its point, and the separators follow. A digit is inserted while the mask has room
// for one more, and overwrites afterwards: under #,##0.00 a 9 behind the 1 makes 19,234.50, and then a 7 makes 19,734.50.
//
// After a change the number is formatted anew. What stands to the right of the caret stays there, so the caret is found again
// from the end.

#include <algorithm>

#include "controls/masks/reading.h"
#include "controls/masks/typing.h"

namespace masks {

bool isNumberLiteral(const Letters& text, size_t place) {
    const char32_t character = text[place];
    const bool isSign = (character == '-' || character == '+') && (place == 0 || !isDigit(text[place - 1]));
    return !isDigit(character) && !isSign && character != region().decimal;
}

bool hasEachPlace(const Mask& mask) {
    const Letters integer = mask.integerPart();
    return integer.size() > 1 && integer.find_first_not_of('0') == integer.npos;
}

namespace {

struct Parts {   // places in a shown number
    size_t start = 0, point = 0, end = 0;
    bool hasPoint = false, isNegative = false;
};

Parts partsOfNumber(const Mask& mask, const Letters& text) {
    Parts parts;
    const Letters before = mask.literalsBefore(), after = mask.literalsAfter();
    parts.end = text.size();
    if (text.starts_with(before)) parts.start = before.size();
    if (text.ends_with(after) && parts.start + after.size() <= text.size()) parts.end -= after.size();
    while (parts.end > parts.start && isNumberLiteral(text, parts.end - 1)) --parts.end;
    while (parts.start < parts.end && isNumberLiteral(text, parts.start)) ++parts.start;
    parts.point = std::min(text.find(region().decimal, parts.start), parts.end);
    parts.hasPoint = parts.point < parts.end;
    parts.isNegative = parts.start < parts.point && text[parts.start] == '-';
    return parts;
}

bool isNothing(const Letters& digits) {
    return digits.find_first_of(U"123456789") == digits.npos;
}

size_t firstDigitOf(const Mask& mask, const Letters& text) {   // the point's place when there is none before it
    const Parts parts = partsOfNumber(mask, text);
    return static_cast<size_t>(std::find_if(text.begin() + static_cast<ptrdiff_t>(parts.start),
                                            text.begin() + static_cast<ptrdiff_t>(parts.point), isDigit) -
                               text.begin());
}

size_t digitsBeforePoint(const Mask& mask, const Letters& text) {
    const Parts parts = partsOfNumber(mask, text);
    return static_cast<size_t>(std::ranges::count_if(text.substr(parts.start, parts.point - parts.start), isDigit));
}

bool isFull(const Mask& mask, const Letters& text) {
    return digitsBeforePoint(mask, text) >= mask.integerRoom();
}

// What stands between the caret and the point, or the end, stays there. Behind the point a # may have lost its zeros.
size_t caretAgain(const Mask& mask, const Letters& text, size_t behindCaret, const Letters& shown) {
    const size_t behindPoint = text.size() - partsOfNumber(mask, text).point;
    if (behindCaret >= behindPoint) behindCaret += shown.size() - partsOfNumber(mask, shown).point - behindPoint;
    return shown.size() - std::min(behindCaret, shown.size());
}

Edited formatted(const Mask& mask, const Letters& text, size_t behindCaret) {
    const std::string number = valueOf(mask, text);
    const double value = doubleOf(number);
    SH_DEC exact = decimalOf(number);
    if (mask.type() == mask_decimal)
        RoundDecimal(&exact, &exact, static_cast<int16_t>(mask.decimalPlaces() + (mask.isPercent() ? 2 : 0)));
    const void* data = mask.type() == mask_decimal ? static_cast<const void*>(&exact) : &value;
    Letters shown = show(mask, data).text;
    const size_t caret = caretAgain(mask, text, behindCaret, shown);
    return {std::move(shown), caret};
}

// The plus of a mask such as +0.00;-0.00 gives it its place.
void putMinus(Edited& next, size_t place) {
    const bool hasPlus = place > 0 && next.text[place - 1] == '+';
    next.text.replace(place - hasPlus, hasPlus, 1, '-');
    next.caret += !hasPlus;
}

// What is typed at the beginning of -0.5, or left of -5, is no number below zero yet, and keeps its sign.
Edited formattedAsTyped(const Mask& mask, const Letters& text, size_t behindCaret) {
    Edited next = formatted(mask, text, behindCaret);
    const Parts typed = partsOfNumber(mask, text), parts = partsOfNumber(mask, next.text);
    const bool isZero = isNothing(text.substr(typed.start, typed.end - typed.start));
    if (!typed.isNegative || !isZero) return next;
    putMinus(next, parts.start);
    return next;
}

// Zeros that lead the rest of a number stay in sight, so that people see what they go on with: 1,000 without its 1 is 000.
// The one that is left of 10 looks as in an empty number; who has erased more than one digit takes it for that.
Edited formattedAsErased(const Mask& mask, const Edited& before, const Letters& text, size_t behindCaret) {
    const auto digitsOf = [](const Letters& number) {
        return static_cast<size_t>(std::ranges::count_if(number, isDigit));
    };
    const size_t closed = before.closed + digitsOf(before.text) - digitsOf(text);
    if (!hasZerosLeft(mask, text)) {
        Edited next = formattedAsTyped(mask, text, behindCaret);
        const size_t first = firstDigitOf(mask, text);
        const Parts was = partsOfNumber(mask, before.text);
        next.caret = std::max(next.caret, firstDigitOf(mask, next.text));   // the separator has gone, too
        next.isZeroLeft = first < text.size() && text[first] == '0' &&
                          !isNothing(before.text.substr(was.start, was.point - was.start));
        next.closed = closed;
        return next;
    }
    Letters longer = text;
    longer.insert(firstDigitOf(mask, text), 1, '1');   // which is taken away again
    Letters next = formatted(mask, longer, 0).text;
    const size_t first = firstDigitOf(mask, next);
    next.erase(first, isNumberLiteral(next, first + 1) ? 2 : 1);
    const size_t caret = std::max(first, caretAgain(mask, text, behindCaret, next));
    return {.text = std::move(next), .caret = caret, .closed = closed};
}

// Behind a digit that was typed before the point: a full integer part leads on.
Edited leadingOn(const Mask& mask, Edited next) {
    const Parts parts = partsOfNumber(mask, next.text);
    if (next.closed || !isFull(mask, next.text)) return next;
    while (next.caret < parts.point && isNumberLiteral(next.text, next.caret)) ++next.caret;
    if (next.caret < parts.point) return next;
    if (!parts.hasPoint)
        next.outcome = Edited::filled;
    else if (mask.integerPart().find(',') == Letters::npos)   // nobody sees that 12,345 is full under #,##0.00
        next.caret = parts.point + 1;
    return next;
}

Edited refuse(const Edited& now) {
    return {now.text, now.caret, Edited::refused};
}

}   // namespace

bool isPlusOrMinus(char32_t typed) {
    return typed == '+' || typed == '-' || typed == U'\u2212';
}

namespace {

Edited typePoint(const Mask& mask, const Edited& now, const Parts& parts) {
    if (parts.hasPoint && isFull(mask, now.text) && now.caret == parts.point + 1)
        return now;   // it has passed the point by itself
    if (!parts.hasPoint || now.caret > parts.point) return refuse(now);
    Edited next = now;
    if (now.caret < parts.point) {
        const size_t from = std::max(now.caret, parts.start);
        next.text.erase(from, parts.point - from);
        next = formattedAsTyped(mask, next.text, now.text.size() - parts.point);
    }
    next.caret = partsOfNumber(mask, next.text).point + 1;
    return next;
}

Edited typeSign(const Edited& now, const Parts& parts, char32_t sign) {
    // Backspace leaves the caret behind a 0 that only holds the place.
    const bool isEmptied = now.caret == parts.point && isNothing(now.text.substr(parts.start, now.caret - parts.start));
    if (now.caret > parts.start && !isEmptied) return refuse(now);
    Edited next{now.text, parts.start};
    const bool isNegative = parts.isNegative;
    if (sign == '+') {
        if (isNegative) next.text.erase(parts.start, 1);
        return next;
    }
    if (isNegative)   // which is typed over, as a digit is
        return now.caret > parts.start ? refuse(now) : Edited{now.text, parts.start + 1};
    putMinus(next, next.caret);
    return next;
}

Edited typeDecimal(const Mask& mask, const Edited& now, const Parts& parts, char32_t digit) {
    Edited next = now;
    const size_t place = now.caret - parts.point - 1;
    if (place >= mask.decimalPlaces()) return refuse(now);
    next.text.replace(next.caret++, now.caret < parts.end ? 1 : 0, 1, digit);
    if (place + 1 == mask.decimalPlaces()) next.outcome = Edited::filled;
    return next;
}

Edited typeKey(const Mask& mask, const Edited& now, char32_t typed, bool& hasPoint) {
    const Parts parts = partsOfNumber(mask, now.text);
    if (hasPoint && isDigit(typed) && !mask.decimalPlaces()) return refuse(now);   // 1.5 isn't 15
    if (isPoint(typed) && (mask.decimalPlaces() || typed == region().decimal)) {
        hasPoint = true;
        const size_t caret = std::max(now.caret, parts.start);
        const bool losesDigits = caret > parts.point || !isNothing(now.text.substr(caret, parts.point - caret));
        return typed == region().thousands && losesDigits ? refuse(now) : typePoint(mask, now, parts);
    }
    if (typed == region().thousands) return now;   // it comes by itself
    if (isPlusOrMinus(typed)) return typeSign(now, parts, typed);
    if (!isDigit(typed)) return refuse(now);
    if (now.caret > parts.end) return refuse(now);
    if (parts.hasPoint && now.caret > parts.point) return typeDecimal(mask, now, parts, typed);

    const size_t digits = parts.start + parts.isNegative;
    Edited next{now.text, std::max(now.caret, digits)};
    const Letters integer = now.text.substr(digits, parts.point - digits);
    const bool onlyHoldsPlace =
        mask.integerRoom() && isNothing(integer) && !now.isZeroLeft && !hasZerosLeft(mask, now.text);
    size_t closed = now.closed;
    if (onlyHoldsPlace) {
        if (!closed) closed = digitsBeforePoint(mask, now.text);   // 5 is 005, and may become 051
        next.text.replace(digits, integer.size(), 1, typed);
        next = formattedAsTyped(mask, next.text, now.text.size() - parts.point);
    } else if (closed || !isFull(mask, now.text)) {   // a program may have set a longer one
        next.text.insert(next.caret, 1, typed);
        next = formattedAsTyped(mask, next.text, now.text.size() - next.caret);
    } else {
        while (next.caret < parts.point && isNumberLiteral(next.text, next.caret)) ++next.caret;
        if (next.caret >= parts.point) return refuse(now);
        next.text[next.caret++] = typed;
    }

    next.closed = closed - (closed > 0);
    next.isZeroLeft = now.isZeroLeft;
    return leadingOn(mask, std::move(next));
}

}   // namespace

bool hasZerosLeft(const Mask& mask, const Letters& text) {
    const size_t first = firstDigitOf(mask, text);
    return first < text.size() && text[first] == '0' &&
           digitsBeforePoint(mask, text) > std::max<size_t>(digitsBeforePoint(mask, show(mask, nullptr).text), 1);
}

Letters withoutZerosLeft(const Mask& mask, const Letters& text) {
    return formatted(mask, text, 0).text;
}

Edited eraseNumber(const Mask& mask, const Edited& now, size_t from, size_t to) {
    const Parts parts = partsOfNumber(mask, now.text);
    from = std::max(from, parts.start);
    to = std::min(to, parts.end);
    Edited next = now;
    next.caret = from;
    for (size_t at = std::max(from, parts.point + 1); at < to; ++at) next.text[at] = '0';
    const size_t end = std::min(to, parts.point);
    if (from >= end) return next;
    next.text.erase(from, end - from);
    return formattedAsErased(mask, now, next.text, now.text.size() - end);
}

Edited eraseNumberBefore(const Mask& mask, const Edited& now) {
    const Parts parts = partsOfNumber(mask, now.text);
    Edited next = now;
    if (now.caret <= parts.start) return next;
    next.caret = std::min(now.caret, parts.end);
    if (now.caret > parts.end) return next;
    if (parts.hasPoint && now.caret == parts.point + 1) --next.caret;
    const size_t caret = next.caret;
    while (next.caret > parts.start && isNumberLiteral(next.text, next.caret - 1)) --next.caret;
    if (next.caret < caret || caret <= parts.start) return next;
    next = eraseNumber(mask, now, caret - 1, caret);
    const bool isZero = isNothing(next.text.substr(parts.start, parts.end - parts.start));
    if (next.text == now.text && parts.isNegative && isZero && caret <= parts.point) {
        next.text.erase(parts.start, 1);   // only the sign is left of -5.00
        --next.caret;
    }
    return next;
}

Edited eraseNumberAfter(const Mask& mask, const Edited& now, bool goesOn) {
    const Parts parts = partsOfNumber(mask, now.text);
    if (now.caret >= parts.end) return now;
    if (now.caret < parts.start || (parts.hasPoint && now.caret == parts.point)) {
        Edited next = now;
        ++next.caret;
        return next;
    }
    const bool isSeparator = now.caret > parts.start && now.text[now.caret] == region().thousands;
    Edited next = eraseNumber(mask, now, now.caret, now.caret + 1 + isSeparator);   // which goes with its digit
    if (now.caret > parts.point) next.caret += goesOn && isNothing(now.text.substr(0, now.caret));
    return next;
}

Letters withPoint(const Mask& mask, const Edited& from, const Letters& keys) {
    const Parts parts = partsOfNumber(mask, from.text);
    const size_t first = firstDigitOf(mask, from.text);
    if (keys.size() != 1 || !isPoint(keys[0]) || from.caret <= first || from.caret >= parts.point) return {};
    Letters decimals = from.text.substr(parts.point, parts.end - parts.point);
    decimals.resize(decimals.find_last_not_of(Letters{'0', region().decimal}) + 1);
    Letters before = from.text.substr(first, from.caret - first),
            behind = from.text.substr(from.caret, parts.point - from.caret) + decimals;
    for (Letters* const each : {&before, &behind}) std::erase_if(*each, [](char32_t one) { return !isDigit(one); });
    return (parts.isNegative ? U"-" : U"") + before + keys + behind;
}

Typed typeNumber(const Mask& mask, const Edited& from, const Letters& keys) {
    Typed now{from};
    if (const Letters pointed = withPoint(mask, from, keys); !pointed.empty()) {
        const std::optional<Entry> entry = readNumber(mask, pointed);
        now.leftOut = !entry;
        if (!entry) now.outcome = Edited::refused;
        if (!entry || entry->text == withoutZerosLeft(mask, from.text)) return now;   // a sign between thousands
        now.text = entry->text;
        now.caret = partsOfNumber(mask, now.text).point + 1;
        now.isTaken = true;
        return now;
    }
    bool hasPoint = false;
    for (const char32_t key : keys) {
        now.outcome = Edited::done;
        now.Edited::operator=(typeKey(mask, now, key, hasPoint));
        if (now.outcome == Edited::refused)
            ++now.leftOut;
        else
            now.isTaken |= isDigit(key) || !isNothing(now.text);   // a sign alone is no number
    }
    return now;
}

}   // namespace masks
