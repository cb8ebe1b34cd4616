// A key that is held down repeats itself. That moves and writes on, but each press presses a button, or switches a mark, only once: who
// holds Enter too long orders once, and who takes back with Escape what was typed doesn't close the window.

#pragma once

#include <cstdint>

#include "platform/types.h"

struct MSG;

#pragma GCC visibility push(default)

namespace platform {

bool isKeyHeld();    // the last key that the thread has taken was down already
bool isKeyAgain();   // or it is the same as the one before

// Somebody types without looking, and comes to a button. There a letter would press one, were it not for this: it belongs to a text when it comes as
// quickly behind others as people type, also with Tab between. So does all that follows as quickly, but for commands and a second Enter.
inline constexpr uint32_t time_between_letters = 500;
bool isTyping(uint32_t time);             // what comes then is as quick
bool belongsToLostText(const MSG& key);   // asked once for each, before anybody else has it
void expectLostText(uint32_t from);       // what comes as quickly behind this time; with 0 it begins anew
// By a timer: what comes there as quickly was meant for another window, also Enter and a click.
void opensUnasked(HWND window);

// What somebody types or scans without a pause belongs to the field where he began, whole, whatever a timer opens meanwhile. So that window hands back
// the key that it has just got, and the field gets it when it works again. A single letter may also be the answer, and then the field doesn't get it.
// Nothing goes back from what he has caused himself, which may be the box about a value that is refused, nor what he types behind a click or a command.
void returnKey(HWND from, bool mayBeAnswer = false);
void noteAnswered();

uint64_t lastInput();   // another number after each key, press and movement that the thread has taken

// A number that changes whenever somebody goes to another control by Tab or by its letter, and with each press of the mouse and keys such as
// Escape and Enter, which end a name that was typed. Scripts only go there and back.
uint8_t departures();

}   // namespace platform

#pragma GCC visibility pop
