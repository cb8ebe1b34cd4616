// A control that paints its fields itself may have the keyboard for all of them. It tells where the current one is.

#pragma once

#include "platform/types.h"

namespace platform {

inline constexpr uint32_t message_place_of_field = 0x0B10;   // the value is a RECT*, in the control. 1 when it was told

}   // namespace platform
