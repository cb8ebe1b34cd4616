// A key that is held down repeats itself. That moves and writes on, but each press presses a button, or switches a mark, only once: who
// holds Enter too long orders once, and who takes back with Escape what was typed doesn't close the window.

#pragma once

#include <cstdint>

#pragma GCC visibility push(default)

namespace platform {

bool isKeyHeld();            // the last key that the thread has taken was down already
bool isKeyAgain();           // or it is the same as the one before
bool leadsOn(int32_t key);   // an arrow or a key of pages: through rows and texts
bool isKeyQuick();           // it came as quickly behind that as people type

uint64_t lastInput();   // another number after each key, press and movement that the thread has taken

// A number that changes whenever somebody goes to another control by Tab or by its letter, and with each press of the mouse and keys such as
// Escape and Enter, which end a name that was typed. Scripts only go there and back.
uint8_t departures();

}   // namespace platform

#pragma GCC visibility pop
