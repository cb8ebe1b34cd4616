// Numbers that people have written; reading.h has the grammar.

#include <algorithm>

#include "controls/masks/reading.h"
#include "controls/masks/typing.h"
#include "platform/text.h"

namespace masks {

namespace {

constexpr std::u32string_view all_digits = U"0123456789";

// What stands beside the digits without signs, brackets and blanks.
Letters wordIn(std::u32string_view around) {
    Letters word;
    for (const char32_t letter : around) {
        const bool isPointOfWord = letter == '.' && !word.empty();   // Fr. 12.50
        if (!isPointOfWord && !isPlusOrMinus(letter) && !isGap(letter) && Letters(U"()°").find(letter) == Letters::npos)
            word += platform::upperCode(letter);
    }
    return word;
}

// The mask's own unit, or as much of it as was typed so far. Another mask takes a currency.
bool isUnit(const Mask& mask, const Letters& word) {
    const Shown empty = show(mask, nullptr);
    const size_t end = empty.text.find_last_of(Letters(all_digits) + region().decimal) + 1;
    const Letters before = wordIn(empty.text.substr(0, empty.caret)), after = wordIn(empty.text.substr(end));
    if (!before.empty() || !after.empty()) return before.starts_with(word) || after.starts_with(word);
    const Letters currencies = U" $ € £ ¥ EUR USD GBP CHF FR SFR SEK NOK DKK KR PLN ZŁ CZK KČ HUF FT ";
    return word == wordIn(region().currency) || currencies.find(U' ' + word + U' ') != Letters::npos;
}

// One sign at most, and brackets in pairs. Cents may be a line, as in 12.-
bool isKnownAround(const Mask& mask, std::u32string_view before, std::u32string_view after) {
    if (!after.empty() && isPoint(after[0])) after.remove_prefix(after.substr(1).starts_with('-') ? 2 : 1);
    const Letters all = Letters(before) + Letters(after), word = wordIn(before) + wordIn(after);
    return std::ranges::count_if(all, isPlusOrMinus) <= 1 &&
           std::ranges::count(before, U'(') == std::ranges::count(after, U')') && before.find(U')') == before.npos &&
           after.find(U'(') == after.npos && (word.empty() || isUnit(mask, word));
}

// Plain digits, or groups of three with the same sign between them: that of the country, or no point anywhere.
bool areGrouped(std::u32string_view digits) {
    const size_t first = digits.find_first_not_of(all_digits);
    if (first == digits.npos) return true;
    const bool isPointHere = isPoint(digits[first]) && digits[first] != region().thousands;
    if (!first || first > 3 || digits[0] == '0' || (digits.size() - first) % 4 || isPointHere) return false;
    for (size_t at = first; at < digits.size(); ++at)
        if ((at - first) % 4 ? !isDigit(digits[at]) : digits[at] != digits[first]) return false;
    return true;
}

}   // namespace

std::optional<std::string> numberIn(const Mask& mask, const Letters& written) {
    if (withoutZerosLeft(mask, written) == written) return numberOf(mask, written);   // 0,005 under 0,000 is 5
    const WrittenNumber number = writtenNumber(mask, written);
    if (!number.isOne) return {};
    Letters whole(number.digits), part;
    std::erase_if(
        whole, [&](char32_t letter) { return !isDigit(letter) && !isPoint(letter) && mask.hasWithinDigits(letter); });

    // The last sign is the point, of whichever country, unless it can stand between thousands here: 8826,500 is neither, and 9,7770
    // needs a mask with four decimals.
    const size_t point = whole.find_last_of(Letters{'.', ',', region().decimal});
    const bool mayBeBetween = point < whole.size() && whole[point] == region().thousands && whole.size() - point > 3;
    if (point < whole.size() && !(mayBeBetween && areGrouped(whole))) {
        const char32_t sign = whole[point];
        part = region().decimal + whole.substr(point + 1);
        whole.resize(point);
        const bool isClear =
            whole.find_first_not_of('0') == whole.npos || (part.size() > 4 && part.size() <= mask.decimalPlaces() + 1);
        if ((mayBeBetween && !isClear) || whole.find(sign) != whole.npos) return {};
    }
    if (!areGrouped(whole)) return {};
    std::erase_if(whole, [](char32_t letter) { return !isDigit(letter); });
    return bytesOf((number.isNegative ? U"-" : U"") + (whole.empty() ? U"0" : whole) + part);
}

bool hasSignBehind(const Letters& keys) {
    return keys.find_first_of(U"+-\u2212", keys.find_last_of(all_digits) + 1) != keys.npos;
}

std::optional<std::string> readLongNumber(const Mask& mask, const Letters& written) {
    const auto areSigns = [](char32_t one, char32_t next) { return isPlusOrMinus(one) && isPlusOrMinus(next); };
    const Letters before = written.substr(0, written.find_first_of(all_digits));   // the plus of a mask, too
    if (std::ranges::adjacent_find(before, areSigns) != before.end()) return {};
    const WrittenNumber around = writtenNumber(mask, written);
    return isKnownAround(mask, around.before, around.after) ? numberIn(mask, written) : std::nullopt;
}

std::optional<Entry> readNumber(const Mask& mask, const Letters& written) {
    const std::optional<std::string> number = readLongNumber(mask, written);
    if (!number) return {};
    const Letters digits = lettersOf(*number).substr(number->starts_with('-'));
    const size_t point = std::min(digits.find(region().decimal), digits.size()), room = mask.integerRoom();
    const size_t zeros = hasEachPlace(mask) ? 0 : std::min(digits.find_first_not_of('0'), point);
    const size_t seen = point + 1 + mask.decimalPlaces();
    if (point - zeros > room || digits.find_first_of(U"123456789", seen) != digits.npos) return {};

    Entry entry{.text = withoutZerosLeft(mask, lettersOf(*number))};
    entry.caret =
        std::min(entry.text.find(region().decimal, show(mask, nullptr).caret), entry.text.find_last_of(all_digits) + 1);
    if (point + 1 < digits.size())
        entry.caret = std::min(entry.caret + std::min(digits.size(), seen) - point, entry.text.size());
    entry.isFull = point < digits.size() ? !isPoint(writtenNumber(mask, written).digits[0])
                                         : point == room && !mask.decimalPlaces();
    return entry;
}

}   // namespace masks
