// The window layer: windows of applications, made of scripts' objects (descriptor.h leads through their life).
//
// What every function here owes its caller: it works on the session's thread, and any of them may run scripts, which may close every window and
// end every object. So hold the object, or keep the window's number, and look again (`FN_CtlFromHwnd`): its address may be another control's by
// then. A script may also send any number as a message's value: ask events/believed_values.h before you take one for an address.
//
//     windows/  menus/  toolbars/        opening, closing, keys, the focus; and what hangs on a frame
//     control_classes/  controls/        what differs from class to class, and what is alike
//     events/                            messages become events
//     objects/  fields/  lists/  views/  pictures/  bars/  tabs/    functions that scripts call, by the kind of control
//     presentations/  embedding/  dde/  dragging/       rows and graphs; documents of others; linked data; drag and drop
//
// This header has what is set up once for the process: the window classes, and the name under which a window bears its descriptor.
// They are there from the first window on, so applications without windows never pay for them.

#pragma once

#include "objmgr/session/session.h"

namespace window_layer {

const char* descriptorProperty();   // as `SetPropA` takes it

// Before a session's first window: what only its windows need.
void prepareForWindows(obThis* session);

}   // namespace window_layer
