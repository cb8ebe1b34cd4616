// Days are counted by one running number, from which dates are moved and compared: day 0 is the last
// day before the year 1 of the Gregorian calendar, which holds for all years.
//
// Records come from outside as they are. A month beyond the table counts as the end of its year, and a
// day or an hour out of range goes into the sum as it stands.

#include "foundation/dates/datetime.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "foundation/formats/display_format.h"
#include "foundation/formats/locale_settings.h"
#include "platform/clock.h"

using namespace dates;

namespace {

constexpr int32_t first_year = 1900;                    // of the records
constexpr SH_TIME first_date = {0, 0, 0, 1, 0, 0, 0};   // 1900-01-01
constexpr int32_t first_date_mjd = 15020;
constexpr int32_t seconds_a_day = 86400;

constexpr int32_t cycle_years = 400, cycle_days = 146097;   // the calendar repeats itself

constexpr int32_t divideDown(int32_t a, int32_t b) {
    return a / b - (a % b < 0);
}

constexpr int32_t daysBefore(int32_t year) {
    int32_t passed = year - 1;
    return 365 * passed + divideDown(passed, 4) - divideDown(passed, 100) + divideDown(passed, 400);
}

int32_t dayNumber(const SH_TIME& date) {
    int32_t year = date.year + first_year;
    return daysBefore(year) + daysBeforeMonth(year, date.month) + date.day;
}

int32_t yearOf(int32_t dayNumber) {
    int32_t cycle = divideDown(dayNumber - 1, cycle_days);
    int32_t year = cycle * cycle_years + (dayNumber - 1 - cycle * cycle_days) / 366 + 1;   // or a little early
    while (daysBefore(year + 1) < dayNumber) ++year;
    return year;
}

// The whole part of a number of days; what no date can hold becomes a number that no date holds either.
int32_t wholeDays(double days) {
    constexpr double limit = 100'000'000;
    return std::isnan(days) ? 0 : static_cast<int32_t>(std::clamp(std::floor(days), -limit, limit));
}

void copyFormatted(char* out, const char* mask, const SH_TIME& value) {
    constexpr uint32_t room = 39, limit = 11;
    char compiled[room];
    if (!out) return;
    shformatCmplDateTimeMask(compiled, mask, room);
    shformatDateTime(out, limit, compiled, &value, format_by_value);
}

}   // namespace

SH_TIME* shdtNow(SH_TIME* out) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    return shdtBuildTime(out, now.year, now.month, now.day, now.hour, now.minute, now.second, now.milliseconds * 1000);
}

SH_TIME* shdtBuildTime(SH_TIME* out, int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute,
                       int32_t second, int32_t microseconds) {
    out->microseconds = microseconds;
    out->year = static_cast<int16_t>(year - first_year);
    out->month = static_cast<uint8_t>(month - 1);
    out->day = static_cast<uint8_t>(day);
    out->hour = static_cast<uint8_t>(hour);
    out->minute = static_cast<uint8_t>(minute);
    out->second = static_cast<uint8_t>(second);
    return out;
}

int32_t shdtDayOfWeek(const SH_TIME* date) {
    int32_t number = dayNumber(*date);   // day 0 was a Sunday
    return number - 7 * divideDown(number, 7);
}

int32_t shdtDayName(int32_t day, char* buffer) {
    if (day < 0 || day > 6 || !buffer) return 0;
    std::strcpy(buffer, formats::localeSettings().longDays[day]);
    return 1;
}

int32_t shdtRelativeDate(SH_TIME* out, const SH_TIME* date, int32_t days) {
    if (!out || !date) return 0;
    *out = *date;
    if (days == 0 || date->year == no_date) return 1;

    int64_t moved = int64_t{dayNumber(*date)} + days;
    constexpr int32_t earliest = daysBefore(first_year + no_date + 1), latest = daysBefore(first_year + INT16_MAX + 1);
    if (moved <= earliest || moved > latest) return 0;

    int32_t number = static_cast<int32_t>(moved), year = yearOf(number);
    int32_t dayOfYear = number - daysBefore(year), month = 11;
    while (daysBeforeMonth(year, month) >= dayOfYear) --month;
    out->year = static_cast<int16_t>(year - first_year);
    out->month = static_cast<uint8_t>(month);
    out->day = static_cast<uint8_t>(dayOfYear - daysBeforeMonth(year, month));
    return 1;
}

int32_t shdtDiffDate(const SH_TIME* a, const SH_TIME* b) {
    return dayNumber(*a) - dayNumber(*b);
}

int32_t shdtDiffTime(const SH_TIME* a, const SH_TIME* b) {
    return ((a->hour - b->hour) * 60 + (a->minute - b->minute)) * 60 + (a->second - b->second);
}

int32_t shdtDiffMSec(const SH_TIME* a, const SH_TIME* b) {
    return a->microseconds - b->microseconds;
}

double* shdtToMJDDate(const SH_TIME* date, double* day) {
    *day = date->year == no_date ? 0.0 : shdtDiffDate(date, &first_date) + first_date_mjd;
    return day;
}

double* shdtToMJDTime(const SH_TIME* time, double* fraction) {
    int32_t seconds = (time->hour * 60 + time->minute) * 60 + time->second;
    *fraction = time->hour == no_time ? 0.0 : (seconds + time->microseconds * 1e-6) / seconds_a_day;
    return fraction;
}

double* shdtToMJDTimestamp(const SH_TIME* value, double* day, double* fraction) {
    shdtToMJDDate(value, day);
    return shdtToMJDTime(value, fraction);
}

SH_TIME* shMJDDateTodt(SH_TIME* out, double day) {
    shdtRelativeDate(out, &first_date, wholeDays(day) - first_date_mjd);
    return out;
}

SH_TIME* shMJDTimeTodt(SH_TIME* out, double fraction) {
    constexpr double half_a_nanosecond = 5e-10;   // so that a second which came out a little short is whole
    constexpr double last_moment = seconds_a_day - 5e-7;
    double seconds =
        std::isfinite(fraction) ? (fraction - std::floor(fraction)) * seconds_a_day + half_a_nanosecond : 0;
    seconds = std::min(seconds, last_moment);   // a day has no 24:00
    int32_t whole = static_cast<int32_t>(seconds);
    out->hour = static_cast<uint8_t>(whole / 3600);
    out->minute = static_cast<uint8_t>(whole / 60 % 60);
    out->second = static_cast<uint8_t>(whole % 60);
    out->microseconds = static_cast<int32_t>((seconds - whole) * 1e6);
    return out;
}

SH_TIME* shMJDTimestampTodt(SH_TIME* out, double day, double fraction) {
    return shMJDTimeTodt(shMJDDateTodt(out, day), fraction);
}

int32_t shdtString(char* date, char* time) {
    SH_TIME now;
    shdtNow(&now);
    copyFormatted(date, "[SHORTDATE]", now);
    copyFormatted(time, "hh:mm:ss", now);
    return 0;
}
