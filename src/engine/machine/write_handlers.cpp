// Opcodes that run by their handlers, and built-in functions that need the whole frame.
//
// Machine code calls them as the loop does, and goes on when they have done what they should. An exception, a halt or an
// error is left to the loop.

#include <exception>
#include <utility>

#include "engine/loop/exceptions.h"
#include "engine/loop/interpreter.h"
#include "engine/loop/recording.h"
#include "engine/machine/writer.h"
#include "engine/opcodes/opcodes.h"

using namespace machine;

namespace {

thread_local std::exception_ptr thrown;

int32_t runHandler(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    expose(session, registers, entryAt(registers, instruction->a), instruction->b, instruction->words());
    return instruction->function<RT_OPCODE_HANDLER>()(session, instruction->words(), session, callResultOf(session), 0);
}

template <auto run, class... Arguments>
int32_t guarded(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, Arguments... others) {
    try {
        const int32_t result = run(session, registers, instruction, others...);
        if (result != 1) return work_failed;
        return session->exception || session->halt ? work_done : work_quiet;
    } catch (...) {
        thrown = std::current_exception();
        return work_failed;
    }
}

// ---- try blocks

int32_t enterTry(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    beginTry(session, registers, instruction);
    return work_quiet;
}

// Where a routine goes on after a leap: the instruction, and the machine code for it.
struct Place {
    uint64_t instruction;   // as in `Left`; 0 when something has to be settled first
    uint64_t code;          // then a WorkEnd
};

// `target` is null for a return from a finally block, which goes where the call was.
Place leap(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction, const Instruction* target) {
    const frames::RoutineCode& code = *frames::headOf(registers).code;
    const Instruction* to = !target ? returnFromFinally(*session->interpreter, registers)
                            : callFinally(session, registers, instruction) ? target
                                                                           : nullptr;
    if (!to) {
        const int32_t end = guarded<runHandler>(session, registers, instruction);
        if (end != work_quiet) return {0, static_cast<uint64_t>(end)};
        to = instructionAt(code, programCounter(session));
    }
    const uint32_t known = translationOf(code.start).machine->places[to - code.start];
    return {nearAddress(to) | static_cast<uint64_t>(operations[operationOf(code, to)]) << 32,
            known ? known : machine::leave};
}

Function functionOf(Operation operation) {
    switch (operation) {
    case do_alone: return guarded<runAlone>;
    case do_system: return guarded<callSystem>;
    case do_callMember: return guarded<callMember>;
    case do_handler:
    case do_light: return guarded<runHandler>;
    default: return nullptr;
    }
}

}   // namespace

void machine::throwAgain() {
    if (thrown) std::rethrow_exception(std::exchange(thrown, nullptr));
}

bool Writer::writeHandler() {
    if (!functionOf(operation_)) return false;
    const Instruction& i = *at_;
    const Label other = code_.label(), done = code_.label();
    if (operation_ == do_handler && writeAny(other)) code_.jump(done);
    code_.bind(other);
    callForInstruction(nearAddress(functionOf(operation_)));
    code_.bind(done);
    if (operation_ != do_alone) {
        forgetAll();
        return true;
    }
    // Nothing has changed but the entries of its operands, where the result lies too.
    const int32_t operands = 1 - opcode::changeOfDepth(i.words());
    const uint32_t first = i.a - static_cast<uint32_t>(operands) * frames::cells_of_entry;
    for (uint32_t cell = first; cell < i.a || cell < first + frames::cells_of_entry; ++cell) changed(cell);
    return true;
}

// A place gets another object. The old one may end, when that was its last place.
bool Writer::writeObjectStore() {
    const Instruction& i = *at_;
    const bool isField = operation_ == do_setFieldObject;
    if (isField || i.c) {
        if (isField)
            findField();
        else
            code_.load(rdx, cell(i.a));   // of an item
        code_.load(rcx, {rdx, 4});
        code_.jumpIf(rcx, below, first_class_handle << 16, otherwise());
        code_.calculate(bit_and, rcx, cell_style | cell_array | cell_passing);
        code_.jumpIf(rcx, not_equal, styleFlags(ptr_style), otherwise());
        code_.move(rdi, rdx, true);
    } else {
        code_.address(rdi, cell(i.a));
        changed(i.a);
    }
    code_.address(rsi, cell(isField ? i.a : i.b));
    if (exchangeCode())
        callShared(exchangeCode());
    else
        callFunction(nearAddress(exchangeObject));
    const Label done = code_.label();
    code_.jumpIf(rax, equal, 0, done);
    code_.move(rcx, rax);
    callForInstruction(nearAddress(guarded<endReplaced, ob_obinst*>));
    code_.bind(done);
    return true;
}

void Writer::callOutsideHere() {
    callForInstruction(operation_ == do_call ? nearAddress(guarded<callFunctionOutside>)
                                             : nearAddress(guarded<callMethodOutside>));
}

bool Writer::writeRecord() {
    callForInstruction(nearAddress(operation_ == do_recordLine    ? recording::line
                                   : operation_ == do_recordBegin ? recording::routine
                                                                  : recording::leave));
    return true;
}

void Writer::callNamedOutside() {
    callForInstruction(nearAddress(guarded<callNamed>));
}

bool Writer::writeTry() {
    if (operation_ == do_beginTry) {
        callForInstruction(nearAddress(enterTry));
        return true;
    }
    if (operation_ == do_endTry) {
        code_.move(rdi, rbp, true);
        code_.move(rsi, rbx, true);
        callFunction(nearAddress(endTry));
        code_.calculate(bit_and, rax, 1);
        code_.jumpIf(equal, otherwise());
        return true;
    }
    code_.load(rdi, {rbp, OFFSET(InterpreterState, session)}, true);
    code_.move(rsi, rbx, true);
    code_.constant(rdx, nearAddress(at_));
    const auto* words = at_->words();
    code_.constant(rcx, *words == SM_GOSUB ? nearAddress(instructionAt(routine_, words[1])) : 0);
    callFunction(nearAddress(leap));
    const Label isUnsettled = code_.label();
    code_.jumpIf(rax, equal, 0, isUnsettled, true);
    code_.jump(rdx);
    code_.bind(isUnsettled);
    code_.jumpIf(rdx, equal, 0, exitTo(do_failed));
    code_.jump(exitTo(do_called));
    return true;
}

void Writer::callForInstruction(uint32_t function) {
    code_.load(rdi, {rbp, OFFSET(InterpreterState, session)}, true);
    code_.move(rsi, rbx, true);
    code_.constant(rdx, nearAddress(at_));
    callFunction(function);
    const Label done = code_.label();
    code_.jumpIf(rax, equal, work_quiet, done);
    code_.jumpIf(rax, equal, 0, exitTo(do_failed));
    code_.jump(exitTo(do_called));
    code_.bind(done);
}
