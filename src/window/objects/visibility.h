// Showing and hiding anything that is open, as Show and Hide do.

#pragma once

#include "window/descriptor.h"

inline namespace application {   // within the library

int32_t FN_CtlShow(obThis* session, FN_CTLDATA* control, int32_t command);   // SW_SHOW or SW_HIDE. -1 when it can't be

}   // namespace application
