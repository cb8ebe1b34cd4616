// Texts, dates, times and built-in functions, which the functions of the loop do (engine/loop/text_instructions.cpp). Short texts that
// lie after their cells are moved and compared here.

#include "engine/loop/text_registers.h"
#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

template <bool (*change)(obThis*, OB_DATA_NODE*, const Instruction&), int32_t error = error_no_memory>
int32_t run(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    return change(session, registers, *instruction) ? work_quiet : raise(session, registers, instruction, error);
}

int32_t runAlone(obThis* session, OB_DATA_NODE* registers, const Instruction* instruction) {
    const int32_t end = callAlone(session, registers, instruction);
    return end == work_done && !session->exception && !session->halt ? int32_t{work_quiet} : end;
}

Function functionOf(Operation operation) {
    switch (operation) {
    case do_equalTexts: return run<equalTexts>;
    case do_joinTexts: return run<joinTexts, error_string_too_long>;
    case do_appendText: return run<appendText, error_string_too_long>;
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
    case do_function: return runAlone;
    default: return nullptr;
    }
}

// The right text is a constant when `right` is its address.
template <bool hasConstant, bool isOrder>
int32_t compareWith(uint64_t left, uint64_t right, const InterpreterState* state) {
    const char* one = text_registers::textIn(left);
    const char* other = hasConstant ? text_registers::pooledText(*nearPointer<const uint64_t>(low(right)))
                                    : text_registers::textIn(right);
    return isOrder ? texts::order(state->session, one, other) : !text_registers::areEqual(one, other);
}

}   // namespace

// ---- short texts

// Leaves a register to `other` that has no text after its cell.
void Writer::needTextBehind(uint32_t index, Label other) {
    code_.address(rcx, dataOf(index));
    code_.jumpIf(rcx, not_equal, cell(index), other);
    code_.testByte(headOf(index), cell_null);
    code_.jumpIf(not_equal, other);
}
void Writer::copyTextBehind(uint32_t to, uint32_t from) {
    code_.load(rax, dataOf(from), true);
    code_.load(rcx, dataOf(from + 1), true);
    code_.store(dataOf(to), rax, true);
    code_.store(dataOf(to + 1), rcx, true);
}
void Writer::putTextBehind(uint32_t to, std::string_view text) {
    const text_registers::Few few = text_registers::fewOf(text);
    const auto first = static_cast<uint64_t>(few), last = static_cast<uint64_t>(few >> 64);
    code_.constant64(rax, first);
    code_.store(dataOf(to), rax, true);
    if (first != last) code_.constant64(rax, last);
    code_.store(dataOf(to + 1), rax, true);
}
// The cell gets the text after it, or the date or time. Its type is in the upper half of rdx.
void Writer::pointAtTextBehind(uint32_t index) {
    code_.move(rax, rdx);
    code_.calculate(bit_and, rax, static_cast<int32_t>(0xFFFF0000));
    code_.calculate(bit_or, rax, pointer_flags);
    code_.shift(shift_left, rax, 32, true);
    code_.address(rcx, dataOf(index));
    code_.calculate(bit_or, rax, rcx, true);
    code_.store(cell(index), rax, true);
}

// The short constant that the instruction before has left in a register. Empty for all else.
std::optional<std::string_view> Writer::shortConstantIn(uint32_t index) const {
    if (!index_ || isTarget_[index_] || translation_.operations[index_ - 1] != do_constantText || at_[-1].a != index ||
        at_[-1].b != type_string)
        return {};
    const OB_CONPOOL* pool = &at_[-1].record<const OB_CONPOOL>();
    const std::string_view text = pool->textAt(static_cast<uint32_t>(at_[-1].d));
    if (text.size() >= text_registers::room_behind) return {};
    return text;
}

// The usual case of an instruction, with short texts. What else there is goes to `other`. False for instructions that
// have none.
bool Writer::writeShortText(Label other) {
    const Instruction& i = *at_;
    if (operation_ == do_equalTexts) return writeEqualTexts(other);
    if (operation_ == do_joinTexts) {
        const auto right = static_cast<uint32_t>(i.c);
        const std::optional<std::string_view> text = shortConstantIn(right);
        if (text && text->size() < sizeof(uint64_t) && !(i.d & frees_right)) {   // such texts are joined in a few steps
            putTextBehind(right, *text);
            code_.address(rax, dataOf(right));
            code_.constant64(rdx, text_registers::text_head);
            code_.calculate(bit_or, rax, rdx, true);
            code_.store(cell(right), rax, true);
        }
        return false;
    }
    const std::optional<std::string_view> constant = shortConstantIn(i.b);
    switch (operation_) {
    case do_assignText:
    case do_copyText:   // to a variable, whose cell stays as it is
        needTextBehind(i.a, other);
        if (!constant) needTextBehind(i.b, other);
        break;
    case do_resultText: needShortTaken(other); [[fallthrough]];
    case do_passText:
        if (!constant) needTextBehind(i.b, other);
        break;
    default: return false;
    }
    const bool givesCell = operation_ == do_resultText || operation_ == do_passText;
    if (givesCell) code_.load(rdx, headOf(i.b));   // the text may lie over it
    if (constant)
        putTextBehind(i.a, *constant);
    else if (i.a != i.b)
        copyTextBehind(i.a, i.b);
    if (givesCell) pointAtTextBehind(i.a);
    return true;
}

// The call that waits for the result knows that a short text lies in its entry.
void Writer::needShortTaken(Label other) {
    code_.load(rcx, frame(offsetof(frames::Head, resume)));
    code_.jumpIf(rcx, equal, 0, other);
    code_.load(rcx, {rcx, OFFSET(Instruction, c)});
    code_.compareByte({rcx, OFFSET(CallSite, takesShort)}, 0);
    code_.jumpIf(equal, other);
}

// A short result and a constant, as in `ClassName(value) = "string"`.
bool Writer::writeEqualTexts(Label other) {
    const Instruction& i = *at_;
    const std::optional<std::string_view> constant = shortConstantIn(static_cast<uint32_t>(i.c));
    if (!constant || i.d & frees_right) return false;
    needTextBehind(i.b, other);
    compareTextBehind(i.b, *constant);
    code_.set(i.d & is_negated ? not_equal : equal, rax);
    code_.constant64(rdx, boolean_head);
    code_.calculate(bit_or, rax, rdx, true);
    code_.store(cell(i.a), rax, true);
    return true;
}

void Writer::writeConstantText() {
    const Instruction& i = *at_;
    code_.constant(rcx, static_cast<uint32_t>(i.c));
    code_.load(rcx, {rcx, OFFSET(OB_CONPOOL, data)}, true);
    code_.calculate(add, rcx, i.d & static_cast<int32_t>(position_bits), true);
    code_.constant64(rax, headWord(pointer_flags, i.b));
    code_.calculate(bit_or, rax, rcx, true);
    code_.store(cell(i.a), rax, true);
    changed(i.a);
    held_ = -1;
}

// ---- all of them

bool Writer::writeText() {
    if (operation_ == do_constantText) {
        writeConstantText();
        return true;
    }
    if (!functionOf(operation_)) return false;
    const Label other = code_.label(), done = code_.label();
    if (operation_ == do_function ? writeAnyFunction(other) : writeShortText(other)) code_.jump(done);
    code_.bind(other);
    const Instruction& i = *at_;
    const bool isQuick = operation_ != do_function || static_cast<uint32_t>(i.d) != nearAddress(callAlone);
    const bool isFunction = operation_ == do_function && isQuick;
    callForInstruction(isFunction ? static_cast<uint32_t>(i.d) : nearAddress(functionOf(operation_)));
    const bool mayCall = operation_ == do_setFieldText || operation_ == do_setThroughText;
    code_.bind(done);
    held_ = -1;
    if (!isQuick || mayCall) forgetAll();   // it may have changed its arguments
    for (uint32_t cell = 0; cell < frames::cells_of_entry; ++cell) changed(i.a + cell);
    if (operation_ == do_resultText) changed(i.b);
    if (operation_ == do_function) {   // a handler uses its operands up
        const auto& site = i.record<const SystemSite>();
        for (uint32_t cell = 0; cell < site.count * frames::cells_of_entry; ++cell) changed(site.first + cell);
    }
    return true;
}

// With its end. What lies after that doesn't count.
void Writer::compareTextBehind(uint32_t index, std::string_view text) {
    const text_registers::Few few = text_registers::fewOf(text);
    const Label done = code_.label();
    size_t bytes = text.size() + 1;
    for (uint32_t word = 0; bytes; ++word) {
        const size_t here = std::min<size_t>(bytes, sizeof(uint64_t));
        if (word) code_.jumpIf(not_equal, done);
        code_.constant64(rcx, static_cast<uint64_t>(few >> 64 * word));
        code_.calculate(exclusive_or, rcx, dataOf(index + word), true);
        if (here < sizeof(uint64_t)) code_.shift(shift_left, rcx, static_cast<uint8_t>(64 - 8 * here), true);
        bytes -= here;
    }
    code_.bind(done);
}

// Leaves the flags as a comparison of whole numbers does.
void Writer::compareTexts(uint32_t left, uint32_t right, bool hasConstant, bool isOrder) {
    const Label done = code_.label();
    code_.load(rdi, cell(left));
    if (hasConstant && !isOrder) {
        const char* text = text_registers::pooledText(*nearPointer<const uint64_t>(right));
        code_.jumpIf(rdi, equal, 0, otherwise());
        code_.compareByte({rdi}, static_cast<uint8_t>(text[0]));
        if (!text[0]) return;
        code_.jumpIf(not_equal, done);
        if (!text[1]) {
            code_.compareByte({rdi, 1}, 0);
            code_.bind(done);
            return;
        }
        const std::string_view constant = text;
        if (constant.size() < text_registers::room_behind) {
            const Label liesElsewhere = code_.label();
            code_.address(rcx, dataOf(left));
            code_.jumpIf(rcx, not_equal, rdi, liesElsewhere);
            compareTextBehind(left, constant);
            code_.jump(done);
            code_.bind(liesElsewhere);
        }
    }
    if (hasConstant)
        code_.constant(rsi, right);
    else
        code_.load(rsi, cell(right));
    if (!hasConstant && !isOrder) {   // mostly the first letters differ
        const Label isMissing = code_.label();
        for (const Register text : {rdi, rsi}) {
            code_.jumpIf(text, equal, 0, isMissing);
        }
        code_.loadByte(rax, {rdi});
        code_.loadByte(rcx, {rsi});
        code_.jumpIf(rax, not_equal, rcx, done);
        code_.bind(isMissing);
    }
    code_.move(rdx, rbp, true);
    callFunction(hasConstant ? nearAddress(isOrder ? compareWith<true, true> : compareWith<true, false>)
                             : nearAddress(isOrder ? compareWith<false, true> : compareWith<false, false>));
    code_.test(rax, rax);
    code_.bind(done);
}
