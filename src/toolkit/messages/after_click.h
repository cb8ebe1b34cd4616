// What moves things in a window waits until a person who is pressing a button of the mouse has let it go: the click would miss what he
// has pressed on.

#pragma once

#include <functional>

namespace platform {

// At once when none is pressed; else on this thread, when the click was handled.
void afterClick(std::function<void()> work);
bool isClicking();

}   // namespace platform
