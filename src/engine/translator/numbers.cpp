// Calculations with numbers while a routine is translated, and their comparisons (translator.h).

#include "engine/translator/translator.h"

namespace translation {

void Translator::calculate(int withRegister, int withConstant, bool isInt) {
    const size_t index = stack_.size() - 2;
    const bool commutes = withRegister == do_addLong || withRegister == do_addInt || withRegister == do_multiplyLong;
    const bool isTurned = commutes && withConstant && top(2).kind == constant && top().kind != constant;
    const bool isConstant = isTurned || (top().kind == constant && withConstant);
    const uint16_t left = read(index + isTurned);
    if (isConstant) {
        int32_t value = top(1 + isTurned).value;
        if (withRegister == do_subtractLong || withRegister == do_subtractInt)
            value = static_cast<int32_t>(0u - static_cast<uint32_t>(value));
        pop(), pop();
        return result(withConstant, left, isInt ? static_cast<int16_t>(value) : value);
    }
    const uint16_t right = read(index + 1);
    pop(), pop();
    result(withRegister, left, right);
}

// Instead of dividing, multiplies by 2^(31+l) / divisor and drops as many bits.
static int32_t factorOf(uint32_t divisor) {
    const uint32_t bits = 32 - static_cast<uint32_t>(__builtin_clz(divisor - 1));
    return static_cast<int32_t>((uint64_t{1} << (31 + bits)) / divisor + 1);
}

void Translator::remainder() {
    if (top().kind != constant || top().value < 2) {
        needObjects();
        const uint16_t left = read(stack_.size() - 2), right = read(stack_.size() - 1);
        pop(), pop();
        return result(do_remainderLong, left, right);
    }
    const int32_t divisor = top().value;
    const uint16_t left = read(stack_.size() - 2);
    pop(), pop();
    result(do_remainderLongK, left, divisor, factorOf(static_cast<uint32_t>(divisor)));
}

void Translator::calculateNumber(int operation) {
    if (top().form != number || top(2).form != number) return handler();
    const bool isByConstant = top().kind == constant && constants_[static_cast<size_t>(top().value)] << 1;
    if ((operation == do_divideNumber || operation == do_remainderNumber) && !isByConstant) needObjects();
    const bool commutes = operation == do_addNumber || operation == do_multiplyNumber;
    const bool isTurned = commutes && top(2).kind == constant && top().kind != constant;
    const uint16_t left = read(stack_.size() - 2 + isTurned);
    if (isTurned || (top().kind == constant && withConstant(operation) != operation_count)) {
        const int32_t address = top(1 + isTurned).value;
        pop(), pop();
        return result(withConstant(operation), left, address, 0, number);
    }
    const uint16_t right = read(stack_.size() - 1);
    pop(), pop();
    result(operation, left, right, 0, number);
}

void Translator::ofNumber(int operation, int32_t how) {
    if (top().form != number) return handler();
    if (operation == do_squareRoot) needObjects();
    apply(operation, how, 0, number);
}

void Translator::negateNumber() {
    // The compiler rounds down by rounding the negated number up.
    const bool roundsDown = next_ + 1 < length_ && code_[next_] == SM_CEILING && code_[next_ + 1] == SM_NEGATE_DOUBLE &&
                            !isTarget_[next_] && !isTarget_[next_ + 1];
    if (!roundsDown) return ofNumber(do_negateNumber);
    take(2);
    ofNumber(do_roundNumber, rounds_down);
}

void Translator::power() {
    const bool isSquare = top().kind == constant && top().form == number &&
                          constants_[static_cast<size_t>(top().value)] == __builtin_bit_cast(uint64_t, 2.0);
    if (!isSquare) {
        needObjects();
        return calculateNumber(do_powerNumber);
    }
    pop();
    const uint16_t from = read(stack_.size() - 1);
    pop();
    result(do_multiplyNumber, from, from, 0, number);
}

// `operation` is the comparison of the kind `not…`.
void Translator::compare(int operation) {
    const Compared type = comparisonOf(operation).type;
    const Form form = type == Compared::Decimal ? decimal : type == Compared::Number ? number : cell;
    if (top().form != form || top(2).form != form) return handler();
    const size_t index = stack_.size() - 2;
    Value value{.kind = condition, .relation = static_cast<uint16_t>(operation), .a = read(index)};
    if (top().kind == constant)
        value.relation = comparisonLike(operation, jumps_unless, true), value.value = top().value;
    else
        value.b = read(index + 1);
    const bool isSafe = value.b != entry(index + 1);   // that entry is free again
    pop(), pop();
    push(value);
    if (!isSafe && !(next_ < length_ && (code_[next_] == SM_JUMPFALSE || code_[next_] == SM_JUMPTRUE))) bring(index);
}

void Translator::convert(int operation, Form form) {
    if (!worksOnTop() || (top().form != cell) != (operation == do_numberToLong)) return handler();
    apply(operation, 0, form == decimal ? static_cast<int32_t>(decimal_head) : 0, form);
}

// The quotient of a whole number and a constant, cut or rounded down, needs no doubles: takes the instructions back that
// have calculated it. `conversion` is the first of them.
std::optional<Translator::Quotient> Translator::takeQuotient(int conversion) {
    const int32_t last = size() - 1;
    const bool isFloor = last >= 0 && out_[last].go == do_roundNumber && out_[last].c == rounds_down;
    const int32_t division = last - isFloor;
    if (!isLast(top()) || top().kind != in_place || division - 1 < barrier_ || out_[division].go != do_divideNumberK ||
        out_[division - 1].go != static_cast<uint32_t>(conversion) || out_[division].b != out_[division - 1].a ||
        (isFloor && out_[last].b != out_[division].a))
        return {};
    double divisor;
    memcpy(&divisor, &constants_[static_cast<size_t>(out_[division].c)], sizeof divisor);
    if (!(divisor >= 2 && divisor <= INT32_MAX) || divisor != static_cast<int32_t>(divisor)) return {};
    const Quotient quotient{out_[division - 1].b, static_cast<int32_t>(divisor), isFloor};
    out_.resize(static_cast<size_t>(division - 1));
    offsets_.resize(out_.size());
    pop();
    return quotient;
}

// The same for two whole numbers. The left one has become a double before the right one was worked out.
bool Translator::divideLongs() {
    const int32_t last = size() - 1;
    const bool isFloor = last >= 0 && out_[last].go == do_roundNumber && out_[last].c == rounds_down;
    const int32_t division = last - isFloor, right = division - 1;
    if (!isLast(top()) || top().kind != in_place || right <= barrier_ || out_[division].go != do_divideNumber ||
        out_[right].go != do_longToNumber || out_[right].a != out_[division].c ||
        (isFloor && out_[last].b != out_[division].a))
        return false;
    const uint16_t of = out_[division].b, by = out_[right].b;
    int32_t left = right - 1;
    while (left > barrier_ && out_[left].a != of) --left;
    if (out_[left].a != of || out_[left].go != do_longToNumber) return false;
    out_.resize(static_cast<size_t>(right));
    if (out_[left].b == of)
        out_.erase(out_.begin() + left), offsets_.erase(offsets_.begin() + left);
    else
        out_[left] = {do_move, of, out_[left].b, 0, 0};
    offsets_.resize(out_.size());
    pop();
    result(do_quotientLong, of, by, isFloor);
    return true;
}

void Translator::convertToWhole(uint32_t head) {
    if (!worksOnTop() || top().form != number) return handler();
    if (head == ulong_head) {
        if (const auto quotient = takeQuotient(do_ulongToNumber))
            return result(do_divideUlongK, quotient->of, quotient->by);
    } else if (const auto quotient = takeQuotient(do_longToNumber)) {
        result(quotient->isFloor ? do_floorLongK : do_divideLongK, quotient->of, quotient->by,
               factorOf(static_cast<uint32_t>(quotient->by)));
        if (head != long_head) apply(do_convertWord, 0xFFFF, static_cast<int32_t>(head));
        return;
    } else if (divideLongs()) {
        if (head != long_head) apply(do_convertWord, 0xFFFF, static_cast<int32_t>(head));
        return;
    }
    apply(do_numberToLong);
    if (head != long_head) apply(do_convertWord, head == ulong_head ? -1 : 0xFFFF, static_cast<int32_t>(head));
}

// ---- whole numbers without a sign: as those with one, but for the type of the result and the order

void Translator::calculateUlong(int withRegister, int withConstant) {
    calculate(withRegister, withConstant);
    apply(do_moveWord, -1, static_cast<int32_t>(ulong_head));
}

void Translator::remainderUlong() {
    if (top().kind == constant && top().value) {
        const int32_t divisor = pop().value;
        return apply(do_remainderUlongK, divisor);
    }
    for (size_t i = stack_.size() - 2; i < stack_.size(); ++i) {   // doubles hold such numbers exactly
        const uint16_t from = read(i);
        stack_[i] = {.form = number, .made = emit(do_ulongToNumber, entry(i), from)};
    }
    calculateNumber(do_remainderNumber);
    apply(do_numberToLong);
    apply(do_convertWord, -1, static_cast<int32_t>(ulong_head));
}

void Translator::compareUlong(int operation) {
    for (size_t i = stack_.size() - 2; i < stack_.size(); ++i) {
        if (stack_[i].kind == constant) {
            stack_[i].value ^= INT32_MIN;
        } else {
            const uint16_t from = read(i);
            stack_[i] = {.made = emit(do_addLongK, entry(i), from, INT32_MIN)};
        }
    }
    compare(operation);
}

// Between types of whole numbers, unless the sign has to be spread.
void Translator::convertWord(int32_t mask, uint32_t head) {
    if (!worksOnTop() || top().form != cell) return handler();
    apply(do_convertWord, mask, static_cast<int32_t>(head));
}

// ---- numbers of single precision

void Translator::widenReal(size_t index) {
    if (stack_[index].kind == constant) {
        const auto value = static_cast<double>(__builtin_bit_cast(float, stack_[index].value));
        stack_[index] = {.kind = constant, .form = number, .value = static_cast<int32_t>(constants_.size())};
        constants_.push_back(__builtin_bit_cast(uint64_t, value));
        return;
    }
    const uint16_t from = read(index);
    stack_[index] = {.form = number, .made = emit(do_realToNumber, entry(index), from)};
}

void Translator::calculateReal(int operation) {
    if (top().form != cell || top(2).form != cell) return handler();
    widenReal(stack_.size() - 2);
    widenReal(stack_.size() - 1);
    calculateNumber(operation);
    apply(do_numberToReal, operation == do_multiplyNumber ? largest_is_too_large : no_limit);
}

void Translator::compareReals() {
    if (top().form != cell || top(2).form != cell) return handler();
    widenReal(stack_.size() - 2);
    widenReal(stack_.size() - 1);
    switch (*words_) {
    case SM_EQ_FLOAT: return compare(do_notNumberEQ);
    case SM_NE_FLOAT: return compare(do_notNumberNE);
    case SM_LT_FLOAT: return compare(do_notNumberLT);
    case SM_LE_FLOAT: return compare(do_notNumberLE);
    case SM_GT_FLOAT: return compare(do_notNumberGT);
    default: return compare(do_notNumberGE);
    }
}

}   // namespace translation
