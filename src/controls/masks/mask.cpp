#include "controls/masks/mask.h"

#include <strings.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "controls/masks/regional_masks.h"
#include "controls/masks/values.h"
#include "foundation/formats/display_format.h"

using masks::Input;

// The first row with the character and its type counts.
constexpr KZE_MASK_CHAR KZE_MASK_CHARS[] = {
    {Input::number, '#', mask_number},
    {Input::number, '#', mask_decimal},
    {Input::digit, '#', mask_string},
    {Input::digit, '0', mask_string},
    {Input::number, '0', mask_number},
    {Input::number, '0', mask_decimal},
    {Input::letterOrDigit, 'A', mask_string},
    {Input::any, 'X', mask_any_type},
    {Input::upper, '!', mask_string},
    {Input::lower, '^', mask_string},
    {Input::year, 'Y', mask_date},
    {Input::year, 'Y', mask_datetime},
    {Input::month, 'M', mask_date},
    {Input::month, 'M', mask_datetime},
    {Input::minute, 'M', mask_time},
    {Input::day, 'D', mask_date},
    {Input::day, 'D', mask_datetime},
    {Input::dayOfYear, 'J', mask_date},
    {Input::dayOfYear, 'J', mask_datetime},
    {Input::hour, 'H', mask_datetime},
    {Input::hour, 'H', mask_time},
    {Input::second, 'S', mask_datetime},
    {Input::second, 'S', mask_time},
    {Input::fraction, 'F', mask_time},
    {Input::fraction, 'F', mask_datetime},
    {Input::upper, '!', mask_any_type},
    {Input::lower, '^', mask_any_type},
};

static char32_t upperLetter(char32_t letter) {   // masks are written with A to Z
    return letter >= 'a' && letter <= 'z' ? letter - 'a' + 'A' : letter;
}

const KZE_MASK_CHAR* KZE_FindMaskChar(uint32_t character, int32_t type) {
    for (const KZE_MASK_CHAR& row : KZE_MASK_CHARS)
        if (static_cast<uint8_t>(row.character) == upperLetter(character) &&
            (row.type == type || row.type == mask_any_type))
            return &row;
    return nullptr;
}

namespace masks {

namespace {

constexpr size_t longest = 255;   // bytes of a mask
constexpr size_t half_day_length = 5;

bool isHalfDay(const Letters& text, size_t at) {
    return text.compare(at, half_day_length, U"AM/PM") == 0 || text.compare(at, half_day_length, U"am/pm") == 0;
}

size_t runAt(const Letters& text, size_t at) {
    size_t end = at + 1;
    while (end < text.size() && upperLetter(text[end]) == upperLetter(text[at])) ++end;
    return end - at;
}

bool isDigitPlace(char32_t letter) {
    return letter == '#' || letter == '0';
}

Letters usualMask(int32_t type) {
    switch (type) {
    case mask_number:
    case mask_decimal: return U"#,#.00";
    case mask_date: return dateMask().value_or(U"MM/DD/YY");
    case mask_time: return U"HH:MM:SS:FFF";
    case mask_datetime: return usualMask(mask_date) + U" " + usualMask(mask_time);
    default: return {};   // free text
    }
}

// In the mask of a number: the letter only stands there, and is no place, point or percent sign.
constexpr char32_t stands_there = 0x40000000, of_currency = 0x60000000;

Letters shownLetters(Letters letters) {
    for (char32_t& letter : letters) letter &= ~of_currency;
    return letters;
}

bool isOfCurrency(char32_t letter) {
    return letter >= of_currency;
}

bool standsCurrencyAt(const Letters& text, size_t at) {
    const Letters& currency = region().currency;
    return !currency.empty() && text.compare(at, currency.size(), currency) == 0;
}

bool hasQuotes(const Letters& text) {   // a single one is an apostrophe
    const size_t first = text.find_first_of(U"'\"");
    return first < text.size() && text.find(text[first], first + 1) != text.npos;
}

// Marks what "~" stands before, a point that is beside no digit, as in "Fr. 0.00", and what has quotes in a format such as #,##0 'kg'. What is below
// zero has a minus there, whatever the format has for it behind a semicolon. Nothing: "~" stands before all digits.
std::optional<Letters> numberMask(const Letters& text, bool isFormat) {
    Letters mask;
    char32_t quote = 0;
    const auto isDigitAt = [&](size_t at) { return at < text.size() && isDigitPlace(text[at]); };
    for (size_t at = 0; at < text.size(); ++at) {
        const char32_t letter = text[at];
        if (letter == quote) {
            quote = 0;
        } else if (quote) {
            mask += letter | stands_there;
        } else if (isFormat && (letter == '\'' || letter == '"')) {
            quote = letter;
        } else if (isFormat && letter == ';') {
            break;
        } else if (standsCurrencyAt(text, at)) {
            for (const char32_t each : region().currency) mask += each | of_currency;
            at += region().currency.size() - 1;
        } else if (letter == '~') {
            if (mask.find_first_of(U"#0") == mask.npos) return {};
            if (++at < text.size()) mask += text[at] | stands_there;
        } else {
            const bool isBesideDigits = isDigitAt(at + 1) || (at > 0 && isDigitAt(at - 1));
            mask += letter == '.' && !isBesideDigits ? letter | stands_there : letter;
        }
    }
    return mask;
}

}   // namespace

Mask::Mask(const char* text, int32_t type) : type_(type) {
    if (!text) text = "";
    const Letters asked = lettersOf(text);
    const auto use = [this](const std::optional<Letters>& mask) {
        if (!mask || mask->empty() || bytesOf(*mask).size() > longest) return false;
        text_ = *mask;
        hasLiterals_ = false;
        if (isNumber()) return isValidNumber();
        findPlaces();
        return !isTime() || isValidTime();
    };
    isOwn_ = useKeyword(text) || (isNumber() ? use(numberMask(asked, false)) || use(numberMask(asked, true))
                                             : !hasQuotes(asked) && use(asked));
    if (!isOwn_ && isTime()) isOwn_ = hasShortParts_ = use(maskOfPicture(asked, type));
    if (!isOwn_) {
        text_ = usualMask(type);
        hasLiterals_ = false;
    }
    if (isText()) hasLiterals_ = text_.find_first_not_of(U"!#0AX^ax") != text_.npos;
    if (isNumber())
        countDecimals();
    else
        findPlaces();
}

Letters Mask::text() const {
    return shownLetters(text_);
}

// The mask that the settings make counts as it is.
bool Mask::useKeyword(const char* text) {
    const auto use = [this](const std::optional<Letters>& mask) {
        if (mask) text_ = *mask;
        return mask.has_value();
    };
    if (strcasecmp(text, "[date]") == 0) return use(dateMask());
    if (strcasecmp(text, "[time]") == 0) return use(timeMask());
    if (strcasecmp(text, "[date] [time]") == 0 || strcasecmp(text, "[date][time]") == 0) {
        const std::optional<Letters> date = dateMask(), time = timeMask();
        if (!date || !time || date->size() + 1 + time->size() > longest) return false;
        return use(*date + U" " + *time);
    }

    constexpr std::string_view currency = "[currency";
    constexpr int32_t most_digits = 16;
    const char* const open = std::strchr(text, '(');
    if (std::strncmp(text, currency.data(), currency.size()) != 0 || !open || !std::strchr(open, ')')) return false;
    const int32_t digits = std::atoi(open + 1);
    if (digits < 0 || digits > most_digits) return false;
    isCurrency_ = true;
    return use(numberMask(currencyMask(digits), false));
}

bool Mask::isValidNumber() {
    constexpr size_t none = Letters::npos;
    hasLiterals_ = std::ranges::any_of(
        text_, [](char32_t letter) { return Letters(U"#0%,.").find(letter) == none && !isOfCurrency(letter); });
    const size_t first = text_.find_first_of(U"#0"), last = text_.find_last_of(U"#0");
    const size_t point = text_.find('.'), percent = text_.find('%');
    if (text_.find_first_of(U"\"'") != none || text_.find(',') < first) return false;
    if (point != none && text_.find(',', point) != none) return false;
    if (percent != none && (first == none || percent < last || text_.find('%', percent + 1) != none)) return false;
    if (first == none) return true;
    char compiled[longest + 1], shown[longest + 1];
    if (shformatCmplNumericMask(compiled, displayFormat().c_str(), sizeof compiled) != 0) return false;
    if (text_.find_first_of(U";Ee") == text_.npos) return true;
    // What String writes with 0.00;[RED]0.00 has lost its sign, and with 0.00E+00 the exponent would be digits.
    if (shformatCmplNumericMask(compiled, bytesOf(shownLetters(text_)).c_str(), sizeof compiled) != 0) return true;
    shformatDouble(shown, longest, compiled, -20, format_by_value);
    return doubleOf(numberOf(*this, lettersOf(shown))) == (percent != none ? -2000 : -20);
}

// Each part once, and none without those that give it a meaning.
bool Mask::isValidTime() const {
    std::vector<Input> parts;
    const auto has = [&](Input part) { return std::ranges::find(parts, part) != parts.end(); };
    for (size_t at = nextInput(0); at < places_.size(); at = nextInput(at + places_[at].runLength)) {
        const size_t length = places_[at].runLength;
        const Input part = places_[at].input;
        bool fits = length == 2;
        switch (part) {
        case Input::dayOfYear: fits = length == 3; break;
        case Input::monthName: fits = length == 3 && !has(Input::month); break;
        case Input::month: fits = !has(Input::monthName); break;
        case Input::year: fits = length == 2 || length == 4; break;
        case Input::minute: fits &= has(Input::hour); break;
        case Input::second: fits = has(Input::minute); break;
        case Input::fraction: fits = length <= 6 && has(Input::second); break;
        case Input::day:
        case Input::hour: break;
        case Input::halfDay: fits = true; break;
        default: continue;
        }
        if (!fits || has(part)) return false;
        parts.push_back(part);
    }
    const bool hasDay = has(Input::day), hasMonth = has(Input::month) || has(Input::monthName);
    const bool hasDayOfYear = has(Input::dayOfYear);
    if (hasDayOfYear && (hasDay || hasMonth)) return false;
    if (type_ == mask_time) return has(Input::hour);
    if (type_ == mask_date) return has(Input::year) || (hasDay && hasMonth);
    return has(Input::year) ? !hasDay || hasMonth : !hasDay && !hasMonth && !hasDayOfYear && has(Input::hour);
}

void Mask::findPlaces() {
    places_.clear();
    const auto add = [this](Input input, char32_t literal, size_t length) {
        for (size_t start = places_.size(), i = 0; i < length; ++i) places_.push_back({input, literal, start, length});
    };
    bool isAfterHour = false;
    for (size_t at = 0; at < text_.size();) {
        if (text_[at] == '~') {
            if (at + 1 < text_.size()) add(Input::literal, text_[at + 1], 1);
            at += 2;
            continue;
        }
        if ((type_ == mask_time || type_ == mask_datetime) && isHalfDay(text_, at)) {
            add(Input::halfDay, 0, std::max(region().morning.size(), region().afternoon.size()));
            at += half_day_length;
            continue;
        }
        const KZE_MASK_CHAR* row = KZE_FindMaskChar(text_[at], type_);
        if (!row) {
            add(Input::literal, text_[at++], 1);
            continue;
        }
        const size_t length = runAt(text_, at);
        Input input = row->input;
        if (input == Input::month && std::exchange(isAfterHour, false)) input = Input::minute;
        if (input == Input::month && length != 2) input = Input::monthName;
        isAfterHour |= input == Input::hour;
        add(input, 0, length);
        at += length;
    }
}

size_t Mask::placeOf(Input input) const {
    return static_cast<size_t>(std::ranges::find(places_, input, &Place::input) - places_.begin());
}

size_t Mask::nextInput(size_t place) const {
    while (place < places_.size() && places_[place].input == Input::literal) ++place;
    return place;
}

size_t Mask::length() const {
    return isNumber() ? text_.size() : places_.size();
}

// ---- numbers ----------------------------------------------------------------------------------------------------------

std::string Mask::displayFormat() const {
    Letters format;
    for (size_t at = 0; at < text_.size(); ++at) {
        const char32_t letter = text_[at] & ~of_currency;
        if (isCurrency_ && isOfCurrency(text_[at])) continue;   // which stands before the minus
        if (const size_t end = text_.find(']', at); text_[at] == '[' && end != text_.npos) {   // a colour
            format += text_.substr(at, end - at + 1);
            at = end;
            continue;
        }
        // Words would make the number a pattern, which is filled with zeros.
        const bool isQuoted = text_[at] > 127 || (letter | 0x20) - 'a' < 26u || letter == '"' || letter == '\\';
        if (isQuoted) format += '\\';
        format += letter;
    }
    return bytesOf(format);
}

void Mask::countDecimals() {
    isPercent_ = text_.find('%') != text_.npos;
    size_t at = std::min(text_.find('.'), text_.size());
    while (at + 1 < text_.size() && isDigitPlace(text_[at + 1])) ++at, ++decimalPlaces_;
}

Letters Mask::integerPart() const {
    const size_t first = text_.find_first_of(U"#0"), point = std::min(text_.find('.'), text_.size());
    if (first >= point) return {};
    return text_.substr(first, (point < text_.size() ? point : text_.find_last_of(U"#0") + 1) - first);
}

size_t Mask::integerRoom() const {
    const Letters part = integerPart();
    const bool hasOwnSigns = part.find_first_not_of(U"#0,") != part.npos;   // ### ##
    return hasOwnSigns ? static_cast<size_t>(std::ranges::count_if(part, isDigitPlace)) : part.size();
}

Letters Mask::literalsBefore() const {
    return shownLetters(text_.substr(0, text_.find_first_of(U"#0.[")));
}

Letters Mask::literalsAfter() const {
    const Letters whole = text_.substr(0, text_.find(';'));
    const size_t last = whole.find_last_of(U"#0%]");
    return last == whole.npos ? Letters() : shownLetters(whole.substr(last + 1));
}

bool Mask::hasWithinDigits(char32_t letter) const {
    const Letters whole = text_.substr(0, text_.find(';'));
    const size_t first = whole.find_first_of(U"#0");
    return first < whole.size() &&
           shownLetters(whole.substr(first, whole.find_last_of(U"#0") - first)).find(letter) != whole.npos;
}

}   // namespace masks
