// Between the windows in memory and the presenter: tells the display what changed of top-level windows.
//
// Every function may be called for any window, also without a display, and without the tables' lock.

#pragma once

#include "platform/types.h"

namespace platform::windows {

void showChanges(HWND window);      // its place, title, styles, icon, owner or visibility changed
void showActivation(HWND window);   // the program activated it
void showEnd(HWND window);          // it is gone
void showPointer(HWND window);      // the pointer over it has another shape
// What was drawn since the last call, by this thread. Called before a thread waits, after `UpdateWindow`, and from time to
// time while a program draws without asking for messages.
void showPixels();

}   // namespace platform::windows
