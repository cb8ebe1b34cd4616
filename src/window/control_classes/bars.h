// What scroll bars, track bars and progress bars have in common. Each comes in two classes, with the same fields.

#pragma once

#include "window/controls/control_messages.h"
#include "window/controls/filling.h"

namespace bars {

BarData& fill(filling::Fields& fields, const char* windowClass, uint32_t style);
intptr_t rangeOf(const BarData& data);   // minimum and maximum as 16 bits each, as the bars take them
intptr_t answer(const control_messages::Message& message);   // tells the window of the focus

}   // namespace bars
