// Values become the text that a mask shows, and that text becomes a value again.

#pragma once

#include <optional>

#include "controls/masks/mask.h"
#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"

namespace masks {

inline constexpr SH_TIME no_value{
    .microseconds = 0, .year = no_date, .month = 0, .day = 0, .hour = no_time, .minute = 0, .second = 0};
inline bool isNone(const SH_TIME& value) {
    return value.year == no_date && value.hour == no_time;
}

struct Shown {
    Letters text;
    uint32_t flags = 1;   // format_… of edit_mask.h
    size_t caret = 0;     // the first place for input
};
Shown show(const Mask& mask, const void* value);   // null: no value
// As it is kept at this place for input; nothing when it can't stand there.
std::optional<char32_t> accepted(const Mask& mask, size_t place, char32_t typed);

std::string dataOf(const Mask& mask, std::u32string_view shown);   // what stands at the places for input
bool hasSignsOf(const Mask& mask, std::u32string_view text);       // as it is shown, such as (555) 123-4567
// The same mask; none for a text of which it would lose a part, such as +41 44 042 06 18 under ### ### ## ##.
Mask maskFor(const char* data, const Mask& asked);
bool isPoint(char32_t letter);   // of any country
bool isGap(char32_t letter);     // any blank, or the end of a line or of a cell
struct WrittenNumber {
    std::u32string_view before, digits, after;   // with what stands between them
    bool isNegative = false;                     // by any sign around them
    bool isOne = false;                          // and not several, or none
};
WrittenNumber writtenNumber(const Mask& mask, std::u32string_view text);
// Digits, a minus, and the decimal point as the user writes it; empty for what is no number.
std::string numberOf(const Mask& mask, std::u32string_view shown);
std::string hundredthOf(const std::string& number);                 // of a percentage
std::string valueOf(const Mask& mask, std::u32string_view shown);   // the same, but 0.25 for 25%

// The parts as they stand there, also 02/31; nothing when one of them is no number or name.
std::optional<SH_TIME> partsOf(const Mask& mask, std::u32string_view shown);
std::optional<SH_TIME> timeOf(const Mask& mask, std::u32string_view shown);   // only one that exists
// What a person or a program wrote, in the mask's form or in another usual one; `no_value` when it can't be understood.
SH_TIME parseTime(const Mask& mask, const std::string& text);

// A number as `numberOf` gives it.
double doubleOf(const std::string& number);
SH_DEC decimalOf(const std::string& number);

bool isBlank(const Mask& mask, std::u32string_view shown);   // all zeros, where that is no value

int32_t monthNamed(std::u32string_view name);   // 0 to 11; -1: none
Letters monthName(int32_t month);
int32_t fullYear(const SH_TIME& date);
Letters fullYear(const Letters& twoDigits);
int32_t numberIn(std::u32string_view digits);
constexpr bool isOfDate(Input part) {
    return part >= Input::year && part <= Input::dayOfYear;
}
int32_t highestOf(Input part);                      // of a date or a time; 0: all digits
int32_t partOf(const SH_TIME& value, Input part);   // of a month 1 to 12
void setPart(SH_TIME& value, Input part, int32_t number);
int32_t daysInYear(int32_t year);

}   // namespace masks
