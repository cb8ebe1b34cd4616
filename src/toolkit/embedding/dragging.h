// What other programs drag over our windows (desk.cpp), for those that take drops.

#pragma once

#include "toolkit/presenter.h"
#include "toolkit/rectangle.h"

namespace platform::embedding {

void takeDragOfOthers(presenting::DragStep step, POINT point, uint32_t effect);   // tells the display what would happen

}   // namespace platform::embedding
