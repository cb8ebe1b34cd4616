// A date, a time of day, or both in one record. Programs and modules of others calculate with it too, so most of it stands with
// their headers.

#pragma once

#include "velmorandine/dates.h"

namespace dates {

// By the calendar's year; month 0 to 11.
constexpr int32_t daysBeforeMonth(int32_t year, int32_t month) {
    constexpr int16_t days[] = {0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334, 365};
    const bool isLeapYear = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
    return days[month < 12 ? month : 12] + (month > 1 && isLeapYear);
}
constexpr int32_t daysInMonth(int32_t year, int32_t month) {
    return daysBeforeMonth(year, month + 1) - daysBeforeMonth(year, month);
}

constexpr int32_t yearOfTwoDigits(int32_t digits) {
    return digits + (digits < 50 ? 2000 : 1900);
}
constexpr bool needsFourDigits(const SH_TIME& date) {   // 3/7/38 would be a day of 2038
    const int32_t year = date.year + 1900;
    return year > 0 && yearOfTwoDigits(year % 100) != year;
}

}   // namespace dates
