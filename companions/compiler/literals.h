// Constants: made from what stands in the source, converted between types, and computed.
//
// Conversions give what the run time's own opcodes would: whole numbers keep their low bits, fractions are cut.

#pragma once

#include <string_view>

#include "value.h"

namespace compiler {

ValuePtr numberLiteral(Position at, std::string_view digits);   // null when it is no number or too large
ValuePtr wholeLiteral(Position at, uint16_t type, int64_t value);
ValuePtr textLiteral(Position at, std::string text);
ValuePtr booleanLiteral(Position at, bool value);
// Of the type date, time or datetime; null when the text is none.
ValuePtr timeLiteral(Position at, uint16_t type, const std::string& text);
ValuePtr joined(const Value& call);   // of DateTime(Date("…"), Time("…")); null for other values

bool isLiteral(const Value& value);
int64_t wholeOf(const Value& literal);   // of a type for whole numbers
double numberOf(const Value& literal);   // of any type for numbers
// Whether a type for whole numbers has bits for it, with a sign or without one: -1 fits them all.
bool fitsBits(const Value& literal, uint16_t type);
// Converts a literal in place. False when there is no such conversion of constants.
bool convertLiteral(Value& literal, uint16_t type);

// A literal from the cell of a constant variable or field. `data` is what the cell's word stands for.
ValuePtr literalFromCell(Position at, const ValueType& type, const OB_DATA_NODE& cell, const void* data);

// What an operator makes of literals that have its type already; null when that is left to the run time.
ValuePtr computed(uint16_t opcode, const Value& left, const Value& right);
bool negateLiteral(Value& literal);
// Makes a decimal the number by which one multiplies instead of dividing by it. False when that has many places.
bool becomesReciprocal(Value& literal);

}   // namespace compiler
