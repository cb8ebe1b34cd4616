// Watched variables: a debugger learns when their values change, or when they are gone.
//
// A watchpoint names the live cell of a variable or of a field and keeps a copy of its value. The interpreter asks at
// each new line whether one has changed. A field's watchpoint holds its object, and learns by that when a script destroys
// it. Watchpoints are in the session's list while a debugger is attached.

#pragma once

#include "engine/loop/debug_stops.h"

struct RT_WATCHPOINT {
    OB_DATA_NODE snapshot;   // with data of its own
    OB_DATA_NODE* cell;
    int32_t isField;
    Near<ob_obinst> instance;   // registered; null for a variable, or when the object was destroyed
    int32_t level;              // `active_calls` where the variable lives; 0 for one that outlives its routine
    int32_t id;
};

KZ_API void rt_watchpoints_leave_scope(obThis* session);
KZ_API void rt_delete_watchpoint(obThis* session, RT_WATCHPOINT* watch);   // nothing when it isn't in the list
KZ_API RT_WATCHPOINT* rt_find_watchpoint_for_watchid(obThis* session, int32_t id);

namespace watchpoints {
void takeSnapshot(obThis* session, RT_WATCHPOINT* watch);
}   // namespace watchpoints
