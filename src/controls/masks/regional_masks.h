// The masks that "[date]", "[time]" and "[currency(n)]" stand for.

#pragma once

#include <optional>

#include "controls/masks/region.h"

namespace masks {

// Nothing when the picture in the user's settings has no mask.
std::optional<Letters> dateMask();
std::optional<Letters> timeMask();
Letters currencyMask(int32_t digits);   // in all, with those after the point

}   // namespace masks
