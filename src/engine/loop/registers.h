// Registers as instructions read and write them: a cell is one word of 64 bits, and the data of a number lies behind it.

#pragma once

#include <array>
#include <cmath>
#include <cstring>
#include <limits>

#include "engine/errors.h"
#include "engine/loop/handlers.h"
#include "engine/loop/instructions.h"
#include "foundation/decimals/decimal_number.h"

namespace interpreter::registers {

inline constexpr uint64_t null_bit = uint64_t{cell_null} << 32;

inline constexpr uint64_t headWord(uint16_t flags, uint16_t type) {
    return static_cast<uint64_t>(flags | static_cast<uint32_t>(type) << 16) << 32;
}
inline constexpr uint64_t long_head = headWord(long_flags, type_long), int_head = headWord(short_flags, type_integer),
                          boolean_head = headWord(short_flags, type_boolean),
                          number_head = headWord(pointer_flags, type_double);
inline constexpr uint64_t largest_bits = __builtin_bit_cast(uint64_t, std::numeric_limits<double>::max());
inline constexpr uint32_t simple_tag = no_group;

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
inline uint32_t low(uint64_t word) {
    return static_cast<uint32_t>(word);
}
inline int32_t toInt(uint64_t word) {
    return static_cast<int32_t>(low(word));
}
// Beyond 64 bits a number has no low ones.
inline int64_t cut(double value) {
    return std::fabs(value) < 9.2e18 ? static_cast<int64_t>(value) : 0;
}

// The places to which a decimal variable rounds, by its cell.
inline int32_t placesOf(uint64_t cell) {
    return static_cast<int32_t>((cell >> 32 & cell_qualifier) >> 1);
}
inline void assignDecimal(SH_DEC& variable, const SH_DEC& from, int32_t places) {
    SH_DEC value = from;
    if (places != all_places && places != value.scale) RoundDecimal(&value, &value, static_cast<int16_t>(places));
    copyDecimal(&variable, &value);
}
// Adds to a variable (0), subtracts from it (1) or multiplies it (2). False when there is no result: it stays then.
inline bool changeDecimal(SH_DEC& variable, const SH_DEC& by, int32_t how, int32_t places) {
    // Most sums are of two positive numbers with as many places, and far from the end of their range.
    const uint64_t sum = decimal::low64(variable) + decimal::low64(by);
    const bool isSimple = how == 0 && variable.scale <= 18 && decimal::head(variable) == decimal::head(by) &&
                          !(variable.flags | variable.words[4] | by.words[4]) &&
                          !((decimal::low64(variable) | decimal::low64(by)) >> 61);
    if (isSimple && (places == all_places || places == variable.scale)) {
        memcpy(variable.words, &sum, sizeof sum);
        return true;
    }
    SH_DEC value;
    if (!(how == 0 ? AddDecimal : how == 1 ? SubtractDecimal : MultiplyDecimal)(&value, &variable, &by)) return false;
    assignDecimal(variable, value, places);
    return true;
}

// Instead of dividing by a power of ten, multiplies by its reciprocal and shifts.
struct Reciprocal {
    uint64_t factor, half;
    uint32_t shift;
};
inline constexpr auto reciprocals = [] {
    std::array<Reciprocal, 19> table{};
    uint64_t power = 10;
    for (size_t i = 1; i < table.size(); ++i, power *= 10) {
        const uint32_t bits = 64 - static_cast<uint32_t>(__builtin_clzll(power - 1));
        const unsigned __int128 dividend = static_cast<unsigned __int128>(1) << (63 + bits);
        table[i] = {static_cast<uint64_t>(dividend / power + 1), power / 2, bits - 1};
    }
    return table;
}();

// Multiplies most decimals; false for those that need more care.
inline bool multiplyQuickly(SH_DEC& result, const SH_DEC& a, const SH_DEC& b) {
    const int32_t scale = decimal::scaleOf(a) + decimal::scaleOf(b);
    uint64_t value;
    if ((decimal::head(a) | decimal::head(b)) < 0 || a.words[4] | b.words[4] ||
        __builtin_mul_overflow(decimal::low64(a), decimal::low64(b), &value) || value >> 63 ||
        static_cast<uint32_t>(scale) > decimal::result_places)
        return false;
    decimal::store(&result, (decimal::signOf(a) ^ decimal::signOf(b)) & (value != 0), scale, value);
    return true;
}

// Rounds most decimals; false for those that need more care.
inline bool roundQuickly(SH_DEC& result, const SH_DEC& from, int32_t places) {
    const int32_t excess = decimal::scaleOf(from) - places;
    const uint64_t low = decimal::low64(from);
    if (excess <= 0 || excess > 18 || from.words[4] || low >> 62) return false;
    const Reciprocal& power = reciprocals[static_cast<size_t>(excess)];
    const auto product = static_cast<unsigned __int128>(low + power.half) * power.factor;
    const uint64_t value = static_cast<uint64_t>(product >> 64) >> power.shift;
    if (!value) return false;
    decimal::store(&result, decimal::signOf(from), places, value);
    return true;
}

}   // namespace interpreter::registers
