// Numbers as they are typed: "1,234.50" grows to the left of its point, and the separators follow. A digit is inserted while the mask has room
// for one more, and overwrites afterwards: under #,##0.00 a 9 behind the 1 makes 19,234.50, and then a 7 makes 19,734.50.
//
// The keys work on the plain number, -1234.50 for $-1,234.50, and on the caret within it. Then it is shown with just these digits.

#include <algorithm>

#include "controls/masks/reading.h"
#include "controls/masks/typing.h"

namespace masks {

bool isPlusOrMinus(char32_t typed) {
    return typed == '+' || typed == '-' || typed == U'\u2212';
}

bool isNumberLiteral(const Letters& text, size_t place) {
    const char32_t character = text[place];
    const bool isSign = (character == '-' || character == '+') && (place == 0 || !isDigit(text[place - 1]));
    return !isDigit(character) && !isSign && character != region().decimal;
}

bool hasEachPlace(const Mask& mask) {
    const Letters integer = mask.integerPart();
    return integer.size() > 1 && integer.find_first_not_of('0') == integer.npos;
}

Letters withoutZerosLeft(const Mask& mask, const Letters& text) {
    const std::string number = valueOf(mask, text);
    const double value = doubleOf(number);
    SH_DEC exact = decimalOf(number);
    if (mask.type() == mask_decimal)
        RoundDecimal(&exact, &exact, static_cast<int16_t>(mask.decimalPlaces() + (mask.isPercent() ? 2 : 0)));
    return show(mask, mask.type() == mask_decimal ? static_cast<const void*>(&exact) : &value).text;
}

namespace {

bool isNothing(const Letters& digits) {
    return digits.find_first_of(U"123456789") == digits.npos;
}

struct Range {
    size_t start, end;
};

Range placeOfNumber(const Mask& mask, const Letters& text) {   // with its sign
    const Letters before = mask.literalsBefore(), after = mask.literalsAfter();
    size_t start = text.starts_with(before) ? before.size() : 0, end = text.size();
    if (text.ends_with(after) && start + after.size() <= end) end -= after.size();
    while (end > start && isNumberLiteral(text, end - 1)) --end;
    while (start < end && isNumberLiteral(text, start)) ++start;
    return {start, end};
}

struct Plain : Edited {   // its caret stands behind the end where it does so behind a unit
    size_t first() const { return text.starts_with('-'); }
    size_t point() const { return std::min(text.find(region().decimal), text.size()); }
    bool hasPoint() const { return point() < text.size(); }
    Letters whole() const { return text.substr(first(), point() - first()); }
    Plain refused() const { return {{text, caret, Edited::refused}}; }
};

Plain plainOf(const Mask& mask, const Edited& shown) {
    const auto [start, end] = placeOfNumber(mask, shown.text);
    Plain plain{shown};
    plain.text.clear();
    plain.caret = shown.caret > end;
    for (size_t at = start; at < end; ++at) {
        if (isNumberLiteral(shown.text, at) || shown.text[at] == '+') continue;
        plain.text += shown.text[at];
        plain.caret += at < shown.caret;
    }
    return plain;
}

Plain emptyNumber(const Mask& mask) {
    return plainOf(mask, emptyField(mask));
}

bool hasZerosLeft(const Mask& mask, const Plain& number) {
    const Letters whole = number.whole();
    return whole.starts_with('0') && whole.size() > std::max<size_t>(emptyNumber(mask).point(), 1);
}

// With the caret behind what stands between the digits. Zeros that lead the rest of a number stay in sight, so that people see what they go on with:
// 1,000 without its 1 is 000.
Edited shownAs(const Mask& mask, const Plain& plain) {
    const size_t sign = plain.first(), point = plain.point();
    const bool hasZeros = hasZerosLeft(mask, plain);
    Letters digits = plain.text;
    if (hasZeros) digits.insert(sign, 1, '1');   // which is taken away again
    Edited next = plain;
    Letters& text = next.text = withoutZerosLeft(mask, digits);
    if (hasZeros) {
        const size_t first = text.find('1', placeOfNumber(mask, text).start);
        text.erase(first, isNumberLiteral(text, first + 1) ? 2 : 1);
    }
    auto [start, end] = placeOfNumber(mask, text);
    // Such as -0 before more digits follow. The plus of a mask such as +0.00;-0.00 gives the minus its place.
    if (sign && isNothing(digits)) {
        const bool hasPlus = start > 0 && text[start - 1] == '+';
        start -= hasPlus;
        text.replace(start, hasPlus, 1, '-');
        end += !hasPlus;
    }
    const size_t shownPoint = std::min(text.find(region().decimal, start), end);
    if (plain.hasPoint())
        text.replace(shownPoint, end - shownPoint, plain.text, point,
                     mask.decimalPlaces() + 1);   // # would lose its zeros
    next.caret = shownPoint;
    if (plain.caret > point)
        next.caret += plain.caret - point;
    else
        for (size_t left = point - plain.caret; left > 0 && next.caret > start; --next.caret)
            left -= !isNumberLiteral(text, next.caret - 1);
    return next;
}

// With as many zeros as the mask has.
void normalize(const Mask& mask, Plain& number) {
    const Plain empty = emptyNumber(mask);
    const size_t first = number.first(), before = number.text.size(), decimals = empty.text.size() - empty.point();
    while (number.whole().size() > empty.point() && number.text[first] == '0') number.text.erase(first, 1);
    while (number.whole().size() < empty.point()) number.text.insert(first, 1, '0');
    number.caret = std::max(number.caret + number.text.size(), before) - before;
    while (number.text.size() - number.point() > decimals && number.text.ends_with('0')) number.text.pop_back();
}

Plain typePoint(const Mask& mask, const Plain& now) {
    const size_t point = now.point();
    if (now.hasPoint() && now.whole().size() >= mask.integerRoom() && now.caret == point + 1)
        return now;   // it has passed the point by itself
    if (!now.hasPoint() || now.caret > point) return now.refused();
    Plain next = now;
    next.text.erase(now.caret, point - now.caret);
    normalize(mask, next);
    next.caret = next.point() + 1;
    return next;
}

Plain typeSign(const Plain& now, char32_t sign) {
    // Backspace leaves the caret behind a 0 that only holds the place.
    const bool isEmptied = now.caret == now.point() && isNothing(now.text.substr(0, now.caret));
    if (now.caret && !isEmptied) return now.refused();
    const bool isNegative = now.first(), isMinus = sign != '+';
    if (isNegative && isMinus && now.caret) return now.refused();
    return {{(isMinus ? U"-" : U"") + now.text.substr(isNegative), isMinus}};   // typed over another one
}

Plain typeDigit(const Mask& mask, const Plain& now, char32_t digit) {
    const size_t first = now.first(), point = now.point(), room = mask.integerRoom();
    Plain next = now;
    if (now.caret > now.text.size()) return now.refused();
    if (now.hasPoint() && now.caret > point) {
        const size_t place = now.caret - point;
        if (place > mask.decimalPlaces()) return now.refused();
        next.text.replace(next.caret++, 1, 1, digit);
        if (place == mask.decimalPlaces()) next.outcome = Edited::filled;
        return next;
    }
    next.caret = std::max(now.caret, first);
    const Letters whole = now.whole();
    const bool onlyHoldsPlace = room && isNothing(whole) && !now.isZeroLeft && !hasZerosLeft(mask, now);
    if (onlyHoldsPlace) {
        if (!next.closed) next.closed = whole.size();   // 5 is 005, and may become 051
        next.text.replace(first, whole.size(), 1, digit);
        next.caret = first + 1;
        normalize(mask, next);
    } else if (now.closed || whole.size() < room) {   // a program may have set a longer one
        next.text.insert(next.caret++, 1, digit);
        normalize(mask, next);
    } else if (next.caret < point) {
        next.text[next.caret++] = digit;
    } else {
        return now.refused();
    }
    next.closed -= next.closed > 0;

    // A full integer part leads on.
    if (next.closed || next.whole().size() < room || next.caret < next.point()) return next;
    if (!next.hasPoint())
        next.outcome = Edited::filled;
    else if (mask.integerPart().find(',') == Letters::npos)   // nobody sees that 12,345 is full under #,##0.00
        ++next.caret;
    return next;
}

Plain typeKey(const Mask& mask, const Plain& now, char32_t typed, bool& hasPoint) {
    if (isPoint(typed) && (mask.decimalPlaces() || typed == region().decimal)) {
        hasPoint = true;
        const size_t point = now.point();
        const bool losesDigits = now.caret > point || !isNothing(now.text.substr(now.caret, point - now.caret));
        return typed == region().thousands && losesDigits ? now.refused() : typePoint(mask, now);
    }
    if (typed == region().thousands) return now;   // it comes by itself
    if (isPlusOrMinus(typed)) return typeSign(now, typed);
    const bool isLost = hasPoint && !mask.decimalPlaces();   // 1.5 isn't 15
    return isDigit(typed) && !isLost ? typeDigit(mask, now, typed) : now.refused();
}

// The 0 that is left of 10 looks as in an empty number; who has erased more than one digit takes it for that.
Edited eraseDigits(const Mask& mask, const Plain& now, size_t from, size_t to) {
    const size_t point = now.point(), end = std::min(to, point);
    Plain next = now;
    next.caret = from;
    for (size_t at = std::max(from, point + 1); at < to; ++at) next.text[at] = '0';
    if (from >= end) return shownAs(mask, next);
    next.text.erase(from, end - from);
    next.closed += now.whole().size() - next.whole().size();
    if (!hasZerosLeft(mask, next)) {
        next.isZeroLeft = next.whole().starts_with('0') && !isNothing(now.whole());
        normalize(mask, next);
    }
    next.caret = std::max(next.caret, next.first());
    return shownAs(mask, next);
}

}   // namespace

bool isBeforePoint(const Mask& mask, const Edited& now) {
    const Plain plain = plainOf(mask, now);
    return plain.caret <= plain.point();
}

Edited eraseNumber(const Mask& mask, const Edited& now, size_t from, size_t to) {
    const auto placeOf = [&](size_t place) {
        const Plain plain = plainOf(mask, {now.text, place});
        return std::min(plain.caret, plain.text.size());
    };
    return eraseDigits(mask, plainOf(mask, now), placeOf(from), placeOf(to));
}

Edited eraseNumberBefore(const Mask& mask, const Edited& now) {
    const auto [start, end] = placeOfNumber(mask, now.text);
    if (now.caret <= start) return now;
    const auto passSigns = [&](Edited& number) {   // back to a digit
        while (number.caret > start && isNumberLiteral(number.text, number.caret - 1)) --number.caret;
    };
    Edited next = now;
    next.caret = std::min(now.caret, end);
    passSigns(next);
    if (next.caret < now.caret) return next;
    const Plain plain = plainOf(mask, now);
    const size_t caret = plain.caret - (plain.caret == plain.point() + 1);
    next.caret = start;
    if (!caret) return next;
    next = eraseDigits(mask, plain, caret - 1, caret);
    passSigns(next);
    if (next.text != now.text || !plain.first() || !isNothing(plain.text) || caret > plain.point()) return next;
    return shownAs(mask, {{plain.text.substr(1), caret - 1}});   // only the sign is left of -5.00
}

Edited eraseNumberAfter(const Mask& mask, const Edited& now, bool goesOn) {
    const auto [start, end] = placeOfNumber(mask, now.text);
    const Plain plain = plainOf(mask, now);
    Edited next = now;
    if (now.caret < start || (plain.hasPoint() && plain.caret == plain.point())) {
        ++next.caret;
    } else if (now.caret < end) {
        next = eraseDigits(mask, plain, plain.caret, plain.caret + 1);
        if (plain.caret > plain.point()) next.caret += goesOn && isNothing(plain.text.substr(0, plain.caret));
    }
    // .00 may be left of a number, and . of none.
    const Plain left = plainOf(mask, next);
    return goesOn && !next.isZeroLeft && isNothing(left.text) && !hasZerosLeft(mask, left) ? emptyField(mask) : next;
}

Letters withPoint(const Mask& mask, const Edited& from, const Letters& keys) {
    const Plain plain = plainOf(mask, from);
    const size_t point = plain.point();
    if (keys.size() != 1 || !isPoint(keys[0]) || plain.caret <= plain.first() || plain.caret >= point) return {};
    Letters text = plain.text;
    if (plain.hasPoint()) text.resize(std::max(text.find_last_not_of('0') + 1, point + 1));
    return text.erase(point, 1).insert(plain.caret, keys);
}

Typed typeNumber(const Mask& mask, const Edited& from, const Letters& keys) {
    Typed now{from};
    if (const Letters pointed = withPoint(mask, from, keys); !pointed.empty()) {
        const std::optional<Entry> entry = readNumber(mask, pointed);
        now.leftOut = !entry;
        if (!entry) now.outcome = Edited::refused;
        if (!entry || entry->text == withoutZerosLeft(mask, from.text)) return now;   // a sign between thousands
        now.text = entry->text;
        now.caret = now.text.find(region().decimal, show(mask, nullptr).caret) + 1;
        now.isTaken = true;
        return now;
    }
    bool hasPoint = false;
    const Plain before = plainOf(mask, from);
    Plain plain = before;
    for (const char32_t key : keys) {
        plain.outcome = Edited::done;
        plain = typeKey(mask, plain, key, hasPoint);
        if (plain.outcome == Edited::refused)
            ++now.leftOut;
        else
            now.isTaken |= isDigit(key) || !isNothing(plain.text);   // a sign alone is no number
    }
    now.outcome = plain.outcome;
    if (plain.text != before.text || plain.caret != before.caret) now.Edited::operator=(shownAs(mask, plain));
    return now;
}

}   // namespace masks
