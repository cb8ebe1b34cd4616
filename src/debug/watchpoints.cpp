#include "debug/watchpoints.h"

#include <exception>
#include <vector>

#include "debug/remote_debugger.h"
#include "engine/loop/frames.h"
#include "foundation/containers/list.h"
#include "objmgr/classes/array_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/values/comparison.h"
#include "objmgr/values/references.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"

namespace {

// Unless the debugger has deleted it when it heard of another one.
void tell(obThis* session, RT_WATCHPOINT* watch) {
    const DebuggerState& debugger = debuggerOf(session);
    for (const RT_WATCHPOINT* one : itemsOf<RT_WATCHPOINT>(debugger.watchpoints)) {
        if (one != watch) continue;
        if (debugger.tellOfWatch) debugger.tellOfWatch(watch, debugger.argument);
        return;
    }
}

// Like the snapshot's, the data of a null cell isn't looked at.
bool hasChanged(obThis* session, OB_DATA_NODE now, OB_DATA_NODE before) {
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
    return !value.isNull() && !value.isArray() && !value.isClassType() && types::hasData(value);
}

bool isRunning(const obThis* session, const OB_DATA_NODE* frame) {
    OB_DATA_NODE* registers = session->interpreter ? session->interpreter->registers : nullptr;
    while (registers > frame) registers = frames::headOf(registers).caller;   // newer frames lie higher
    return registers == frame;
}

template <class Ended>
void endWatches(obThis* session, Ended ended) {
    std::vector<RT_WATCHPOINT*> left;
    for (RT_WATCHPOINT* watch : itemsOf<RT_WATCHPOINT>(debuggerOf(session).watchpoints))
        if (watch->cell && ended(*watch)) left.push_back(watch);
    for (RT_WATCHPOINT* watch : left) watch->cell = nullptr;
    for (RT_WATCHPOINT* watch : left) tell(session, watch);
}

bool hasLostFrame(const obThis* session, const RT_WATCHPOINT& watch) {
    return watch.frame && !isRunning(session, watch.frame);
}

}   // namespace

const OB_DATA_NODE* watchpoints::valueOf(obThis* session, const RT_WATCHPOINT& watch) {
    if (!watch.cell || hasLostFrame(session, watch)) return nullptr;
    static const OB_DATA_NODE nothing = {{0}, cell_null, type_void};
    const OB_DATA_NODE* cell = watch.cell;
    if (cell->isReference()) cell = cell->reference ? references::target(session, cell->reference) : nullptr;
    if (!cell) return &nothing;
    if (!watch.item) return cell;
    ob_narray* array = cell->isArray() ? cell->array.get() : nullptr;
    return array && array->holdsCells && watch.item <= array->itemCount() ? array->cellAt(watch.item - 1) : &nothing;
}

RT_WATCHPOINT* watchpoints::find(obThis* session, const OB_DATA_NODE* cell) {
    for (RT_WATCHPOINT* watch : itemsOf<RT_WATCHPOINT>(debuggerOf(session).watchpoints))
        if (cell && !watch->item && valueOf(session, *watch) == cell) return watch;
    return nullptr;
}

void watchpoints::takeSnapshot(obThis* session, RT_WATCHPOINT* watch) {
    if (ownsData(watch->snapshot)) ot_free_val_ptr(session, &watch->snapshot);
    watch->snapshot = *valueOf(session, *watch);
    if (ownsData(watch->snapshot)) ot_dup_value_data(session, &watch->snapshot);
}

int32_t debugging::watchId(const RT_WATCHPOINT* watch) {
    return watch->id;
}

void debugging::forgetEndedFrames(obThis* session) try {
    endWatches(session, [session](const RT_WATCHPOINT& watch) { return hasLostFrame(session, watch); });
} catch (const std::exception&) {
}

RT_WATCHPOINT* rt_check_watchpoints(obThis* session) try {
    debugging::forgetEndedFrames(session);
    RT_WATCHPOINT* changed = nullptr;
    std::vector<RT_WATCHPOINT*> gone;   // a list loses no item while it is walked
    for (RT_WATCHPOINT* watch : itemsOf<RT_WATCHPOINT>(debuggerOf(session).watchpoints)) {
        if (watch->isField && !watch->instance) {
            gone.push_back(watch);
        } else if (!changed && watch->cell &&
                   hasChanged(session, *watchpoints::valueOf(session, *watch), watch->snapshot)) {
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
    endWatches(session, [session](const RT_WATCHPOINT& watch) {
        return (watch.level && watch.level >= session->active_calls) || hasLostFrame(session, watch);
    });
} catch (const std::exception&) {
}

void rt_delete_watchpoint(obThis* session, RT_WATCHPOINT* watch) {
    SH_LIST* list = debuggerOf(session).watchpoints;
    void* item = list ? shlist_get_first(list) : nullptr;
    while (item && item != watch) item = shlist_get_next(list);
    if (!item) return;
    shlist_remove(list);
    if (debuggerOf(session).isRemote) remote_debugger::clearWatchpoint(watch->id);
    if (watch->instance) ob_clear_instance_ref(session, &watch->instance);
    if (ownsData(watch->snapshot)) ot_free_val_ptr(session, &watch->snapshot);
    kzstg_fee(session->heap, watch);
}

RT_WATCHPOINT* rt_find_watchpoint_for_watchid(obThis* session, int32_t id) {
    for (RT_WATCHPOINT* watch : itemsOf<RT_WATCHPOINT>(debuggerOf(session).watchpoints))
        if (watch->id == id) return watch;
    return nullptr;
}
