// A date, a time of day, or both in one record; and the arithmetic of days.

#pragma once

#include "velmorandine/export.h"

#include <cstdint>

struct SH_TIME {
    int32_t microseconds;
    int16_t year;    // minus 1900; no_date for a time of day alone
    uint8_t month;   // 0 to 11
    uint8_t day;
    uint8_t hour;   // no_time for a date alone
    uint8_t minute;
    uint8_t second;
};
static_assert(sizeof(SH_TIME) == 12);

inline constexpr int16_t no_date = -32767;
inline constexpr uint8_t no_time = 255;

KZ_API SH_TIME* shdtNow(SH_TIME* out);
KZ_API SH_TIME* shdtBuildTime(SH_TIME* out, int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute,
                              int32_t second, int32_t microseconds);
KZ_API int32_t shdtDayOfWeek(const SH_TIME* date);   // 0 Sunday
KZ_API int32_t shdtDayName(int32_t day, char* buffer);
// 0, and the date as it was, when the result lies beyond the years that a record holds.
KZ_API int32_t shdtRelativeDate(SH_TIME* out, const SH_TIME* date, int32_t days);
KZ_API int32_t shdtDiffDate(const SH_TIME* a, const SH_TIME* b);   // days from b to a
KZ_API int32_t shdtDiffTime(const SH_TIME* a, const SH_TIME* b);   // seconds
KZ_API int32_t shdtDiffMSec(const SH_TIME* a, const SH_TIME* b);   // microseconds, in spite of the name
KZ_API double* shdtToMJDDate(const SH_TIME* date, double* day);
KZ_API double* shdtToMJDTime(const SH_TIME* time, double* fraction);
KZ_API double* shdtToMJDTimestamp(const SH_TIME* value, double* day, double* fraction);
KZ_API SH_TIME* shMJDDateTodt(SH_TIME* out, double day);
KZ_API SH_TIME* shMJDTimeTodt(SH_TIME* out, double fraction);
KZ_API SH_TIME* shMJDTimestampTodt(SH_TIME* out, double day, double fraction);

inline constexpr int32_t parse_date_time = 1, parse_date = 2, parse_time = 3;
KZ_API int32_t shdtParse(SH_TIME* out, const char* text, int32_t kind);   // 0 or an error number, 1 to 8
KZ_API int32_t shdtString(char* date, char* time);
