#include "controls/masks/time_reading.h"

#include <array>

namespace masks {

int32_t highestOf(const Mask& mask, Input input) {
    switch (input) {
    case Input::day: return 31;
    case Input::month:
    case Input::monthName: return 12;
    case Input::dayOfYear: return 366;
    case Input::hour: return mask.hasHalfDay() ? 12 : 23;
    case Input::minute:
    case Input::second: return 59;
    default: return 0;
    }
}

int32_t numberIn(const Letters& digits) {
    int32_t number = 0;
    for (const char32_t digit : digits) number = number * 10 + (isDigit(digit) ? static_cast<int32_t>(digit - '0') : 0);
    return number;
}

bool isYear(const Letters& digits) {
    const int32_t century = numberIn(digits) / 100;
    return digits.size() == 4 && century >= 10 && century <= 21;
}

bool isOfDate(const Mask& mask, size_t place) {
    constexpr std::array parts{Input::year, Input::month, Input::monthName, Input::day, Input::dayOfYear};
    return std::ranges::find(parts, mask.inputAt(place)) != parts.end();
}

bool isBehindColon(Input input) {
    return input == Input::minute || input == Input::second || input == Input::fraction;
}

namespace {

class Reader {
public:
    Reader(const Mask& mask, const Letters& keys, std::vector<Reading>& all) : mask_(mask), keys_(keys), all_(all) {
        readOn({.place = mask.nextInput(0)}, 0);
    }

private:
    struct Run {   // digits beside each other
        size_t place, start, end;
        char32_t sign;   // before them
        bool isFull = true, hasDate = false, hasTime = false;
    };

    bool isEnd(size_t place) const { return place >= mask_.places().size() || mask_.inputAt(place) == Input::halfDay; }

    void readOn(Reading now, size_t at) {
        while (at < keys_.size() && !isDigit(keys_[at]) && !isLetter(keys_[at])) now.keys += keys_[at++];
        const size_t digits = digitsAt(keys_, at);
        const Run run{now.place, at, at + digits, at ? keys_[at - 1] : 0};
        if (!digits || isEnd(now.place)) {
            now.hasMore = digits;
            now.keys += keys_.substr(at);
            all_.push_back(now);
        } else if (isClear(run)) {
            readParts(now, at, run);
        }
    }

    bool isClear(const Run& run) const {
        const Input input = mask_.inputAt(run.place);
        const Letters digits = keys_.substr(run.start, run.end - run.start);
        if (run.place == mask_.nextInput(0)) return keys_.find_first_not_of(' ') == run.start;   // :30 isn't 3 o'clock
        if (run.sign == ':') return isBehindColon(input);                                        // 14:05:26 is no date
        if (!isOfDate(mask_, run.place)) return true;
        if (input != Input::year) return !isYear(digits);   // 3/2025 isn't the 20th of March 25
        // 12/26 10 has no year, or no time.
        const bool mayBeHour = digits.size() == 2 && numberIn(digits) < 24 && run.end == keys_.size();
        return !(mayBeHour && mask_.has(Input::hour) && run.sign == ' ' && keys_.find_first_of(U"./-") < run.start);
    }

    // 9:5, but not 9.5, which may be half past nine.
    bool isPart(const Place& part, const Letters& typed, const Run& run) const {
        const int32_t highest = part.input == Input::hour ? 23 : highestOf(mask_, part.input);
        if (highest && numberIn(typed) > highest) return false;
        if (part.input == Input::year) return typed.size() % 2 == 0;
        if (part.input == Input::minute || part.input == Input::second)
            return typed.size() == 2 || (run.end - run.start == 1 && run.sign == ':');
        return typed != U"0" || !isOfDate(mask_, part.runStart);
    }

    // Zeros are left out in a whole date or a whole time: 28..26 isn't the second of August, and 118:11 has a digit too many. And where a date and
    // its time have no sign between them, none stands anywhere.
    bool isWhole(const Run& run, size_t next) const {
        const bool isLast = keys_.find_first_of(U"0123456789", run.end) == Letters::npos;
        if (run.hasDate && run.hasTime) return run.start == 0 && isLast;
        if (run.isFull) return true;
        return run.hasDate ? run.place == mask_.nextInput(0) && !isOfDate(mask_, next) : isLast;
    }

    void readParts(const Reading& before, size_t at, const Run& run) {
        if (at == run.end) {
            if (isWhole(run, before.place)) readOn(before, at);
            return;
        }
        if (isEnd(before.place)) return;
        const Place& part = mask_.places()[before.place];
        const bool isFirst = at == run.start, isYearPart = part.input == Input::year;
        const size_t most = isYearPart ? 4 : part.input == Input::monthName ? 2 : part.runLength;
        for (size_t length = std::min(most, run.end - at); length > 0; --length) {
            const Letters typed = keys_.substr(at, length);
            if (!isPart(part, typed, run)) continue;
            const bool isShort = length < most && !isYearPart && length < run.end - run.start;
            Reading next = before;
            next.keys += (isFirst ? U"" : isBehindColon(part.input) ? U":" : U" ") + typed;
            next.place = mask_.nextInput(part.runStart + part.runLength);
            next.isFull &= !isShort;
            next.isPlain &= !isShort || isFirst;
            Run now = run;
            now.isFull &= !isShort;
            (isOfDate(mask_, before.place) ? now.hasDate : now.hasTime) = true;
            const size_t found = all_.size();
            readParts(next, at + length, now);
            const auto isClear = [&](const Reading& each) { return !isOfDate(mask_, each.place) && each.isFull; };
            if (isYear(typed) && std::any_of(all_.begin() + static_cast<ptrdiff_t>(found), all_.end(), isClear))
                return;   // 2012 isn't 12 o'clock in 2020
        }
    }

    const Mask& mask_;
    const Letters& keys_;
    std::vector<Reading>& all_;
};

}   // namespace

std::vector<Reading> readingsOf(const Mask& mask, const Letters& keys) {
    std::vector<Reading> all;
    Reader(mask, keys, all);
    const auto prefer = [&](auto isBetter) {
        if (std::ranges::any_of(all, isBetter))
            std::erase_if(all, [&](const Reading& each) { return !isBetter(each); });
    };
    prefer([](const Reading& each) { return !each.hasMore; });
    prefer([](const Reading& each) { return each.isFull; });
    prefer([&](const Reading& each) { return !isOfDate(mask, each.place); });   // 2026-12-03 in 261203
    return all;
}

}   // namespace masks
