// The fast path of decimals, for what they usually are: below 2^63, and with as many places as the routine's constants and
// variables let expect. Then their digits, with the sign, are plain whole numbers, and an instruction is a few steps on them.
// What turns out otherwise is left to the functions for all decimals, which are called after each usual way
// (write_decimals.cpp).
//
// An intermediate result stays in a register when the next instruction takes it. Its record is stored only when that
// instruction turns out to be no usual one.

#include <algorithm>
#include <utility>

#include "engine/loop/decimal_instructions.h"
#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

constexpr int32_t usual_places = 2;   // of what comes from elsewhere: most decimals are amounts of money
constexpr int32_t most_shifted = 9;   // places: 10 to this power is a constant of 32 bits
constexpr Register taken_digits = rsi;

bool givesDecimal(uint32_t operation) {
    return familyOf(operation) == Family::decimal && kindOf(operation).a == Operand::toDecimal;
}
bool getsDecimal(uint32_t operation) {   // from a field, an item, a call, or whatever else is not in the frame
    return (kindOf(operation).a == Operand::toDecimal && !givesDecimal(operation)) || callsScript(operation);
}
bool isMove(uint32_t operation) {
    return operation == do_moveDecimal || operation == do_constantDecimal;
}
bool hasConstant(uint32_t operation) {
    return familyOf(operation) == Family::decimal && kindOf(operation).c == Operand::constant;
}
bool hasOneOperand(uint32_t operation) {
    return operation == do_roundDecimal || operation == do_longToDecimal;
}
bool subtracts(uint32_t operation) {
    return operation == do_subtractDecimal || operation == do_subtractDecimalK || operation == do_takeFromDecimal ||
           operation == do_takeFromDecimalK;
}
bool multiplies(uint32_t operation) {
    return operation == do_multiplyDecimal || operation == do_multiplyDecimalK;
}
bool comparesDecimals(uint32_t operation) {
    return familyOf(operation) == Family::comparison && comparisonOf(operation).type == Compared::Decimal;
}
const SH_DEC& constantOf(const Instruction& i) {
    return i.record<const SH_DEC>();
}
// The digits of a constant with the sign, with some more places. None for one that is no usual decimal.
std::optional<int64_t> raised(const SH_DEC& constant, int32_t places) {
    const uint64_t digits = decimal::low64(constant);
    if (constant.words[4] || !decimal::hasFewPlaces(constant) || places < 0 || places > most_shifted ||
        digits > decimal::raisable[places])
        return {};
    return decimal::withSign(digits * decimal::powers_of_ten[places].low, decimal::signOf(constant));
}
int32_t powerOfTen(int32_t exponent) {
    return static_cast<int32_t>(decimal::powers_of_ten[static_cast<size_t>(exponent)].low);
}

}   // namespace

// ---- how many places are expected

void Writer::expectPlaces() {
    const uint16_t* operations = translation_.operations.get();
    if (std::none_of(operations, operations + translation_.count,
                     [](uint32_t operation) { return givesDecimal(operation) || comparesDecimals(operation); }))
        return;
    places_.assign(facts_.size(), usual_places);
    for (uint32_t i = 0; i < translation_.count; ++i)
        if (givesDecimal(translation_.operations[i])) places_[start_[i].a] = 0;
    // What a loop makes of a variable is known when its code has been looked at twice.
    for (int round = 0; round < 2; ++round)
        for (uint32_t i = 0; i < translation_.count; ++i) {
            followOthers(i);
            if (givesDecimal(translation_.operations[i])) followPlaces(i);
        }
}

// After each instruction that comes from elsewhere, and each that calculates.
void Writer::followOthers(uint32_t index) {
    if (!places_.empty() && getsDecimal(translation_.operations[index])) places_[start_[index].a] = usual_places;
}
void Writer::followPlaces(uint32_t index) {
    const Instruction& i = start_[index];
    const uint32_t operation = translation_.operations[index];
    const bool isRounded = !isMove(operation) && decimals::isRounded(i);
    const int32_t places =
        std::min(isRounded ? decimals::placesOf(i) : exactPlaces(operation, i), decimal::result_places);
    places_[i.a] = i.a < routine_.variableCells ? std::max(places_[i.a], places) : places;
}

// Of a result that is not rounded.
int32_t Writer::exactPlaces(uint32_t operation, const Instruction& i) const {
    if (operation == do_constantDecimal || operation == do_longToDecimal)
        return operation == do_longToDecimal ? 0 : decimal::scaleOf(constantOf(i));
    const int32_t left = places_[i.b];
    if (operation == do_moveDecimal || operation == do_roundDecimal) return left;
    const int32_t right =
        hasConstant(operation) ? decimal::scaleOf(constantOf(i)) : places_[static_cast<uint32_t>(i.c)];
    return multiplies(operation) ? left + right : std::max(left, right);
}

// ---- divisions by a constant

// As `divideQuickly` does them (decimal_instructions.cpp): the quotient is rounded once, to the places that are wanted.
struct Writer::Division {
    int32_t raised;      // by how many places the dividend is
    uint64_t divisor;    // has those instead when they are negative
    uint64_t most = 0;   // the largest dividend for which rounding twice would make no difference
};
Writer::Division Writer::division(const Instruction& i) const {
    const SH_DEC& by = constantOf(i);
    const int32_t places = places_[i.b];
    Division division{decimals::placesOf(i) + decimal::scaleOf(by) - places, decimal::low64(by)};
    const int32_t raised = division.raised, size = std::abs(raised);
    if (by.words[4] || !decimal::hasFewPlaces(by) || decimal::signOf(by) || size > most_shifted ||
        division.divisor > decimal::raisable[raised < 0 ? size : 0])
        return division;
    if (raised < 0) division.divisor *= decimal::powers_of_ten[size].low;
    if (division.divisor < 2) return division;
    auto isRoundedOnce = [&](uint64_t dividend) {
        const int32_t more =
            decimal::dividendPlaces({0, dividend}, places, {0, decimal::low64(by)}, decimal::scaleOf(by)) - raised;
        return more > 0 && more <= decimal::result_places && division.divisor < decimal::powers_of_ten[more].low;
    };
    division.most = decimal::raisable[std::max(raised, 0)];
    while (division.most && !isRoundedOnce(division.most)) division.most /= 2;
    return division;
}

// Leaves the digits of the quotient in rax.
void Writer::divideUsual(Label unusual) {
    const Division division = this->division(*at_);
    loadUsual(rax, at_->b, unusual);
    withoutSign(unusual, [=, this] {
        code_.constant64(rdx, division.most);
        code_.jumpIf(rax, above, rdx, unusual, true);
        raiseUsual(rax, std::max(division.raised, 0), unusual);
        dropUsual(decimal::reciprocalOf(division.divisor), true, unusual);
    });
}

// ---- the usual way of an instruction

// Whether two operands can get the same places.
bool Writer::canAlign(int32_t left, uint32_t right, const SH_DEC* constant) const {
    const int32_t places = constant ? decimal::scaleOf(*constant) : places_[right], most = std::max(left, places);
    return most <= decimal::result_places && std::abs(left - places) <= most_shifted &&
           (!constant || raised(*constant, most - places));
}

// Whether it has one.
bool Writer::isUsual(uint32_t operation, const Instruction& i) const {
    if (!givesDecimal(operation) || isMove(operation) || operation == do_divideDecimal) return false;
    if (operation == do_divideDecimalK)
        return decimals::isRounded(i) && decimals::roundingOf(i) == decimal::Rounding::half_up && division(i).most;
    const int32_t exact = exactPlaces(operation, i);
    if (exact > decimal::result_places) return false;
    if (decimals::isRounded(i) && decimals::placesOf(i) > exact + most_shifted) return false;
    const SH_DEC* constant = hasConstant(operation) ? &constantOf(i) : nullptr;
    if (hasOneOperand(operation)) return true;
    if (multiplies(operation)) return !constant || raised(*constant, 0);
    return canAlign(places_[i.b], static_cast<uint32_t>(i.c), constant);
}

// Whether the next instruction takes a result from its register, and nobody else needs it.
bool Writer::takesDigits(uint32_t index) const {
    const uint32_t next = index_ + 1;
    if (index < routine_.variableCells || next >= translation_.count || isTarget_[next]) return false;
    const Instruction& i = start_[next];
    const uint32_t operation = translation_.operations[next];
    if (!isUsual(operation, i) || operation == do_longToDecimal) return false;
    const bool isRight = !hasOneOperand(operation) && !hasConstant(operation) && static_cast<uint32_t>(i.c) == index;
    return (i.b == index) != isRight;
}

// ---- its steps. What isn't as expected leads to `unusual`, with nothing changed

// What few values need is written after the way that most take.
void Writer::writeAsides() {
    for (const std::function<void()>& write : std::exchange(asides_, {})) write();
}

// The digits of an operand, with its sign.
void Writer::loadUsual(Register to, uint32_t index, Label unusual) {
    if (index == digits_.index) return code_.move(to, taken_digits, true);
    constexpr int32_t sign = 1;
    const Memory record = dataOf(index);
    const int32_t head = places_[index] << 16;
    const Label hasSign = code_.label(), loaded = code_.label();
    auto loadDigits = [=, this] {
        code_.jumpIf(highDigitsOf(record), not_equal, 0, unusual);
        code_.load(to, digitsOf(record), true);
        code_.jumpIf(to, negative, 0, unusual, true);
    };
    if (!facts_[index].isValue) {
        code_.testByte(headOf(index), cell_null);
        code_.jumpIf(not_equal, unusual);
    }
    code_.jumpIf(record, not_equal, head, hasSign);
    loadDigits();
    code_.bind(loaded);
    asides_.push_back([=, this] {
        code_.bind(hasSign);
        code_.jumpIf(record, not_equal, head | sign, unusual);
        loadDigits();
        code_.negate(to, true);
        code_.jump(loaded);
    });
}
void Writer::raiseUsual(Register digits, int32_t places, Label unusual) {
    if (!places) return;
    code_.multiply(digits, digits, powerOfTen(places), true);
    code_.jumpIf(overflow, unusual);
}

// Works on rax as on a value without a sign, which it gets back.
void Writer::withoutSign(Label unusual, const std::function<void()>& work) {
    const Label hasSign = code_.label(), done = code_.label();
    code_.jumpIf(rax, negative, 0, hasSign, true);
    work();
    code_.bind(done);
    asides_.push_back([=, this] {
        code_.bind(hasSign);
        code_.negate(rax, true);
        code_.jumpIf(overflow, unusual);
        work();
        code_.negate(rax, true);
        code_.jump(done);
    });
}

// Leaves two operands with as many places in rax and rcx. A short constant is given instead.
std::optional<int32_t> Writer::loadPair(uint32_t left, uint32_t right, const SH_DEC* constant, bool align,
                                        Label unusual) {
    const int32_t places = constant ? decimal::scaleOf(*constant) : places_[right];
    const int32_t most = align ? std::max(places_[left], places) : 0;
    loadUsual(rax, left, unusual);
    if (align) raiseUsual(rax, most - places_[left], unusual);
    if (constant) {
        const int64_t value = *raised(*constant, align ? most - places : 0);
        if (value == static_cast<int32_t>(value)) return static_cast<int32_t>(value);
        code_.constant64(rcx, static_cast<uint64_t>(value));
        return {};
    }
    loadUsual(rcx, right, unusual);
    if (align) raiseUsual(rcx, most - places, unusual);
    return {};
}

// Leaves the digits of the exact result in rax.
void Writer::calculateUsual(Label unusual) {
    const Instruction& i = *at_;
    if (operation_ == do_longToDecimal) {
        needValue(i.b);
        load(i.b);
        return code_.widenLong();
    }
    if (operation_ == do_roundDecimal) return loadUsual(rax, i.b, unusual);
    const bool isProduct = multiplies(operation_);
    const SH_DEC* constant = hasConstant(operation_) ? &constantOf(i) : nullptr;
    const std::optional<int32_t> value = loadPair(i.b, static_cast<uint32_t>(i.c), constant, !isProduct, unusual);
    const Calculation what = subtracts(operation_) ? subtract : add;
    if (isProduct && value)
        code_.multiply(rax, rax, *value, true);
    else if (isProduct)
        code_.multiply(rax, rcx, true);
    else if (value)
        code_.calculate(what, rax, *value, true);
    else
        code_.calculate(what, rax, rcx, true);
    code_.jumpIf(overflow, unusual);
}

// Drops places, or adds some.
void Writer::roundUsual(int32_t dropped, Label unusual) {
    if (dropped <= 0) return raiseUsual(rax, -dropped, unusual);
    const bool isRounded = decimals::roundingOf(*at_) == decimal::Rounding::half_up;
    withoutSign(unusual,
                [=, this] { dropUsual(decimal::reciprocals[static_cast<size_t>(dropped)], isRounded, unusual); });
}
// Divides rax. What is too small for the places that are left is no usual result.
void Writer::dropUsual(const decimal::Reciprocal& by, bool isRounded, Label unusual) {
    if (isRounded) {
        code_.constant64(rdx, by.half);
        code_.calculate(add, rax, rdx, true);
        code_.jumpIf(overflow, unusual);
    }
    code_.constant64(rdx, by.factor);
    code_.multiplyWide(rdx);
    code_.move(rax, rdx, true);
    code_.shift(shift_right, rax, static_cast<uint8_t>(by.shift), true);
    code_.jumpIf(rax, equal, 0, unusual, true);
}

// Stores the result that is in rax, and goes on at `done`.
void Writer::storeUsual(uint32_t head, int32_t places, bool isInPlace, Label unusual, Label done) {
    const uint32_t to = at_->a;
    const Fact before = facts_[to];
    const Label hasSign = code_.label();
    auto store = [=, this](int32_t sign) {
        code_.store(dataOf(to), places << 16 | sign);
        code_.store(digitsOf(dataOf(to)), rax, true);
        if (!isInPlace) code_.store(highDigitsOf(dataOf(to)), 0);
        facts_[to] = before;
        keepNumberHead(to, head);
        code_.jump(done);
    };
    code_.jumpIf(rax, negative, 0, hasSign, true);
    store(0);
    asides_.push_back([=, this] {
        code_.bind(hasSign);
        code_.negate(rax, true);
        code_.jumpIf(overflow, unusual);
        store(1);
    });
}

// The record of a result that a register has, which may have a sign.
void Writer::storeTaken(const Digits& taken) {
    code_.move(rax, taken_digits, true);
    code_.move(rcx, rax, true);
    code_.shift(shift_right_signed, rcx, 63, true);
    code_.calculate(exclusive_or, rax, rcx, true);
    code_.calculate(subtract, rax, rcx, true);
    code_.calculate(bit_and, rcx, 1);
    if (taken.places) code_.calculate(bit_or, rcx, taken.places << 16);
    storeDecimal(dataOf(taken.index), rcx, rax);
    facts_[taken.index] = {};
    keepNumberHead(taken.index, taken.head);
}

// ---- the whole way

// The usual way of the present instruction, which goes on at `done`. The call of the function for all decimals follows. It
// goes on at the label that this gives.
Label Writer::writeUsual(uint32_t head, Label done) {
    const Instruction& i = *at_;
    const Digits taken = digits_;
    if (!isUsual(operation_, i)) {
        followPlaces(index_);
        return done;
    }
    const Label unusual = code_.label();
    const int32_t exact = exactPlaces(operation_, i);
    const int32_t places = decimals::isRounded(i) ? decimals::placesOf(i) : exact;
    if (operation_ == do_divideDecimalK) {
        divideUsual(unusual);
    } else {
        calculateUsual(unusual);
        if (decimals::isRounded(i)) roundUsual(exact - places, unusual);
    }
    held_ = -1;
    const bool isInPlace = i.a == i.b && i.b != taken.index && operation_ != do_longToDecimal;
    followPlaces(index_);
    digits_ = {};

    const Fact before = facts_[i.a];
    if (i.a == taken.index) facts_[i.a] = {};   // only the other way has stored it
    if (takesDigits(i.a)) {
        if (places >= exact) {   // else it is well below 2^63
            code_.move(rcx, rax, true);
            code_.negate(rcx, true);
            code_.jumpIf(overflow, unusual);
        }
        code_.move(taken_digits, rax, true);
        code_.jump(done);
        digits_ = {i.a, head, places, code_.label()};
    } else {
        storeUsual(head, places, isInPlace, unusual, done);
    }
    writeAsides();
    facts_[i.a] = before;

    code_.bind(unusual);
    if (taken.index != Digits::none) {
        storeTaken(taken);
        code_.bind(taken.stored);
    }
    return digits_.index == Digits::none ? done : digits_.stored;
}

// ---- comparisons

// As numbers are compared: the function gives one below, at or above 0.
void Writer::compareDecimals(uint32_t left, uint32_t right, bool hasConstant) {
    const Label unusual = code_.label(), done = code_.label();
    const SH_DEC* constant = hasConstant ? nearPointer<const SH_DEC>(right) : nullptr;
    if (canAlign(places_[left], right, constant)) {
        if (const std::optional<int32_t> value = loadPair(left, right, constant, true, unusual))
            code_.calculate(compare, rax, *value, true);
        else
            code_.calculate(compare, rax, rcx, true);
        code_.jump(done);
        writeAsides();
    }
    code_.bind(unusual);
    code_.address(rdi, dataOf(left));
    if (hasConstant)
        code_.constant(rsi, right);
    else
        code_.address(rsi, dataOf(right));
    callKeeping(nearAddress(decimals::compare), heldNumbers());
    code_.test(rax, rax);
    code_.bind(done);
    held_ = -1;
}
