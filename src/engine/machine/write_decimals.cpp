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
    case do_addDecimal:
    case do_addToDecimal: return addressOf(calculate<sum<false, false>, false, AddDecimal>);
    case do_addDecimalK:
    case do_addToDecimalK: return addressOf(calculate<sum<true, false>, true, AddDecimal>);
    case do_subtractDecimal:
    case do_takeFromDecimal: return addressOf(calculate<sum<false, true>, false, SubtractDecimal>);
    case do_subtractDecimalK:
    case do_takeFromDecimalK: return addressOf(calculate<sum<true, true>, true, SubtractDecimal>);
    case do_multiplyDecimal: return addressOf(calculate<product<false>, false, MultiplyDecimal>);
    case do_multiplyDecimalK: return addressOf(calculate<product<true>, true, MultiplyDecimal>);
    case do_divideDecimal: return addressOf(divideWithCare<false>);
    case do_divideDecimalK: return addressOf(divideWithCare<true>);
    case do_roundDecimal: return addressOf(decimals::roundDecimal);
    case do_longToDecimal: return addressOf(decimals::longToDecimal);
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
    code_.calculate(compare, rax, most);
    code_.jumpIf(above, other);
    code_.move(rdx, rax);
    code_.calculate(exclusive_or, rdx, right);
    code_.calculate(compare, rdx, sign);
    code_.jumpIf(above, other);
    code_.load(rdi, digitsOf(left), true);
    code_.jumpIf(equal, haveOtherSigns);
    code_.calculate(subtracts ? subtract : add, rdi, digitsOf(right), true);
    settleSign(subtracts, other);
    code_.jump(summed);
    code_.bind(haveOtherSigns);
    code_.calculate(subtracts ? add : subtract, rdi, digitsOf(right), true);
    settleSign(!subtracts, other);
    code_.bind(summed);
    code_.test(rdi, rdi, true);
    code_.jumpIf(negative, other);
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

// The same with a constant on the right.
void Writer::sumWithConstant(const Memory& left, const SH_DEC& constant, bool subtracts, Label other) {
    loadRaised(left, constant, other);
    code_.calculate(subtracts ? subtract : add, rdi, rdx, true);
    settleSign(subtracts, other);
    code_.test(rdi, rdi, true);
    code_.jumpIf(negative, other);
}

// A record without a sign, and a constant with as many places: the digits of the record in rdi, its first word in rax, and the
// digits of the constant in rdx.
void Writer::loadRaised(const Memory& record, const SH_DEC& constant, Label other) {
    const uint64_t digits = decimal::low64(constant);
    const int32_t places = decimal::scaleOf(constant);
    int32_t most = 0;   // by so many places it can be raised
    while (most < decimal::result_places - places && digits <= decimal::raisable[most + 1]) ++most;
    const Label hasPlaces = code_.label(), isRaised = code_.label();
    code_.load(rax, record);
    code_.calculate(compare, highDigitsOf(record), 0);
    code_.jumpIf(not_equal, other);
    code_.load(rdi, digitsOf(record), true);
    code_.calculate(compare, rax, places << 16);
    code_.jumpIf(equal, hasPlaces);
    code_.testByte(record, 1);
    code_.jumpIf(not_equal, other);
    code_.move(rcx, rax);
    code_.shift(shift_right, rcx, 16);
    code_.calculate(subtract, rcx, places);
    code_.calculate(compare, rcx, most);
    code_.jumpIf(above, other);
    loadPower(rcx);
    code_.constant64(rdx, digits);
    code_.multiply(rdx, rcx, true);
    code_.jump(isRaised);
    code_.bind(hasPlaces);
    code_.constant64(rdx, digits);
    code_.bind(isRaised);
}
// Makes a number of places the power of ten.
void Writer::loadPower(Register places) {
    constexpr uint8_t shift = 4;
    static_assert(sizeof(decimal::Magnitude) == 1 << shift);
    code_.shift(shift_left, places, shift);
    code_.calculate(add, places, static_cast<int32_t>(nearAddress(&decimal::powers_of_ten[0].low)));
    code_.load(places, {places}, true);
}
bool Writer::isShort(const SH_DEC& constant) {
    return !decimal::signOf(constant) && decimal::hasFewPlaces(constant) && !constant.words[4] &&
           decimal::low64(constant) < decimal::quick_limit;
}

// The same for a product, which is in rax then. It is never 0. r9 has the new first word.
void Writer::multiplyDigits(const Memory& left, const Memory& right, Label other) {
    forgetObjects();
    constexpr int32_t sign = 1, most = decimal::result_places;
    code_.load(r9, left);
    code_.load(rdx, right);
    code_.move(rax, r9);
    code_.calculate(bit_or, rax, rdx);
    code_.jumpIf(negative, other);
    code_.calculate(add, r9, rdx);   // adds the places, and the signs in the lowest bit
    needShort(left, right, other);
    code_.load(rax, digitsOf(left), true);
    code_.multiplyWide(digitsOf(right));
    code_.test(rdx, rdx, true);
    code_.jumpIf(not_equal, other);
    code_.test(rax, rax, true);
    code_.jumpIf(not_greater, other);
    code_.move(rdx, r9);
    code_.shift(shift_right, rdx, 16);
    if (!decimals::isRounded(*at_)) {
        code_.calculate(compare, rdx, most);
        code_.jumpIf(above, other);
        code_.calculate(bit_and, r9, ~0xFFFF | sign);
        return;
    }
    code_.calculate(bit_and, r9, sign);
    roundDigits(other);
}

// The digits in rax, with as many places as rdx tells, get those that the instruction wants, as decimal::roundQuickly does it.
// r9 has the sign, and then the first word. They are never 0.
void Writer::roundDigits(Label other) {
    constexpr int32_t most = decimal::result_places;
    const int32_t places = decimals::placesOf(*at_);
    const Label rounded = code_.label(), drops = code_.label();
    if (places) code_.calculate(bit_or, r9, places << 16);
    code_.calculate(subtract, rdx, places);
    code_.jumpIf(equal, rounded);
    if (places) {
        code_.jumpIf(greater, drops);
        code_.negate(rdx);
        code_.constant(r8, nearAddress(decimal::raisable.data()));
        code_.calculate(compare, rax, {r8, 0, rdx, 3}, true);
        code_.jumpIf(above, other);
        loadPower(rdx);
        code_.multiply(rax, rdx, true);
        code_.jump(rounded);
    }
    code_.bind(drops);
    code_.calculate(compare, rdx, most - places);
    code_.jumpIf(above, other);
    static_assert(sizeof(decimal::Reciprocal) == 24);
    code_.address(rdx, {rdx, 0, rdx, 1});
    code_.constant(r8, nearAddress(decimal::reciprocals.data()));
    code_.address(r8, {r8, 0, rdx, 3});
    if (decimals::roundingOf(*at_) == decimal::Rounding::half_up) {
        code_.calculate(add, rax, {r8, OFFSET(decimal::Reciprocal, half)}, true);
        code_.jumpIf(negative, other);
    }
    code_.load(rcx, {r8, OFFSET(decimal::Reciprocal, shift)});
    code_.multiplyWide({r8, OFFSET(decimal::Reciprocal, factor)});
    code_.shiftByCount(shift_right, rdx);
    code_.move(rax, rdx, true);
    code_.test(rax, rax, true);
    code_.jumpIf(equal, other);
    code_.bind(rounded);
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

// The usual case. False when there is none: the function does it all.
bool Writer::calculateDecimal(Label other) {
    const Instruction& i = *at_;
    const bool isConstant = (operation_ - do_addDecimal) % 2;
    const bool inPlace = operation_ >= do_addToDecimal;
    const Memory result = dataOf(i.a), left = dataOf(i.b), right = isConstant ? Memory{rsi, 0} : dataOf(i.c);
    const int kind = (operation_ - (inPlace ? do_addToDecimal : do_addDecimal)) / 2;   // adds, subtracts, multiplies
    if (operation_ == do_roundDecimal || operation_ == do_longToDecimal) {
        roundOperand(other);
        return true;
    }
    if (operation_ > do_takeFromDecimalK || kind > 2) return false;
    needValue(i.b);
    if (!isConstant) needValue(static_cast<uint32_t>(i.c));
    if (isConstant) code_.constant(rsi, static_cast<uint32_t>(i.c));
    held_ = -1;
    if (kind == 2) {
        multiplyDigits(left, right, other);
        storeDecimal(result, r9, rax);
        return true;
    }
    const SH_DEC* constant = isConstant ? nearPointer<const SH_DEC>(static_cast<uint32_t>(i.c)) : nullptr;
    if (constant && isShort(*constant))
        sumWithConstant(left, *constant, kind == 1, other);
    else
        sumDigits(left, right, kind == 1, other);
    if (decimals::isRounded(i)) {
        code_.jumpIf(equal, other);   // zero loses its sign
        forgetObjects();
        code_.move(r9, rax);
        code_.move(rdx, rax);
        code_.calculate(bit_and, r9, 1);
        code_.shift(shift_right, rdx, 16);
        code_.move(rax, rdi, true);
        roundDigits(other);
        storeDecimal(result, r9, rax);
        return true;
    }
    storeDecimal(result, rax, rdi);
    return true;
}

// Makes a decimal of a long, or one with other places of a decimal.
void Writer::roundOperand(Label other) {
    const Instruction& i = *at_;
    needValue(i.b);
    forgetObjects();
    if (operation_ == do_longToDecimal) {
        load(i.b);
        code_.move(r9, rax);   // the sign, spread over all bits
        code_.shift(shift_right_signed, r9, 31);
        code_.calculate(exclusive_or, rax, r9);
        code_.calculate(subtract, rax, r9);
        code_.jumpIf(equal, other);
        code_.calculate(exclusive_or, rdx, rdx);
    } else {
        constexpr int32_t most = decimal::result_places << 16 | 1;
        code_.load(r9, dataOf(i.b));
        code_.calculate(compare, r9, most);
        code_.jumpIf(above, other);
        code_.calculate(compare, highDigitsOf(dataOf(i.b)), 0);
        code_.jumpIf(not_equal, other);
        code_.move(rdx, r9);
        code_.shift(shift_right, rdx, 16);
        code_.load(rax, digitsOf(dataOf(i.b)), true);
        code_.test(rax, rax, true);
        code_.jumpIf(not_greater, other);
    }
    held_ = -1;
    code_.calculate(bit_and, r9, 1);
    roundDigits(other);
    storeDecimal(dataOf(i.a), r9, rax);
}

void Writer::widenLong() {
    needValue(at_->b);
    load(at_->b);
    held_ = -1;
    code_.move(rcx, rax);   // the sign, spread over all bits
    code_.shift(shift_right_signed, rcx, 31);
    code_.calculate(exclusive_or, rax, rcx);
    code_.calculate(subtract, rax, rcx);
    code_.calculate(bit_and, rcx, 1);
    storeDecimal(dataOf(at_->a), rcx, rax);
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
        callFunction(addressOf(ConvDecToDouble));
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

// In the usual way, or as all decimals are calculated.
bool Writer::writeDecimalResult() {
    const Instruction& i = *at_;
    const uint32_t head = static_cast<uint32_t>(i.d) & ~decimals::rounding_bits, function = functionOf(operation_);
    if (!function) return false;
    const uint32_t taken = digits_.index;
    const Label done = code_.label(), other = code_.label(), stored = writeUsual(head, done);
    if (operation_ == do_longToDecimal && !decimals::isRounded(i)) {
        widenLong();
        keepNumberHead(i.a, head);
    } else {
        if (calculateDecimal(other)) {
            keepNumberHead(i.a, head);
            code_.jump(stored);
        }
        code_.bind(other);
        code_.move(rdi, rbx, true);
        code_.constant(rsi, nearAddress(at_));
        callKeeping(function, heldNumbers());
        held_ = -1;
        code_.calculate(bit_and, rax, 1);
        code_.jumpIf(equal, otherwise());
        code_.testByte(headOf(i.a), cell_null);
        code_.jumpIf(not_equal, exitAfterwards());
    }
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
    code_.calculate(compare, rsi, all_places << 1);
    code_.jumpIf(equal, copied);
    code_.load(rax, value);
    code_.shift(shift_right, rax, 15);
    code_.calculate(compare, rax, rsi);
    code_.jumpIf(not_equal, other);
    code_.load(rax, highDigitsOf(value));
    code_.test(rax, rax);
    code_.jumpIf(not_equal, other);
    code_.load(rax, digitsOf(value), true);
    code_.test(rax, rax, true);
    code_.jumpIf(not_greater, other);   // zero loses its sign
    code_.bind(copied);
    copyDecimal({rcx}, value);
    code_.jump(done);
    code_.bind(other);
    callForCell(rdx, from, addressOf(decimals::assignCell));
    code_.bind(done);
}

// How: 0 adds the register, 1 subtracts it, 2 multiplies by it.
void Writer::changeDecimal(uint32_t by, int32_t how) {
    const Label summed = code_.label(), other = code_.label(), done = code_.label();
    findNumber({rdx}, type_decimal);
    forgetObjects();
    code_.move(r8, rdx);
    if (how < 2) {
        sumDigits({rcx}, dataOf(by), how == 1, other);
        code_.jumpIf(equal, other);
        code_.load(rsi, {r8, 4});
        code_.calculate(bit_and, rsi, cell_qualifier);
        code_.calculate(compare, rsi, all_places << 1);
        code_.jumpIf(equal, summed);
        code_.move(rdx, rax);
        code_.shift(shift_right, rdx, 16);
        code_.shift(shift_right, rsi, 1);
        code_.calculate(compare, rdx, rsi);
        code_.jumpIf(not_equal, other);
        code_.bind(summed);
        code_.store({rcx}, rax);
        code_.store(digitsOf({rcx}), rdi, true);
        code_.jump(done);
    }
    code_.bind(other);
    callForCell(r8, by,
                addressOf(how == 0   ? decimals::changeCell<0>
                          : how == 1 ? decimals::changeCell<1>
                                     : decimals::changeCell<2>));
    code_.calculate(bit_and, rax, 1);
    code_.jumpIf(equal, otherwise());
    code_.bind(done);
    held_ = -1;
}

// ---- comparisons

// As numbers are compared: the function gives one below, at or above 0.
void Writer::compareDecimals(uint32_t left, uint32_t right, bool hasConstant) {
    const Label other = code_.label(), done = code_.label();
    const SH_DEC* constant = hasConstant ? nearPointer<const SH_DEC>(right) : nullptr;
    held_ = -1;
    if (constant && isShort(*constant)) {
        loadRaised(dataOf(left), *constant, other);
        code_.test(rdi, rdi, true);
        code_.jumpIf(negative, other);
        code_.calculate(compare, rdi, rdx, true);
        code_.jump(done);
    } else if (!constant) {
        code_.load(rax, dataOf(left));
        code_.calculate(compare, rax, dataOf(right));
        code_.jumpIf(not_equal, other);
        code_.testByte(dataOf(left), 1);
        code_.jumpIf(not_equal, other);
        needShort(dataOf(left), dataOf(right), other);
        code_.load(rdi, digitsOf(dataOf(left)), true);
        code_.load(rdx, digitsOf(dataOf(right)), true);
        code_.move(rax, rdi, true);
        code_.calculate(bit_or, rax, rdx, true);
        code_.jumpIf(negative, other);
        code_.calculate(compare, rdi, rdx, true);
        code_.jump(done);
    }
    code_.bind(other);
    code_.address(rdi, dataOf(left));
    if (hasConstant)
        code_.constant(rsi, right);
    else
        code_.address(rsi, dataOf(right));
    callFunction(addressOf(decimals::compare));
    code_.test(rax, rax);
    code_.bind(done);
}
