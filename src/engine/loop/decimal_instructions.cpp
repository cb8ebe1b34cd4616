// Decimals in translated code, for all values (decimal_instructions.h).

#include "engine/loop/decimal_instructions.h"

namespace interpreter::decimals {

void giveWithCare(OB_DATA_NODE* r, const Instruction& i, const SH_DEC* value) {
    decimal::Small rounded;
    if (value && isRounded(i) && decimal::roundQuickly(*value, placesOf(i), rounded, roundingOf(i))) {
        decimal::store(&decimalAt(r, i.a), rounded);
        return setHead(r, i);
    }
    SH_DEC result = zeroDecimal();
    if (value) registers::copyDecimal(&result, value);
    const auto round = roundingOf(i) == decimal::Rounding::cut ? TruncateDecimal : RoundDecimal;
    if (value && isRounded(i) && !round(&result, &result, static_cast<int16_t>(placesOf(i))) &&
        static_cast<uint32_t>(i.d) & on_call)
        value = nullptr;
    registers::copyDecimal(&decimalAt(r, i.a), &result);
    setHead(r, i, value ? 0 : null_bit);
}

void giveLongWithCare(OB_DATA_NODE* r, const Instruction& i) {
    SH_DEC value;
    ConvLongToDecimal(&value, registers::toInt(load(r[i.b])));
    giveWithCare(r, i, load(r[i.b]) & null_bit ? nullptr : &value);
}

template <bool isConstant>
void calculateWithCare(OB_DATA_NODE* r, const Instruction& i, Calculation calculation) {
    SH_DEC value;
    const bool isDone =
        !hasNull<isConstant>(r, i) && calculation(&value, &decimalAt(r, i.b), &rightOf<isConstant>(r, i));
    giveWithCare(r, i, isDone ? &value : nullptr);
}
template void calculateWithCare<false>(OB_DATA_NODE*, const Instruction&, Calculation);
template void calculateWithCare<true>(OB_DATA_NODE*, const Instruction&, Calculation);

namespace {

// The quotient, rounded at once. `DivideDecimal` gives more places, and rounding those is the second time: false where that
// might make a difference.
bool divideQuickly(const SH_DEC& a, const SH_DEC& b, int32_t places, decimal::Small& quotient) {
    using namespace decimal;
    uint64_t dividend = low64(a), divisor = low64(b);
    if (a.words[4] | b.words[4] || !dividend || !divisor || !hasFewPlaces(a) || !hasFewPlaces(b)) return false;
    const int32_t raised = places + scaleOf(b) - scaleOf(a), size = std::abs(raised);
    const int32_t more = dividendPlaces({0, dividend}, scaleOf(a), {0, divisor}, scaleOf(b)) - raised;
    uint64_t& operand = raised < 0 ? divisor : dividend;
    if (more <= 0 || more > result_places || size > result_places || operand > raisable[size]) return false;
    operand *= powers_of_ten[size].low;
    if (divisor >= powers_of_ten[more].low) return false;
    const uint64_t rest = dividend % divisor;
    quotient = {dividend / divisor + (rest >= divisor - rest), places, signOf(a) ^ signOf(b)};
    return quotient.size != 0;
}

}   // namespace

template <bool isConstant>
bool divideWithCare(OB_DATA_NODE* r, const Instruction& i) {
    const SH_DEC& by = rightOf<isConstant>(r, i);
    if (!hasNull<isConstant>(r, i) && !(low64(by) | by.words[4])) return false;
    decimal::Small quotient;
    if (isRounded(i) && roundingOf(i) == decimal::Rounding::half_up && !hasNull<isConstant>(r, i) &&
        divideQuickly(decimalAt(r, i.b), by, placesOf(i), quotient)) {
        decimal::store(&decimalAt(r, i.a), quotient);
        setHead(r, i);
        return true;
    }
    calculateWithCare<isConstant>(r, i, DivideDecimal);
    return true;
}
template bool divideWithCare<false>(OB_DATA_NODE*, const Instruction&);
template bool divideWithCare<true>(OB_DATA_NODE*, const Instruction&);

void assign(SH_DEC& variable, const SH_DEC& from, int32_t places) {
    decimal::Small rounded;
    if (places != all_places && decimal::roundQuickly(from, places, rounded)) {
        decimal::store(&variable, rounded);
        return;
    }
    SH_DEC value;
    registers::copyDecimal(&value, &from);
    if (places != all_places) RoundDecimal(&value, &value, static_cast<int16_t>(places));
    registers::copyDecimal(&variable, &value);
}

bool change(SH_DEC& variable, const SH_DEC& by, int32_t how, int32_t places) {
    SH_DEC value;
    if (!(how == by_adding        ? AddDecimal
          : how == by_subtracting ? SubtractDecimal
                                  : MultiplyDecimal)(&value, &variable, &by))
        return false;
    assign(variable, value, places);
    return true;
}

}   // namespace interpreter::decimals
