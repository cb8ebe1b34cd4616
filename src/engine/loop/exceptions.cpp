// Try blocks: the records, and what an exception does with them (exceptions.h).

#include "engine/loop/exceptions.h"

#include "engine/loop/frames.h"
#include "engine/loop/handlers.h"
#include "engine/loop/interpreter.h"
#include "engine/values/arguments.h"
#include "engine/values/references.h"
#include "foundation/process/trace.h"
#include "objmgr/calls/call_stack.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"

namespace {

constexpr int32_t trace_records = 20, trace_jumps = 30;

template <class Record>
Record* newest(SH_LIST* list) {
    return list && list->last ? static_cast<Record*>(list->last->item) : nullptr;
}

template <class Record>
Record* ofThisFrame(const obThis* session, SH_LIST* list) {
    Record* record = newest<Record>(list);
    return record && record->registers == session->interpreter->registers ? record : nullptr;
}

// Frees the newest record. Returns the one below.
template <class Record>
Record* drop(obThis* session, SH_LIST* list) {
    shlist_get_last(list);
    void* record = shlist_remove(list);
    kzstg_fee(session->heap, record);
    return newest<Record>(list);
}

template <class Record>
Record* append(obThis* session, SH_LIST** list) {
    if (!*list) *list = shlist_new(session->heap, session->gosub_pool);
    auto* record = newRecord<Record>(session->heap, session->gosub_pool);
    if (!*list || !record || !shlist_insert(*list, record)) {
        kzstg_fee(session->heap, record);
        return nullptr;
    }
    record->registers = session->interpreter->registers;
    return record;
}

// An exception is a registered place: it moves by registering the new one first.
void move(obThis* session, Near<ob_obinst>* to, Near<ob_obinst>* from) {
    if (*to) ob_clear_instance_ref(session, to);
    *to = *from;
    if (!*from) return;
    ob_insert_instance_ref(session, *to, to);
    ob_clear_instance_ref_no_del(session, from);
}

}   // namespace

KZ_API void ob_push_exception(obThis* session, uint32_t catchOffset, uint32_t finallyOffset) {
    auto* record = append<RT_TRY_RECORD>(session, &session->interpreter->tryRecords);
    if (!record) return;
    record->catchOffset = catchOffset;
    record->finallyOffset = finallyOffset;
    record->stackDepth = interpreter::stackDepth(session);
    TRACE(trace_records, "Pushing catchLoc = %x, finallyLoc = %x, routine_level = %d\n", catchOffset, finallyOffset,
          session->active_calls);
}

KZ_API RT_TRY_RECORD* ob_pop_exception(obThis* session) {
    SH_LIST* list = session->interpreter->tryRecords;
    auto* record = newest<RT_TRY_RECORD>(list);
    if (!record) return nullptr;
    TRACE(trace_records, "Popping catchLoc = %x, finallyLoc = %04x, routine_level = %d\n", record->catchOffset,
          record->finallyOffset, session->active_calls);
    // An exception that was thrown meanwhile takes its place.
    if (record->exception) {
        if (session->exception)
            ob_clear_instance_ref(session, &record->exception);
        else
            move(session, &session->exception, &record->exception);
    }
    return drop<RT_TRY_RECORD>(session, list);
}

KZ_API void ob_push_gosub(obThis* session, uint32_t returnOffset) {
    auto* record = append<RT_GOSUB_RECORD>(session, &session->interpreter->gosubRecords);
    if (!record) return;
    record->returnOffset = returnOffset;
    TRACE(trace_records, "Pushing returnLoc = %x, routine_level = %d\n", returnOffset, session->active_calls);
}

KZ_API RT_GOSUB_RECORD* ob_pop_gosub(obThis* session) {
    SH_LIST* list = session->interpreter->gosubRecords;
    auto* record = newest<RT_GOSUB_RECORD>(list);
    if (!record) return nullptr;
    TRACE(trace_records, "Popping gosub stack returnLoc = %x, routine_level = %d\n", record->returnOffset,
          session->active_calls);
    return drop<RT_GOSUB_RECORD>(session, list);
}

KZ_API RT_TRY_RECORD* rt_top_try_record(obThis* session) {
    return ofThisFrame<RT_TRY_RECORD>(session, session->interpreter->tryRecords);
}
KZ_API RT_GOSUB_RECORD* rt_top_gosub_record(obThis* session) {
    return ofThisFrame<RT_GOSUB_RECORD>(session, session->interpreter->gosubRecords);
}
KZ_API void rt_pop_level_try_records(obThis* session) {
    while (rt_top_try_record(session)) ob_pop_exception(session);
}
KZ_API void rt_pop_level_gosub_records(obThis* session) {
    while (rt_top_gosub_record(session)) ob_pop_gosub(session);
}

KZ_API int32_t rt_handle_pending_exception(obThis* session) {
    RT_TRY_RECORD* record = rt_top_try_record(session);
    if (!record) {
        ot_set_null_return_val(session, type_any);
        return 0;
    }
    move(session, &record->exception, &session->exception);
    switch (record->state) {
    case in_try:
        record->state = in_catch;
        interpreter::cutStack(session, record->stackDepth);
        programCounter(session) = record->catchOffset;
        TRACE(trace_jumps, "Jumping to Catch block.\n");
        break;
    case in_catch:
        record->state = in_finally;
        interpreter::cutStack(session, record->stackDepth);
        programCounter(session) = record->finallyOffset;
        TRACE(trace_jumps, "Jumping to Finally block.\n");
        break;
    default: record->state = finally_done; break;   // the finally block goes on, and the exception waits for its end
    }
    return 1;
}

// ---- the opcodes

HANDLER(pushTry) {
    ob_push_exception(session, instruction[1], instruction[2]);
    return 1;
}

HANDLER(popTry) {
    ob_pop_exception(session);
    return 1;
}

// Does the clause's variable take the exception? Its class is that of the clause.
HANDLER(catchException) {
    OT_REFPAK* packet = expression::pop(session).value.reference;
    RT_TRY_RECORD* record = rt_top_try_record(session);
    bool fits = false;
    if (packet && record && record->exception) {
        OB_GROUP* group = nullptr;
        ob_class_hndl type = ob_get_obinst_class_and_group(session, record->exception, &group);
        fits = ob_find_type_ancestor(session, groupOf(session, packet->group), packet->type, group, type) == 1;
        if (fits) {
            ot_assign_ref_obinst(session, packet, record->exception, 0, type);
            ob_clear_instance_ref(session, &record->exception);
        }
    }
    if (packet) references::release(session, packet);
    expression::setBool(*session->expr_top++, fits, false);
    return 1;
}

HANDLER(throwException) {
    ob_obinst* exception = expression::pop(session).value.instance;
    if (!exception) return rt_error(session, error_null_object);
    if (session->exception) ob_clear_instance_ref(session, &session->exception);
    session->exception = exception;
    ob_insert_instance_ref(session, exception, &session->exception);
    return 1;
}

HANDLER(callFinally) {
    if (RT_TRY_RECORD* record = rt_top_try_record(session)) record->state = in_finally;
    ob_push_gosub(session, programCounter(session));
    programCounter(session) = instruction[1];
    return 1;
}

HANDLER(returnFromFinally) {
    RT_TRY_RECORD* record = rt_top_try_record(session);
    RT_GOSUB_RECORD* caller = rt_top_gosub_record(session);
    int32_t result = 1;
    if (record && caller) {
        programCounter(session) = caller->returnOffset;
        record->state = finally_done;
    } else {
        result = rt_error(session, error_finally_return);
    }
    if (caller) ob_pop_gosub(session);
    return result;
}
