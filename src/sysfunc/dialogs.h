// What boxes and dialogs that scripts open have in common.

#pragma once

#include "objmgr/session/session.h"

namespace sysfunc {

// The window that waits meanwhile, also when another program is in front: whoever could go on there would lose the dialog behind it.
// 0 for none.
HWND ownerOfDialogs(const obThis* session);

}   // namespace sysfunc
