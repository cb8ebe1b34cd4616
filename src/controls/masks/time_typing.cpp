// Dates and times as they are typed, with all their zeros or as on paper: 31052026, 1.6.26, 9:30.
//
// What is typed stands there, also 31 over the day of 28.02.2026, since the month may follow. Whether there is such a date is asked when the
// value is.

#include <algorithm>

#include "controls/masks/typing.h"

namespace masks {

namespace {

class TimeTyping {
public:
    TimeTyping(const Mask& mask, const Edited& from)
        : made{from}, mask_(mask), old_(from.text), isOver_(from.isEntered && !from.isReplaced) {}

    void type(char32_t typed) {
        made.outcome = Edited::done;
        typeIntoPart(typed);
        const bool isOfValue = isDigit(typed) || isLetter(typed), isRefused = made.outcome == Edited::refused;
        made.leftOut += isOfValue && isRefused;
        made.isTaken |= isOfValue && !isRefused;
    }

    Typed made;

private:
    void typeIntoPart(char32_t typed) {
        const bool isWithin = !part_.empty();
        const size_t caret = isWithin ? made.caret : mask_.nextInput(made.caret);
        if (const auto letter = accepted(mask_, caret, typed)) {   // an X in the midst of a date
            made.text[caret] = *letter;
            return goOn(caret + 1);
        }
        if (Letters(U"./-:, ").find(typed) != Letters::npos) return endPart();
        if (!isWithin && caret >= mask_.places().size()) return refuse();
        const Place& part = mask_.places()[caret - isWithin];
        const bool isName = part.input == Input::monthName || part.input == Input::halfDay;
        const bool isNumber = isWithin ? isDigit(part_[0]) : caret == part.runStart;   // 04 is APR
        if (isDigit(typed) && part.input != Input::halfDay && (!isName || isNumber))
            return typeDigit(part, caret, typed);
        isName ? typeName(part, caret, typed) : refuse();
    }

    void refuse() { made.outcome = Edited::refused; }

    void goOn(size_t place) {   // from the end of a part
        part_.clear();
        made.caret = mask_.nextInput(place);
        if (made.caret < mask_.places().size()) return;
        made.caret = std::min(place, made.text.size());
        made.outcome = Edited::filled;
    }

    void put(const Place& part, Letters with) {
        with.resize(part.runLength, ' ');
        made.text.replace(part.runStart, part.runLength, with);
        if (part.input != Input::hour || !mask_.hasHalfDay()) return;
        // Who types no half means one of 24 hours. But one that was entered stays where it can.
        const int32_t hour = numberIn(with);
        const bool staysInHalf = hour > 0 && hour <= 12 && old_ != show(mask_, nullptr).text;
        if (!staysInHalf) put(mask_.places()[mask_.halfDayPlace()], hour < 12 ? region().morning : region().afternoon);
    }

    void endPart() {
        const size_t caret = made.caret;
        isOver_ = false;
        const auto isLiteral = [&](size_t place) { return mask_.inputAt(place) == Input::literal; };
        if (part_.empty()) {   // it stands there, and the caret may have passed it by itself
            if (caret == 0 || (!isLiteral(caret - 1) && !isLiteral(caret))) return refuse();
            made.caret = std::min(mask_.nextInput(caret), made.text.size());
            return;
        }
        const Place& part = mask_.places()[caret - 1];
        if (isDigit(part_[0])) put(part, wholePart(part, part_));
        goOn(part.runStart + part.runLength);
        made.outcome = Edited::done;
    }

    void typeDigit(const Place& part, size_t caret, char32_t typed) {
        const size_t end = part.runStart + part.runLength;
        if (part_.empty() && caret != part.runStart) {   // one of the others is corrected
            made.text[caret] = typed;
            made.caret = caret + 1;
            if (made.caret == end) goOn(end);
            return;
        }
        part_ += typed;
        const bool isName = part.input == Input::monthName;
        // Who types on over old digits without a sign between leaves those behind: 84 makes 08:45 of 07:15.
        const bool standsAlone = !isOver_ || isName || part_.size() > part.runLength;
        const Letters shown = standsAlone ? wholePart(part, part_) : withOld(part);
        put(part, shown);
        const int32_t highest = highestHere(part);
        const bool isYear = part.input == Input::year && (part_.starts_with(U"19") || part_.starts_with(U"20"));
        const size_t most = isYear ? 4 : isName ? 2 : part.runLength;   // 2026 is 26 under DD.MM.YY
        const bool isFull = part_.size() >= most || (highest && numberIn(part_) * 10 > highest);
        made.caret = shown.starts_with(part_) && isOver_ ? part.runStart + part_.size() : end;
        if (isFull) goOn(end);
    }

    int32_t highestHere(const Place& part) const {   // 20 is 8 PM in a new value
        return part.input == Input::hour && mask_.hasHalfDay() && isOver_ ? 12 : highestOf(part.input);
    }

    // With the old digits behind them as long as these fit: a 3 makes 31 of 21, and 03 of 25 and of the month 12.
    Letters withOld(const Place& part) {
        const size_t typed = part_.size(), left = part.runLength - typed;
        const int32_t highest = highestHere(part);
        // Who goes to the year 1931 and types 20 wants 2031, but 27 is 2027.
        if (part.input == Input::year && typed == 2 && left && part_ != U"19" && part_ != U"20") return fullYear(part_);
        const Letters all = part_ + made.text.substr(part.runStart + typed, left);
        if (!highest || !left || numberIn(all) <= highest) return all;
        const Letters zeros(left, '0');
        if (numberIn(part_ + zeros) <= highest) return zeros + part_;   // until more follow
        part_.insert(0, 1, '0');
        return withOld(part);
    }

    // The letters so far choose the first name that begins with them.
    void typeName(const Place& part, size_t caret, char32_t typed) {
        const Letters before = part_.empty() ? made.text.substr(part.runStart, caret - part.runStart) : part_;
        const Letters letters = upperCase(before + typed);
        const std::vector<Letters> names = namesOf(part);
        const auto found =
            std::ranges::find_if(names, [&](const Letters& name) { return upperCase(name).starts_with(letters); });
        const bool isNone = found == names.end();
        if (isNone && (part.input != Input::monthName || isDigit(typed))) return refuse();
        put(part, isNone ? old_.substr(part.runStart, part.runLength) : *found);   // MAI isn't MAR
        part_ = letters;
        made.caret = caret + 1;
        if (made.caret >= part.runStart + part.runLength) goOn(made.caret);
        if (isNone) refuse();
    }

    std::vector<Letters> namesOf(const Place& part) const {
        if (part.input == Input::halfDay) return {region().morning, region().afternoon};
        const int32_t day = mask_.has(Input::day) ? numberIn(made.text.substr(mask_.placeOf(Input::day), 2)) : 0;
        std::vector<Letters> names;
        for (const bool hasDay : {true, false})   // first those that have the day which is shown
            for (int32_t month = 0; month < 12; ++month)
                if ((day <= dates::daysInMonth(2000, month)) == hasDay) names.push_back(monthName(month));
        return names;
    }

    const Mask& mask_;
    const Letters old_;   // the whole text, as it was before the first key
    Letters part_;        // what was typed of the part in which the caret stands, from its first place on
    bool isOver_;         // an old value that isn't selected
};

}   // namespace

Letters wholePart(const Place& part, const Letters& typed) {
    const Letters missing(part.runLength - std::min(part.runLength, typed.size()), '0');
    if (part.input == Input::monthName) {
        const int32_t month = numberIn(typed);
        return month >= 1 && month <= 12 ? monthName(month - 1) : Letters();
    }
    if (part.input == Input::fraction) return typed + missing;
    if (part.input != Input::year || typed.size() == part.runLength) return missing + typed;
    if (typed.size() > part.runLength) {   // 1931 would be 2031
        const Letters year = typed.substr(2);
        return fullYear(year) == typed ? year : Letters();
    }
    return typed.size() == 2 ? fullYear(typed) : typed;   // 2 and 226 are no years, but 2026 may follow
}

Typed typeTime(const Mask& mask, const Edited& from, const Letters& keys) {
    TimeTyping typing(mask, from);
    for (const char32_t key : keys) typing.type(key);
    return typing.made;
}

}   // namespace masks
