// Messages for the end of the outermost script. One that is posted comes earlier, when the script shows a box or yields. While it waits for a
// response window, the scripts there count as outermost: whoever gets a message too early for that asks for another.

#pragma once

#include "objmgr/session/session.h"
#include "toolkit/message.h"

namespace after_scripts {

// A script runs, and waits now. For each window the same message comes once.
KZ_API void post(obThis* session, HWND window, uint32_t message);
void hasEnded(obThis* session);   // the outermost one

}   // namespace after_scripts
