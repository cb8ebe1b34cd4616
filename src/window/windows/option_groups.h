// Option buttons that exclude each other: those in one frame, and those of a window that have none.
//
// The buttons of a group have ids that follow each other, from left to right and from top to bottom; so a group is a range of ids.
// `FN_RadioGroupsBuild` (keyboard.h) numbers them whenever one is made or moved.

#pragma once

#include "objmgr/session/session.h"
#include "platform/types.h"

namespace option_groups {

// The next button in the direction of an arrow key that can be used, round the end; 0 for none.
HWND next(HWND button, bool forwards);

// A script has chosen a button that has no window yet: the others of its group are no longer checked.
void chooseWithoutWindow(obThis* session, ob_obinst* button);

}   // namespace option_groups
