// Decimals. Most sums are written here; all else calls the functions that the loop has for them, which serve all values
// (engine/loop/decimal_instructions.h).

#include "engine/loop/decimal_instructions.h"
#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

template <class Function>
uint32_t addressOf(Function* function) {
    return nearAddress(reinterpret_cast<const void*>(function));
}

uint32_t functionOf(Operation operation) {
    using namespace decimals;
    switch (operation) {
    case do_addDecimal: return addressOf(calculate<sum<false, false>, false, AddDecimal>);
    case do_addDecimalK: return addressOf(calculate<sum<true, false>, true, AddDecimal>);
    case do_subtractDecimal: return addressOf(calculate<sum<false, true>, false, SubtractDecimal>);
    case do_subtractDecimalK: return addressOf(calculate<sum<true, true>, true, SubtractDecimal>);
    case do_multiplyDecimal: return addressOf(calculate<product<false>, false, MultiplyDecimal>);
    case do_multiplyDecimalK: return addressOf(calculate<product<true>, true, MultiplyDecimal>);
    case do_addToDecimal: return addressOf(calculate<change<false, false>, false, AddDecimal>);
    case do_addToDecimalK: return addressOf(calculate<change<true, false>, true, AddDecimal>);
    case do_takeFromDecimal: return addressOf(calculate<change<false, true>, false, SubtractDecimal>);
    case do_takeFromDecimalK: return addressOf(calculate<change<true, true>, true, SubtractDecimal>);
    case do_divideDecimal: return addressOf(divideWithCare<false>);
    case do_divideDecimalK: return addressOf(divideWithCare<true>);
    case do_roundDecimal: return addressOf(decimals::roundDecimal);
    case do_longToDecimal: return addressOf(decimals::longToDecimal);
    default: return 0;
    }
}

// A part of a record.
Memory at(Memory record, int32_t offset) {
    record.offset += offset;
    return record;
}

}   // namespace

// With two arguments in rdi and rsi. The processor's stack may stand at any multiple of 8 here.
void Writer::callFunction(uint32_t address) {
    constexpr int32_t aligned = -16;
    code_.move(rax, rsp, true);
    code_.calculate(bit_and, rsp, aligned, true);
    code_.push(rax);
    code_.push(rax);
    code_.constant(rax, address);
    code_.call(rax);
    code_.pop(rsp);
    held_ = -1;
}

// A variable is changed by a number with its sign and as many places: then only its digits change. `other` is where all
// else goes.
void Writer::changeDigits(Label other) {
    const Instruction& i = *at_;
    const bool isConstant = operation_ == do_addToDecimalK || operation_ == do_takeFromDecimalK;
    const bool adds = operation_ == do_addToDecimal || operation_ == do_addToDecimalK;
    const uint32_t right = static_cast<uint32_t>(i.c);
    const Memory variable = dataOf(i.a), by = isConstant ? Memory{rsi, 0} : dataOf(right);
    constexpr int32_t most = decimal::result_places << 16 | 1;
    if (isConstant) code_.constant(rsi, right);
    code_.load(rax, variable);
    code_.calculate(compare, rax, by);
    code_.jumpIf(not_equal, other);
    code_.calculate(compare, rax, most);
    code_.jumpIf(above, other);
    if (decimals::isRounded(i)) {
        code_.shift(shift_right, rax, 16);
        code_.calculate(compare, rax, decimals::placesOf(i));
        code_.jumpIf(not_equal, other);
    }
    code_.load(rdx, at(variable, 12));
    code_.calculate(bit_or, rdx, at(by, 12));
    code_.jumpIf(not_equal, other);
    code_.load(rcx, at(variable, 4), true);
    code_.calculate(adds ? add : subtract, rcx, at(by, 4), true);
    code_.jumpIf(below, other);   // a carry
    code_.test(rcx, rcx, true);
    code_.jumpIf(negative, other);
    if (decimals::isRounded(i)) code_.jumpIf(equal, other);   // zero loses its sign
    code_.store(at(variable, 4), rcx, true);
}

bool Writer::writeDecimal() {
    const Instruction& i = *at_;
    const uint32_t head = static_cast<uint32_t>(i.d) & ~decimals::rounding_bits;
    if (operation_ == do_moveDecimal || operation_ == do_constantDecimal) {
        const bool isConstant = operation_ == do_constantDecimal;
        if (!isConstant) needValue(i.b);
        // In the pieces in which operations read and write it.
        if (isConstant) code_.constant(rdx, static_cast<uint32_t>(i.c));
        const Memory from = isConstant ? Memory{rdx, 0} : dataOf(i.b), to = dataOf(i.a);
        code_.load(rcx, from);
        code_.load(rsi, at(from, 4), true);
        code_.load(rdi, at(from, 12));
        code_.store(to, rcx);
        code_.store(at(to, 4), rsi, true);
        code_.store(at(to, 12), rdi);
        keepNumberHead(i.a, head);
    } else {
        const uint32_t function = functionOf(operation_);
        if (!function) return false;
        const Label done = code_.label();
        if (operation_ >= do_addToDecimal && operation_ <= do_takeFromDecimalK) {
            const bool isConstant = operation_ == do_addToDecimalK || operation_ == do_takeFromDecimalK;
            const Label other = code_.label();
            needValue(i.a);
            if (!isConstant) needValue(static_cast<uint32_t>(i.c));
            changeDigits(other);
            code_.jump(done);
            code_.bind(other);
        }
        code_.move(rdi, rbx, true);
        code_.constant(rsi, nearAddress(at_));
        callFunction(function);
        code_.calculate(bit_and, rax, 1);
        code_.jumpIf(equal, otherwise());
        code_.bind(done);
        changed(i.a);
    }
    changed(i.a + 1u);
    changed(i.a + 2u);
    return true;
}

// As numbers are compared: the function gives one below, at or above 0.
void Writer::compareDecimals(uint32_t left, uint32_t right, bool hasConstant) {
    code_.address(rdi, dataOf(left));
    if (hasConstant)
        code_.constant(rsi, right);
    else
        code_.address(rsi, dataOf(right));
    callFunction(addressOf(CompareDecimal));
    code_.test(rax, rax);
}
