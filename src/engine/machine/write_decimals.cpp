// Decimals: copies, the functions that take over where one is no usual one (usual_decimals.cpp), and what changes in fields and
// items. These functions are those of the loop (engine/loop/decimal_instructions.h).

#include "engine/loop/decimal_instructions.h"
#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

uint32_t functionOf(Operation operation) {
    using namespace decimals;
    switch (operation) {
    case do_addDecimal:
    case do_addToDecimal: return nearAddress(calculate<sum<false, false>, false, AddDecimal>);
    case do_addDecimalK:
    case do_addToDecimalK: return nearAddress(calculate<sum<true, false>, true, AddDecimal>);
    case do_subtractDecimal:
    case do_takeFromDecimal: return nearAddress(calculate<sum<false, true>, false, SubtractDecimal>);
    case do_subtractDecimalK:
    case do_takeFromDecimalK: return nearAddress(calculate<sum<true, true>, true, SubtractDecimal>);
    case do_multiplyDecimal: return nearAddress(calculate<product<false>, false, MultiplyDecimal>);
    case do_multiplyDecimalK: return nearAddress(calculate<product<true>, true, MultiplyDecimal>);
    case do_divideDecimal: return nearAddress(divideWithCare<false>);
    case do_divideDecimalK: return nearAddress(divideWithCare<true>);
    case do_roundDecimal: return nearAddress(decimals::roundDecimal);
    case do_longToDecimal: return nearAddress(decimals::longToDecimal);
    default: return 0;
    }
}

}   // namespace

// With two arguments in rdi and rsi. The processor's stack may stand at any multiple of 8 here; r15 remembers where.
void Writer::callFunction(uint32_t address) {
    code_.move(r15, rsp, true);
    code_.calculate(bit_and, rsp, stack_alignment, true);
    code_.constant(rax, address);
    code_.call(rax);
    code_.move(rsp, r15, true);
    held_ = -1;
    forgetNumbers();
    loseHomes();
}

// The same on a way that is seldom taken: all registers but rax keep what they have. `numbers` are those of vectors.
void Writer::callKeeping(uint32_t address, const Numbers& numbers) {
    constexpr Register kept[] = {r8, r9, r10, r11, r15};
    for (const Register one : kept) code_.push(one);
    code_.move(r15, rsp, true);
    code_.calculate(bit_and, rsp, stack_alignment, true);
    code_.constant(rax, address);
    code_.call(rax);
    code_.move(rsp, r15, true);
    for (size_t i = std::size(kept); i-- > 0;) code_.pop(kept[i]);
    for (const auto& [number, index] : numbers) code_.load(number, cell(index));
}
Writer::Numbers Writer::heldNumbers() const {
    Numbers numbers;
    for (uint8_t number = 1; number <= xmm15; ++number)
        if (const uint32_t index = numberIn_[number]; index && facts_[index].vector == number)
            numbers.emplace_back(static_cast<Vector>(number), index);
    return numbers;
}

// Code that may call functions.
void Writer::callShared(uint32_t code) {
    code_.constant(rax, code);
    code_.call(rax);
    held_ = -1;
    forgetNumbers();
    loseHomes();
}

// Two records with as many places, one of them at `left`: the digits of their sum or difference are in rdi then, and its first
// word in rax. `other` is where all else goes.
void Writer::sumDigits(const Memory& left, const Memory& right, bool subtracts, Label other) {
    constexpr int32_t most = decimal::result_places << 16 | 1, sign = 1;
    const Label haveOtherSigns = code_.label(), summed = code_.label();
    needShort(left, right, other);
    code_.load(rax, left);
    code_.jumpIf(rax, above, most, other);
    code_.move(rdx, rax);
    code_.calculate(exclusive_or, rdx, right);
    code_.jumpIf(rdx, above, sign, other);
    code_.load(rdi, digitsOf(left), true);
    code_.jumpIf(equal, haveOtherSigns);
    code_.calculate(subtracts ? subtract : add, rdi, digitsOf(right), true);
    settleSign(subtracts, other);
    code_.jump(summed);
    code_.bind(haveOtherSigns);
    code_.calculate(subtracts ? add : subtract, rdi, digitsOf(right), true);
    settleSign(!subtracts, other);
    code_.bind(summed);
    code_.jumpIf(rdi, negative, 0, other, true);
}
// After digits were subtracted or added: a difference below 0 turns the sign, and a sum has no carry.
void Writer::settleSign(bool isDifference, Label other) {
    if (!isDifference) return code_.jumpIf(below, other);
    const Label isSettled = code_.label();
    code_.jumpIf(not_below, isSettled);
    code_.calculate(exclusive_or, rdi, -1, true);
    code_.calculate(add, rdi, 1, true);
    code_.calculate(exclusive_or, rax, 1);
    code_.bind(isSettled);
}

void Writer::needShort(const Memory& one, const Memory& other, Label otherwise) {
    code_.load(rdx, highDigitsOf(one));
    code_.calculate(bit_or, rdx, highDigitsOf(other));
    code_.jumpIf(not_equal, otherwise);
}

void Writer::storeDecimal(const Memory& to, Register head, Register digits) {
    code_.store(to, head);
    code_.store(digitsOf(to), digits, true);
    code_.store(highDigitsOf(to), 0);
}
// In the pieces in which operations read and write it.
void Writer::copyDecimal(const Memory& to, const Memory& from) {
    code_.load(rax, from);
    code_.load(rsi, digitsOf(from), true);
    code_.load(rdi, highDigitsOf(from));
    code_.store(to, rax);
    code_.store(digitsOf(to), rsi, true);
    code_.store(highDigitsOf(to), rdi);
    held_ = -1;
}

bool Writer::writeDecimal() {
    const Instruction& i = *at_;
    if (operation_ == do_moveDecimal) {
        needValue(i.b);
        copyDecimal(dataOf(i.a), dataOf(i.b));
    } else if (operation_ == do_constantDecimal) {
        code_.constant(rdx, static_cast<uint32_t>(i.c));
        copyDecimal(dataOf(i.a), {rdx});
    } else if (operation_ == do_decimalToNumber) {
        needValue(i.b);
        code_.address(rdi, dataOf(i.a));
        code_.address(rsi, dataOf(i.b));
        callFunction(nearAddress(ConvDecToDouble));
        keepNumberHead(i.a, static_cast<uint32_t>(number_head >> 32));
        changed(i.a + 1u);
        return true;
    } else {
        return writeDecimalResult();
    }
    followPlaces(index_);
    keepNumberHead(i.a, static_cast<uint32_t>(i.d) & ~decimals::rounding_bits);
    changed(i.a + 1u);
    changed(i.a + 2u);
    return true;
}

// In the usual way, or by the function for all decimals.
bool Writer::writeDecimalResult() {
    const Instruction& i = *at_;
    const uint32_t head = static_cast<uint32_t>(i.d) & ~decimals::rounding_bits, function = functionOf(operation_);
    if (!function) return false;
    const uint32_t taken = digits_.index;
    const Label done = code_.label(), stored = writeUsual(head, done);
    code_.move(rdi, rbx, true);
    code_.constant(rsi, nearAddress(at_));
    callKeeping(function, heldNumbers());
    held_ = -1;
    code_.calculate(bit_and, rax, 1);
    code_.jumpIf(equal, otherwise());
    code_.testByte(headOf(i.a), cell_null);
    code_.jumpIf(not_equal, exitAfterwards());
    if (digits_.index == i.a) code_.jump(stored);
    code_.bind(done);
    if (taken != Digits::none && taken != i.a) changed(taken);
    changed(i.a + 1u);
    changed(i.a + 2u);
    facts_[i.a] = {.numberHead = head, .isValue = true};
    return true;
}

// ---- decimals of fields and items. Their cells tell to how many places they are rounded

void Writer::callForCell(Register cell, uint32_t index, uint32_t function) {
    code_.move(rdi, cell);
    code_.address(rsi, dataOf(index));
    callFunction(function);
}

void Writer::assignDecimal(uint32_t from) {
    const Label copied = code_.label(), other = code_.label(), done = code_.label();
    const Memory value = dataOf(from);
    findNumber({rdx}, type_decimal);
    code_.load(rsi, {rdx, 4});
    code_.calculate(bit_and, rsi, cell_qualifier);
    code_.jumpIf(rsi, equal, all_places << 1, copied);
    code_.load(rax, value);
    code_.shift(shift_right, rax, 15);
    code_.jumpIf(rax, not_equal, rsi, other);
    code_.load(rax, highDigitsOf(value));
    code_.jumpIf(rax, not_equal, 0, other);
    code_.load(rax, digitsOf(value), true);
    code_.jumpIf(rax, not_greater, 0, other, true);   // zero loses its sign
    code_.bind(copied);
    copyDecimal({rcx}, value);
    code_.jump(done);
    code_.bind(other);
    callForCell(rdx, from, nearAddress(decimals::assignCell));
    code_.bind(done);
}

// `how` is a Change.
void Writer::changeDecimal(uint32_t by, int32_t how) {
    const Label summed = code_.label(), other = code_.label(), done = code_.label();
    findNumber({rdx}, type_decimal);
    forgetObjects();
    code_.move(r8, rdx);
    if (how != by_multiplying) {
        sumDigits({rcx}, dataOf(by), how == by_subtracting, other);
        code_.jumpIf(equal, other);
        code_.load(rsi, {r8, 4});
        code_.calculate(bit_and, rsi, cell_qualifier);
        code_.jumpIf(rsi, equal, all_places << 1, summed);
        code_.move(rdx, rax);
        code_.shift(shift_right, rdx, 16);
        code_.shift(shift_right, rsi, 1);
        code_.jumpIf(rdx, not_equal, rsi, other);
        code_.bind(summed);
        code_.store({rcx}, rax);
        code_.store(digitsOf({rcx}), rdi, true);
        code_.jump(done);
    }
    code_.bind(other);
    callForCell(r8, by,
                nearAddress(how == by_adding        ? decimals::changeCell<by_adding>
                            : how == by_subtracting ? decimals::changeCell<by_subtracting>
                                                    : decimals::changeCell<by_multiplying>));
    code_.calculate(bit_and, rax, 1);
    code_.jumpIf(equal, otherwise());
    code_.bind(done);
    held_ = -1;
}
