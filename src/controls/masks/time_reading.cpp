// Dates and times that people have written; reading.h has the grammar.
//
// A text is cut into words, which are digits or letters, and these into the parts of a date and a time. There may be several ways to do that. What
// each gives is then typed into the mask, part by part, and is a value when there is such a day and such a time.

#include <algorithm>
#include <map>
#include <span>
#include <utility>

#include "controls/masks/reading.h"
#include "controls/masks/typing.h"
#include "foundation/formats/locale_settings.h"

namespace masks {

namespace {

struct Word {
    Letters signs, text;   // the signs before it
    bool isNumber() const { return isDigit(text[0]); }
};
using Words = std::span<const Word>;

using Found = std::map<Input, Letters>;   // the parts, in one way to read it

bool hasOnly(const Letters& signs, std::u32string_view known) {
    return signs.find_first_not_of(known) == signs.npos;
}

class Reader {
public:
    Reader(const Mask& mask, const Letters& old) : mask_(mask), old_(old) {
        for (const Place& place : mask.places()) {
            const Input part = place.input == Input::monthName ? Input::month : place.input;
            if (isOfDate(part) && (order_.empty() || order_.back() != part)) order_.push_back(part);
            if (part == Input::literal && !order_.empty() && order_.size() < 3) signs_ += place.literal;
        }
    }

    std::optional<Entry> read(const Letters& written) const {
        const std::vector<Word> words = wordsOf(written);
        if (words.empty() || !hasOnly(words[0].signs, U" ")) return {};
        const std::optional<Entry> entry = readWords(words);
        const bool mayBeWeekday = !entry && isWeekday(words);   // mar. is March or a Tuesday
        return mayBeWeekday ? readWords(Words(words).subspan(1)) : entry;
    }

private:
    // What the mask itself shows, such as "um", is a blank here, and so is what stands behind an hour.
    std::vector<Word> wordsOf(Letters written) const {
        Letters own = mask_.has(Input::hour) ? U" H UHR " : U" ";
        for (const Place& place : mask_.places()) own += isLetter(place.literal) ? place.literal : ' ';
        own = upperCase(own) + U' ';
        written.resize(written.find_last_not_of(U" .,:") + 1);
        if (written.size() > 11 && written[7] == '-' && written[10] == 'T') written[10] = ' ';   // 2026-04-05T09:30
        std::vector<Word> words;
        Letters signs;
        for (size_t at = 0, end = 0; at < written.size(); at = end) {
            const auto kindAt = [&](size_t place) { return isDigit(written[place]) ? 2 : isLetter(written[place]); };
            const int32_t kind = kindAt(at);
            for (end = at + 1; kind && end < written.size() && kindAt(end) == kind;) ++end;
            const Letters text = upperCase(written.substr(at, end - at));
            if (kind && own.find(U' ' + text + U' ') == own.npos)
                words.push_back({std::exchange(signs, {}), text});
            else
                signs += kind || isGap(text[0]) ? ' ' : text[0];
        }
        return hasOnly(signs, U" ") ? words : std::vector<Word>();
    }

    bool isWeekday(Words words) const {   // before a date, in English, German or French
        constexpr std::u32string_view all =
            U" MONDAY TUESDAY WEDNESDAY THURSDAY FRIDAY SATURDAY SUNDAY MONTAG DIENSTAG MITTWOCH DONNERSTAG "
            U"FREITAG SAMSTAG SONNTAG LUNDI MARDI MERCREDI JEUDI VENDREDI SAMEDI DIMANCHE";
        const Letters& name = words[0].text;
        return mask_.has(Input::day) && words.size() > 1 && !words[1].signs.empty() && name.size() > 1 &&
               all.find(U' ' + name) != all.npos;
    }

    std::optional<Entry> readWords(Words words) const {
        constexpr size_t longest_date = 8;
        const bool isRun = !order_.empty() && mask_.has(Input::hour) && words[0].text.size() > longest_date;
        for (size_t ofDate = longest_date; isRun && ofDate >= 6; ofDate -= 2) {   // 050420260930 or 0504260930
            std::vector<Word> parted(words.begin(), words.end());
            parted[0].text.resize(ofDate);
            parted.insert(parted.begin() + 1, {U" ", words[0].text.substr(ofDate)});
            if (const std::optional<Entry> entry = readWords(parted)) return entry;
        }
        for (size_t ofDate = order_.empty() ? 0 : words.size();; --ofDate) {   // a time may stand behind it
            Found time;
            std::vector<Entry> all;
            if (ofDate == words.size() || readTime(words.subspan(ofDate), time))
                for (const Found& found : readDate(words.first(ofDate), time))
                    if (const std::optional<Entry> entry = entryOf(found);
                        entry && std::ranges::find(all, entry->text, &Entry::text) == all.end())
                        all.push_back(*entry);
            if (all.size() == 1) return all[0];
            if (ofDate <= 1) return {};
        }
    }

    std::optional<Entry> entryOf(const Found& found) const {
        Letters text = old_.empty() ? show(mask_, nullptr).text : old_;
        size_t caret = 0;
        bool isFull = true;
        const auto& places = mask_.places();
        for (size_t at = mask_.nextInput(0); at < places.size(); at = mask_.nextInput(at + places[at].runLength)) {
            const Place& place = places[at];
            const auto part = found.find(place.input == Input::monthName ? Input::month : place.input);
            const bool isFound = part != found.end();
            isFull &= isFound;
            if (!isFound && !found.contains(Input::halfDay)) continue;   // 7 pm has no minutes
            Letters digits = isFound && place.input != Input::halfDay ? wholePart(place, part->second)
                             : isFound                                ? part->second
                                                                      : Letters(place.runLength, '0');
            if (digits.size() > place.runLength) return {};
            digits.resize(place.runLength, ' ');
            text.replace(at, place.runLength, digits);
            // Behind a part to which no digit can be added the next one follows.
            const int32_t highest = highestOf(place.input);
            const bool isDone = isFound && (part->second.size() >= place.runLength ||
                                            (highest && numberIn(part->second) * 10 > highest));
            const size_t end = at + place.runLength, next = mask_.nextInput(end);
            caret = isDone && next < places.size() ? next : end;
        }
        const std::optional<SH_TIME> value = timeOf(mask_, text);
        if (!value) return {};
        const bool hasMore = std::ranges::any_of(found, [&](const auto& part) {
            const bool isNamed = part.first == Input::month && mask_.has(Input::monthName);
            return !mask_.has(part.first) && !isNamed && numberIn(part.second);
        });
        return Entry{show(mask_, &*value).text, caret, isFull, hasMore};
    }

    // ---- the time

    bool readTime(Words words, Found& found) const {
        // 7.16.1931 has none, whatever the mask shows of it.
        if (!order_.empty() && (!mask_.has(Input::hour) || words[0].signs.find_first_of(U" ,") == Letters::npos))
            return false;
        Letters half;
        for (; words.size() > 1 && !words.back().isNumber(); words = words.first(words.size() - 1))
            half = words.back().text + half;   // p.m.
        std::vector<Word> parts(words.begin(), words.end());
        if (Letters all = words[0].text; words.size() == 1 && all.size() > 2) {   // 930, 0930 or 093015
            constexpr size_t fraction = 6;
            if (all.size() % 2 && all.size() < fraction) all.insert(0, 1, '0');
            if (all.size() > 4 && !mask_.has(Input::second)) return false;
            parts.clear();
            for (size_t at = 0; at < all.size(); at = at < fraction ? at + 2 : all.size())
                parts.push_back({U":", all.substr(at, at < fraction ? 2 : all.npos)});
        }
        constexpr Input inputs[] = {Input::hour, Input::minute, Input::second, Input::fraction};
        if (parts.size() > std::size(inputs)) return false;
        for (size_t i = 0; i < parts.size(); ++i) {
            const auto& [signs, digits] = parts[i];
            const int32_t highest = highestOf(inputs[i]);
            if (!parts[i].isNumber() || (i && !hasOnly(signs, U" :.,"))) return false;
            if (highest && (digits.size() > 2 || numberIn(digits) > highest)) return false;
            const bool isShort = digits.size() == 1 && inputs[i] != Input::fraction;
            if (i && isShort && signs.find(':') == signs.npos) return false;   // 9.5 may be half past nine
            if (i == 2 && signs != parts[1].signs) return false;               // 1:23.45, and 9:30 10:30
            found[inputs[i]] = digits;
        }
        return readHalf(half, found);
    }

    // A letter is one only where the mask has halves. Who writes none means one of 24 hours, but that of an old value stays where it can.
    bool readHalf(const Letters& half, Found& found) const {
        const auto isHalf = [&](const Letters& own, std::u32string_view usual) {
            return !half.empty() && (usual.starts_with(half) || upperCase(own).starts_with(half));
        };
        const bool isMorning = isHalf(region().morning, U"AM"), isAfternoon = isHalf(region().afternoon, U"PM");
        if (!half.empty() && (isMorning == isAfternoon || (half.size() == 1 && !mask_.hasHalfDay()))) return false;
        int32_t hour = numberIn(found[Input::hour]);
        if (isAfternoon && !hour) return false;
        if (!half.empty() && hour <= 12) hour = hour % 12 + 12 * isAfternoon;
        if (mask_.hasHalfDay() && (old_.empty() || !half.empty() || !hour || hour > 12))
            found[Input::halfDay] = hour < 12 ? region().morning : region().afternoon;
        found[Input::hour] = lettersOf(std::to_string(mask_.hasHalfDay() ? (hour + 11) % 12 + 1 : hour));
        return true;
    }

    // ---- the date

    std::vector<Found> readDate(Words words, const Found& time) const {
        if (words.empty()) return {time};
        std::vector<Word> numbers(words.begin(), words.end());
        Found first = time;
        if (const auto name = std::ranges::find_if_not(numbers, &Word::isNumber); name != numbers.end()) {
            const int32_t month = monthIn(numbers, name);
            if (!month) return {};
            first[Input::month] = lettersOf(std::to_string(month));
            numbers.erase(name);
        }
        const auto isKnown = [](const Word& each) { return each.isNumber() && hasOnly(each.signs, U" .,/-"); };
        if (numbers.empty() || !std::ranges::all_of(numbers, isKnown)) return {};
        // 12/26 10 has no year, or no time.
        const bool mayBeHour =
            mask_.has(Input::hour) && numbers.back().signs == U" " && numbers.back().text.size() == 2;
        if (mayBeHour && numbers.size() > 2 && numbers[1].signs != U" ") return {};
        std::vector<Found> all;
        for (std::vector<Input> order : ordersFor(numbers, words.size() == 3)) {
            if (first.contains(Input::month) && !std::erase(order, Input::month)) continue;
            readParts(order, numbers, 0, first, all);
        }
        return all;
    }

    // 1 to 12; 0: none, or two, such as JU. Where the mask shows names, the first letters do, but in 02o2026 one is a slip.
    int32_t monthIn(const std::vector<Word>& words, std::vector<Word>::const_iterator name) const {
        constexpr size_t shortest = 3;
        const bool isApart =
            (name == words.begin() || !name->signs.empty()) && (name + 1 == words.end() || !name[1].signs.empty());
        if (name->text.size() < shortest && !(mask_.has(Input::monthName) && isApart)) return 0;
        int32_t month = 0;
        for (const formats::MonthName& each : formats::localeSettings().parsedMonths) {
            if (!lettersOf(each.name).starts_with(name->text)) continue;
            if (month && month != each.month) return 0;
            month = each.month;
        }
        return month;
    }

    // That of the mask. But behind a year of four digits stands the month, and before one, where the mask doesn't tell, what the country has there.
    // Where yyyy-mm-dd is asked for, signs tell, too: 31.12.26 isn't a day of 2031 in Germany, but 05 04 26 may be one of two.
    std::vector<std::vector<Input>> ordersFor(const std::vector<Word>& numbers, bool hasAll) const {
        std::vector<std::vector<Input>> orders{order_};
        const bool isPlain = hasAll && numbers[0].text.size() == 4 && numbers.back().signs == U"-";   // 1683-11-02
        if (isPlain || isYear(numbers[0].text)) {
            std::ranges::sort(orders.emplace_back(order_));
            return orders;
        }
        const bool isYearFirst = order_[0] == Input::year;
        if (mask_.has(Input::dayOfYear) || (!isYearFirst && order_.size() == 3)) return orders;
        const Mask usual("[date]", mask_date);
        const Reader country(usual, old_);
        const auto hasSignsOf = [&](const Reader& other) {
            return numbers.back().signs.find_first_of(other.signs_) != Letters::npos;
        };
        const bool isToldBySigns = hasAll && isYearFirst, isOwn = !isToldBySigns || hasSignsOf(*this);
        const bool isOfCountry = isToldBySigns && hasSignsOf(country);
        if (isOfCountry && !isOwn) orders.clear();
        if (isOfCountry || !isOwn || isYear(numbers.back().text)) orders.push_back(country.order_);
        return orders;
    }

    static bool isYear(const Letters& digits) {   // and no day and month
        return digits.size() == 4 && (digits.starts_with(U"19") || digits.starts_with(U"20"));
    }

    // Digits end where a sign stands, and perhaps a part before. Of an old value the last parts may stay.
    void readParts(std::span<const Input> order, Words words, size_t at, const Found& now,
                   std::vector<Found>& all) const {
        const bool mayEnd = order.empty() || (!old_.empty() && !now.contains(Input::hour));
        if (words.empty() && mayEnd) all.push_back(now);
        if (words.empty() || order.empty()) return;
        const Letters& digits = words[0].text;
        const bool ofYear = order[0] == Input::year;
        const size_t most = ofYear ? 4 : order[0] == Input::dayOfYear ? 3 : 2;
        const int32_t highest = highestOf(order[0]);
        for (size_t size = ofYear ? 2 : 1; size <= most && at + size <= digits.size(); size += ofYear ? 2 : 1) {
            const Letters part = digits.substr(at, size);
            const bool isLikelyYear = part == U"9999" || (part >= U"1000" && part < U"2300");   // 730202 lacks a digit
            if (size < 4 ? isYear(digits) : size < digits.size() && !isLikelyYear) continue;
            if (part == U"0" || (highest && numberIn(part) > highest)) continue;
            if (!ofYear && size < most && size < digits.size()) continue;   // 2412 may be 24 December
            Found next = now;
            next[order[0]] = part;
            const bool isEnd = at + size == digits.size();
            readParts(order.subspan(1), words.subspan(isEnd), isEnd ? 0 : at + size, next, all);
        }
    }

    const Mask& mask_;
    const Letters& old_;
    std::vector<Input> order_;   // of its date
    Letters signs_;              // between the parts of that
};

}   // namespace

Mask withAllParts(const Mask& shown) {
    const auto monthOf = [](const Mask& mask) {
        return std::min(mask.placeOf(Input::month), mask.placeOf(Input::monthName));
    };
    const bool tellsOrder = shown.has(Input::day) && monthOf(shown) < shown.places().size();   // 12.2026 doesn't
    const Mask date = tellsOrder ? shown : Mask("[date]", mask_date);
    const size_t year = date.placeOf(Input::year), month = monthOf(date), day = date.placeOf(Input::day);
    std::string all = day < month ? "dd/mm/yyyy" : "mm/dd/yyyy";
    if (year < std::min(month, day)) {
        const char32_t sign =
            date.places()[year + date.places()[year].runLength].literal;   // which tells the order, too
        all = sign == '-' ? "yyyy-mm-dd" : sign == '.' ? "yyyy.mm.dd" : "yyyy/mm/dd";
    }
    if (shown.type() == mask_time) all = "";
    if (shown.type() != mask_date) all += shown.hasHalfDay() ? " hh:mm:ss:ffffff AM/PM" : " hh:mm:ss:ffffff";
    return {all.c_str(), shown.type()};
}

std::optional<Entry> readTime(const Mask& mask, const Letters& written, const Letters& old) {
    const Letters empty = show(mask, nullptr).text;   // also when it is typed, or copied
    const bool isNothing = isBlank(mask, written) && written.find('0') != written.npos;
    if (isNothing && (mask.type() != mask_time || written == empty)) return Entry{.text = empty};
    return Reader(mask, old).read(written);
}

}   // namespace masks
