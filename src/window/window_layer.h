// What the window layer sets up once for the process: the window classes of applications, and the name under which a window
// bears its descriptor. They are there from the first window on, while any session has a window layer. So applications without
// windows never pay for them.

#pragma once

#include "objmgr/session/session.h"

namespace window_layer {

const char* descriptorProperty();   // as `SetPropA` takes it

// Before a session's first window: what only its windows need.
void prepareForWindows(obThis* session);

}   // namespace window_layer
