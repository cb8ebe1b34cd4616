// What the instructions on decimals do (instructions.def), on the registers of a frame.
//
// Most operands are below 2^63, have few places and are not null. Then an instruction takes the few steps that stand
// here. A function that gives false has changed nothing, and leaves the instruction to the one of its kind that ends in
// `WithCare`, which serves all values.

#pragma once

#include "engine/loop/registers.h"
#include "foundation/decimals/decimal_quick.h"

namespace interpreter::decimals {

using decimal::head, decimal::low64;
using registers::load, registers::null_bit;

inline SH_DEC& decimalAt(OB_DATA_NODE* r, int32_t index) {
    return reinterpret_cast<SH_DEC&>(r[index + 1]);
}

// ---- results. `d` has the flags and the type of the cell, and in its highest byte how the value is rounded

// To the places of the variable that gets it: without room for them it stays as it is. Or since the script calls for it:
// without room there is no result.
inline constexpr uint32_t rounding_bits = 0xFF000000, on_call = 0x80000000, is_cut = 0x40000000;
constexpr uint32_t roundedTo(uint32_t places) {
    return places == all_places ? 0 : (places + 1) << 24;
}
inline bool isRounded(const Instruction& i) {
    return static_cast<uint32_t>(i.d) & rounding_bits;
}
inline int32_t placesOf(const Instruction& i) {
    return (i.d >> 24 & 0x3F) - 1;
}
inline decimal::Rounding roundingOf(const Instruction& i) {
    return static_cast<uint32_t>(i.d) & is_cut ? decimal::Rounding::cut : decimal::Rounding::half_up;
}

inline void setHead(OB_DATA_NODE* r, const Instruction& i, uint64_t null = 0) {
    const uint64_t head = static_cast<uint32_t>(i.d) & ~rounding_bits;
    registers::store(r[i.a], head << 32 | null | nearAddress(&r[i.a + 1]));
}
// Rounds it as the instruction says. False when that takes more care.
inline bool give(OB_DATA_NODE* r, const Instruction& i, decimal::Small value) {
    if (isRounded(i) && !decimal::roundQuickly(value, placesOf(i), roundingOf(i))) return false;
    decimal::store(&decimalAt(r, i.a), value);
    setHead(r, i);
    return true;
}

// ---- calculations. The right operand is a constant for those with K

template <bool isConstant>
inline const SH_DEC& rightOf(OB_DATA_NODE* r, const Instruction& i) {
    return isConstant ? i.record<const SH_DEC>() : decimalAt(r, i.c);
}
template <bool isConstant>
inline bool hasNull(const OB_DATA_NODE* r, const Instruction& i) {
    return (r[i.b].flags | (isConstant ? 0 : r[i.c].flags)) & cell_null;
}
template <bool isConstant, bool subtracts>
inline bool sum(OB_DATA_NODE* r, const Instruction& i) {
    decimal::Small total;
    return !hasNull<isConstant>(r, i) &&
           decimal::addQuickly(decimalAt(r, i.b), rightOf<isConstant>(r, i), subtracts, total) && give(r, i, total);
}
template <bool isConstant>
inline bool product(OB_DATA_NODE* r, const Instruction& i) {
    decimal::Small result;
    return !hasNull<isConstant>(r, i) &&
           decimal::multiplyQuickly(decimalAt(r, i.b), rightOf<isConstant>(r, i), result) && give(r, i, result);
}

inline bool roundDecimal(OB_DATA_NODE* r, const Instruction& i) {
    decimal::Small value;
    if (r[i.b].flags & cell_null || !decimal::roundQuickly(decimalAt(r, i.b), placesOf(i), value, roundingOf(i)))
        return false;
    decimal::store(&decimalAt(r, i.a), value);
    setHead(r, i);
    return true;
}
inline bool longToDecimal(OB_DATA_NODE* r, const Instruction& i) {
    const uint64_t word = load(r[i.b]);
    const int32_t value = registers::toInt(word);
    return !(word & null_bit) &&
           give(r, i, {static_cast<uint64_t>(std::abs(static_cast<int64_t>(value))), 0, value < 0});
}

// ---- the careful way

void giveWithCare(OB_DATA_NODE* r, const Instruction& i, const SH_DEC* value);   // null for none
void giveLongWithCare(OB_DATA_NODE* r, const Instruction& i);

using Calculation = SH_DEC* (*)(SH_DEC*, const SH_DEC*, const SH_DEC*);
template <bool isConstant>
void calculateWithCare(OB_DATA_NODE* r, const Instruction& i, Calculation calculation);
// The whole instruction, for machine code.
template <auto quickly, bool isConstant, Calculation calculation>
bool calculate(OB_DATA_NODE* r, const Instruction& i) {
    if (!quickly(r, i)) [[unlikely]]
        calculateWithCare<isConstant>(r, i, calculation);
    return true;
}
// False for a division by zero.
template <bool isConstant>
bool divideWithCare(OB_DATA_NODE* r, const Instruction& i);

// ---- comparisons

// Two numbers with the order of the decimals.
struct Order {
    int64_t left, right;
};
inline Order orderOf(const SH_DEC& a, const SH_DEC& b) {
    decimal::Aligned pair;
    if (!decimal::align(a, b, pair)) [[unlikely]]
        return {CompareDecimal(&a, &b), 0};
    return {decimal::withSign(pair.a, decimal::signOf(a)), decimal::withSign(pair.b, decimal::signOf(b))};
}
template <class Relation>
inline bool holds(Order order, Relation relation) {
    return relation(order.left, order.right);
}

inline int32_t compare(const SH_DEC& a, const SH_DEC& b) {   // below, at or above 0
    const Order order = orderOf(a, b);
    return (order.left > order.right) - (order.left < order.right);
}

// ---- what lies in fields and items, with the places of its cell

void assign(SH_DEC& variable, const SH_DEC& from, int32_t places);
// `how` is a Change. False when there is no result: the variable stays then.
bool change(SH_DEC& variable, const SH_DEC& by, int32_t how, int32_t places);
// For machine code.
inline void assignCell(OB_DATA_NODE& cell, const SH_DEC& from) {
    assign(*cell.decimal, from, cell.places());
}
template <int32_t how>
bool changeCell(OB_DATA_NODE& cell, const SH_DEC& by) {
    return change(*cell.decimal, by, how, cell.places());
}

}   // namespace interpreter::decimals
