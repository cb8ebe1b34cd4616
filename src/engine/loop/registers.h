// Registers as instructions read and write them: a cell is one word of 64 bits, and the data of a number lies after it.

#pragma once

#include <cmath>
#include <cstring>
#include <limits>

#include "engine/loop/instructions.h"
#include "engine/opcodes/handlers.h"
#include "objmgr/errors.h"
#include "objmgr/values/conversion.h"

namespace interpreter::registers {

inline constexpr uint64_t null_bit = uint64_t{cell_null} << 32;

inline constexpr uint64_t headWord(uint16_t flags, uint16_t type) {
    return static_cast<uint64_t>(flags | static_cast<uint32_t>(type) << 16) << 32;
}
inline constexpr uint64_t long_head = headWord(long_flags, type_long), int_head = headWord(short_flags, type_integer),
                          ulong_head = headWord(long_flags, type_unsignedlong),
                          boolean_head = headWord(short_flags, type_boolean),
                          number_head = headWord(pointer_flags, type_double),
                          real_head = headWord(float_flags, type_real);
inline constexpr uint64_t largest_bits = __builtin_bit_cast(uint64_t, std::numeric_limits<double>::max());
// What an entry has besides the cell, in one word: the group of its class, and whether it has the address of a variable or
// an item.
inline constexpr uint32_t simple_tag = no_group, place_bit = 1 << 16;

// Of an any value it may be no array that is to be indexed.
inline bool holdsArray(uint64_t word) {
    constexpr uint64_t array_bit = uint64_t{cell_array} << 32;
    return (word & (array_bit | null_bit)) == array_bit;
}

// Whether the cell of a field, an item or a variable outside the frame has the address of its data.
inline bool hasData(const OB_DATA_NODE& cell) {
    return !cell.isNull() && cell.style() == ptr_style && cell.value;
}
// And whether that is of this type, so that it may change where it is.
inline bool hasPlace(const OB_DATA_NODE& cell, uint16_t type) {
    return cell.type == type && hasData(cell);
}

// A whole cell in one word: written in parts and read as a whole, it would have to leave the store buffer first.
inline uint64_t load(const OB_DATA_NODE& cell) {
    uint64_t word;
    memcpy(&word, &cell, sizeof word);
    return word;
}
inline void store(OB_DATA_NODE& cell, uint64_t word) {
    memcpy(&cell, &word, sizeof word);
}
inline double numberAt(const void* place) {
    double value;
    memcpy(&value, place, sizeof value);
    return value;
}
// The largest finite number is what operators leave after an overflow.
inline bool isLargest(const OB_DATA_NODE& value) {
    if (value.type != type_real && value.type != type_double) return false;
    if (value.isNull() || value.isArray()) return false;
    return value.type == type_real ? value.real == std::numeric_limits<float>::max()
                                   : numberAt(value.number) == std::numeric_limits<double>::max();
}
// What is null has a value all the same, and dividing by it may be an error. A variable counts as zero, whatever it held
// before, and a result as what it was worked out from.
inline double countedNumber(OB_DATA_NODE* r, uint32_t index) {
    const bool isNullVariable = r[index].isNull() && index < frames::headOf(r).code->variableCells;
    return isNullVariable ? 0 : numberAt(&r[index + 1]);
}
inline void storeNumber(OB_DATA_NODE* cell, uint64_t null, double value) {
    store(*cell, number_head | null | nearAddress(cell + 1));
    memcpy(cell + 1, &value, sizeof value);
}
// In the pieces in which operations read and write it, for the same reason.
inline void copyDecimal(void* place, const void* data) {
    const auto* from = static_cast<const char*>(data);
    auto* to = static_cast<char*>(place);
    uint32_t head, tail;
    uint64_t digits;
    memcpy(&head, from, sizeof head);
    memcpy(&digits, from + 4, sizeof digits);
    memcpy(&tail, from + 12, sizeof tail);
    memcpy(to, &head, sizeof head);
    memcpy(to + 4, &digits, sizeof digits);
    memcpy(to + 12, &tail, sizeof tail);
}
inline void storeDecimal(OB_DATA_NODE* cell, uint64_t null, const void* data) {
    copyDecimal(cell + 1, data);   // first, since the cell may lie over what it is made of
    store(*cell, headWord(pointer_flags, type_decimal) | null | nearAddress(cell + 1));
}
// What an instruction has in `c` or `d`: some bits, or the flags and type of a cell.
inline uint32_t bits(int32_t operand) {
    return static_cast<uint32_t>(operand);
}
inline uint64_t headIn(int32_t operand) {
    return uint64_t{bits(operand)} << 32;
}
inline uint32_t low(uint64_t word) {
    return static_cast<uint32_t>(word);
}
inline int32_t toInt(uint64_t word) {
    return static_cast<int32_t>(low(word));
}

}   // namespace interpreter::registers
