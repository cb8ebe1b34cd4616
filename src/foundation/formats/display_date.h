// The codes of compiled date and time masks.

#pragma once

#include "foundation/formats/display_mask.h"

namespace formats {

// Elements that differ by their number of letters follow each other.
enum DateCode : uint8_t {
    date_month = 1,           // m mm mmm mmmm
    date_day = 5,             // d dd ddd dddd
    date_year = 9,            // yy yyyy
    date_hour = 11,           // h hh, by 24 hours
    date_hour_of_half = 13,   // h hh, by 12 hours
    date_minute = 15,         // m mm
    date_second = 17,         // s ss
    date_half_of_day = 19,    // AM/PM am/pm A/P a/p
    date_current = 23,        // from here on the present time is shown
    date_fraction = 24,       // an argument follows: the digits of the microseconds
};

}   // namespace formats
