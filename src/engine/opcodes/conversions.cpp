// Opcodes that convert an entry from one type to another, in place: numbers, characters, texts.
//
// Null stays null. Reals and doubles are cut towards zero, and what does not fit keeps its low bits.

#include "objmgr/values/conversion.h"

#include "engine/opcodes/handlers.h"

using namespace interpreter;

namespace {

template <class To, class From>
typename To::Value convert(typename From::Value value) {
    if constexpr (std::is_floating_point_v<typename From::Value>)
        return conversion::fromFloating<typename To::Value>(value);
    else
        return static_cast<typename To::Value>(value);
}

// The entry keeps its null flag; a null double or decimal becomes zero, and so do all others made of one.
template <class From, class To>
int32_t number(obThis* session, const uint16_t* instruction) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    const bool null = entry.value.isNull();
    To::put(entry, null ? 0 : convert<To, From>(From::of(entry)), null);
    return 1;
}

template <class From>
int32_t toDouble(obThis* session, const uint16_t* instruction) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    const bool null = entry.value.isNull();
    putOwned(entry, null ? 0.0 : static_cast<double>(From::of(entry)), null);
    return 1;
}

template <class From, class Argument>
int32_t toDec(obThis* session, const uint16_t* instruction, SH_DEC* (*conversion)(SH_DEC*, Argument)) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    bool null = entry.value.isNull();
    SH_DEC result = zeroDecimal();
    if (!null) null = !conversion(&result, From::of(entry));
    putOwned(entry, result, null);
    return 1;
}

template <class To, class Result>
int32_t fromDec(obThis* session, const uint16_t* instruction,
                Result (*conversion)(typename To::Value*, const SH_DEC*)) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    const bool null = entry.value.isNull();
    typename To::Value value = 0;
    if (!null) conversion(&value, &entry.decimal);
    To::put(entry, value, null);
    return 1;
}

void own(EXPR_STACK_NODE& entry, void* data, uint16_t type, bool null) {
    entry.value = {{nearAddress(data)}, pointer_flags, type};
    entry.value.setNull(null);
}

}   // namespace

OPERATION(convertIntToUint, number<Int, Uint>(session, instruction));
OPERATION(convertIntToLong, number<Int, Long>(session, instruction));
OPERATION(convertIntToUlong, number<Int, Ulong>(session, instruction));
OPERATION(convertIntToFloat, number<Int, Float>(session, instruction));
OPERATION(convertIntToDouble, toDouble<Int>(session, instruction));
OPERATION(convertIntToDec, toDec<Int>(session, instruction, ConvIntToDecimal));

OPERATION(convertUintToInt, number<Uint, Int>(session, instruction));
OPERATION(convertUintToLong, number<Uint, Long>(session, instruction));
OPERATION(convertUintToUlong, number<Uint, Ulong>(session, instruction));
OPERATION(convertUintToFloat, number<Uint, Float>(session, instruction));
OPERATION(convertUintToDouble, toDouble<Uint>(session, instruction));
OPERATION(convertUintToDec, toDec<Uint>(session, instruction, ConvUnsToDecimal));

OPERATION(convertLongToInt, number<Long, Int>(session, instruction));
OPERATION(convertLongToUint, number<Long, Uint>(session, instruction));
OPERATION(convertLongToUlong, number<Long, Ulong>(session, instruction));
OPERATION(convertLongToFloat, number<Long, Float>(session, instruction));
OPERATION(convertLongToDouble, toDouble<Long>(session, instruction));
OPERATION(convertLongToDec, toDec<Long>(session, instruction, ConvLongToDecimal));

OPERATION(convertUlongToInt, number<Ulong, Int>(session, instruction));
OPERATION(convertUlongToUint, number<Ulong, Uint>(session, instruction));
OPERATION(convertUlongToLong, number<Ulong, Long>(session, instruction));
OPERATION(convertUlongToFloat, number<Ulong, Float>(session, instruction));
OPERATION(convertUlongToDouble, toDouble<Ulong>(session, instruction));
OPERATION(convertUlongToDec, toDec<Ulong>(session, instruction, ConvUnsLongToDecimal));

OPERATION(convertFloatToInt, number<Float, Int>(session, instruction));
OPERATION(convertFloatToUint, number<Float, Uint>(session, instruction));
OPERATION(convertFloatToLong, number<Float, Long>(session, instruction));
OPERATION(convertFloatToUlong, number<Float, Ulong>(session, instruction));
OPERATION(convertFloatToDouble, toDouble<Float>(session, instruction));
OPERATION(convertFloatToDec, toDec<Float>(session, instruction, conversion::toDecimal));

OPERATION(convertDoubleToInt, number<Double, Int>(session, instruction));
OPERATION(convertDoubleToUint, number<Double, Uint>(session, instruction));
OPERATION(convertDoubleToLong, number<Double, Long>(session, instruction));
OPERATION(convertDoubleToUlong, number<Double, Ulong>(session, instruction));
OPERATION(convertDoubleToFloat, number<Double, Float>(session, instruction));
OPERATION(convertDoubleToDec, toDec<Double>(session, instruction, conversion::toDecimal));

OPERATION(convertDecToInt, fromDec<Int>(session, instruction, ConvDecToInt));
OPERATION(convertDecToUint, fromDec<Uint>(session, instruction, ConvDecToUns));
OPERATION(convertDecToLong, fromDec<Long>(session, instruction, ConvDecToLong));
OPERATION(convertDecToUlong, fromDec<Ulong>(session, instruction, ConvDecToUnsLong));
OPERATION(convertDecToFloat, fromDec<Float>(session, instruction, ConvDecToFloat));

HANDLER(convertDecToDouble) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    const bool null = entry.value.isNull();
    double value = 0;
    if (!null) ConvDecToDouble(&value, &entry.decimal);
    putOwned(entry, value, null);
    return 1;
}

HANDLER(pointToDouble) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    putOwned(entry, entry.number, entry.value.isNull());
    return 1;
}

HANDLER(pointToDec) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    putOwned(entry, SH_DEC(entry.decimal), entry.value.isNull());
    return 1;
}

// ---- characters and texts. An operand that was a temporary is freed

HANDLER(convertStringToChar) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    const bool null = entry.value.isNull();
    const char first = null ? '\0' : *textOf(session, &entry.value);
    if (instruction[2]) ot_free_val_ptr(session, &entry.value);
    expression::set(entry, static_cast<uint8_t>(first), short_flags, type_character, null);
    return 1;
}

HANDLER(convertCharToString) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    const bool null = entry.value.isNull();
    own(entry, null ? nullptr : ot_get_string_from_char(session, entry.value.character), type_string, null);
    return 1;
}

HANDLER(convertStringToCharArray) {
    OB_DATA_NODE& cell = operandOf(session, instruction).value;
    OB_DATA_NODE text = cell;
    const char* characters = cell.isNull() ? nullptr : textOf(session, &cell);
    const int32_t result = ot_create_chararray_from_string(session, characters, &cell);
    if (instruction[2]) ot_free_val_ptr(session, &text);
    return result;
}

HANDLER(convertStringToBoundedCharArray) {
    const int32_t lower = expression::pop(session).value.longValue;
    const int32_t upper = expression::pop(session).value.longValue;
    OB_DATA_NODE& cell = operandOf(session, instruction).value;
    OB_DATA_NODE text = cell;
    const char* characters = cell.isNull() ? nullptr : textOf(session, &cell);
    const int32_t result = ot_create_bounded_chararray_from_string(session, characters, lower, upper, &cell);
    if (instruction[2]) ot_free_val_ptr(session, &text);
    return result;
}

HANDLER(convertCharArrayToString) {
    EXPR_STACK_NODE& entry = operandOf(session, instruction);
    const bool null = entry.value.isNull();
    own(entry, null ? nullptr : ot_get_string_from_chararray(session, entry.value.array), type_string, null);
    return 1;
}
