// Calculating with whole numbers and doubles, and turning one into the other.

#include "engine/machine/writer.h"
#include "platform/code_space.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

constexpr Memory extended_result = {rsp, -8};   // nobody else writes there

}   // namespace

// ---- whole numbers

bool Writer::writeWhole() {
    const Instruction& i = *at_;
    const InstructionKind& kind = kindOf(operation_);
    const bool isInt = kind.a == Operand::toInt;
    const bool hasConstant = !reads(kind.c);   // or no other operand
    auto left = uint32_t{i.b}, other = static_cast<uint32_t>(i.c);
    needValue(left);
    if (!hasConstant) needValue(other);
    const bool subtracts = operation_ == do_subtractLong || operation_ == do_subtractInt;
    const bool isHeld = !hasConstant && held_ == static_cast<int32_t>(other);
    if (isHeld && subtracts)
        code_.move(rcx, rax);
    else if (isHeld)
        std::swap(left, other);
    load(left);
    held_ = -1;
    switch (operation_) {
    case do_addLong:
    case do_addInt: calculateWord(add, rax, other); break;
    case do_addLongK:
    case do_addIntK: code_.calculate(add, rax, i.c); break;
    case do_subtractLong:
    case do_subtractInt:
        if (isHeld)
            code_.calculate(subtract, rax, rcx);
        else
            calculateWord(subtract, rax, other);
        break;
    case do_multiplyLong:
    case do_multiplyInt:
        if (const Home* home = openWord(other))
            code_.multiply(rax, home->place);
        else
            code_.multiply(rax, cell(other));
        break;
    case do_multiplyLongK: code_.multiply(rax, rax, i.c); break;
    case do_leastLong:
    case do_greatestLong:
        loadWord(rcx, other);
        code_.calculate(compare, rcx, rax);
        code_.moveIf(operation_ == do_leastLong ? less : greater, rax, rcx);
        break;
    case do_absoluteLong:
        code_.move(rcx, rax);
        code_.negate(rcx);
        code_.moveIf(not_negative, rax, rcx);
        break;
    default: return false;
    }
    if (isInt) code_.widenShort(rax, rax, false);
    keep(i.a, isInt ? int_head : long_head);
    return true;
}

bool Writer::writeDivision() {
    const Instruction& i = *at_;
    needValue(i.b);
    switch (operation_) {
    case do_remainderLong:
    case do_quotientLong: divideByVariable(); break;
    case do_divideUlongK:
    case do_remainderUlongK:
        load(i.b);
        code_.constant(rcx, static_cast<uint32_t>(i.c));
        code_.divideUnsigned(rcx);
        if (operation_ == do_remainderUlongK) code_.move(rax, rdx);
        keep(i.a, ulong_head);
        return true;
    default: divideByConstant();
    }
    keep(i.a, long_head);
    return true;
}

// Leaves the quotient or the remainder in eax.
void Writer::divideByVariable() {
    const auto by = static_cast<uint32_t>(at_->c);
    needValue(by);
    loadWord(rcx, by);
    code_.address(rdx, {rcx, 1});   // 0 and -1 are left to the loop
    code_.jumpIf(rdx, not_above, 1, otherwise());
    load(at_->b);
    code_.spreadSign();
    code_.divide(rcx);
    if (operation_ == do_remainderLong) {
        code_.move(rax, rdx);
    } else if (at_->d) {   // rounds down
        const Label isWhole = code_.label();
        code_.jumpIf(rdx, equal, 0, isWhole);
        code_.calculate(exclusive_or, rdx, rcx);
        code_.shift(shift_right_signed, rdx, 31);   // -1 when one of them is negative
        code_.calculate(add, rax, rdx);
        code_.bind(isWhole);
    }
}

// The same by a power of two, with shifts. What they cut off below zero is added before.
void Writer::divideByPower(uint8_t bits) {
    load(at_->b);
    held_ = -1;
    if (operation_ != do_floorLongK) {
        code_.move(rcx, rax);
        code_.shift(shift_right_signed, rcx, 31);
        code_.shift(shift_right, rcx, static_cast<uint8_t>(32 - bits));
        code_.calculate(add, rax, rcx);
    }
    if (operation_ == do_remainderLongK) {
        code_.calculate(bit_and, rax, at_->c - 1);
        code_.calculate(subtract, rax, rcx);
    } else {
        code_.shift(shift_right_signed, rax, bits);
    }
}

// The same by multiplying the number without its sign with a factor that stands for the division.
void Writer::divideByConstant() {
    const Instruction& i = *at_;
    const bool isFloor = operation_ == do_floorLongK;
    if (!(i.c & (i.c - 1))) return divideByPower(static_cast<uint8_t>(__builtin_ctz(static_cast<uint32_t>(i.c))));
    load(i.b);
    code_.move(rcx, rax);   // the sign, spread over all bits
    code_.shift(shift_right_signed, rcx, 31);
    code_.calculate(exclusive_or, rax, rcx);
    if (!isFloor) code_.calculate(subtract, rax, rcx);
    code_.move(rdx, rax);
    code_.constant(rsi, static_cast<uint32_t>(i.d));
    code_.multiply(rdx, rsi, true);
    code_.shift(shift_right, rdx, static_cast<uint8_t>(63 - __builtin_clz(static_cast<uint32_t>(i.c) - 1)), true);
    if (operation_ == do_remainderLongK) {
        code_.multiply(rdx, rdx, i.c);
        code_.calculate(subtract, rax, rdx);
    } else {
        code_.move(rax, rdx);
    }
    code_.calculate(exclusive_or, rax, rcx);
    if (!isFloor) code_.calculate(subtract, rax, rcx);
}

// ---- doubles
//
// A number is always in its register's data, and may be in a vector besides, from which the next instruction takes it. The
// first variables have vectors of their own, where they stay also when ways meet. The others serve in turn.

Vector Writer::newVector() {
    lastVector_ = lastVector_ % (first_home - 1) + 1;
    dropVector(lastVector_);
    return static_cast<Vector>(lastVector_);
}
void Writer::dropVector(uint8_t number) {   // it gets another value
    Fact& had = facts_[numberIn_[number]];
    if (had.vector == number) had.vector = 0;
}
void Writer::forgetNumbers() {
    for (uint8_t i = 1; i <= xmm15; ++i) dropVector(i);
}
Vector Writer::numberOf(uint32_t index) {
    return vectorOf(index) ? vectorOf(index) : holdNumber(index, loadNumber(index));
}
Vector Writer::loadNumber(uint32_t index) {   // in a new one, to change it
    const Vector held = vectorOf(index), number = newVector();
    if (held == number) return number;
    if (held)
        code_.move(number, held);
    else
        code_.load(number, dataOf(index));
    return number;
}
// A vector has the value of a register. Tells where it can be found from now on.
Vector Writer::holdNumber(uint32_t index, Vector number) {
    uint8_t home = first_home;
    while (home <= xmm15 && numberIn_[home] && numberIn_[home] != index + 1) ++home;
    if (index < routine_.variableCells && home <= xmm15) {
        code_.move(static_cast<Vector>(home), number);
        number = static_cast<Vector>(home);
    }
    facts_[index + 1].vector = number;
    numberIn_[number] = index + 1;
    return number;
}
// It becomes the value of a register.
Vector Writer::keepNumber(uint32_t index, Vector number, uint32_t head) {
    code_.store(dataOf(index), number);
    changed(index + 1);
    keepNumberHead(index, head);
    return holdNumber(index, number);
}

// With the value of a register, from where it is at hand.
void Writer::calculateWith(NumberCalculation what, Vector number, uint32_t by) {
    if (vectorOf(by))
        code_.calculate(what, number, vectorOf(by));
    else
        code_.calculate(what, number, dataOf(by));
}

// Scripts calculate in extended precision, which is rounded once more to a double. The processor's newer registers give
// the same but for a last bit now and then. They are quicker, so the code goes on with their result, while the older ones
// work it out beside. `by` is a register or, with `constant`, an address. The largest finite result is an overflow,
// which the loop tells.
void Writer::calculateNumber(NumberCalculation what, uint32_t by, bool isConstant) {
    const Instruction& i = *at_;
    const Vector number = newVector();
    if (isConstant) code_.constant(rdx, by);
    const Memory other = isConstant ? Memory{rdx} : dataOf(by);
    code_.loadExtended(dataOf(i.b));
    code_.calculateExtended(what, other);
    code_.storeExtended(extended_result);
    if (vectorOf(i.b))
        code_.move(number, vectorOf(i.b));
    else
        code_.load(number, dataOf(i.b));
    if (isConstant)
        code_.calculate(what, number, other);
    else
        calculateWith(what, number, by);
    const Correction correction{code_.label(), code_.label(), i.a, keepNumber(i.a, number)};
    code_.bitsOf(rax, number);
    held_ = -1;
    code_.jumpIf(rax, not_equal, extended_result, correction.label, true);
    code_.bind(correction.back);
    compareWithLargest();
    code_.jumpIf(equal, exitTo(do_overflowed));
    corrections_.push_back(correction);
}
void Writer::compareWithLargest() {
    static const uint64_t largest = largest_bits;
    const uint32_t address = nearAddress(&largest);
    if (address <= INT32_MAX)
        return code_.calculate(compare, rax, Memory{no_index, static_cast<int32_t>(address)}, true);
    code_.constant64(rdx, largest);
    code_.calculate(compare, rax, rdx, true);
}
void Writer::writeCorrections() {
    for (const Correction& correction : corrections_) {
        code_.bind(correction.label);
        code_.load(rax, extended_result, true);
        code_.load(correction.number, extended_result);
        code_.store(dataOf(correction.index), correction.number);
        code_.jump(correction.back);
    }
}

// What is infinite or no number is left to the loop.
void Writer::leaveUnlessFinite(Vector number) {
    constexpr int32_t exponent = 0x7FF;
    code_.bitsOf(rax, number);
    held_ = -1;
    code_.shift(shift_right, rax, 52, true);
    code_.calculate(bit_and, rax, exponent);
    code_.jumpIf(rax, equal, exponent, otherwise());
}

void Writer::changeNumber(NumberCalculation what) {
    const Instruction& i = *at_;
    const Vector number = loadNumber(i.a);
    calculateWith(what, number, i.b);
    leaveUnlessFinite(number);
    code_.store(dataOf(i.a), number);
    changed(i.a + 1u);
    holdNumber(i.a, number);
}

// With its arguments in xmm0 and xmm1. The largest finite result is left to the loop.
void Writer::callForNumber(uint32_t function) {
    callFunction(function);
    code_.bitsOf(rax, xmm0);
    compareWithLargest();
    code_.jumpIf(equal, otherwise());
    const Vector number = newVector();
    code_.move(number, xmm0);
    keepNumber(at_->a, number);
}

bool Writer::writeNumberMove() {
    const Instruction& i = *at_;
    const auto head = static_cast<uint32_t>(i.d);
    if (operation_ == do_moveNumber) {
        needValue(i.b);
        keepNumber(i.a, loadNumber(i.b), head);
        return true;
    }
    const Vector number = newVector();
    code_.constant(rdx, static_cast<uint32_t>(i.c));
    code_.load(number, {rdx});
    keepNumber(i.a, number, head);
    return true;
}

bool Writer::writeNumber() {
    const Instruction& i = *at_;
    const auto other = static_cast<uint32_t>(i.c);
    const InstructionKind& kind = kindOf(operation_);
    const bool hasConstant = kind.c == Operand::constant;
    if (reads(kind.a)) needValue(i.a);
    if (reads(kind.b)) needValue(i.b);
    if (reads(kind.c)) needValue(other);
    switch (operation_) {
    case do_addToNumber: changeNumber(add_numbers); return true;
    case do_takeFromNumber: changeNumber(subtract_numbers); return true;
    case do_multiplyIntoNumber: changeNumber(multiply_numbers); return true;
    case do_addNumber:
    case do_addNumberK: calculateNumber(add_numbers, other, hasConstant); return true;
    case do_subtractNumber:
    case do_subtractNumberK: calculateNumber(subtract_numbers, other, hasConstant); return true;
    case do_multiplyNumber:
    case do_multiplyNumberK: calculateNumber(multiply_numbers, other, hasConstant); return true;
    case do_divideNumberK:
        if (!(numberAt(nearPointer<void>(other)) != 0)) return false;
        calculateNumber(divide_numbers, other, true);
        return true;
    case do_divideNumber:
        code_.load(rdx, dataOf(other), true);
        code_.calculate(add, rdx, rdx, true);   // without its sign
        code_.jumpIf(equal, otherwise());
        calculateNumber(divide_numbers, other, false);
        return true;
    case do_remainderNumber: takeRemainder(other); return true;
    case do_leastNumber:
    case do_greatestNumber: {
        const NumberCalculation what = operation_ == do_leastNumber ? least_number : greatest_number;
        const Vector number = loadNumber(i.b);
        calculateWith(what, number, other);
        keepNumber(i.a, number);
        return true;
    }
    case do_powerNumber:
        code_.load(rcx, dataOf(i.b), true);
        code_.jumpIf(rcx, negative, 0, otherwise(), true);
        code_.load(xmm1, dataOf(other));
        code_.load(xmm0, dataOf(i.b));
        callForNumber(nearAddress(conversion::power));
        return true;
    case do_ofNumber:
        code_.load(xmm0, dataOf(i.b));
        callForNumber(other);
        return true;
    case do_squareRoot: takeRoot(); return true;
    default: return false;
    }
}

// Of whole ones without a sign; by more than zero.
void Writer::takeRemainder(uint32_t by) {
    held_ = -1;
    for (const auto& [to, from] : {std::pair{rcx, by}, std::pair{rax, uint32_t{at_->b}}}) {
        const Vector number = numberOf(from);
        code_.toWhole(to, number);
        code_.toNumber(xmm0, to, true);
        code_.compareNumbers(xmm0, number);
        code_.jumpIf(parity, otherwise());
        code_.jumpIf(not_equal, otherwise());
    }
    code_.jumpIf(rcx, not_greater, 0, otherwise(), true);
    code_.load(rdx, dataOf(at_->b), true);
    code_.jumpIf(rdx, negative, 0, otherwise(), true);
    code_.divideUnsigned(rcx, true);
    const Vector rest = newVector();
    code_.toNumber(rest, rdx, true);
    keepNumber(at_->a, rest);
}

void Writer::takeRoot() {
    code_.load(rcx, dataOf(at_->b), true);
    code_.jumpIf(rcx, negative, 0, otherwise(), true);
    const Vector number = loadNumber(at_->b);
    code_.compareNumbers(number, number);
    code_.jumpIf(parity, otherwise());
    code_.root(number, number);
    keepNumber(at_->a, number);
}

// ---- conversions

bool Writer::writeConversion() {
    const Instruction& i = *at_;
    needValue(i.b);
    switch (operation_) {
    case do_numberToLong: cutNumber(); return true;
    case do_realToNumber: {
        const Vector number = newVector();
        code_.widen(number, cell(i.b));
        keepNumber(i.a, number);
        return true;
    }
    case do_numberToReal: narrowNumber(); return true;
    case do_roundNumber: {
        if (!platform::canRound()) return false;
        code_.move(xmm0, numberOf(i.b));
        code_.roundFirst(i.c);
        const Vector number = newVector();
        code_.move(number, xmm0);
        keepNumber(i.a, number);
        return true;
    }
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
    case do_ulongToNumber:
    case do_intToNumber: {
        load(i.b);
        held_ = -1;
        if (operation_ == do_intToNumber) code_.widenShort(rax, rax, true);
        if (operation_ == do_ulongToNumber) code_.move(rax, rax);
        const Vector number = newVector();
        code_.toNumber(number, rax, operation_ == do_ulongToNumber);
        keepNumber(i.a, number);
        return true;
    }
    default: return false;
    }
}

// To a long, as registers::cut does.
void Writer::cutNumber() {
    constexpr int64_t most = 9'200'000'000'000'000'000 - 1;
    code_.toWhole(rax, numberOf(at_->b));
    held_ = -1;
    code_.constant64(rcx, most);
    code_.calculate(add, rcx, rax, true);
    code_.constant64(rdx, 2 * static_cast<uint64_t>(most));
    code_.jumpIf(rcx, above, rdx, otherwise(), true);
    code_.move(rax, rax);   // the low half
    keep(at_->a, long_head);
}

// To a real. One that may be an overflow is left to the loop.
void Writer::narrowNumber() {
    constexpr int32_t largest = 0x7F7FFFFF;
    code_.narrow(rax, numberOf(at_->b));
    held_ = -1;
    if (at_->c != no_limit) {
        code_.move(rcx, rax);
        code_.calculate(bit_and, rcx, INT32_MAX);
        code_.jumpIf(rcx, not_below, largest, otherwise());
    }
    keep(at_->a, real_head);
}
