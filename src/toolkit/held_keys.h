// A key that is held down repeats itself. That moves and writes on, but each press presses a button, or switches a mark, only once: who
// holds Enter too long orders once, and who takes back with Escape what was typed doesn't close the window.

#pragma once

#pragma GCC visibility push(default)

namespace platform {

bool isKeyHeld();   // the last key that the thread has taken was down already

}   // namespace platform

#pragma GCC visibility pop
