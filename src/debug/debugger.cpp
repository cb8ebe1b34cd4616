// A debugger at a session: attaching, breakpoints, and what it watches (velmorandine/debugger.h).
//
// The interpreter does the stopping (engine/loop/debugging.cpp). Here stands what the debugger calls. It may do so while a script
// waits in its own function, and even leave there: then nothing of a run may be taken down, and only the script is told to end.

#include "velmorandine/debugger.h"

#include <atomic>
#include <utility>

#include "debug/remote_debugger.h"
#include "debug/watchpoints.h"
#include "engine/loop/frames.h"
#include "engine/run_control.h"
#include "foundation/containers/list.h"
#include "foundation/process/tasks.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/implementations.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_state.h"
#include "objmgr/values/references.h"
#include "sessions/lifetime.h"

using classes::ClassPlace;

namespace {

bool runsScripts(const obThis* session) {
    // Either sign is enough: calls counted as active, or an interpreter that has a frame.
    // Attaching and detaching both use this to decide whether the run may be begun or ended here.
    return session->active_calls > 0 || (session->interpreter && session->interpreter->registers);
}

void freeLists(obThis* session) {
    DebuggerState& debugger = debuggerOf(session);
    // Fetches the first watchpoint anew on each turn, so the loop ends only because
    // rt_delete_watchpoint takes the record out of the list.
    while (auto* watch =
               debugger.watchpoints ? static_cast<RT_WATCHPOINT*>(shlist_get_first(debugger.watchpoints)) : nullptr)
        rt_delete_watchpoint(session, watch);
    for (RT_DEBUG_LOCATION* breakpoint : itemsOf<RT_DEBUG_LOCATION>(debugger.breakpoints))
        rt_free_debug_location(session, breakpoint);
    // The lists go after the records in them. Each pointer becomes null, and rt_stop_debug,
    // rt_breakpoint and rt_create_watchpoint take a null list as a sign that no debugger is
    // attached.
    for (SH_LIST** list : {&debugger.breakpoints, &debugger.watchpoints})
        if (*list) shlist_delete(std::exchange(*list, nullptr));
}

}   // namespace

// ---- attaching

int32_t rt_start_debug(obThis* session, const RT_DEBUG_CALLBACKS* callbacks, void* argument) {
    freeLists(session);   // of a debugger that was there before
    DebuggerState& debugger = debuggerOf(session);
    debugger.breakpoints = shlist_new(session->heap, session->work_pool);
    debugger.watchpoints = shlist_new(session->heap, session->work_pool);
    // If one list cannot be made, the other goes too, so that a half attached debugger never
    // remains. The callbacks are not yet touched at this point.
    if (!debugger.breakpoints || !debugger.watchpoints) {
        freeLists(session);
        return 0;
    }
    debugger.tell = callbacks->stopped;
    debugger.tellOfWatch = callbacks->watchEnds;
    debugger.argument = argument;
    // A step left over from an earlier debugger would otherwise still be in force for the new one.
    debugger.step = step_none;
    debugger.breakLine = 0xFFFF;
    if (runsScripts(session)) return 1;   // the next calls see it
    if (!session->running) ob_begin_run(session);
    // A deployed session keeps its mode and gets no debug_resume; any other is put into idle mode
    // with resuming allowed.
    if (session->mode != mode_deployed) {
        ob_set_mode(session, mode_idle);
        session->debug_resume = 1;
    }
    // rt_stop_debug leaves this set when it detaches during a script. It is cleared here once
    // nothing runs, so a new debugger does not begin with the old request to halt.
    session->halt = 0;
    return 1;
}

int32_t rt_stop_debug(obThis* session) {
    DebuggerState& debugger = debuggerOf(session);
    // The list of breakpoints doubles as the mark of an attached debugger, so a second call
    // returns 0 and changes nothing.
    if (!debugger.breakpoints) return 0;
    freeLists(session);
    debugger.step = step_none;
    debugger.tell = nullptr;
    debugger.tellOfWatch = nullptr;
    session->debug_resume = 0;
    if (runsScripts(session)) {   // whoever began the run ends it
        // Frames of scripts are still on the stack, so the mode and the run are left alone. The
        // script is merely asked to halt.
        session->halt = 1;
        return 1;
    }
    if (session->mode == mode_deployed) return 1;
    ob_set_mode(session, mode_idle);
    if (session->running) ob_end_run(session);
    session->debug_resume = 0;
    return 1;
}

// ---- breakpoints

namespace {

// The routine that a row of a class leads to: a breakpoint counts in the class that implements it.
struct Implementation {
    // The class that holds the script, which may be an ancestor of the one asked about. It stays
    // no_class_id unless code is set as well.
    ob_group_class_id type = no_class_id;
    const ob_pcode_blk* code = nullptr;   // null for none, and for a routine without line numbers

    // Goes from the class asked about to the one that implements the row, then to its compiled
    // routine. Each failed step leaves both fields at their defaults, so a non-null code has at
    // least one line entry, which statementOf needs.
    Implementation(obThis* session, ob_group_class_id asked, ob_vtable_id row) {
        const classes::Implementation found =
            classes::findImplementation(session, classes::definitionOf(session, asked), row);
        if (!found) return;
        int32_t isEvent;
        const ob_routine* routine = ob_fetch_routine(session, found.entry, found.declaration().routine_id, &isEvent);
        if (!routine || !routine->pcode || !routine->pcode->lineCount) return;
        type = found.place.id();
        code = routine->pcode;
    }

    bool hasLine(uint32_t line) const {
        // Takes an exact match only. The test of code stands in the loop condition, so a routine
        // without code has no lines.
        for (uint32_t i = 0; code && i < code->lineCount; ++i)
            if (code->lines[i].line == line) return true;
        return false;
    }
    // The line of the statement to which this line belongs: its own, or else the one before; or the first of all.
    uint32_t statementOf(uint32_t line) const {
        uint32_t before = 0, first = UINT32_MAX;
        for (uint32_t i = 0; i < code->lineCount; ++i) {
            const uint32_t one = code->lines[i].line;
            if (one <= line) before = std::max(before, one);
            first = std::min(first, one);
        }
        return before ? before : first;
    }
};

}   // namespace

int32_t rt_is_line_executable(obThis* session, ob_group_class_id type, ob_vtable_id row, uint32_t line) {
    return Implementation(session, type, row).hasLine(line);
}

int32_t rt_breakpoint(obThis* session, int32_t set, ob_group_class_id type, ob_vtable_id row, uint32_t line,
                      uint32_t hitTarget, const char* condition, int32_t serial) {
    SH_LIST* breakpoints = debuggerOf(session).breakpoints;
    const Implementation routine(session, type, row);
    if (!breakpoints || !routine.code) return 0;
    // Done before setting and clearing alike, so that a breakpoint can be cleared with the same
    // line with which it was set, even if it was moved.
    line = routine.statementOf(line);
    const bool isRemote = debuggerOf(session).isRemote;
    if (set) {
        RT_DEBUG_LOCATION* added =
            rt_create_debug_location(session, routine.type, line, row, hitTarget, condition, nullptr, serial);
        if (!added) return 0;
        // Until the list has taken the record, it belongs to this function and must be freed here.
        if (!shlist_insert(breakpoints, added)) {
            rt_free_debug_location(session, added);
            return 0;
        }
        return !isRemote || remote_debugger::setBreakpoint(session, added);
    }
    for (RT_DEBUG_LOCATION* one : itemsOf<RT_DEBUG_LOCATION>(breakpoints)) {
        // Compares with the implementing class and the moved line, as they were stored on setting.
        // Clearing ends at the first match, so a line set twice needs two calls.
        if (one->type != routine.type || one->row != row || one->line != line) continue;
        // The remote side is told while the record still exists, since it is passed along.
        const bool isDone = !isRemote || remote_debugger::clearBreakpoint(session, one);
        // shlist_remove takes no item but works on the list's current one, so the list is walked
        // until the record is current. The record is freed after that, when the list no longer
        // refers to it.
        for (void* item = shlist_get_first(breakpoints); item; item = shlist_get_next(breakpoints))
            if (item == one) {
                shlist_remove(breakpoints);
                break;
            }
        rt_free_debug_location(session, one);
        return isDone;
    }
    return 0;
}

void rt_set_target_line(obThis* session, uint32_t line) {
    debuggerOf(session).runToLine = static_cast<int32_t>(line);
}
void rt_set_remote_debug(obThis* session, int32_t isRemote) {
    debuggerOf(session).isRemote = isRemote != 0;
}

// ---- watched variables

namespace {

// The frame in which a cell lies; null for a cell of no frame.
const OB_DATA_NODE* frameOf(const obThis* session, const OB_DATA_NODE* cell) {
    if (!frames::contains(session, cell)) return nullptr;
    // Frames lie one above the other, the newest highest. Starting there, the walk goes to callers
    // until a frame begins at or below the cell. With frames at 100, 140 and 200, a cell at 150
    // lies in the one at 140. The contains test above makes sure that such a frame exists.
    OB_DATA_NODE* registers = session->interpreter->registers;
    while (registers > cell) registers = frames::headOf(registers).caller;
    return registers;
}

// What an argument by reference stands for may end before its routine, or move: so the argument itself is watched.
OB_DATA_NODE* watchedCell(obThis* session, const OB_VAR_INFO& variable) {
    // Without a viewed frame there is no argument to look for, and the cell given is watched.
    OB_DATA_NODE* frame = session->interpreter ? session->interpreter->viewed : nullptr;
    if (!frame) return variable.cell;
    OB_DATA_NODE* own = frames::viewedVariable(session, &frames::headOf(frame).code->routine->names, variable.index);
    // The index alone does not prove that the variable belongs to the viewed frame. It is taken
    // for an argument only if its reference leads to the very cell asked about.
    const bool isArgument =
        own && own->isReference() && own->reference && references::target(session, own->reference) == variable.cell;
    return isArgument ? own : variable.cell;
}

}   // namespace

RT_WATCHPOINT* rt_create_watchpoint(obThis* session, OB_VAR_INFO* variable, int32_t kind, int32_t remoteExtra,
                                    int32_t id) {
    static std::atomic<int32_t> last{0};
    DebuggerState& debugger = debuggerOf(session);
    const bool isField = variable->attributes & var_is_field && variable->instance;
    // Constants are refused for each kind of variable, indirect fields just where the variable
    // really is a field of an instance.
    const uint32_t refused = field_is_constant | (isField ? field_is_indirect : 0);
    if (!debugger.watchpoints || variable->attributes & refused) return nullptr;
    // For a remote session the cell is the value inside the caller's own record; otherwise it is
    // the live field or the variable in its frame.
    OB_DATA_NODE* cell = debugger.isRemote ? &variable->value
                         : isField         ? ob_get_field_data(session, variable->instance, variable->index)
                                           : watchedCell(session, *variable);
    if (!cell || (variable->watchesItem && !variable->value.isArray())) return nullptr;
    auto* watch = newRecord<RT_WATCHPOINT>(session->heap, session->work_pool);
    if (!watch) return nullptr;
    watch->cell = cell;
    // Shifted by one so that 0 can mean the whole variable: item 0 is kept as 1, and item 4 as 5.
    watch->item = variable->watchesItem ? variable->item + 1 : 0;
    watch->isField = isField && !debugger.isRemote;
    watch->frame = watch->isField ? nullptr : frameOf(session, cell);
    // Keeps the depth of the viewed call counted from the outermost. With 5 active calls and a
    // debugger level of 2 this is 3; other kinds of watch keep 0.
    watch->level = kind == watch_in_scope ? session->active_calls - static_cast<int32_t>(debugger.level) : 0;
    // Comes before the instance reference is taken, so a failure has nothing to undo but the
    // record.
    if (!shlist_insert(debugger.watchpoints, watch)) {
        kzstg_fee(session->heap, watch);
        return nullptr;
    }
    // A given id is kept. For 0 the next number is drawn, beginning with 1, from a counter that
    // the sessions of the process share, hence the atomic.
    watch->id = id ? id : ++last;
    watchpoints::takeSnapshot(session, watch);
    if (watch->isField) {
        // Hands over the address of the field inside the record, so the record must stay where it
        // is while the reference is registered.
        ob_insert_instance_ref(session, variable->instance, &watch->instance);
        watch->instance = variable->instance;
    }
    if (debugger.isRemote) remote_debugger::setWatchpoint(variable, watch->id, remoteExtra);
    return watch;
}

// ---- stops that scripts and others ask for

SYSTEM_FUNCTION(rt_debug_break) {
    // Without an attached debugger the break does nothing, and the script simply goes on. The step
    // is set before the stop so that the debugger's answer can replace it.
    if (debuggerOf(session).tell) {
        debuggerOf(session).step = step_into;   // unless the answer says otherwise
        rt_debug_stop(session);
    }
    ot_no_return_val(session);
    return 1;
}

// Returns only when it cannot halt: -1 without a current session, -2 when no script has a frame.
// Otherwise it marks the halt and then leaves by an exception, so code after the call does not
// run.
int32_t rt_external_halt() {
    obThis* session = rt_get_current_this();
    if (!session) return -1;
    if (!session->interpreter || !session->interpreter->registers) return -2;
    ot_halt(session, 0);
    throw debugging::Halt();
}

// ---- the developer trace

namespace {

// Null without a current session or without a trace in it; the rt_dbg functions below then do
// nothing.
SH_DBG* currentTrace() {
    const obThis* session = rt_get_current_this();
    return session ? session->trace_ctx : nullptr;
}

}   // namespace

void rt_dbg_outfile(const char* name) {
    if (SH_DBG* trace = currentTrace()) sh_dbg_outfile(trace, name);
}
void rt_dbg_set(int32_t channel) {
    if (SH_DBG* trace = currentTrace()) sh_dbg_set(trace, channel);
}
void rt_dbg_del(int32_t channel) {
    if (SH_DBG* trace = currentTrace()) sh_dbg_del(trace, channel);
}
void rt_dbg_on() {
    if (SH_DBG* trace = currentTrace()) sh_dbg_on(trace);
}
void rt_dbg_off() {
    if (SH_DBG* trace = currentTrace()) sh_dbg_off(trace);
}
