// The user's regional settings, numbers typed with them, and right-to-left text.

#pragma once

#include "foundation/export.h"

#include <cstdint>
#include <cstring>
#include <string_view>

struct RECT;

namespace formats {

struct MonthName {
    char name[30];   // upper case
    int32_t month;   // 1 to 12

    bool operator==(const MonthName&) const = default;
};

struct LocaleSettings {
    char decimal = '.';
    char thousands[5] = ",";   // one character, such as a no-break space, or none
    char currency[10] = "$";
    int32_t currencyPosition = 0;   // 0 to 3
    int32_t currencyDigits = 2;
    int32_t negativeCurrency = 0;   // 0 to 7
    int32_t monetaryGrouping = 3;   // 0 or 3
    int32_t grouping = 3;           // 0 or 3
    MonthName parsedMonths[24];     // every name that dates are read by
    char shortMonths[12][30];       // January first
    char longMonths[12][30];
    char shortDays[7][30];   // Sunday first
    char longDays[7][30];

    bool operator==(const LocaleSettings&) const = default;
};

// Where the text goes on after the separator; null when it does not begin with it. Between Swiss thousands keyboards write ' and
// spreadsheets ’: where one of them is the separator, both are.
inline const char* afterSeparator(const char* text, const char* separator) {
    constexpr std::string_view typed = "'", printed = "\u2019";
    const auto after = [text](std::string_view sign) {
        return !sign.empty() && !std::strncmp(text, sign.data(), sign.size()) ? text + sign.size() : nullptr;
    };
    if (*text != *separator && *text != typed[0] && *text != printed[0]) return nullptr;   // most letters
    if (separator != typed && separator != printed) return after(separator);
    return after(typed) ? after(typed) : after(printed);
}

// Loaded at the first use. The record never changes; new settings are in a new one.
const LocaleSettings& localeSettings();

}   // namespace formats

KZ_API int32_t kzshr_intl();   // reads the settings anew
KZ_API int32_t shIsValidReal(const char* text);

// The output may be the text itself.
KZ_API void shNormalizeRealbyLocale(char* out, const char* text);   // without thousands separators
KZ_API void shNormalizeReal(char* out, const char* text);           // and with "." for the decimal separator
// The same for values that are kept. 0 for "22,5" where a comma stands between thousands: another number was meant than the one that
// remains without it.
KZ_API int32_t shNormalizeTypedReal(char* out, const char* text);
KZ_API int32_t shIsCharRTL(uint32_t character);   // given by its number in Unicode
KZ_API int32_t shIsCharHebrew(uint32_t character);
KZ_API int32_t shIsCharArabic(uint32_t character);
KZ_API int32_t shMakeMenuRtoL(uint32_t menu, int32_t unused);
KZ_API int32_t shDrawTextRtoL(uint32_t context, const char* text, int32_t length, RECT* rectangle, uint32_t format);
KZ_API int32_t shSetKeyboardLanguage(int32_t language, int32_t unused);
