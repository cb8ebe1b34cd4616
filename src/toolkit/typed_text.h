// What somebody types without looking at it.
//
// He goes on from field to field, with Tab and Enter between, and comes to a button, or a window opens in the middle of it. There a letter would press
// one, were it not for this: a key that comes as quickly behind others as people type belongs to a text. On a button it is lost with a beep, and so is
// all that follows as quickly, but for commands and a second Enter. So does a letter there that stands for nothing. In a window that a timer has just
// opened all of it is lost, also Enter and a click.
//
// What he types or scans without a pause belongs to the field where he began, whole. So what is lost over a timer's question goes back, and that field
// gets it when its window works again. Nothing goes back from what he has caused himself, which may be the box about a value that is refused, nor
// what he types behind a click or a command.

#pragma once

#include <cstdint>

#include "platform/types.h"

struct MSG;

#pragma GCC visibility push(default)

namespace platform {

inline constexpr uint32_t time_between_letters = 500;
bool isTyping(uint32_t time);         // what comes then is as quick
bool isCommand(const MSG& message);   // with Ctrl or Alt, or a key such as F5

// Whoever hands messages over tells of each once, before anybody else has it. True: it is lost.
bool loseText(const MSG& message);
void expectLostText(uint32_t from);   // what comes as quickly behind this time
void loseLetter(HWND control);        // the last message's, which stands for nothing. Nobody may be able to type there
void opensUnasked(HWND window);       // if a timer does that; else what was to come to its owner is lost, too

// A single letter, or a key such as Enter, may also be the answer to a question: then the field doesn't get the last key.
void returnUnlessAnswer(HWND question);
void noteAnswered();

}   // namespace platform

#pragma GCC visibility pop
