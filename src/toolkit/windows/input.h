// From what a person did to the messages that windows get.
//
// Input waits in the thread's queue as it happened (`InputEvent`). When the thread asks for messages, `takeInput` finds the
// window that it goes to now, by capture, focus or place, and makes the message. On the way it asks windows what lies under
// the mouse, activates, and sets the pointer's shape. Reports of the window manager are acted on there too, and never
// become messages themselves, except for the wish to close.

#pragma once

#include "toolkit/message.h"
#include "toolkit/messages/message_queue.h"
#include "toolkit/windows/thread_state.h"

namespace platform::windows {

struct WantedMessages {   // as `PeekMessageA` says it
    HWND window = 0;
    uint32_t first = 0, last = 0;
    bool admits(HWND target, uint32_t message) const {
        return (window == 0 || window == target) && admitsAny(message, message);
    }
    bool admitsAny(uint32_t from, uint32_t to) const {
        return (first == 0 && last == 0) || (first <= to && from <= last);
    }
};
bool takeInput(const WantedMessages& wanted, bool remove, MSG* out);
void forgetKeysOf(HWND window);       // that wait for it
void noteTaken(const MSG& message);   // for `GetMessagePos`
// While such a window has the mouse, it gets this message before a press, with the place on the screen. 1: it has given the mouse back, and
// the press goes to what lies there.
inline constexpr uint32_t message_press_beside = 0x0B02;
void askBeforePresses(HWND window);
void takeMouseFromList();   // from such a window, before a key does what a press beside it would: what is marked there counts

// messages/after_click.h: a press, from which on `asPressed` leads to what was meant. False when that has gone.
bool aim(POINT point, uint32_t time);
POINT asPressed(POINT point);
POINT asDropped(POINT point);
void notePainted(HWND window);
void noteDeparture();
void forgetMoved();   // somebody has seen it, or led on from there

POINT pointer();   // where the mouse is now, on the screen
void movePointer(POINT point);
inline constexpr uint32_t WM_NCMOUSELEAVE = 0x02A2;
void tellWhenLeft(HWND window, int32_t part);   // as in look.h; a part of the frame gives WM_NCMOUSELEAVE

// Keys, in keyboard.cpp.
MSG keyMessage(const InputEvent& event, HWND window);
void noteKey(const InputEvent& event);                 // it was taken: the thread's state of the keys changes
InputEvent lastKey(int32_t key = 0);                   // that was pressed, or when that one was last, for no window
const KeyText* keptText(int32_t key, uint32_t time);   // null for one that a program made up
bool isBehindAnswer(const InputEvent& next);           // typed_text.h: a letter that has waited comes first, now
void forgetHeldKeys();                                 // their release goes to another program
void setModifiers(uint32_t modifiers);                 // as they were before an event
void pressed(int32_t key, bool down);                  // also a button, by its VK_ number
uintptr_t mouseKeys(uint32_t modifiers);               // the MK_ flags

// Reports of the window manager, in desk.cpp.
void actOnReport(const InputEvent& event);

}   // namespace platform::windows
