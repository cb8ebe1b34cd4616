// The masks that "[date]", "[time]" and "[currency(n)]" stand for, and those of formats such as "d. mmmm yyyy".

#pragma once

#include <optional>

#include "controls/masks/region.h"

namespace masks {

// Nothing when the picture has no mask. Those in the user's settings are of the same kind.
std::optional<Letters> maskOfPicture(const Letters& picture, int32_t type);
std::optional<Letters> dateMask();
std::optional<Letters> timeMask();
Letters currencyMask(int32_t digits);   // in all, with those after the point

}   // namespace masks
