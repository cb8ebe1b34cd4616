// Functions of modules, which a class declares as its own (instructions.h). Those that take and give plain numbers are called
// straight away; all others take the way of every call that leaves the loop.

#include <algorithm>
#include <utility>

#include "engine/calls/call_stack.h"
#include "engine/calls/outside_functions.h"
#include "engine/loop/instructions.h"
#include "engine/loop/interpreter.h"
#include "engine/opcodes/handlers.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/session/distant_changes.h"

using namespace interpreter;

uint32_t interpreter::moduleFunction(obThis* session, OB_GROUP* group, ob_proto_entry& routine, uint32_t count) {
    const ob_proto& prototype = *routine.proto;
    if (prototype.kind() != routine_system_dll || group == session->typedef_group ||
        prototype.argumentCount() != count || session->secured ||
        (prototype.return_type != type_void && !arrays::isPlainNumber(prototype.return_type)))
        return 0;
    for (const OB_PROTO_ARG& formal : group->types->formalsOf(prototype))
        if (!arrays::isPlainNumber(formal.type) || formal.isArray() || formal.passMode() != pass_value) return 0;
    const char* name = group->types->classTexts->textAt(prototype.name);
    return outside_functions::bindIfThere(session, group, &routine, name) ? nearAddress(&routine) : 0;
}

int32_t interpreter::callModule(obThis* session, OB_DATA_NODE* registers, const Instruction* call, ob_obinst* instance,
                                const ob_proto_entry& routine) {
    const auto& site = call->record<CallSite>();
    standAt(session, registers, call, entryAt(registers, std::min(call->a, call->b)));
    distant_changes::send(session);
    OB_DATA_NODE cells[frames::most_shaped];
    const OB_DATA_NODE* from = registers + call->b + frames::cells_of_head;
    for (uint32_t i = 0; i < site.count; ++i, from += frames::cells_of_argument) cells[i] = *from;
    // It may call scripts, which know where it stands. They find the object and the result as those of any call.
    EXPR_STACK_NODE result;
    result.value.set(0, null_any.flags, null_any.type);
    result.group = no_group;
    result.lvalue = 0;
    EXPR_STACK_NODE* const before = std::exchange(session->return_cell, &result);
    session->current_instance = instance;
    session->return_set = 0;
    int32_t done;
    {
        const ReadArguments arguments(session, cells, nullptr);
        done = outside_functions::callModule(session, static_cast<int32_t>(site.count),
                                             __atomic_load_n(&routine.address, __ATOMIC_ACQUIRE));
    }
    session->return_cell = before;
    session->current_instance = frames::headOf(registers).instance;
    lookWhoWatches(session);
    if (!done || session->halt) [[unlikely]] {
        session->last_return_cell = nullptr;
        if (!session->exception && !session->halt) rt_error(session, error_bad_routine);
        return 0;
    }
    EXPR_STACK_NODE& entry = *entryAt(registers, call->a);
    const bool isAsDeclared = result.value.type == routine.proto->return_type && result.value.type != type_real;
    if (isAsDeclared && session->return_set && !session->exception) [[likely]] {
        entry.value.set(result.value.value, result.value.flags, result.value.type);
        entry.group = no_group;
        entry.lvalue = 0;
        session->return_set = 0;
        return 1;
    }
    session->last_return_cell = &result;
    done = takeResult(session, *site.words, &entry);
    session->last_return_cell = nullptr;
    return done;
}
