// What is typed in some controls becomes a value only when they are left.
//
// Such a control gets `message_take_over` while it still has the focus, so that whoever hears of the change finds the new value. A text that
// is refused keeps the focus, and nobody hears of anything. `SetFocus` and `platform::takeFocus` ask by themselves, and so does the
// activation of windows. Whoever changes something first, as a tab control at a click, asks with `takeOver`.
//
// A program can't be kept from opening a window, nor from giving it the focus: the control then takes that back later, without a second
// message.

#pragma once

#include "platform/types.h"

#pragma GCC visibility push(default)

namespace platform {

void askBeforeLeaving(HWND control);   // it gets `message_take_over`
bool mayLeaveFor(HWND next);           // false when it refuses, or a script that heard of it has chosen another control

// Whoever presses something leaves the field first, with all that its scripts ask and post, and then that does its work, wherever they have led.
// So does `takeFocus`; this is for what doesn't get the focus. False when the field refuses to be left.
bool takeOver(HWND next);

// Who goes to another window or sheet, to another program, 0, or to what the control lies in, as the tabs of its page, only looks something up, or
// answers a call: he comes back, and goes on there. So does who clicks on a label.
bool comesBack(HWND control, HWND next);

// The control in this window, or on this page, where the person was last; what lies around that while it can't have the focus.
HWND lastFocusIn(HWND window);

// A timer or another program opens a window or a sheet, 0 for one that is still to be made, over what somebody types or chooses: that stays half
// done until the person comes back. So it does when a script leads to what the control lies in: it knows a tree, and not the field over its label.
bool isInterrupted(HWND control, HWND next);

}   // namespace platform

#pragma GCC visibility pop
