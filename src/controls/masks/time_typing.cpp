// Dates and times as they are typed, with all their zeros or as on paper: 31052026, 1.6.26, 9:30.
//
// What is typed stands there, also 31 over the day of 28.02.2026, since the month may follow. Whether there is such a date is asked when the
// value is.

#include <algorithm>
#include <array>

#include "controls/masks/typing.h"
#include "platform/text.h"

namespace masks {

namespace {

struct Parts {
    Letters part = {};     // what was typed of the part in which the caret stands, from its first place on
    bool isOver = false;   // an old value that isn't selected
    Letters old = {};      // the whole text, as it was before the first key
};

class TimeKey {
public:
    TimeKey(const Mask& mask, const Edited& now, char32_t typed, Parts& keys)
        : mask_(mask), now_(now), typed_(typed), keys_(keys), next_(now) {}

    Edited type() {
        const auto& places = mask_.places();
        const bool isWithin = !keys_.part.empty();
        if (!isWithin) next_.caret = mask_.nextInput(now_.caret);
        if (const auto letter = accepted(mask_, next_.caret, typed_)) {   // an X in the midst of a date
            next_.text[next_.caret] = *letter;
            return goOn(next_.caret + 1);
        }
        if (Letters(U"./-:, ").find(typed_) != Letters::npos) return endPart();
        if (!isWithin && next_.caret >= places.size()) return refuse();
        const Place& part = places[next_.caret - isWithin];
        switch (part.input) {
        case Input::literal: return refuse();
        case Input::halfDay: return typeName(part, std::array{region().morning, region().afternoon});
        case Input::monthName: {   // 04 is APR
            const bool isNumber = isWithin ? isDigit(keys_.part[0]) : next_.caret == part.runStart;
            return isDigit(typed_) && isNumber ? typeDigit(part) : typeName(part, monthNames());
        }
        default: return isDigit(typed_) ? typeDigit(part) : refuse();
        }
    }

private:
    Edited refuse() const { return {now_.text, now_.caret, Edited::refused}; }

    Edited goOn(size_t place) {   // from the end of a part
        keys_.part.clear();
        next_.caret = mask_.nextInput(place);
        if (next_.caret < mask_.places().size()) return next_;
        next_.caret = std::min(place, next_.text.size());
        next_.outcome = Edited::filled;
        return next_;
    }

    void put(const Place& part, Letters with) {
        with.resize(part.runLength, ' ');
        next_.text.replace(part.runStart, part.runLength, with);
        if (part.input != Input::hour || !mask_.hasHalfDay()) return;
        // Who types no half means one of 24 hours. But one that was entered stays where it can.
        const int32_t hour = numberIn(with);
        const bool staysInHalf = hour > 0 && hour <= 12 && keys_.old != show(mask_, nullptr).text;
        if (!staysInHalf) put(mask_.places()[mask_.halfDayPlace()], hour < 12 ? region().morning : region().afternoon);
    }

    // ---- separators

    Edited endPart() {
        const size_t caret = now_.caret;
        keys_.isOver = false;
        const auto isLiteral = [&](size_t place) { return mask_.inputAt(place) == Input::literal; };
        if (keys_.part.empty()) {
            if (caret == 0 || (!isLiteral(caret - 1) && !isLiteral(caret))) return refuse();
            next_.caret = std::min(mask_.nextInput(caret), next_.text.size());
            return next_;   // it stands there, and the caret may have passed it by itself
        }
        const Place& part = mask_.places()[caret - 1];
        if (isDigit(keys_.part[0])) put(part, whole(part));
        Edited next = goOn(part.runStart + part.runLength);
        next.outcome = Edited::done;
        return next;
    }

    // ---- digits

    Edited typeDigit(const Place& part) {
        const size_t end = part.runStart + part.runLength;
        if (keys_.part.empty() && next_.caret != part.runStart) {   // one of the others is corrected
            next_.text[next_.caret++] = typed_;
            return next_.caret == end ? goOn(end) : next_;
        }
        keys_.part += typed_;
        const bool isName = part.input == Input::monthName;
        // Who types on over old digits without a sign between leaves those behind: 84 makes 08:45 of 07:15.
        const bool standsAlone = !keys_.isOver || isName || keys_.part.size() > part.runLength;
        const Letters shown = standsAlone ? whole(part) : withOld(part);
        put(part, shown);
        const int32_t highest = highestHere(part);
        const bool isYear =
            part.input == Input::year && (keys_.part.starts_with(U"19") || keys_.part.starts_with(U"20"));
        const size_t most = isYear ? 4 : isName ? 2 : part.runLength;   // 2026 is 26 under DD.MM.YY
        const bool isFull = keys_.part.size() >= most || (highest && numberIn(keys_.part) * 10 > highest);
        next_.caret = shown.starts_with(keys_.part) && keys_.isOver ? part.runStart + keys_.part.size() : end;
        return isFull ? goOn(end) : next_;
    }

    int32_t highestHere(const Place& part) const {   // 20 is 8 PM in a new value
        return part.input == Input::hour && mask_.hasHalfDay() && keys_.isOver ? 12 : highestOf(part.input);
    }

    // As if no more followed: 3 is 03, and 26 is 2026.
    Letters whole(const Place& part) const {
        const size_t typed = keys_.part.size(), missing = part.runLength - std::min(part.runLength, typed);
        if (part.input == Input::monthName) {
            const int32_t month = numberIn(keys_.part);
            return month >= 1 && month <= 12 ? monthName(month - 1) : Letters();
        }
        if (part.input == Input::fraction) return keys_.part + Letters(missing, '0');
        if (part.input == Input::year && typed > part.runLength) {   // 1931 would be 2031
            const Letters year = keys_.part.substr(2);
            return fullYear(year) == keys_.part ? year : Letters();
        }
        if (part.input == Input::year && typed % 2) return keys_.part;   // 2 and 226 are no years, but 2026 may follow
        if (part.input == Input::year && part.runLength == 4 && typed == 2) return fullYear(keys_.part);
        return Letters(missing, '0') + keys_.part;
    }

    // With the old digits behind them as long as these fit: a 3 makes 31 of 21, and 03 of 25 and of the month 12.
    Letters withOld(const Place& part) {
        const size_t typed = keys_.part.size(), left = part.runLength - typed;
        const int32_t highest = highestHere(part);
        // Who goes to the year 1931 and types 20 wants 2031, but 27 is 2027.
        if (part.input == Input::year && typed == 2 && left && keys_.part != U"19" && keys_.part != U"20")
            return fullYear(keys_.part);
        const Letters all = keys_.part + now_.text.substr(part.runStart + typed, left);
        if (!highest || !left || numberIn(all) <= highest) return all;
        const Letters zeros(left, '0');
        if (numberIn(keys_.part + zeros) <= highest) return zeros + keys_.part;   // until more follow
        keys_.part.insert(0, 1, '0');
        return withOld(part);
    }

    // ---- names

    // The letters so far choose the first name that begins with them.
    template <class Names>
    Edited typeName(const Place& part, const Names& names) {
        const size_t place = next_.caret - part.runStart;
        const Letters typed = (keys_.part.empty() ? now_.text.substr(part.runStart, place) : keys_.part) + typed_;
        const std::string begin = bytesOf(typed);
        const auto isMeant = [&](const Letters& name) {
            return _strnicmp(bytesOf(name).c_str(), begin.c_str(), static_cast<uint32_t>(begin.size())) == 0;
        };
        const auto found = std::ranges::find_if(names, isMeant);
        const bool isNone = found == names.end();
        if (isNone && (part.input != Input::monthName || isDigit(typed_))) return refuse();
        put(part, isNone ? keys_.old.substr(part.runStart, part.runLength) : *found);   // MAI isn't MAR
        keys_.part = typed;
        Edited next = ++next_.caret < part.runStart + part.runLength ? next_ : goOn(next_.caret);
        if (isNone) next.outcome = Edited::refused;
        return next;
    }

    std::vector<Letters> monthNames() const {   // first those that have the day which is shown
        const auto& places = mask_.places();
        const auto place = std::ranges::find(places, Input::day, &Place::input);
        const int32_t day = place == places.end() ? 0 : numberIn(now_.text.substr(place->runStart, 2));
        std::vector<Letters> names;
        for (const bool hasDay : {true, false})
            for (int32_t month = 0; month < 12; ++month)
                if ((day <= dates::daysInMonth(2000, month)) == hasDay) names.push_back(monthName(month));
        return names;
    }

    const Mask& mask_;
    const Edited& now_;
    const char32_t typed_;
    Parts& keys_;
    Edited next_;
};

}   // namespace

Typed typeTime(const Mask& mask, const Edited& from, const Letters& keys) {
    Typed now{from};
    const bool isOver = from.isEntered && !from.isReplaced;
    Parts parts{.isOver = isOver, .old = from.text};
    for (const char32_t key : keys) {
        now.outcome = Edited::done;
        now.Edited::operator=(TimeKey(mask, now, key, parts).type());
        const bool isOfValue = isDigit(key) || isLetter(key);
        if (now.outcome == Edited::refused)
            now.leftOut += isOfValue;
        else
            now.isTaken |= isOfValue;
    }
    return now;
}

}   // namespace masks
