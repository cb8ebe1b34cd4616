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

// `next` lies in another window or sheet, or in another program: 0. Who goes there only looks something up, or answers a call.
bool isInAnotherWindow(HWND control, HWND next);

// A timer or another program opens a window or a sheet, 0 for one that is still to be made, over what somebody types or chooses: that stays half
// done until the person comes back, as when another program has come to the front. So it does when the keys go to what the control lies in:
// scripts know a tree, and not the field over its label.
bool isInterrupted(HWND control, HWND next);

}   // namespace platform

#pragma GCC visibility pop
