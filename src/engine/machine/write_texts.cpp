// Texts and built-in functions, which the functions of the loop do (engine/loop/text_instructions.cpp). Only what a text
// begins with is compared here.

#include "engine/loop/text_registers.h"
#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

template <bool (*change)(obThis*, OB_DATA_NODE*, const Instruction&), int32_t error = error_no_memory>
int32_t run(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    return change(session, registers, *instruction) ? call_quick : raise(session, registers, instruction, error);
}

int32_t runAlone(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const int32_t end = callAlone(session, registers, instruction);
    return end == call_done && !session->exception && !session->halt ? int32_t{call_quick} : end;
}

Function functionOf(Operation operation) {
    switch (operation) {
    case do_equalTexts: return run<equalTexts>;
    case do_joinTexts: return run<joinTexts, error_string_too_long>;
    case do_appendText: return run<appendText, error_string_too_long>;
    case do_constantText: return run<constantText>;
    case do_ownText: return run<ownText>;
    case do_resultText: return run<resultText>;
    case do_keepText: return run<keepText>;
    case do_passText: return run<passText>;
    case do_assignText: return run<assignText>;
    case do_copyText: return run<copyText>;
    case do_joinAtField: return run<joinAtField, error_string_too_long>;
    case do_joinAtPlace: return run<joinAtPlace, error_string_too_long>;
    case do_setFieldText: return setFieldText;
    case do_setThroughText: return setThroughText;
    default: return runAlone;
    }
}

// The right text is a constant when `right` is its address.
template <bool hasConstant, bool isOrder>
int32_t compareWith(uint64_t left, uint64_t right, const InterpreterState* state) {
    const char* one = text_registers::textIn(left);
    const char* other = hasConstant ? text_registers::pooledText(*nearPointer<const uint64_t>(low(right)))
                                    : text_registers::textIn(right);
    return isOrder ? ot_ansi_strcmp(state->session, one, other) : !text_registers::areEqual(one, other);
}

}   // namespace

bool Writer::writeText() {
    const Instruction& i = *at_;
    const bool isQuick = operation_ != do_function || static_cast<uint32_t>(i.d) != nearAddress(callAlone);
    const bool isFunction = operation_ == do_function && isQuick;
    callForInstruction(isFunction ? static_cast<uint32_t>(i.d) : nearAddress(functionOf(operation_)));
    const bool mayCall = operation_ == do_setFieldText || operation_ == do_setThroughText;
    if (!isQuick || mayCall) forgetAll();   // it may have changed its arguments
    for (uint32_t cell = 0; cell < frames::cells_of_entry; ++cell) changed(i.a + cell);
    if (operation_ == do_resultText) changed(i.b);
    return true;
}

// Leaves the flags as a comparison of whole numbers does.
void Writer::compareTexts(uint32_t left, uint32_t right, bool hasConstant, bool isOrder) {
    const Label done = code_.label();
    code_.load(rdi, cell(left));
    if (hasConstant && !isOrder) {
        const char* text = text_registers::pooledText(*nearPointer<const uint64_t>(right));
        code_.test(rdi, rdi);
        code_.jumpIf(equal, otherwise());
        code_.compareByte({rdi}, static_cast<uint8_t>(text[0]));
        if (!text[0]) return;
        code_.jumpIf(not_equal, done);
        if (!text[1]) {
            code_.compareByte({rdi, 1}, 0);
            code_.bind(done);
            return;
        }
    }
    if (hasConstant)
        code_.constant(rsi, right);
    else
        code_.load(rsi, cell(right));
    code_.move(rdx, rbp, true);
    callFunction(hasConstant ? nearAddress(isOrder ? compareWith<true, true> : compareWith<true, false>)
                             : nearAddress(isOrder ? compareWith<false, true> : compareWith<false, false>));
    code_.test(rax, rax);
    code_.bind(done);
}
