// What moves things in a window waits until a person who is pressing a button of the mouse has let it go: the click would miss what he
// has pressed on. A double click is one press, and so is a choice from a list or a menu that a click has opened.

#pragma once

#include <functional>

namespace platform {

// At once when none is pressed; else on this thread, when the click is over.
void afterClick(std::function<void()> work);
void finishClick();   // all that waits is done now: a script goes on with places and sizes
bool isClicking();

}   // namespace platform
