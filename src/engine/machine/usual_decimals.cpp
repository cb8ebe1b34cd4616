// Decimals as they usually are: without a sign, below 2^63, and with as many places as the routine's constants and variables
// let expect. Their digits are plain whole numbers then, and an instruction is a few steps on them. What turns out otherwise
// goes to the code for all decimals, which follows in each case (write_decimals.cpp).
//
// An intermediate result stays in a register when the next instruction takes it. Its record is stored only when that
// instruction turns to the code for all decimals.

#include <algorithm>

#include "engine/loop/decimal_instructions.h"
#include "engine/machine/writer.h"

using namespace machine;
using namespace interpreter::registers;

namespace {

constexpr int32_t usual_places = 2;   // of what comes from elsewhere: most decimals are amounts of money
constexpr int32_t most_shifted = 9;   // places: 10 to this power is a constant of 32 bits
constexpr Register taken_digits = rsi;

bool givesDecimal(uint32_t operation) {
    return operation == do_moveDecimal || operation == do_constantDecimal ||
           (operation >= do_addDecimal && operation <= do_longToDecimal);
}
bool getsDecimal(uint32_t operation) {   // from a field, an item, a call, or whatever else is not in the frame
    return operation == do_getFieldDecimal || operation == do_getItemDecimal || operation == do_getVariableDecimal ||
           operation == do_argumentDecimal || callsScript(operation);
}
bool hasConstant(uint32_t operation) {
    return operation >= do_addDecimal && operation <= do_takeFromDecimalK && (operation - do_addDecimal) % 2;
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
const SH_DEC& constantOf(const Instruction& i) {
    return *nearPointer<const SH_DEC>(static_cast<uint32_t>(i.c));
}
int32_t powerOfTen(int32_t exponent) {
    return static_cast<int32_t>(decimal::powers_of_ten[static_cast<size_t>(exponent)].low);
}

}   // namespace

// ---- how many places are expected

void Writer::expectPlaces() {
    const uint16_t* operations = translation_.operations.get();
    if (std::none_of(operations, operations + translation_.count,
                     [](uint32_t operation) { return givesDecimal(operation); }))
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
    const bool isRounded = operation >= do_addDecimal && decimals::isRounded(i);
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
    if (!isShort(by) || size > most_shifted || (raised < 0 && division.divisor > decimal::raisable[size]))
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

// The digits of the quotient in rax.
void Writer::divideUsual(Label unusual) {
    const Division division = this->division(*at_);
    loadUsual(rax, at_->b, unusual);
    code_.constant64(rdx, division.most);
    code_.calculate(compare, rax, rdx, true);
    code_.jumpIf(above, unusual);
    raiseUsual(rax, std::max(division.raised, 0), unusual);
    dropUsual(decimal::reciprocalOf(division.divisor), true, unusual);
}

// ---- the usual way of an instruction

// Whether it has one.
bool Writer::isUsual(uint32_t operation, const Instruction& i) const {
    if (operation < do_addDecimal || operation > do_longToDecimal || operation == do_divideDecimal) return false;
    if (operation == do_divideDecimalK)
        return decimals::isRounded(i) && decimals::roundingOf(i) == decimal::Rounding::half_up && division(i).most;
    const int32_t exact = exactPlaces(operation, i);
    if (exact > decimal::result_places) return false;
    if (decimals::isRounded(i) && decimals::placesOf(i) > exact + most_shifted) return false;
    if (hasOneOperand(operation) || multiplies(operation)) return !hasConstant(operation) || isShort(constantOf(i));
    const int32_t right =
        hasConstant(operation) ? decimal::scaleOf(constantOf(i)) : places_[static_cast<uint32_t>(i.c)];
    if (exact > std::min(places_[i.b], right) + most_shifted) return false;
    return !hasConstant(operation) ||
           (isShort(constantOf(i)) && decimal::low64(constantOf(i)) <= decimal::raisable[exact - right]);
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

// The digits of an operand. What is not as expected leads to `unusual`.
void Writer::loadUsual(Register to, uint32_t index, Label unusual) {
    if (index == digits_.index) return code_.move(to, taken_digits, true);
    const Memory record = dataOf(index);
    if (!facts_[index].isValue) {
        code_.testByte(headOf(index), cell_null);
        code_.jumpIf(not_equal, unusual);
    }
    code_.calculate(compare, record, places_[index] << 16);
    code_.jumpIf(not_equal, unusual);
    code_.calculate(compare, highDigitsOf(record), 0);
    code_.jumpIf(not_equal, unusual);
    code_.load(to, digitsOf(record), true);
    code_.test(to, to, true);
    code_.jumpIf(negative, unusual);
}
void Writer::raiseUsual(Register digits, int32_t places, Label unusual) {
    if (!places) return;
    code_.multiply(digits, digits, powerOfTen(places), true);
    code_.jumpIf(overflow, unusual);
}

// The digits of the result in rax, with `exact` places.
void Writer::calculateUsual(int32_t exact, Label unusual) {
    const Instruction& i = *at_;
    if (operation_ == do_longToDecimal) {
        needValue(i.b);
        load(i.b);
        code_.move(rax, rax);   // what is above the number goes
        code_.test(rax, rax);
        return code_.jumpIf(negative, unusual);
    }
    const bool isProduct = multiplies(operation_);
    loadUsual(rax, i.b, unusual);
    if (operation_ == do_roundDecimal) return;
    if (!isProduct) raiseUsual(rax, exact - places_[i.b], unusual);
    uint64_t constant = 0;
    if (hasConstant(operation_)) {
        const SH_DEC& right = constantOf(i);
        const int32_t raised = isProduct ? 0 : exact - decimal::scaleOf(right);
        constant = decimal::low64(right) * decimal::powers_of_ten[static_cast<size_t>(raised)].low;
        if (constant > INT32_MAX) code_.constant64(rcx, constant);
    } else {
        const auto right = static_cast<uint32_t>(i.c);
        loadUsual(rcx, right, unusual);
        if (!isProduct) raiseUsual(rcx, exact - places_[right], unusual);
    }
    const bool isShort = hasConstant(operation_) && constant <= INT32_MAX;
    const Calculation what = subtracts(operation_) ? subtract : add;
    if (isProduct && isShort)
        code_.multiply(rax, rax, static_cast<int32_t>(constant), true);
    else if (isProduct)
        code_.multiply(rax, rcx, true);
    else if (isShort)
        code_.calculate(what, rax, static_cast<int32_t>(constant), true);
    else
        code_.calculate(what, rax, rcx, true);
    code_.jumpIf(what == subtract ? negative : overflow, unusual);
}

// Drops places, or adds some.
void Writer::roundUsual(int32_t dropped, Label unusual) {
    if (dropped <= 0) return raiseUsual(rax, -dropped, unusual);
    dropUsual(decimal::reciprocals[static_cast<size_t>(dropped)],
              decimals::roundingOf(*at_) == decimal::Rounding::half_up, unusual);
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
    code_.test(rax, rax, true);
    code_.jumpIf(equal, unusual);
}

// The usual way of the present instruction, which goes on at `done`. The code for all decimals follows. It goes on at the
// label that this gives.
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
        calculateUsual(exact, unusual);
        if (decimals::isRounded(i)) roundUsual(exact - places, unusual);
    }
    held_ = -1;
    const bool changesDigits =
        i.a == i.b && i.b != taken.index && places_[i.b] == places && operation_ != do_longToDecimal;
    followPlaces(index_);
    digits_ = {};

    const Fact before = facts_[i.a];
    if (i.a == taken.index) facts_[i.a] = {};   // only the other way has stored it
    if (takesDigits(i.a)) {
        code_.move(taken_digits, rax, true);
        digits_ = {i.a, head, places, code_.label()};
    } else {
        code_.store(digitsOf(dataOf(i.a)), rax, true);
        if (!changesDigits) {
            code_.store(dataOf(i.a), places << 16);
            code_.store(highDigitsOf(dataOf(i.a)), 0);
        }
        keepNumberHead(i.a, head);
    }
    code_.jump(done);
    facts_[i.a] = before;

    code_.bind(unusual);
    if (taken.index != Digits::none) {
        code_.store(dataOf(taken.index), taken.places << 16);
        code_.store(digitsOf(dataOf(taken.index)), taken_digits, true);
        code_.store(highDigitsOf(dataOf(taken.index)), 0);
        facts_[taken.index] = {};
        keepNumberHead(taken.index, taken.head);
        code_.bind(taken.stored);
    }
    return digits_.index == Digits::none ? done : digits_.stored;
}
