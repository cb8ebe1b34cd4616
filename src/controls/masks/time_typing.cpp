// Dates and times as they are typed, with all their zeros or as on paper: 31052026, 1.6.26, 9:30.
//
// What is typed stands there, also 31 over the day of 28.02.2026, since the month may follow. Whether there is such a date is asked when the
// value is.

#include <algorithm>
#include <array>
#include <tuple>

#include "controls/masks/time_reading.h"
#include "controls/masks/typing.h"
#include "foundation/formats/locale_settings.h"
#include "platform/text.h"

namespace masks {

namespace {

Letters fullYear(const Letters& twoDigits) {
    return (numberIn(twoDigits) < turn_of_century ? U"20" : U"19") + twoDigits;
}

struct Parts {
    Letters part = {};            // what was typed of the part in which the caret stands, from its first place on
    bool isWhole = false;         // the parts before it were typed too, or selected
    bool isOver = false;          // an old value that isn't selected
    bool hasSeparators = false;   // as in 1.6.26
    bool lacksDigit = false;      // 2 and 226 are no years, but 2026 may follow
    bool lacksLetter = false;     // MA may be two months
    // Letters of a month that have found no place. One is a slip when the others make a whole name, as in MAZR; else the old month stays: MAI
    // isn't MAR, and SIERPIEN isn't SEP.
    size_t misspelt = 0;
    Letters old = {};   // the whole text, as it was before the first key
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
        keys_.isWhole = true;
        keys_.part.clear();
        keys_.misspelt = 0;
        next_.caret = mask_.nextInput(place);
        if (next_.caret < mask_.places().size()) return next_;
        next_.caret = std::min(place, next_.text.size());
        next_.outcome = Edited::filled;
        return next_;
    }

    void put(const Place& part, Letters with) {
        with.resize(part.runLength, ' ');
        next_.text.replace(part.runStart, part.runLength, with);
        if (part.input == Input::hour && mask_.hasHalfDay() && part.runStart < mask_.halfDayPlace())
            putHalfOf(part.runStart, numberIn(with));
    }

    // Who types no half means one of 24 hours: 12:30 is half past noon, and 0:30 past midnight. But one that was entered stays where it can.
    void putHalfOf(size_t hourPlace, int32_t hour) {
        const Place& half = mask_.places()[mask_.halfDayPlace()];
        const bool isEntered = keys_.old.substr(hourPlace) != show(mask_, nullptr).text.substr(hourPlace);
        const Letters ofDay = hour < 12 ? region().morning : region().afternoon;
        put(half, isEntered && hour > 0 && hour <= 12 ? keys_.old.substr(half.runStart, half.runLength) : ofDay);
    }

    // ---- separators

    Edited endPart() {
        const size_t caret = now_.caret;
        const auto isLiteral = [&](size_t place) { return mask_.inputAt(place) == Input::literal; };
        if (keys_.part.empty() && !keys_.misspelt) {
            if (caret == 0 || (!isLiteral(caret - 1) && !isLiteral(caret))) return refuse();
            keys_.hasSeparators = true;
            next_.caret = std::min(mask_.nextInput(caret), next_.text.size());
            return next_;   // it stands there, and the caret may have passed it by itself
        }
        const Place& part = mask_.places()[caret - !keys_.part.empty()];
        if (isDigit(keys_.part[0])) put(part, whole(part));
        keys_.hasSeparators = true;
        Edited next = goOn(part.runStart + part.runLength);
        next.outcome = Edited::done;
        return next;
    }

    // ---- digits

    Edited typeDigit(const Place& part) {
        const size_t end = part.runStart + part.runLength;
        if (keys_.part.empty() && next_.caret != part.runStart) {   // one of the others is corrected
            next_.text[next_.caret++] = typed_;
            // Nothing follows that could make 29.02.1997 a date.
            const bool isLast = next_.caret == mask_.places().size();
            if (isLast && timeOf(mask_, now_.text) && !timeOf(mask_, next_.text)) return refuse();
            return next_.caret == end ? goOn(end) : next_;
        }
        keys_.part += typed_;
        const bool isShortYear = part.input == Input::year && part.runLength == 2;
        if (isShortYear && keys_.part.size() > 2) return lengthenYear(part);
        const bool isName = part.input == Input::monthName;
        // Who types on over old digits without a sign between leaves those behind: 84 makes 08:45 of 07:15.
        const bool standsAlone = keys_.isWhole && (!keys_.isOver || keys_.hasSeparators);
        const Letters shown = standsAlone || isName ? whole(part) : withOld(part);
        put(part, shown);
        const bool hasAllHours = part.input == Input::hour && !keys_.isOver;   // 20 is 8 PM
        const int32_t highest = hasAllHours ? 23 : highestOf(mask_, part.input);
        const bool isFull =
            keys_.part.size() >= (isName ? 2 : part.runLength) || (highest && numberIn(keys_.part) * 10 > highest);
        next_.caret = shown.starts_with(keys_.part) && !standsAlone ? part.runStart + keys_.part.size() : end;
        if (!isFull) return next_;
        const Parts keys = keys_;
        const Edited next = goOn(end);
        const bool isLast = next.outcome == Edited::filled;
        if (!isShortYear || (keys.part != U"19" && keys.part != U"20") || !(keys.hasSeparators || isLast)) return next;
        keys_ = keys;   // more may follow: 2026 is 26 under DD.MM.YY
        return {next.text, end, keys.hasSeparators ? Edited::done : Edited::filled};
    }

    // As if no more followed: 3 is 03, and 26 is 2026.
    Letters whole(const Place& part) const {
        const size_t typed = keys_.part.size(), missing = part.runLength - std::min(part.runLength, typed);
        if (part.input == Input::monthName) {
            const int32_t month = numberIn(keys_.part);
            return month >= 1 && month <= 12 ? monthName(month - 1) : Letters();
        }
        if (part.input == Input::fraction) return keys_.part + Letters(missing, '0');
        if (part.input == Input::year) keys_.lacksDigit = typed % 2;
        if (part.input == Input::year && part.runLength == 4 && typed < 3)
            return fullYear(Letters(2 - typed, '0') + keys_.part);
        return Letters(missing, '0') + keys_.part;
    }

    // With the old digits behind them as long as these fit: a 3 makes 31 of 21, and 03 of 25 and of the month 12.
    Letters withOld(const Place& part) {
        const size_t typed = keys_.part.size(), left = part.runLength - typed;
        const int32_t highest = highestOf(mask_, part.input);
        // Who goes to the year 1931 and types 20 wants 2031, but 27 is 2027.
        if (part.input == Input::year && typed == 2 && left && keys_.part != U"19" && keys_.part != U"20")
            return fullYear(keys_.part);
        if (part.input == Input::year) keys_.lacksDigit = keys_.isWhole && typed % 2;   // 1327 over 28.02.2026
        const Letters all = keys_.part + now_.text.substr(part.runStart + typed, left);
        if (!highest || !left || numberIn(all) <= highest) return all;
        const Letters zeros(left, '0');
        if (numberIn(keys_.part + zeros) <= highest) return zeros + keys_.part;   // until more follow
        keys_.part.insert(0, 1, '0');
        return withOld(part);
    }

    Edited lengthenYear(const Place& part) {
        keys_.lacksDigit = keys_.part.size() < 4;
        if (keys_.lacksDigit) return next_;
        const Letters year = keys_.part.substr(2);
        if (fullYear(year) != keys_.part) {   // 1931 would be 2031: the old one stays
            keys_.part = keys_.old.substr(part.runStart, part.runLength);
            put(part, keys_.part);
            return {next_.text, next_.caret, Edited::refused};
        }
        put(part, year);
        return goOn(part.runStart + part.runLength);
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
        keys_.lacksLetter = !keys_.isOver && std::ranges::count_if(names, isMeant) > 1;
        if (found == names.end()) {
            if (part.input != Input::monthName) return refuse();
            ++keys_.misspelt;
            put(part, keys_.old.substr(part.runStart, part.runLength));
            return {next_.text, next_.caret, Edited::refused};
        }
        if (!keys_.misspelt || (keys_.misspelt == 1 && typed.size() == part.runLength)) put(part, *found);
        keys_.part = typed;
        return ++next_.caret < part.runStart + part.runLength ? next_ : goOn(next_.caret);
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

bool isOver(const Edited& from) {   // an old value that isn't selected
    return from.isEntered && !from.isReplaced;
}

Typed typeEach(const Mask& mask, const Edited& from, const Letters& keys) {
    Typed now{from};
    Parts parts{.isWhole = !isOver(from), .isOver = isOver(from), .old = from.text};
    for (size_t at = 0; at < keys.size(); ++at) {
        const char32_t key = keys[at];
        now.outcome = Edited::done;
        now.Edited::operator=(TimeKey(mask, now, key, parts).type());
        const bool isOfValue = isDigit(key) || isLetter(key);
        if (now.outcome == Edited::refused)
            now.leftOut += isOfValue, now.isCut |= isDigit(key) || (isOfValue && mask.has(Input::monthName));
        else
            now.isTaken |= isOfValue;
    }
    // 5.11 isn't 5 November 2000, which an empty DD.MM.YY would make of it, nor 2025-03 the first of March.
    const auto& places = mask.places();
    size_t last = places.size();
    while (last && !isOfDate(mask, last - 1)) --last;
    const bool lacksPart =
        now.isTaken && last && now.caret <= places[last - 1].runStart && from.text == show(mask, nullptr).text;
    now.isCut |= parts.lacksDigit || parts.lacksLetter || lacksPart;
    return now;
}

// A value from its beginning on. Over an old one only a full one counts: else its other digits stay.
Typed typeParts(const Mask& mask, const Edited& from, const Letters& keys) {
    const std::vector<Reading> readings = readingsOf(mask, keys);
    const Reading* const read = readings.size() == 1 ? readings.data() : nullptr;
    const Typed each = typeEach(mask, from, keys);
    if (isOver(from) && !(read && read->isFull && read->place == mask.places().size())) return each;
    Typed made = read ? typeEach(mask, from, read->keys) : each;
    made.isCut |= !read || (!read->isPlain && made.text != each.text);   // 7426 is 7/4/26, as the field leads
    if (made.outcome == Edited::filled && each.outcome == Edited::done) made.outcome = Edited::done;   // 130 to 1300
    const auto& places = mask.places();
    const auto hour = std::ranges::find(places, Input::hour, &Place::input);
    const std::optional<SH_TIME> time = mask.hasHalfDay() ? timeOf(mask, made.text) : std::nullopt;
    if (time && time->hour > 12 && numberIn(made.text.substr(hour->runStart, 2)) == time->hour)
        made.text = show(mask, &*time).text;   // 20:30 is 08:30 PM
    return made;
}

bool beginsWithYear(const Letters& keys) {   // 2026-, but not 20260405
    return digitsAt(keys, 0) == 4 && keys.size() > 4;
}
// 2026-04-, but not 3105.2026 or 3105.26 9:30: there a day and a month come first.
bool goesOnFromYear(const Letters& keys) {
    const size_t month = digitsAt(keys, 5), end = 5 + month;
    return beginsWithYear(keys) && month && end < keys.size() && keys[end] == keys[4];
}

dates::DateOrder orderOf(const Mask& mask) {
    const auto placeOf = [&](Input input) { return std::ranges::find(mask.places(), input, &Place::input); };
    const auto day = placeOf(Input::day), month = std::min(placeOf(Input::month), placeOf(Input::monthName));
    if (placeOf(Input::year) < std::min(day, month)) return dates::DateOrder::year_first;
    if (std::max(day, month) == mask.places().end()) return dates::DateOrder::of_settings;
    return day < month ? dates::DateOrder::day_first : dates::DateOrder::month_first;
}

// Behind a time, as in 7 pm, 7 p.m. or 7 p.
Letters halfBehind(const Letters& keys) {
    const size_t start = keys.find_last_of(U"0123456789 ") + 1;
    Letters word = start ? keys.substr(start) : Letters();
    std::erase_if(word, [](char32_t letter) { return !isLetter(letter); });
    return word;
}
Letters wholeHalf(const Letters& word) {   // as it is written in each country; empty: it is none
    const std::string begin = bytesOf(word);
    for (const auto& [half, name] : {std::pair{region().morning, U"AM"}, {region().afternoon, U"PM"}})
        if (!begin.empty() && _strnicmp(bytesOf(half).c_str(), begin.c_str(), static_cast<uint32_t>(begin.size())) == 0)
            return name;
    return {};
}
bool meansHalf(const Letters& word) {   // also by pmm or m
    const Letters halves = region().morning + region().afternoon;
    const auto isOfHalf = [&](char32_t letter) {
        return halves.find(letter) != halves.npos || halves.find(platform::upperCode(letter)) != halves.npos;
    };
    return !word.empty() && std::ranges::all_of(word, isOfHalf);
}
// A single letter is a half only where the mask has one.
Letters withWholeHalf(const Mask& mask, const Letters& keys) {
    const Letters word = halfBehind(keys), half = wholeHalf(word);
    if (half.empty() || (word.size() == 1 && !mask.hasHalfDay())) return keys;
    return keys.substr(0, keys.find_last_of(U"0123456789 ") + 1) + half;
}

// Day and month stand in the order of the mask: the country's would exchange them. That one is asked where they can't be taken for each other,
// by a month's name, which is longer than AM, or with a year behind them for YYYY-MM-DD.
SH_TIME writtenTime(const Mask& mask, const Letters& keys) {
    const dates::DateOrder order = orderOf(mask);
    const std::string text = bytesOf(withWholeHalf(mask, keys));
    const SH_TIME written = parseTime(mask, text, order);
    bool hasYear = false;
    for (size_t at = 0; at < keys.size(); at += digitsAt(keys, at) + 1) hasYear |= digitsAt(keys, at) == 4;
    const bool mayDiffer =
        (order == dates::DateOrder::year_first && hasYear) || std::ranges::count_if(keys, isLetter) > 2;
    return isNone(written) && mayDiffer ? parseTime(mask, text) : written;
}

// As people write it, or a computer: 9:30 PM for HH:MM, and 2026-04-05 for DD.MM.YYYY. What is still to come of that is 1 January, or the
// first of the month. Nothing of which the mask shows another value, such as 1931 for YY; but it may show a part, as of 09:30:15.
std::optional<Typed> typeAsWritten(const Mask& mask, const Edited& from, const Letters& keys) {
    if (digitsAt(keys, 0) == keys.size()) return {};   // 10157 isn't 10:57
    const size_t fraction = keys.find('.', keys.find(':'));
    for (size_t at = 0, digits = 0; at < std::min(fraction, keys.size()); at += digits + 1)
        if (digits = digitsAt(keys, at); digits == 3 || digits > 4) return {};   // 9:003 has a digit too many
    constexpr std::u32string_view usual = U"2026-01-01";
    SH_TIME written = writtenTime(mask, keys);
    const bool isWhole = !isNone(written);
    if (!isWhole && beginsWithYear(keys))
        written = writtenTime(mask, keys + Letters(usual.substr(std::min(keys.size(), usual.size()))));
    if (isNone(written)) return {};
    Typed made{from};
    made.text = show(mask, &written).text;
    made.caret = made.text.size();
    made.isTaken = true;
    const std::optional<SH_TIME> read = timeOf(mask, made.text);
    if (!read || read->year != written.year) return {};
    const auto partsOf = [](const SH_TIME& time) {
        return std::tuple(time.year, time.month, time.day, time.hour, time.minute, time.second, time.microseconds);
    };
    const bool isPart = partsOf(*read) != partsOf(written);
    if (isPart) made.outcome = Edited::refused;
    made.isCut = !isWhole || isPart;
    return made;
}

// What stands around it goes: Mo. 05.04.2026, 09:30 Uhr, and 05.04.2026 10:00 for a date alone. But the first word may be the month.
std::optional<Typed> typeWithoutWords(const Mask& mask, const Edited& from, const Letters& keys) {
    const bool beginsWithName = mask.inputAt(mask.nextInput(0)) == Input::monthName;
    const Letters all(beginsWithName ? keys.begin() : std::ranges::find_if(keys, isDigit), keys.end());
    const Letters before = keys.substr(0, keys.size() - all.size());
    const Letters word = before.substr(before.rfind(' ') + 1);
    if (!word.empty() && std::ranges::count_if(word, isLetter) <= 1)
        return {};   // l2.12.2026 isn't the 2nd, and q/4/2026 not 20 April
    for (size_t end = all.size(); end != Letters::npos && end > 0; end = all.rfind(' ', end - 1)) {
        Typed made = typeParts(mask, from, all.substr(0, end));
        const bool isShort =
            mask.nextInput(made.caret) == mask.places().size() && end > 1 && !isDigit(all[end - 2]);   // 9:5
        if (made.leftOut || made.isCut || (made.outcome != Edited::filled && !isShort))
            continue;   // 31 alone is no date: the word may be its month
        if (end < all.size()) made.outcome = Edited::refused;
        made.isCut = std::any_of(all.begin() + static_cast<ptrdiff_t>(end), all.end(), isDigit);
        return made;
    }
    return {};
}

// A word in place of a number, as in 5 Mayo 2026, Mayo 5 2026 or Dec 2026. Without it, 2026 would be the 20th or February.
bool hasMonthAsWord(const Mask& mask, const Letters& keys) {
    const size_t parts = mask.has(Input::day) + mask.has(Input::month) + mask.has(Input::year);
    size_t numbers = 0;
    bool hasWord = false;
    for (size_t at = 0, digits = 0; at < keys.size(); at += std::max<size_t>(digits, 1)) {
        digits = digitsAt(keys, at);
        if (digits && keys[at + digits] == ':') break;   // the time
        numbers += digits > 4 ? parts : digits > 0;      // 05042026 has them all
        hasWord |= at && isLetter(keys[at]) && isLetter(keys[at - 1]);
        if (digits == 4 && numbers > 1) break;   // the year; a time may follow
    }
    return mask.has(Input::month) && hasWord && numbers < parts;
}

// The month as a number, wherever the mask has it: 5 11 2027 for 5 November 2027. A word elsewhere is none, such as the mar. of French Tuesdays.
Letters withMonthAsNumber(const Mask& mask, const Letters& keys) {
    constexpr size_t shortest = 3;
    const auto& places = mask.places();
    size_t numbersBefore = 0, month = 0;
    for (; month < places.size(); month += places[month].runLength) {
        if (places[month].input == Input::month || places[month].input == Input::monthName) break;
        numbersBefore += places[month].input != Input::literal;
    }
    if (month == places.size()) return keys;
    for (size_t at = 0, end = 0, numbers = 0; at < keys.size(); at = end) {
        const size_t digits = digitsAt(keys, at);
        numbers += digits > 0;
        end = at + std::max<size_t>(digits, 1);
        while (!digits && isLetter(keys[at]) && end < keys.size() && isLetter(keys[end]) && !isDigit(keys[end])) ++end;
        if (digits || numbers != numbersBefore || end - at < shortest) continue;
        const std::string word = bytesOf(keys.substr(at, end - at));
        const auto& names = formats::localeSettings().longMonths;
        const auto* const name = std::ranges::find_if(names, [&](const char* each) {
            return _strnicmp(each, word.c_str(), static_cast<uint32_t>(word.size())) == 0;
        });
        if (name == std::end(names)) continue;
        const size_t start = numbers ? at : 0;   // the weekday goes
        const std::string number = std::to_string(101 + (name - names)).substr(1);
        return Letters(keys).replace(start, end - start, lettersOf(number + (digitsAt(keys, end) ? " " : "")));
    }
    return keys;
}

}   // namespace

Typed typeTime(const Mask& mask, const Edited& from, const Letters& keys) {
    if (!beginsValue(mask, from)) return typeEach(mask, from, keys);
    if (const Letters named = withMonthAsNumber(mask, keys); named != keys) {
        if (const Typed made = typeParts(mask, from, named); !made.leftOut) return made;
        if (const std::optional<Typed> made = typeWithoutWords(mask, from, named); made && !made->isCut) return *made;
    }
    if (goesOnFromYear(keys) && mask.inputAt(mask.nextInput(0)) != Input::year)
        if (const std::optional<Typed> made = typeAsWritten(mask, from, keys)) return *made;
    const Typed made = typeParts(mask, from, keys);
    const std::vector<Reading> readings = readingsOf(mask, keys);
    if (!made.leftOut || readings.size() > 1) return made;
    const bool mayHaveOtherOrder = beginsWithYear(keys) || orderOf(mask) == dates::DateOrder::year_first;
    if (!readings.empty() || mayHaveOtherOrder)
        if (const auto other = typeAsWritten(mask, from, readings.empty() ? keys : readings[0].keys)) return *other;
    Typed other = typeWithoutWords(mask, from, keys).value_or(made);
    const bool lacksMonth = hasMonthAsWord(mask, keys) && timeOf(mask, other.text);
    const bool lacksHalf = mask.has(Input::hour) && meansHalf(halfBehind(keys));   // 7 p isn't 07:00
    const size_t first = keys.find_first_of(U"0123456789");
    const bool hasWordBefore = mask.type() == mask_time && first != Letters::npos &&
                               std::ranges::count_if(keys.substr(0, first), isLetter) > 1;   // half 10 isn't 10:00
    if (lacksMonth || lacksHalf || hasWordBefore) ++other.leftOut, other.isCut = true;
    return other;
}

}   // namespace masks
