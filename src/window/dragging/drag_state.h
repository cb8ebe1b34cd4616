// What a person is dragging within a session's windows.

#pragma once

#include "objmgr/session/session_parts.h"
#include "platform/rectangle.h"
#include "platform/types.h"

struct DragState {
    HWND source = 0;   // the control that is dragged, or whose items are; 0 for nothing
    POINT start;       // of the pointer, on the screen
};
