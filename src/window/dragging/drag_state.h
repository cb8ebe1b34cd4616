// What a person is dragging within a session's windows.

#pragma once

#include "objmgr/session/session_parts.h"
#include "window/dragging/drag_feedback.h"

struct DragState {     // a part of the session
    HWND source = 0;   // the control that is dragged, or whose items are; 0 for nothing
    POINT start;       // of the pointer, on the screen
    HWND target = 0;   // that heard of it last, and would get the drop
    HWND dropped =
        0;   // the control, while the target hears of the drop: the mouse is free then, also for another drag
    bool isHeld = false;          // a mouse button has been down since it began: its release drops
    bool showsFeedback = false;   // not when the control has an icon of its own

    struct Pointers {   // what the mouse looks like; the cache's
        HCURSOR dragged = 0, refused = 0;
    } pointers;
    DragFeedback feedback;
};
