// Telling the application's scripts what happens in a control.
//
// The parent gets WM_COMMAND, runs the event's script, and asks the control for the arguments meanwhile (`request_notification`). The script may
// do anything, also destroy the window: whoever tells it something holds the editor and looks at its window afterwards.

#pragma once

#include <string>

#include "control/requests.h"
#include "editor.h"

namespace richtext {

// What the script answers; 0 when there is none, and for an editor without a window. Other answers stop what was to happen.
int32_t tell(Editor& editor, Notice notice, uint32_t first = 0, uint32_t second = 0, uint32_t third = 0);
int32_t tell(Editor& editor, Notice notice, const std::string& text);

uint32_t* currentNotification();   // of this thread; null for none

}   // namespace richtext
