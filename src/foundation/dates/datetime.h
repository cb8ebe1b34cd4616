// A date, a time of day, or both in one record. Programs and modules of others calculate with it too, so most of it stands with
// their headers.

#pragma once

#include "velmorandine/dates.h"

namespace dates {

int32_t daysInMonth(int32_t year, int32_t month);   // by the calendar's year; month 0 to 11

// In which a text has its month, day and year. A first number of four digits is a year in any case.
enum class DateOrder : int32_t { of_settings = -1, month_first, day_first, year_first };

}   // namespace dates

// `shdtParse` for a text whose order is known, such as that of a field that shows 31.12.2026.
KZ_API int32_t shdtParseInOrder(SH_TIME* out, const char* text, int32_t kind, dates::DateOrder order);
