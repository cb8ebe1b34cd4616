// A date, a time of day, or both in one record. Programs and modules of others calculate with it too, so most of it stands with
// their headers.

#pragma once

#include "velmorandine/dates.h"

namespace dates {

int32_t daysInMonth(int32_t year, int32_t month);   // by the calendar's year; month 0 to 11

}   // namespace dates
