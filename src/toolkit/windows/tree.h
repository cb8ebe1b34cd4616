// Windows under a point, or in a part of another one.

#pragma once

#include <vector>

#include "platform/types.h"
#include "toolkit/rectangle.h"

namespace platform::windows {

// All windows that hold a point of the screen, the one that a person would say is there first: children before their
// parents, front ones before those behind. Hidden ones and disabled children are passed over. `top` limits it to one
// top-level window; 0 is all.
std::vector<HWND> windowsAt(POINT point, HWND top = 0);

// The visible children that touch a part of their parent's client area, from the front on.
std::vector<HWND> childrenAt(HWND parent, const RECT& part);

}   // namespace platform::windows
