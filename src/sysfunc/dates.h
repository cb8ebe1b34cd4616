// Times of day within date records.

#pragma once

#include "foundation/dates/datetime.h"

namespace sysfunc {

inline bool isTimeOfDay(const SH_TIME& value) {
    return value.hour < 24 && value.minute < 60 && value.second < 60 && value.microseconds >= 0 &&
           value.microseconds < 1000000;
}

inline void clearTimeOfDay(SH_TIME& value) {
    value.hour = value.minute = value.second = 0;
    value.microseconds = 0;
}

}   // namespace sysfunc
