// What the table of instructions tells of each one (instructions.def): its family, the kinds of its operands, and what it
// compares. Whoever treats a group of instructions alike asks here, so that a new row can't be forgotten anywhere.

#pragma once

#include <array>

#include "engine/loop/instructions.h"

namespace interpreter {

// Each is written by one function of machine code (engine/machine/writer.cpp).
enum class Family : uint8_t {
    frame,
    argument,
    objectStore,
    structure,
    creation,
    check,
    whole,
    division,
    numberMove,
    number,
    conversion,
    decimal,
    logic,
    comparison,
    count,
    field,
    dimension,
    item,
    through,
    variable,
    text,
    handler,
    attempt,
    drop,
    self,
    call,
    namedCall,
    release,
    returns,
    record,
    loop,   // left to the loop
};

enum class Operand : uint8_t {
    no,     // nothing
    bits,   // what the instruction alone understands, such as a constant
    way,    // of a jump
    // ---- the address of a record; until the translation is finished, its place in the translator's list
    constant,
    access,     // an AccessSite
    call,       // a CallSite
    named,      // a NamedSite
    function,   // a SystemSite
    // ---- a register that is read
    value,    // of any kind
    whole,    // its cell has a whole number, or a boolean
    number,   // a double lies after it
    decimal,
    // ---- a register that is written
    toValue,
    toWhole,   // of a type that the instruction tells
    toInt,
    toLong,
    toUlong,
    toNumber,
    toDecimal,
    // ---- both
    changedValue,
    changedWhole,
    changedNumber,
};

enum class OperandUse : uint8_t { none, reads, writes, both };
constexpr OperandUse useOf(Operand operand) {
    switch (operand) {
    case Operand::no:
    case Operand::bits:
    case Operand::way:
    case Operand::constant:
    case Operand::access:
    case Operand::call:
    case Operand::named:
    case Operand::function: return OperandUse::none;
    case Operand::value:
    case Operand::whole:
    case Operand::number:
    case Operand::decimal: return OperandUse::reads;
    case Operand::toValue:
    case Operand::toWhole:
    case Operand::toInt:
    case Operand::toLong:
    case Operand::toUlong:
    case Operand::toNumber:
    case Operand::toDecimal: return OperandUse::writes;
    case Operand::changedValue:
    case Operand::changedWhole:
    case Operand::changedNumber: return OperandUse::both;
    }
    return OperandUse::none;
}
constexpr bool reads(Operand operand) {
    return useOf(operand) == OperandUse::reads || useOf(operand) == OperandUse::both;
}
constexpr bool writes(Operand operand) {
    return useOf(operand) == OperandUse::writes || useOf(operand) == OperandUse::both;
}

constexpr bool isWhole(Operand operand) {
    return operand == Operand::whole || operand == Operand::toWhole || operand == Operand::toInt ||
           operand == Operand::toLong || operand == Operand::toUlong || operand == Operand::changedWhole;
}

struct InstructionKind {
    Family family;
    Operand a, b, c, d;
};
inline constexpr InstructionKind instruction_kinds[operation_count] = {
#define INSTRUCTION(name, family, a, b, c, d) {Family::family, Operand::a, Operand::b, Operand::c, Operand::d},
#include "engine/loop/instructions.def"
};
constexpr const InstructionKind& kindOf(uint32_t operation) {
    return instruction_kinds[operation];
}
constexpr Family familyOf(uint32_t operation) {
    return instruction_kinds[operation].family;
}

constexpr bool isJump(uint32_t operation) {   // by `d` bytes
    return kindOf(operation).d == Operand::way;
}
// Whether a routine may return to it: `c` is a CallSite.
constexpr bool callsScript(uint32_t operation) {
    const Family family = familyOf(operation);
    return family == Family::call || family == Family::namedCall || family == Family::creation;
}

// The same with a constant in `c`; `operation_count` when there is none.
constexpr Operation withConstant(uint32_t operation) {
#define INSTRUCTION(...)
#define WITH_CONSTANT(name, ...) \
    if (operation == do_##name) return do_##name##K;
#include "engine/loop/instructions.def"
    return operation_count;
}

// ---- comparisons

enum class Relation : uint8_t { EQ, NE, LT, LE, GT, GE };
enum class Compared : uint8_t { Long, Int, Number, Decimal, Text };
enum ComparisonWay : uint8_t { jumps_unless, jumps_if, gives_boolean };

struct ComparisonKind {
    Compared type{};
    Relation relation{};
    ComparisonWay way{};
    bool hasConstant = false;
    Operation operation = operation_count;
};
inline constexpr ComparisonKind comparison_kinds[] = {
#define INSTRUCTION(...)
#define WITH_CONSTANT(...)
#define COMPARISON(name, type, relation, way, hasConstant, ...) \
    {Compared::type, Relation::relation, way, hasConstant, do_##name},
#include "engine/loop/instructions.def"
};

namespace comparisons {

inline constexpr size_t ways = 3, relations = 6, types = 5;
constexpr size_t placeOf(Compared type, Relation relation, ComparisonWay way, bool hasConstant) {
    return ((static_cast<size_t>(type) * relations + static_cast<size_t>(relation)) * ways + way) * 2 + hasConstant;
}
// By what they compare, and by operation.
inline constexpr auto sorted = [] {
    std::array<Operation, types * relations * ways * 2> all{};
    for (const ComparisonKind& kind : comparison_kinds)
        all[placeOf(kind.type, kind.relation, kind.way, kind.hasConstant)] = kind.operation;
    return all;
}();
static_assert(sorted.size() == std::size(comparison_kinds));
inline constexpr auto by_operation = [] {
    std::array<ComparisonKind, operation_count> all{};
    for (const ComparisonKind& kind : comparison_kinds) all[kind.operation] = kind;
    return all;
}();

}   // namespace comparisons

constexpr const ComparisonKind& comparisonOf(uint32_t operation) {
    return comparisons::by_operation[operation];
}
// The same comparison, done in another way or with a constant on the right.
constexpr Operation comparisonLike(uint32_t operation, ComparisonWay way, bool hasConstant) {
    const ComparisonKind& kind = comparisonOf(operation);
    return comparisons::sorted[comparisons::placeOf(kind.type, kind.relation, way, hasConstant)];
}
constexpr Operation comparisonLike(uint32_t operation, ComparisonWay way) {
    return comparisonLike(operation, way, comparisonOf(operation).hasConstant);
}

}   // namespace interpreter
