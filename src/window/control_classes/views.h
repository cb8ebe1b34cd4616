// What list views and trees have in common.

#pragma once

#include "window/controls/control_messages.h"
#include "window/controls/filling.h"

namespace views {

void fill(filling::Fields& fields, const char* windowClass);
intptr_t answer(const control_messages::Message& message);

}   // namespace views
