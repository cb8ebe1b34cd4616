// What masks take from the user's settings.

#pragma once

#include <string>
#include <string_view>

namespace masks {

using Letters = std::u32string;   // a character each, so that a place in a text is an index
Letters lettersOf(std::string_view text);
std::string bytesOf(std::u32string_view letters);
Letters upperCase(Letters letters);
bool isLetter(char32_t character);   // of any language
constexpr bool isDigit(char32_t character) {
    return character >= '0' && character <= '9';
}

struct Region {
    char32_t decimal = '.', thousands = ',';   // 0: nothing stands between them
    Letters currency;                          // with the blank that stands between it and the number
    int32_t currencyPlace = 0, currencyDigits = 2;
    bool groupsCurrency = true;
    Letters morning, afternoon;
    bool completesDates = true;   // a month or day of 00 is the first one

    bool operator==(const Region&) const = default;
    bool currencyLeads() const { return currencyPlace == 0 || currencyPlace == 2; }
};
const Region& region();   // as it is now

}   // namespace masks
