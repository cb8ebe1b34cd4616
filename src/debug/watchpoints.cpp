#include "debug/watchpoints.h"

#include <exception>
#include <vector>

#include "foundation/containers/list.h"
#include "objmgr/instances/holders.h"
#include "objmgr/values/comparison.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"

namespace {

void tell(obThis* session, RT_WATCHPOINT* watch) {
    const DebuggerState& debugger = debuggerOf(session);
    if (debugger.tellOfWatch) debugger.tellOfWatch(watch, debugger.argument);
}

// Like the snapshot's, the data of a null cell isn't looked at.
bool hasChanged(obThis* session, const RT_WATCHPOINT& watch) {
    OB_DATA_NODE now = *watch.cell, before = watch.snapshot;
    if (now.flags != before.flags || now.type != before.type) return true;
    if (now.isNull()) return false;
    if (now.isArray()) return now.value != before.value;
    if (isClass(now.type))
        return now.style() == ptr_style ? now.value != before.value : now.unsignedInteger != before.unsignedInteger;
    switch (now.type) {
    case type_integer:
    case type_boolean:
    case type_unsignedinteger:
    case type_character: return now.unsignedInteger != before.unsignedInteger;
    case type_long:
    case type_unsignedlong: return now.value != before.value;
    case type_real: return now.real != before.real;
    case type_double:
    case type_decimal:
    case type_string:
    case type_blob:
    case type_date:
    case type_time:
    case type_datetime: return !ot_is_ptr_value_eq(session, &now, &before);
    default: return false;
    }
}

bool ownsData(const OB_DATA_NODE& value) {
    return !value.isNull() && !value.isArray() && types::hasData(value);
}

}   // namespace

void watchpoints::takeSnapshot(obThis* session, RT_WATCHPOINT* watch) {
    if (ownsData(watch->snapshot)) ot_free_val_ptr(session, &watch->snapshot);
    watch->snapshot = *watch->cell;
    if (ownsData(watch->snapshot)) ot_dup_value_data(session, &watch->snapshot);
}

int32_t debugging::watchId(const RT_WATCHPOINT* watch) {
    return watch->id;
}

RT_WATCHPOINT* rt_check_watchpoints(obThis* session) try {
    RT_WATCHPOINT* changed = nullptr;
    std::vector<RT_WATCHPOINT*> gone;   // a list loses no item while it is walked
    for (RT_WATCHPOINT* watch : itemsOf<RT_WATCHPOINT>(debuggerOf(session).watchpoints)) {
        if (watch->isField && !watch->instance) {
            gone.push_back(watch);
        } else if (!changed && hasChanged(session, *watch)) {
            watchpoints::takeSnapshot(session, watch);
            changed = watch;
        }
    }
    for (RT_WATCHPOINT* watch : gone) {
        tell(session, watch);
        rt_delete_watchpoint(session, watch);
    }
    return changed;
} catch (const std::exception&) {
    return nullptr;
}

void rt_watchpoints_leave_scope(obThis* session) try {
    std::vector<RT_WATCHPOINT*> left;   // the debugger may delete them when it hears of it
    for (RT_WATCHPOINT* watch : itemsOf<RT_WATCHPOINT>(debuggerOf(session).watchpoints))
        if (watch->level && watch->level >= session->active_calls) left.push_back(watch);
    for (RT_WATCHPOINT* watch : left) tell(session, watch);
} catch (const std::exception&) {
}

void rt_delete_watchpoint(obThis* session, RT_WATCHPOINT* watch) {
    SH_LIST* list = debuggerOf(session).watchpoints;
    void* item = list ? shlist_get_first(list) : nullptr;
    while (item && item != watch) item = shlist_get_next(list);
    if (!item) return;
    shlist_remove(list);
    if (watch->instance) ob_clear_instance_ref(session, &watch->instance);
    if (ownsData(watch->snapshot)) ot_free_val_ptr(session, &watch->snapshot);
    kzstg_fee(session->heap, watch);
}

RT_WATCHPOINT* rt_find_watchpoint_for_watchid(obThis* session, int32_t id) {
    for (RT_WATCHPOINT* watch : itemsOf<RT_WATCHPOINT>(debuggerOf(session).watchpoints))
        if (watch->id == id) return watch;
    return nullptr;
}
