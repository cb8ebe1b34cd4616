#include "controls/masks/mask.h"

#include <strings.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "controls/masks/regional_masks.h"
#include "controls/masks/values.h"
#include "foundation/formats/display_format.h"
#include "platform/text.h"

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

const KZE_MASK_CHAR* KZE_FindMaskChar(uint32_t character, int32_t type) {
    const uint32_t upper = character >= 'a' && character <= 'z' ? character - 'a' + 'A' : character;
    for (const KZE_MASK_CHAR& row : KZE_MASK_CHARS)
        if (static_cast<uint8_t>(row.character) == upper && (row.type == type || row.type == mask_any_type))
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

char32_t upperLetter(char32_t letter) {   // masks are written with A to Z
    return letter >= 'a' && letter <= 'z' ? letter - 'a' + 'A' : letter;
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
constexpr char32_t stands_there = 0x40000000;

Letters shownLetters(Letters letters) {
    for (char32_t& letter : letters) letter &= ~stands_there;
    return letters;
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
            mask += region().currency;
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
        return isNumber() ? isValidNumber() : isTime() ? isValidTime() : true;
    };
    isOwn_ = useKeyword(text) || (isNumber() ? use(numberMask(asked, false)) || use(numberMask(asked, true))
                                             : !hasQuotes(asked) && use(asked));
    if (!isOwn_ && isTime()) isOwn_ = hasShortParts_ = use(maskOfPicture(asked, type));
    if (!isOwn_) {
        text_ = usualMask(type);
        hasLiterals_ = hasHalfDay_ = false;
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

// The mask that the settings make counts as it is. Whether it is valid only decides about AM and PM.
bool Mask::useKeyword(const char* text) {
    const auto use = [this](std::optional<Letters> mask) {
        if (!mask) return false;
        text_ = std::move(*mask);
        isValidTime();
        return true;
    };
    if (strcasecmp(text, "[date]") == 0) return use(dateMask());
    if (strcasecmp(text, "[time]") == 0) return use(timeMask());
    if (strcasecmp(text, "[date] [time]") == 0 || strcasecmp(text, "[date][time]") == 0) {
        const std::optional<Letters> date = dateMask(), time = timeMask();
        if (!date || !time || date->size() + 1 + time->size() > longest) return false;
        return use(*date + U" " + *time);
    }

    constexpr std::string_view currency = "[currency";
    constexpr ptrdiff_t longest_number = 20;
    constexpr int32_t most_digits = 16;
    if (std::strncmp(text, currency.data(), currency.size()) != 0) return false;
    const char* open = std::strchr(text, '(');
    const char* close = open ? std::strchr(open, ')') : nullptr;
    if (!close || close - open > longest_number) return false;
    const int32_t digits = std::atoi(open + 1);
    if (digits < 0 || digits > most_digits) return false;
    text_ = currencyMask(digits);
    isCurrency_ = true;
    return true;
}

bool Mask::isValidNumber() {
    bool hasDigits = false, hasPoint = false, hasPercent = false;
    for (size_t at = 0; at < text_.size(); ++at) {
        if (standsCurrencyAt(text_, at)) {
            at += region().currency.size() - 1;
            continue;
        }
        switch (text_[at]) {
        case '#':
        case '0':
            if (hasPercent) return false;
            hasDigits = true;
            break;
        case '%':
            if (!hasDigits || std::exchange(hasPercent, true)) return false;
            break;
        case '"':
        case '\'': return false;
        case ',':
            if (!hasDigits || hasPoint) return false;
            break;
        case '.': hasPoint = true; break;
        default: hasLiterals_ = true;
        }
    }
    if (!hasDigits) return true;
    char compiled[longest + 1], shown[longest + 1];
    if (shformatCmplNumericMask(compiled, displayFormat().c_str(), sizeof compiled) != 0) return false;
    if (text_.find_first_of(U";Ee") == text_.npos) return true;
    // What String writes with 0.00;[RED]0.00 has lost its sign, and with 0.00E+00 the exponent would be digits.
    if (shformatCmplNumericMask(compiled, bytesOf(shownLetters(text_)).c_str(), sizeof compiled) != 0) return true;
    shformatDouble(shown, longest, compiled, -20, format_by_value);
    return doubleOf(numberOf(*this, lettersOf(shown))) == (hasPercent ? -2000 : -20);
}

// Each part once, and none without those that give it a meaning.
bool Mask::isValidTime() {
    const bool hasDate = type_ != mask_time, hasTime = type_ != mask_date;
    bool day = false, dayOfYear = false, month = false, year = false;
    bool hour = false, minute = false, second = false, fraction = false, half = false;
    const auto first = [](bool& seen) { return !std::exchange(seen, true); };
    hasHalfDay_ = false;
    for (size_t at = 0; at < text_.size();) {
        if (text_[at] == '~') {
            at += 2;
            continue;
        }
        if (hasTime && isHalfDay(text_, at)) {
            if (!first(half)) return false;
            at += half_day_length;
            continue;
        }
        const size_t length = runAt(text_, at);
        bool fits = true;
        switch (upperLetter(text_[at])) {
        case 'D': fits = !hasDate || (length == 2 && !dayOfYear && first(day)); break;
        case 'J': fits = !hasDate || (length == 3 && !day && !month && first(dayOfYear)); break;
        case 'M':
            if (hour || !hasDate)
                fits = length == 2 && hour && first(minute);
            else
                fits = (length == 2 || length == 3) && !dayOfYear && first(month);
            break;
        case 'Y': fits = !hasDate || ((length == 2 || length == 4) && first(year)); break;
        case 'H': fits = !hasTime || (length == 2 && first(hour)); break;
        case 'S': fits = !hasTime || (length == 2 && minute && first(second)); break;
        case 'F': fits = !hasTime || (length <= 6 && second && first(fraction)); break;
        default: break;
        }
        if (!fits) return false;
        at += length;
    }
    const bool isDate = year || (day && month && type_ == mask_date);
    const bool isDateless = !day && !month && !dayOfYear;
    if (type_ == mask_date ? !isDate : type_ == mask_time ? !hour : !(isDate ? !day || month : isDateless && hour))
        return false;
    hasHalfDay_ = half;
    return true;
}

void Mask::findPlaces() {
    const auto add = [this](Input input, char32_t literal, size_t length) {
        for (size_t start = places_.size(), i = 0; i < length; ++i)
            places_.push_back({input, literal, false, start, length});
    };
    bool afterHour = false;
    for (size_t at = 0; at < text_.size();) {
        if (text_[at] == '~') {
            if (at + 1 < text_.size()) {
                add(Input::literal, text_[at + 1], 1);
                places_.back().isEscaped = true;
            }
            at += 2;
            continue;
        }
        if ((type_ == mask_time || type_ == mask_datetime) && isHalfDay(text_, at)) {
            if (hasHalfDay_) {
                halfDayPlace_ = places_.size();
                add(Input::halfDay, 0, std::max(region().morning.size(), region().afternoon.size()));
            } else {
                for (size_t i = 0; i < half_day_length; ++i) add(Input::literal, text_[at + i], 1);
            }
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
        if (input == Input::month) input = afterHour ? Input::minute : length == 2 ? Input::month : Input::monthName;
        afterHour |= input == Input::hour;
        add(input, 0, length);
        at += length;
    }
}

bool Mask::has(Input input) const {
    return std::ranges::any_of(places_, [=](const Place& place) { return place.input == input; });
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
    bool inQuotes = false;   // words would make the number a pattern, which is filled with zeros
    const auto quote = [&](bool quotes) {
        if (inQuotes != quotes) format += '"';
        inQuotes = quotes;
    };
    for (size_t at = 0; at < text_.size(); ++at) {
        const char32_t letter = text_[at] & ~stands_there;
        if (standsCurrencyAt(text_, at)) {
            quote(false);
            const Letters& currency = region().currency;
            if (!isCurrency_) format += currency;
            at += currency.size() - 1;
        } else if (letter == '"' || letter == '\\') {
            quote(false);
            format += '\\';
            format += letter;
        } else {
            const bool isKey = text_[at] == '[' && text_.find(']', at) != text_.npos;   // a colour
            quote(text_[at] > 127 || (letter | 0x20) - 'a' < 26u);
            if (isKey) {
                const size_t end = text_.find(']', at);
                format += text_.substr(at, end - at);
                at = end;
            }
            format += text_[at] & ~stands_there;
        }
    }
    quote(false);
    return bytesOf(format);
}

void Mask::countDecimals() {
    isPercent_ = text_.find('%') != text_.npos;
    size_t at = integerLength();
    while (at + 1 < text_.size() && isDigitPlace(text_[at + 1])) ++at, ++decimalPlaces_;
}

size_t Mask::integerLength() const {
    for (size_t at = 0; at < text_.size(); ++at) {
        if (standsCurrencyAt(text_, at))
            at += region().currency.size() - 1;
        else if (text_[at] == '.')
            return at;
    }
    return text_.size();
}

Letters Mask::integerPart() const {
    const size_t first = text_.find_first_of(U"#0"), point = integerLength();
    if (first >= point) return {};
    return text_.substr(first, (point < text_.size() ? point : text_.find_last_of(U"#0") + 1) - first);
}

size_t Mask::integerRoom() const {
    const Letters part = integerPart();
    const bool hasOwnSigns = part.find_first_not_of(U"#0,") != part.npos;   // ### ##
    return hasOwnSigns ? static_cast<size_t>(std::ranges::count_if(part, isDigitPlace)) : part.size();
}

Letters Mask::literalsBefore() const {
    size_t end = 0;
    while (end < text_.size() && !isDigitPlace(text_[end]) && text_[end] != '.' && text_[end] != '[')
        end += standsCurrencyAt(text_, end) ? region().currency.size() : 1;
    return shownLetters(text_.substr(0, end));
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
