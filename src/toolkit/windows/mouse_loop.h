// What happens while a person holds a mouse button down on a frame: moving, sizing, scrolling, pressing a button.

#pragma once

#include <functional>

#include "toolkit/message.h"

namespace platform::windows {

// Gives the window the mouse. `step` gets each message of mouse, keys and the window's timers, and where the pointer is on
// the screen, until it returns false; everything else goes its way. False when it ended otherwise: another window took the
// mouse, the window is gone, or the program ends.
bool withMouse(HWND window, const std::function<bool(const MSG& message, POINT pointer)>& step);

}   // namespace platform::windows
