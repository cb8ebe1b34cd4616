// What somebody types without looking at it.
//
// What he types or scans in one go, each key within half a second of the one before, is one text. It belongs whole to the window where he began,
// whatever opens in the middle of it:
//
//     where it arrives               what becomes of it
//     a field                        it stands there
//     a button or a box to tick      it is lost with a beep, but for commands and a second Enter, and presses nothing. Tab leads on from there
//     a question that he has caused  the same. It may be about a value that is refused, or about what he has called
//     a timer's question             it goes back, and comes to that window once it works again, as if nobody had asked
//
// A timer's question is a box, or a window that others wait for, until somebody types in a field there, clicks there or goes on by Tab. A popup of a
// timer is taken for one, too, only that the window behind works on: it has the keys again with the text. Over a question a key may also be an
// answer. That depends on when it comes:
//
//     when                                         Enter, Escape or a blank alone          a letter alone       a text
//     in the first 0.3 seconds: he can't see it    goes back                               goes back            goes back
//     before he has paused for half a second       reaches nobody, unless a text follows   goes back            goes back
//     later                                        answers                                 answers, or is lost  goes back
//
// A letter answers when no other key has followed it but Enter, or the same once more, and something in the question has it. Without Alt it presses
// the buttons of all windows so, since a text could begin there. Until he has paused, the question takes no click either. What he types behind a click
// or a command over it was meant for where that leads, and is lost. So is what follows a click on something that has gone (messages/after_click.h),
// until he pauses for a second, and the rest of a name whose item a timer has taken away, up to Enter or a click.

#pragma once

#include <cstdint>

#include "platform/types.h"

struct MSG;

#pragma GCC visibility push(default)

namespace platform {

inline constexpr uint32_t time_between_letters = 500;
bool isTyping(uint32_t time);         // what comes then is as quick
bool isCommand(const MSG& message);   // with Ctrl or Alt, or a key such as F5
bool edits(int32_t key);              // a text, and does nothing with buttons

// Whoever hands messages over tells of each once, before anybody else has it. True: nobody gets it now. What is lost beeps.
// In a question that he has called and can't have read yet a letter alone waits, too.
bool loseText(const MSG& message, bool isUnread = false);
void expectLostText(uint32_t from);   // what comes as quickly behind this time
void loseRest(HWND field);            // of a name, whose item has gone. Does nothing where he isn't there
void loseLetter(HWND control);        // the last message's, which stands for nothing. Nobody may be able to type there
void opensUnasked(HWND window);       // if a timer does that; else what was to come to its owner is lost, too

bool isUnasked(HWND question);   // a timer has opened it, and nobody has typed there since
// The last key was meant for the window that this one has interrupted, if any. When it isn't known to belong to a text, it may still prove to be an
// answer: two characters in one go are a text, and so is a digit that no button has. False when it is lost.
bool returnKey(HWND question, bool isText = false);
// Sent to a top-level window: whether something in it stands for this character. The key counts as held, so it does nothing.
inline constexpr uint32_t message_has_letter = 0x0B03;
inline constexpr intptr_t letter_waits = 2;   // the answer of a window that is no box: there it waits at any time
void noteAnswered();
void noteUsed(HWND window);   // somebody works there: no question any more

}   // namespace platform

#pragma GCC visibility pop
