// Between the windows in memory and the presenter: tells the display what changed of top-level windows.
//
// Every function may be called for any window, also without a display, and without the tables' lock. The program decides at
// once: a change is told by comparing the window with what the display was told last. The window manager decides last: what
// it reports is noted here first, so that the change that follows from it is not told back.

#pragma once

#include "toolkit/presenter.h"

namespace platform::windows {

void showChanges(HWND window);      // its place, title, styles, icon, owner or visibility changed
void showActivation(HWND window);   // the program activated it
void showEnd(HWND window);          // it is gone
void showPointer(HWND window);      // the pointer over it has another shape
// What was drawn since the last call, by this thread. Called before a thread waits and after `UpdateWindow`.
void showPixels();
// The same, but not more often than a person sees. Called after each drawing, for programs that draw without waiting.
void showPixelsInTime();

// Reports. False when they are older than what the program asked for meanwhile, or tell nothing new.
bool notePlace(HWND window, presenting::Box place, uint32_t serial);
bool noteState(HWND window, presenting::State state);

}   // namespace platform::windows
