// Where the person is, while the display is slower than scripts.
//
// A window that a script activates is active at once. The display hears of it later: until then it sends keys to the window before, and tells
// of windows from which the script has led on already. Such keys are meant for the window where the person believes to be:
//
//     what happens                                                    where the person is
//     a key or a click opens a window, and that perhaps a next one    in the last one: keys may be typed ahead
//     a timer opens a window, and perhaps gives the keys back         where he was, with what is half typed there
//     the display tells that a window has the keys                    there, as he sees it
//     he clicks into a window                                         there
//
// `ThreadState::person` is that window. The display's reports are understood by how often it is still to tell of a window, and since when
// (`Window::awaited`). It tells of all windows that it was asked for, one after the other and of some repeatedly, so only the last one counts; of
// others it tells because the person went there. A window manager may also refuse, and says nothing then: what hasn't come after half a second
// never will.
//
// So each key is asked three things, one after the other: which window it is meant for (`meantFor`); whether it waits until that works again
// (`keysWaitFor`); and whether somebody who doesn't look has meant the control that would get it (`loseText` in typed_text.h).

#pragma once

#include "toolkit/windows/activation.h"

namespace platform::windows {

void notePerson(HWND window, ActivatedBy by);     // when it is activated; leads the display there, too
void returnToPerson();                            // from where a timer has led
void leadDisplay(HWND window);                    // which thinks otherwise
void followDisplay(HWND window, uint32_t time);   // which has told then that it has the keys

// Keys come with the window that had them at the display then, or 0 when it has gone: this one they are meant for.
HWND meantFor(HWND window, uint32_t time);
void followKey(HWND meant);   // activates it

}   // namespace platform::windows
