// What a control remembers while something is dragged from it or over it (clipboard.cpp, drag_source.cpp, drop_target.cpp).

#pragma once

#include "platform/counted.h"
#include "velmorandine/embedding.h"

namespace ole {

struct DragState {
    bool isSource = false;                   // its own object is dragged: it doesn't take that
    platform::Counted<IDropTarget> target;   // while the control's window is registered as one
    platform::Counted<IDataObject> above;    // what is dragged over it
};

}   // namespace ole
