#include "engine/calls/call_stack.h"

#include "engine/calls/routine_execution.h"
#include "engine/loop/debug_stops.h"
#include "engine/loop/frames.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/upper_layers.h"

namespace {

// Room for one more item, which is not filled. The capacity doubles, so that deep recursion stays cheap.
template <class Item>
Item* add(obThis* session, SH_GRWBLK*& block, uint32_t first) {
    if (!block && !(block = sh_new_grwblk(session->heap, first, sizeof(Item), session->work_pool))) return nullptr;
    if (block->count < block->capacity) return static_cast<Item*>(block->items) + block->count++;
    if (block->capacity > block->growStep) block->growStep = block->capacity;
    const Item empty{};
    uint32_t index = sh_add_to_grwblk(session->heap, block, &empty, session->work_pool);
    return index == no_index ? nullptr : static_cast<Item*>(block->items) + index;
}

// The data of a double or a decimal lies in the result itself, and the cell points at it.
void followMove(ob_call_frame* frames, uint32_t count, uint32_t oldBegin, uint32_t oldEnd) {
    uint32_t moved = nearAddress(frames) - oldBegin;
    if (!moved) return;
    for (ob_call_frame* frame = frames; frame != frames + count; ++frame) {
        uint32_t& data = frame->result.value.value;
        OB_STORAGE_STYLE style = frame->result.value.style();
        if ((style == stack_style || style == ptr_style) && data >= oldBegin && data < oldEnd) data += moved;
    }
}

}   // namespace

// ---- call frames

EXPR_STACK_NODE* ob_set_curr_rtinst_and_return(obThis* session, ob_obinst* instance) {
    SH_GRWBLK* stack = session->rtinst_stack;
    uint32_t oldBegin = stack ? nearAddress(stack->items) : 0, count = stack ? stack->count : 0;
    auto* frame = add<ob_call_frame>(session, session->rtinst_stack, 20);
    if (!frame) return nullptr;
    if (count) followMove(frame - count, count, oldBegin, oldBegin + count * sizeof(ob_call_frame));

    frame->result = {.value = null_any, .bytes = {}, .group = no_group, .lvalue = 0};
    frame->savedInstance = session->current_instance;
    frame->savedArguments = session->active_call_args;
    frame->savedArgumentCount = session->active_call_argc;
    session->active_call_args = nullptr;
    session->active_call_argc = 0;
    session->last_return_cell = nullptr;
    session->current_instance = instance;
    session->objects.callsNoted = 0;
    return session->return_cell = &frame->result;
}

void ob_unset_curr_rtinst_and_return(obThis* session) {
    session->last_return_cell = session->return_cell;
    SH_GRWBLK* stack = session->rtinst_stack;
    if (!stack || !stack->count) {
        session->current_instance = nullptr;
        session->active_call_args = nullptr;
        session->active_call_argc = 0;
        session->return_cell = nullptr;
        return;
    }
    auto* frame = static_cast<ob_call_frame*>(stack->items) + --stack->count;
    session->current_instance = frame->savedInstance;
    session->active_call_args = frame->savedArguments;
    session->active_call_argc = frame->savedArgumentCount;
    session->return_cell = stack->count ? &frame[-1].result : nullptr;
}

// ---- the current group

void ob_push_current_group(obThis* session, OB_GROUP* group) {
    if (session->current_group)
        if (auto* id = add<uint16_t>(session, session->group_stack, 20)) *id = session->current_group->id;
    session->current_group = group;
}

void ob_pop_current_group(obThis* session, int32_t) {
    SH_GRWBLK* stack = session->group_stack;
    session->current_group =
        stack && stack->count ? groupOf(session, static_cast<uint16_t*>(stack->items)[--stack->count]) : nullptr;
}

CurrentGroup::CurrentGroup(obThis* session, OB_GROUP* group)
    : session_(session), saved_(session->current_group), savedId_(saved_ ? saved_->id : no_group) {
    session->current_group = group;
}

CurrentGroup::~CurrentGroup() {
    session_->current_group = savedId_ == no_group ? saved_ : groupOf(session_, savedId_);
}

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

}   // namespace

int32_t ob_open_routine_inst(obThis* session, OB_GROUP* group, ob_class_entry* entry, uint16_t module,
                             OB_DATA_NODE* arguments, int32_t argumentCount, int32_t) {
    const ob_proto* prototype = prototypeOf(entry, module);
    if (!prototype) return 0;
    int32_t isEvent;
    ob_routine* routine = ob_fetch_routine(session, entry, prototype->routine_id, &isEvent);
    if (!routine || !routine->header->hasBody) return 0;
    frames::RoutineCode* code = frames::codeOf(session, group, entry, prototype->vtable_id, routine);
    if (!code) return 0;
    TRACE(20, "Pushing Group_id = %d, Class_id = %04x, Mod_id = %d\n", group->id, entry->slot->handle, module);
    if (!frames::open(session, code, session->current_instance, arguments, static_cast<uint32_t>(argumentCount)))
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
    if (session->watchpoints) rt_watchpoints_leave_scope(session);
    if (session->active_calls > 0 && (--session->active_calls == 0 || ob_at_call_depth_mark(session)))
        rt_hit_level_0(session);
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

// ---- marks

void ob_push_call_depth_mark(obThis* session) {
    if (session->depth_count == session->depth_capacity) {
        uint32_t bytes = static_cast<uint32_t>(session->depth_capacity + 10) * sizeof(ob_depth_mark);
        void* grown = session->depth_marks ? kzstg_realc(session->heap, session->depth_marks, bytes, session->work_pool)
                                           : kzstg_alc(session->heap, bytes, session->work_pool);
        if (!grown) return;
        session->depth_marks = static_cast<ob_depth_mark*>(grown);
        session->depth_capacity += 10;
    }
    session->depth_marks[session->depth_count++] = {session->active_calls};
}

void ob_free_call_depth_marks(obThis* session) {
    if (!session->depth_count || --session->depth_count) return;
    kzstg_fee(session->heap, session->depth_marks);
    session->depth_marks = nullptr;
    session->depth_capacity = 0;
}

int32_t ob_at_call_depth_mark(obThis* session) {
    return session->depth_count && session->depth_marks[session->depth_count - 1].activeCalls == session->active_calls;
}

// ---- the debugger

int32_t ob_dbg_pop_call_stack_ntimes(obThis* session, int32_t count) {
    for (; count > 0; --count) {
        if (!frames::lookFrom(session, session->debug_level + 1)) return 0;
        ++session->debug_level;
    }
    return 1;
}

int32_t ob_dbg_push_call_stack_ntimes(obThis* session, int32_t count) {
    for (; count > 0; --count) {
        if (!session->debug_level) return 0;
        frames::lookFrom(session, --session->debug_level);
    }
    return 1;
}

RT_DEBUG_LOCATION* ob_get_current_stack_location(obThis* session) {
    frames::Level level;
    if (!newestRoutine(session) || !frames::level(session, session->debug_level, &level)) return nullptr;
    auto* location = newRecord<RT_DEBUG_LOCATION>(session->heap, session->work_pool);
    if (!location) return nullptr;
    location->type = level.code->type;
    location->row = level.code->row;
    location->line = static_cast<uint32_t>(level.line);
    location->session = session;
    return location;
}
