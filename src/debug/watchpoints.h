// Watched variables: a debugger learns when their values change, or when they are gone.
//
// A watchpoint names the live cell of a variable or of a field and keeps a copy of its value. The interpreter asks at
// each new line whether one has changed. A field's watchpoint holds its object, and learns by that when a script destroys
// it. Watchpoints are in the session's list while a debugger is attached.

#pragma once

#include "engine/loop/debug_stops.h"

KZ_API void rt_watchpoints_leave_scope(obThis* session);

namespace watchpoints {

// What is watched, now. Null when its routine has ended; a void cell for an item that the array hasn't got any more, and
// for an argument whose variable has gone.
const OB_DATA_NODE* valueOf(obThis* session, const RT_WATCHPOINT& watch);
void takeSnapshot(obThis* session, RT_WATCHPOINT* watch);
RT_WATCHPOINT* find(obThis* session, const OB_DATA_NODE* cell);   // on the cell itself; null for none

}   // namespace watchpoints
