// Calls of the loop (instructions.h): which routine they mean, those that leave the loop, and what goes on after an
// instruction that failed.
//
// A script calls a script within the loop. All other calls, and those that somebody watches, go through the class like a
// call from C++ (objmgr/calls/calls.h), with the arguments as they lie in front of the routine.

#include "engine/calls/script_calls.h"
#include "engine/loop/debugging.h"
#include "engine/loop/exceptions.h"
#include "engine/loop/handlers.h"
#include "engine/loop/instructions.h"
#include "engine/loop/interpreter.h"
#include "engine/values/arguments.h"
#include "objmgr/calls/calls.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/routines.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"

using namespace interpreter;

namespace {

EXPR_STACK_NODE* entryAt(OB_DATA_NODE* registers, uint32_t index) {
    return reinterpret_cast<EXPR_STACK_NODE*>(registers + index);
}

// The newest frame for all who may ask, and its program counter behind the instruction.
void standAt(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, EXPR_STACK_NODE* top) {
    frames::enter(session, registers, top);
    programCounter(session) = offsetBehind(*frames::headOf(registers).code, instruction);
}

// The routine of a row, when it is a script with a body.
frames::RoutineCode* scriptOf(obThis* session, OB_GROUP* group, ob_class_hndl type, ob_vtable_id row) {
    const uint16_t index = ob_type_vtable_module_srch(session, &group, &type, row);
    ob_class_entry* entry = index == no_symbol ? nullptr : ob_get_class_entry(session, &group, type);
    if (!entry || !entry->definition || index >= entry->definition->prototypeCount) return nullptr;
    const ob_proto& prototype = entry->protoRecords[index];
    if (prototype.kind() != routine_script || prototype.routine_id == ob_routine_id::none ||
        prototype.module_id == no_symbol)
        return nullptr;
    int32_t isEvent;
    ob_routine* routine = ob_fetch_routine(session, entry, prototype.routine_id, &isEvent);
    if (!routine || !routine->header->hasBody || !routine->pcode) return nullptr;
    frames::RoutineCode* code = frames::codeOf(session, group, entry, prototype.vtable_id, routine);
    return code && translate(session, code) ? code : nullptr;
}

frames::RoutineCode* remember(CallSite& site, uint32_t way, uint32_t type, frames::RoutineCode* code) {
    if (!code || code->shape != site.shape || code->shape == frames::no_shape) return nullptr;
    const uint32_t generation = frames::codeGeneration;
    if (site.generation != generation)
        for (uint64_t& found : site.found) found = 0;
    site.found[way] = type | static_cast<uint64_t>(nearAddress(code)) << 32;
    __atomic_store_n(&site.generation, generation, __ATOMIC_RELEASE);
    return code;
}

}   // namespace

frames::RoutineCode* interpreter::findFunction(obThis* session, OB_DATA_NODE* registers, CallSite& site) {
    if (session->interpreter->watched) return nullptr;
    OB_GROUP* group = frames::headOf(registers).code->group;
    ob_class_hndl type = site.type;
    uint16_t module = site.selector;
    ob_class_entry* entry = ob_get_class_entry(session, &group, type);
    if (!entry || ob_func_indirect(session, &group, &entry, &module) != 1 || !entry || !entry->slot) return nullptr;
    return remember(site, 0, 0, scriptOf(session, group, entry->slot->handle, static_cast<ob_vtable_id>(site.row)));
}

frames::RoutineCode* interpreter::findMethod(obThis* session, OB_DATA_NODE* registers, OB_RUNTIME_CLASS* type,
                                             CallSite& site) {
    if (session->interpreter->watched || !type) return nullptr;
    // While an application is developed, a class may have changed since the code was compiled that calls it.
    if (session->design_time && type->group != frames::headOf(registers).code->group) return nullptr;
    return remember(site, CallSite::wayOf(nearAddress(type)), nearAddress(type),
                    scriptOf(session, type->group, type->handle, static_cast<ob_vtable_id>(site.row)));
}

int32_t interpreter::callOutside(obThis* session, OB_DATA_NODE* registers, const Instruction* call,
                                 ob_obinst* instance) {
    const auto& site = *nearPointer<CallSite>(static_cast<uint32_t>(call->c));
    const uint16_t* words = site.words;
    standAt(session, registers, call, entryAt(registers, std::min(call->a, call->b)));
    // The cells lie one after the other, each with its data. The next frame may cover them.
    OB_DATA_NODE arguments[frames::most_shaped];
    SH_DEC data[frames::most_shaped];
    const OB_DATA_NODE* from = registers + call->b + frames::cells_of_head;
    for (uint32_t i = 0; i < site.count; ++i) {
        arguments[i] = *from;
        const uint32_t form = site.shape >> 2 * i & 3;
        if (form != frames::form_cell) {
            memcpy(&data[i], from + 1, (form - 1) * sizeof *from);
            arguments[i].data = &data[i];
            arguments[i].setStyle(stack_style);
        }
        from += form;
    }
    const int32_t done =
        callWithCells(session, words, site.type, site.selector, instance, arguments, entryAt(registers, call->a));
    return done;
}

void interpreter::endUnheld(obThis* session, ob_obinst* instance, OB_DATA_NODE* registers, const Instruction* call) {
    // An entry below the arguments doesn't keep it, but the result does.
    const bool hasArguments = call->b < call->a;
    standAt(session, registers, call, entryAt(registers, hasArguments ? call->b : call->a + frames::cells_of_entry));
    const int32_t skipped = session->root_skip;
    session->root_skip = hasArguments ? nearPointer<CallSite>(static_cast<uint32_t>(call->c))->count + 1 : 0;
    Near<ob_obinst> object = instance;
    ob_insert_instance_ref(session, instance, &object);
    ob_clear_instance_ref(session, &object);
    session->root_skip = skipped;
}

const Instruction* interpreter::endFrame(obThis* session, OB_DATA_NODE* registers) {
    const Instruction* call = frames::headOf(registers).resume;
    frames::enter(session, registers, entryAt(registers, frames::headOf(registers).code->variableCells));
    frames::close(session);
    programCounter(session) = offsetBehind(*frames::headOf(session->interpreter->registers).code, call);
    return call;
}

void interpreter::giveResult(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    standAt(session, registers, instruction, entryAt(registers, frames::headOf(registers).code->variableCells));
    returnFlag(session) = 1;
    if (instruction->go == operations[do_returnNothing]) {
        ot_no_return_val(session);
        return;
    }
    const OB_DATA_NODE* from = registers + instruction->a;
    EXPR_STACK_NODE entry{.value = *from, .bytes = {}, .group = static_cast<uint16_t>(instruction->c), .lvalue = 0};
    if (instruction->go == operations[do_returnEntry]) {
        expression::copy(entry, *reinterpret_cast<const EXPR_STACK_NODE*>(from));
    } else if (instruction->go != operations[do_returnCell]) {
        memcpy(entry.bytes, from + 1, sizeof entry.bytes);
        entry.value.data = &entry.bytes;
    }
    ot_set_return_from_entry(session, &entry, entry.group);
}

// ---- after a failure

namespace {

// A finally block goes on after an error in it, but only when the instruction has left what the next one expects. Else
// the block is given up: the search for a try block begins further out.
void leaveBrokenFinally(obThis* session) {
    for (const RT_TRY_RECORD* record; (record = rt_top_try_record(session)) && record->state >= in_finally;) {
        ob_pop_exception(session);
        if (rt_top_gosub_record(session)) ob_pop_gosub(session);
    }
}

}   // namespace

bool interpreter::goesOn(obThis* session, int32_t result, Outcome* outcome) {
    if (session->exception) [[unlikely]] {
        if (result != 1) leaveBrokenFinally(session);
        if (!rt_handle_pending_exception(session)) {
            *outcome = session->halt ? failed : uncaught;
            return false;
        }
        result = 1;
    }
    if (result == 1 && !session->halt) [[likely]]
        return true;
    *outcome = failed;
    return false;
}

const Instruction* interpreter::recover(obThis* session, const Instruction* instruction, int32_t result,
                                        Outcome* outcome) {
    for (;;) {
        OB_DATA_NODE* registers = session->interpreter->registers;
        const frames::RoutineCode& code = *frames::headOf(registers).code;
        const uint32_t position = programCounter(session);
        if (goesOn(session, result, outcome))
            return programCounter(session) == position ? instruction + 1 : instructionAt(code, programCounter(session));
        const Instruction* call = frames::headOf(registers).resume;
        if (!call) return nullptr;
        // The frame ends. For its caller an exception is no failure of the call.
        frames::close(session);
        programCounter(session) = offsetBehind(*frames::headOf(session->interpreter->registers).code, call);
        instruction = call;
        result = *outcome == uncaught;
    }
}

const Instruction* interpreter::fail(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction,
                                     int32_t error, Outcome* outcome) {
    standAt(session, registers, instruction, entryAt(registers, frames::headOf(registers).code->variableCells));
    InterpreterState& state = *session->interpreter;
    const int32_t inReserve = state.inReserve;
    state.inReserve |= error == error_recursion;   // the report may use the last part of the stretch
    const int32_t result = rt_error(session, error);
    state.inReserve = inReserve;
    return recover(session, instruction, result, outcome);
}
