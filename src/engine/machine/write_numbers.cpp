// Whole numbers, doubles and comparisons.

#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

// A relation, in the order of the instructions: EQ NE LT LE GT GE.
constexpr Condition signed_conditions[] = {equal, not_equal, less, not_greater, greater, not_less};

}   // namespace

// ---- whole numbers

bool Writer::writeWhole() {
    const Instruction& i = *at_;
    const bool isInt = operation_ >= do_addInt;
    const bool hasConstant = operation_ == do_addLongK || operation_ == do_multiplyLongK || operation_ == do_addIntK;
    const auto other = static_cast<uint32_t>(i.c);
    needValue(i.b);
    if (!hasConstant) needValue(other);
    load(i.b);
    held_ = -1;
    switch (operation_) {
    case do_addLong:
    case do_addInt: code_.calculate(add, rax, cell(other)); break;
    case do_addLongK:
    case do_addIntK: code_.calculate(add, rax, i.c); break;
    case do_subtractLong:
    case do_subtractInt: code_.calculate(subtract, rax, cell(other)); break;
    case do_multiplyLong:
    case do_multiplyInt: code_.multiply(rax, cell(other)); break;
    case do_multiplyLongK: code_.multiply(rax, rax, i.c); break;
    default: return false;
    }
    if (isInt) code_.widenShort(rax, rax, false);
    keep(i.a, isInt ? int_head : long_head);
    return true;
}

bool Writer::writeRemainder() {
    const Instruction& i = *at_;
    needValue(i.b);
    if (operation_ == do_remainderLong) {
        const auto by = static_cast<uint32_t>(i.c);
        needValue(by);
        code_.load(rcx, cell(by));
        code_.address(rdx, {rcx, 1});   // 0 and -1 are left to the loop
        code_.calculate(compare, rdx, 1);
        code_.jumpIf(not_above, otherwise());
        load(i.b);
        code_.spreadSign();
        code_.divide(rcx);
        code_.move(rax, rdx);
    } else {
        load(i.b);
        code_.move(rcx, rax);   // the sign, spread over all bits
        code_.shift(shift_right_signed, rcx, 31);
        code_.calculate(exclusive_or, rax, rcx);
        code_.calculate(subtract, rax, rcx);
        code_.move(rdx, rax);
        code_.constant(rsi, static_cast<uint32_t>(i.d));
        code_.multiply(rdx, rsi, true);
        code_.shift(shift_right, rdx, static_cast<uint8_t>(63 - __builtin_clz(static_cast<uint32_t>(i.c) - 1)), true);
        code_.multiply(rdx, rdx, i.c);
        code_.calculate(subtract, rax, rdx);
        code_.calculate(exclusive_or, rax, rcx);
        code_.calculate(subtract, rax, rcx);
    }
    keep(i.a, long_head);
    return true;
}

// ---- doubles

// The value on the processor's stack, and `by`. The result goes to the register `a`; the largest finite one is an
// overflow, which the loop tells.
void Writer::extended(ExtendedCalculation what, const Memory& by) {
    code_.loadExtended(dataOf(at_->b));
    code_.calculate(what, by);
    code_.storeExtended(dataOf(at_->a));
    changed(at_->a + 1u);
    keepNumberHead(at_->a, static_cast<uint32_t>(number_head >> 32));
    code_.constant64(rdx, largest_bits);
    code_.calculate(compare, rdx, dataOf(at_->a), true);
    code_.jumpIf(equal, exitTo(do_overflowed));
}

// What is infinite or no number is left to the loop.
void Writer::leaveUnlessFinite(Vector number) {
    constexpr int32_t exponent = 0x7FF;
    code_.bitsOf(rax, number);
    held_ = -1;
    code_.shift(shift_right, rax, 52, true);
    code_.calculate(bit_and, rax, exponent);
    code_.calculate(compare, rax, exponent);
    code_.jumpIf(equal, otherwise());
}

bool Writer::writeNumber() {
    const Instruction& i = *at_;
    const auto other = static_cast<uint32_t>(i.c);
    const bool changes = operation_ >= do_addToNumber && operation_ <= do_multiplyIntoNumber;
    needValue(changes ? i.a : i.b);
    if (changes) {
        needValue(i.b);
        code_.load(xmm0, dataOf(i.a));
        code_.calculate(operation_ == do_addToNumber      ? add_numbers
                        : operation_ == do_takeFromNumber ? subtract_numbers
                                                          : multiply_numbers,
                        xmm0, dataOf(i.b));
        leaveUnlessFinite(xmm0);
        code_.store(dataOf(i.a), xmm0);
        changed(i.a + 1u);
        return true;
    }
    const Memory constant = {rdx, 0};
    auto useConstant = [&] { code_.constant(rdx, other); };
    switch (operation_) {
    case do_addNumber: needValue(other), extended(extended_add, dataOf(other)); return true;
    case do_subtractNumber: needValue(other), extended(extended_subtract, dataOf(other)); return true;
    case do_multiplyNumber: needValue(other), extended(extended_multiply, dataOf(other)); return true;
    case do_addNumberK: useConstant(), extended(extended_add, constant); return true;
    case do_subtractNumberK: useConstant(), extended(extended_subtract, constant); return true;
    case do_multiplyNumberK: useConstant(), extended(extended_multiply, constant); return true;
    case do_divideNumberK:
        if (!(numberAt(nearPointer<void>(other)) != 0)) return false;
        useConstant(), extended(extended_divide, constant);
        return true;
    case do_divideNumber:
        needValue(other);
        code_.load(rdx, dataOf(other), true);
        code_.calculate(add, rdx, rdx, true);   // without its sign
        code_.jumpIf(equal, otherwise());
        extended(extended_divide, dataOf(other));
        return true;
    case do_squareRoot:
        code_.load(rcx, dataOf(i.b), true);
        code_.test(rcx, rcx, true);
        code_.jumpIf(negative, otherwise());
        code_.load(xmm0, dataOf(i.b));
        code_.compareNumbers(xmm0, dataOf(i.b));
        code_.jumpIf(parity, otherwise());
        code_.root(xmm0, dataOf(i.b));
        code_.store(dataOf(i.a), xmm0);
        changed(i.a + 1u);
        keepNumberHead(i.a, static_cast<uint32_t>(number_head >> 32));
        return true;
    default: return false;
    }
}

bool Writer::writeConversion() {
    const Instruction& i = *at_;
    if (operation_ == do_numberToLong) return false;
    needValue(i.b);
    switch (operation_) {
    case do_negateNumber:
    case do_absoluteNumber:
        code_.load(rcx, dataOf(i.b), true);
        code_.constant64(rdx, uint64_t{1} << 63);
        code_.calculate(operation_ == do_negateNumber ? exclusive_or : bit_or, rcx, rdx, true);
        if (operation_ == do_absoluteNumber) code_.calculate(exclusive_or, rcx, rdx, true);
        keepNumberHead(i.a, static_cast<uint32_t>(number_head >> 32));
        code_.store(dataOf(i.a), rcx, true);
        changed(i.a + 1u);
        return true;
    case do_intToLong:
        load(i.b);
        code_.widenShort(rax, rax, true);
        keep(i.a, long_head);
        return true;
    case do_longToNumber:
    case do_intToNumber:
        load(i.b);
        held_ = -1;
        if (operation_ == do_intToNumber) code_.widenShort(rax, rax, true);
        code_.toNumber(xmm0, rax);
        keepNumberHead(i.a, static_cast<uint32_t>(number_head >> 32));
        code_.store(dataOf(i.a), xmm0);
        changed(i.a + 1u);
        return true;
    default: return false;
    }
}

// ---- conditions

bool Writer::writeLogic() {
    const Instruction& i = *at_;
    const auto other = static_cast<uint32_t>(i.c);
    auto isTrue = [&](uint32_t index, Register to) {   // 0 or 1
        code_.loadShort(to, cell(index));
        code_.test(to, to);
        code_.set(not_equal, to);
    };
    switch (operation_) {
    case do_jump: code_.jump(target()); return true;
    case do_ifTrue:
    case do_notTrue:
        needValue(i.a);
        code_.compareShort(cell(i.a), operation_ == do_ifTrue);
        code_.jumpIf(equal, target());
        return true;
    case do_logicalNot:
        needValue(i.b);
        code_.compareShort(cell(i.b), 0);
        code_.set(equal, rax);
        break;
    default:
        needValue(i.b);
        needValue(other);
        isTrue(i.b, rax);
        isTrue(other, rcx);
        code_.calculate(operation_ == do_logicalAnd ? bit_and : bit_or, rax, rcx);
    }
    keep(i.a, boolean_head);
    return true;
}

bool Writer::writeComparison() {
    const Instruction& i = *at_;
    if (operation_ == do_countLE || operation_ == do_countLEK) {
        needValue(i.a);
        if (operation_ == do_countLE) needValue(i.b);
        load(i.a);
        held_ = -1;
        code_.calculate(add, rax, operation_ == do_countLE ? i.c : 1);
        code_.jumpIf(overflow, otherwise());
        keep(i.a, long_head);
        if (operation_ == do_countLE)
            code_.calculate(compare, rax, cell(i.b));
        else
            code_.calculate(compare, rax, i.c);
        code_.jumpIf(not_greater, target());
        return true;
    }

    constexpr uint32_t relations = 6, forms = 6 * relations;
    const uint32_t number = operation_ - do_notLongEQ, type = number / forms, relation = number % relations;
    const uint32_t form = number % forms / relations;
    const bool isInt = type == 1, isNumber = type == 2, isDecimal = type == 3, hasConstant = form % 2, sets = form >= 4,
               isNegated = form < 2;
    const uint32_t left = sets ? i.b : i.a, right = sets ? static_cast<uint32_t>(i.c) : i.b;
    needValue(left);
    if (!hasConstant) needValue(right);

    Condition condition = signed_conditions[relation];
    if (isDecimal) {
        compareDecimals(left, hasConstant ? static_cast<uint32_t>(i.c) : right, hasConstant);
    } else if (!isNumber) {
        if (isInt) {
            code_.loadShort(rax, cell(left));
            code_.widenShort(rax, rax, true);
            held_ = -1;
            if (!hasConstant) code_.loadShort(rcx, cell(right)), code_.widenShort(rcx, rcx, true);
        } else {
            load(left);
        }
        if (hasConstant)
            code_.calculate(compare, rax, isInt ? static_cast<int16_t>(i.c) : i.c);
        else if (isInt)
            code_.calculate(compare, rax, rcx);
        else
            code_.calculate(compare, rax, cell(right));
    } else {
        // The greater one comes first, so that nothing holds for what is no number.
        if (hasConstant) code_.constant(rdx, static_cast<uint32_t>(i.c));
        const Memory one = dataOf(left), other = hasConstant ? Memory{rdx, 0} : dataOf(right);
        const bool isTurned = condition == less || condition == not_greater;
        code_.load(xmm0, isTurned ? other : one);
        code_.compareNumbers(xmm0, isTurned ? one : other);
        if (condition == equal || condition == not_equal) {
            if (sets) return false;
            // Two that are no numbers are not equal.
            const bool jumpsWhenEqual = (condition == equal) != isNegated;
            const Label next = code_.label();
            code_.jumpIf(parity, jumpsWhenEqual ? next : target());
            code_.jumpIf(jumpsWhenEqual ? equal : not_equal, target());
            code_.bind(next);
            return true;
        }
        condition = condition == less || condition == greater ? above : not_below;
    }
    if (sets) {
        code_.set(condition, rax);
        keep(i.a, boolean_head);
    } else {
        code_.jumpIf(isNegated ? opposite(condition) : condition, target());
    }
    return true;
}
