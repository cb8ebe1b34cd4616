// Timers of windows, and the application's event Idle, which comes when the person has done nothing for a while.

#pragma once

#include "objmgr/session/session.h"

namespace timers {

void stopIdle(obThis* session);   // with the application

}   // namespace timers
