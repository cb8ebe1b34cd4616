// Windows under a point.

#pragma once

#include <vector>

#include "platform/types.h"
#include "toolkit/rectangle.h"

namespace platform::windows {

// All windows that hold a point of the screen, the one that a person would say is there first: children before their
// parents, front ones before those behind. Hidden ones and disabled children are passed over. `top` limits it to one
// top-level window; 0 is all.
std::vector<HWND> windowsAt(POINT point, HWND top = 0);

}   // namespace platform::windows
