// The time, as ticks and by the calendar. A test can stop and move it (platform/testing.h).

#pragma once

#include <cstdint>

struct SYSTEMTIME {
    uint16_t year, month /* 1..12 */, dayOfWeek /* 0 Sunday */, day, hour, minute, second, milliseconds;
};

uint32_t GetTickCount();              // milliseconds; wraps after 49 days, so compare by difference
void GetLocalTime(SYSTEMTIME* out);
uint32_t secondsSince1970();          // as stored in files
void localTimeOf(uint32_t seconds, SYSTEMTIME* out);   // the local calendar time of such a stamp
