// Messages for the end of a script. One that is posted comes earlier, when the script shows a box, opens a response window or yields.

#pragma once

#include "objmgr/session/session.h"
#include "toolkit/message.h"

namespace after_scripts {

// Comes once, when a script ends that runs within at most so many waits of others (`depth_count`). For each window the same message comes once.
KZ_API void post(obThis* session, HWND window, uint32_t message, int32_t waits);
void hasEnded(obThis* session);   // the outermost one, or the outermost of those that run while another one waits

}   // namespace after_scripts
