// Which window a thread's person works with: the active top-level window, and the focus inside it.

#pragma once

#include "platform/types.h"

namespace platform::windows {

enum class ActivatedBy : uint8_t { program, mouse, report };   // the display is told only of what the program does

// 0: none of the thread's windows. False when a procedure prevented it.
bool activate(HWND window, ActivatedBy by);

void followDisplay(HWND window);   // which has given it the keys
// A timer has opened it, and its script has given the keys back at once: the display, which is slower, still sends them there.
bool hasPassedKeysOn(HWND window);
// Another window has become active by what the person has done here, and perhaps a next one there. The display still sends keys to this
// one, and those that were typed before.
bool hadHandedKeysOver(HWND window, uint32_t time);   // when the key was pressed

// The top-level window that a click or the focus in this window activates; 0 for a child window that was moved to the
// desktop, as drop-downs are: the window that controls it stays active.
HWND activatedWith(HWND window);

HWND paneOf(HWND window);   // what a person takes for one window: the sheet, else the top-level window

// The window is hidden, minimised or about to end: whatever it or its children have goes to another.
void giveUpFocus(HWND window);
void forgetFocus(HWND window);   // it is gone

// For a disabled window: the dialog that it waits for is activated instead.
void activateDialogOf(HWND window);
void explainVainPress(HWND window);   // also brings back a dialog that was minimised with its owner

// The foreground went to another thread or, with `outside`, to another program.
void loseForeground(bool outside);

HWND focusOfAll();   // of the thread that the person works with

bool keysWait();   // those for the active window, until a script has done its work (`KeptKeys`)

HWND lastFocusIn(HWND window);     // who gets the focus when this top-level window is activated
void rememberFocus(HWND window);   // this one gets it then

}   // namespace platform::windows
