// The codes of compiled numeric masks.
//
// Each section begins with two arguments: its type, and the decimal places to which the value is rounded.

#pragma once

#include "foundation/formats/display_mask.h"

namespace formats {

enum NumberCode : uint8_t {
    // Groups of placeholders; two arguments follow, the count of "0" and that of "#".
    number_integer = 1,
    number_grouped = 2,   // integer digits with thousands separators
    number_fraction = 3,
    number_exponent = 4,   // with a sign only when it is negative
    number_signed_exponent = 5,

    number_point = 6,
    number_general = 7,
    number_digit = 8,   // one placeholder of a text pattern
};

enum NumberSectionType : uint8_t { number_plain, number_percent, number_scientific, number_text };

inline constexpr uint32_t number_every_place = UINT8_MAX - argument_base;

}   // namespace formats
