#include "engine/calls/call_stack.h"

#include "engine/loop/debug_stops.h"
#include "engine/loop/frames.h"
#include "engine/loop/recording.h"
#include "engine/opcodes/member_binding.h"
#include "engine/opcodes/verifier.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/members.h"
#include "objmgr/classes/strict_classes.h"
#include "objmgr/classes/work_text.h"
#include "objmgr/errors.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/types.h"

// ---- routines

namespace {

ob_routine* newestRoutine(const obThis* session) {
    const InterpreterState* state = session->interpreter;
    return state && state->registers ? frames::headOf(state->registers).code->routine : nullptr;
}

// The prototype that a module symbol names; null when it names none, or one without a routine.
const ob_proto* prototypeOf(const ob_class_entry* entry, uint16_t module) {
    const OB_LOOKUP_ENTRY* symbol = entry->modules.at(module);
    if (!symbol || !symbol->isInUse() || !entry->definition || symbol->target() >= entry->definition->prototypeCount)
        return nullptr;
    const ob_proto* prototype = entry->protoRecords + symbol->target();
    return prototype->routine_id == ob_routine_id::none ? nullptr : prototype;
}

// `changed` is what the routine uses of another library, which no longer has it so.
void raiseOutOfDate(obThis* session, OB_GROUP& group, const OB_MEMBER* changed) {
    classes::WorkText text(session, group.nameText());
    if (changed) {
        const bool isGlobal = changed->kind == member_function || changed->kind == member_variable;
        const char* type = isGlobal ? nullptr : ot_get_class_name(session, &group, changed->type);
        const char* name = group.constants->textAt(changed->name);
        text.add(" (");
        text.addClass(type ? type : "");
        text.add(type ? "." : "");
        text.add(*name == '+' ? name + 1 : name);
        text.add(" has changed or is gone)");
    }
    _rt_formatted_error(session, error_out_of_date, static_cast<const char*>(text));
}

}   // namespace

int32_t ob_open_routine_inst(obThis* session, OB_GROUP* group, ob_class_entry* entry, uint16_t module,
                             OB_DATA_NODE* arguments, int32_t argumentCount, int32_t) {
    const ob_proto* prototype = prototypeOf(entry, module);
    if (!prototype) return 0;
    int32_t isEvent;
    ob_routine* routine = ob_fetch_routine(session, entry, prototype->routine_id, &isEvent);
    if (!routine || !routine->header->hasBody) return 0;
    frames::RoutineCode* code = frames::codeOf(session, group, entry, prototype->vtable_id, routine);
    if (!code) {
        const OB_MEMBER* changed = nullptr;
        if (!opcode::bindMembers(session, *group, *routine, &changed) ||
            !opcode::isSound(session, *group, *entry, *routine, opcode::Rules{isStrict(session)}))
            raiseOutOfDate(session, *group, changed);
        return 0;
    }
    TRACE(20, "Pushing Group_id = %d, Class_id = %04x, Mod_id = %d\n", group->id, entry->slot->handle, module);
    if (debuggerOf(session).watchpoints) debugging::forgetEndedFrames(session);
    code = recording::inForm(code, recording::wantedBy(session));
    if (!code ||
        !frames::open(session, code, session->current_instance, arguments, static_cast<uint32_t>(argumentCount)))
        return 0;
    ++session->active_calls;
    session->current_routine = routine;
    return 1;
}

int32_t ob_open_module_inst(obThis* session, OB_GROUP* group, ob_class_entry* entry, uint16_t module, int32_t kind) {
    return ob_open_routine_inst(session, group, entry, module, nullptr, 0, kind);
}

ob_routine* ob_pop_routine(obThis* session) {
    if (newestRoutine(session)) {
        const frames::RoutineCode* code = frames::headOf(session->interpreter->registers).code;
        TRACE(20, "Popping Group_id = %d, Class_id = %04x, Mod_id = %d\n", code->type.group, code->type.handle,
              code->module);
        frames::close(session);
    }
    if (debuggerOf(session).watchpoints) rt_watchpoints_leave_scope(session);
    leaveLevel(session);
    return newestRoutine(session);
}

void ob_close_routine_inst(obThis* session) {
    int32_t hasResult = session->return_set;   // what ends here may run scripts of its own
    session->current_routine = ob_pop_routine(session);
    session->return_set = hasResult;
}

ob_routine* ob_find_routine_on_stack(obThis* session, uint16_t groupId, ob_class_hndl type, uint16_t module) {
    frames::Level level;
    for (uint32_t number = 0; frames::level(session, number, &level); ++number)
        if (level.code->type == ob_group_class_id{groupId, type} && level.code->module == module)
            return level.code->routine;
    return nullptr;
}

// ---- the debugger

int32_t ob_dbg_pop_call_stack_ntimes(obThis* session, int32_t count) {
    for (; count > 0; --count) {
        if (!frames::lookFrom(session, debuggerOf(session).level + 1)) return 0;
        ++debuggerOf(session).level;
    }
    return 1;
}

int32_t ob_dbg_push_call_stack_ntimes(obThis* session, int32_t count) {
    for (; count > 0; --count) {
        if (!debuggerOf(session).level) return 0;
        frames::lookFrom(session, --debuggerOf(session).level);
    }
    return 1;
}

RT_DEBUG_LOCATION* ob_get_current_stack_location(obThis* session) {
    frames::Level level;
    if (!newestRoutine(session) || !frames::level(session, debuggerOf(session).level, &level)) return nullptr;
    auto* location = newRecord<RT_DEBUG_LOCATION>(session->heap, session->work_pool);
    if (!location) return nullptr;
    location->type = level.code->type;
    location->row = level.code->row;
    location->line = static_cast<uint32_t>(level.line);
    location->session = session;
    return location;
}
