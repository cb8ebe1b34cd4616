// Opcodes that lead a routine: jumps, its end, and the end of the run.

#include "engine/loop/interpreter.h"
#include "engine/opcodes/handlers.h"
#include "engine/run_control.h"
#include "engine/values/arguments.h"

HANDLER(returnFromRoutine) {
    if (instruction[2]) {
        if (!rt_error(session, error_result_missing)) return 0;
    } else if (instruction[1]) {
        const EXPR_STACK_NODE& entry = expression::pop(session);
        ot_set_return_from_entry(session, &entry, entry.group);
    } else {
        ot_no_return_val(session);
    }
    returnFlag(session) = 1;
    return 1;
}

OPERATION(haltRun, ot_halt(session, instruction[1] == 0));

HANDLER(jump) {
    programCounter(session) = instruction[1];
    return 1;
}

HANDLER(jumpIfFalse) {
    const OB_DATA_NODE& condition = expression::pop(session).value;
    if (condition.isNull() || !condition.unsignedInteger) programCounter(session) = instruction[1];
    return 1;
}

HANDLER(jumpIfTrue) {
    const OB_DATA_NODE& condition = expression::pop(session).value;
    if (!condition.isNull() && condition.unsignedInteger == 1) programCounter(session) = instruction[1];
    return 1;
}

OPERATION(breakpoint, 1);
