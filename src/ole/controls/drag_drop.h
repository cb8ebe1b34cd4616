// What a control remembers while something is dragged from it or over it (drag_source.cpp, drop_target.cpp).

#pragma once

#include "platform/counted.h"
#include "platform/types.h"
#include "velmorandine/embedding.h"

namespace ole {

struct DragState {
    bool isSource = false;   // its own object is dragged: it doesn't take that
    HWND window = 0;         // registered as one that takes drops
    platform::Counted<IDropTarget> target;
    platform::Counted<IDataObject> above;   // what is dragged over it
};

}   // namespace ole
