// Decimals as most are: below 2^62, with at most 18 places. What takes a few steps with them.
//
// Each function gives false for operands or results that need more care, and leaves them to the general path
// (decimal_number.h). Where it doesn't, its result is the one of that path, down to the last digit. The functions of
// decimal.h begin with these, and so do the instructions of scripts, which is why all of it is inline.

#pragma once

#include "foundation/decimals/decimal_number.h"

namespace decimal {

// A result before it is stored.
struct Small {
    uint64_t size;
    int32_t scale;
    uint32_t negative;
};

inline SH_DEC* store(SH_DEC* result, const Small& a) {
    return store(result, a.negative, a.scale, a.size);
}

inline constexpr uint64_t quick_limit = 1ull << 62;   // two operands below it have a sum that needs no check

inline constexpr auto raisable = [] {   // by number of places: the largest value that stays below the limit when raised
    std::array<uint64_t, result_places + 1> limits{};
    for (int32_t i = 0; i <= result_places; ++i) limits[i] = (quick_limit - 1) / powers_of_ten[i].low;
    return limits;
}();

// Instead of dividing by a number from 2 on, multiplies by its reciprocal and shifts. Exact below 2^63.
struct Reciprocal {
    uint64_t factor, half;
    uint32_t shift;
};
constexpr Reciprocal reciprocalOf(uint64_t divisor) {
    const uint32_t bits = 64 - static_cast<uint32_t>(std::countl_zero(divisor - 1));
    const unsigned __int128 dividend = static_cast<unsigned __int128>(1) << (63 + bits);
    return {static_cast<uint64_t>(dividend / divisor + 1), divisor / 2, bits - 1};
}
inline constexpr auto reciprocals = [] {   // of powers of ten
    std::array<Reciprocal, result_places + 1> table{};
    for (size_t i = 1; i < table.size(); ++i) table[i] = reciprocalOf(powers_of_ten[i].low);
    return table;
}();

inline bool hasFewPlaces(const SH_DEC& a) {
    return static_cast<uint32_t>(scaleOf(a)) <= result_places;
}

// Two operands with one scale.
struct Aligned {
    uint64_t a, b;
    int32_t scale;
};

inline bool align(const SH_DEC& a, const SH_DEC& b, Aligned& out) {
    out = {low64(a), low64(b), scaleOf(a)};
    if (a.words[4] | b.words[4] || !hasFewPlaces(a)) return false;
    const int32_t places = scaleOf(b) - scaleOf(a);
    if (places > 0) {
        if (!hasFewPlaces(b) || out.a > raisable[places]) return false;
        out.a *= powers_of_ten[places].low;
        out.scale = scaleOf(b);
    } else if (places < 0) {
        if (!hasFewPlaces(b) || out.b > raisable[-places]) return false;
        out.b *= powers_of_ten[-places].low;
    }
    return (out.a | out.b) < quick_limit;
}

// The value with a sign, found without a branch: signs come in no order that the processor could learn.
inline int64_t withSign(uint64_t size, uint32_t negative) {
    const uint64_t mask = -static_cast<uint64_t>(negative);
    return static_cast<int64_t>((size ^ mask) - mask);
}

inline bool addQuickly(const SH_DEC& a, const SH_DEC& b, uint32_t subtracts, Small& sum) {
    Aligned pair;
    if (!align(a, b, pair)) return false;
    const uint32_t negative = signOf(a);
    // From the left operand's side, so that a sum waits for the last one as briefly as can be.
    const int64_t total = static_cast<int64_t>(pair.a) + withSign(pair.b, negative ^ signOf(b) ^ subtracts);
    const bool turns = total < 0;
    sum = {static_cast<uint64_t>(turns ? -total : total), pair.scale, negative ^ turns};
    return true;
}

// Brings a product to 63 bits and 18 places.
bool reduce(unsigned __int128 product, int32_t scale, Small& out);

inline bool multiplyQuickly(const SH_DEC& a, const SH_DEC& b, Small& product) {
    if (a.words[4] | b.words[4] || (head(a) | head(b)) < 0) return false;
    const auto whole = static_cast<unsigned __int128>(low64(a)) * low64(b);
    const int32_t scale = scaleOf(a) + scaleOf(b);
    const auto low = static_cast<uint64_t>(whole);
    const uint32_t negative = signOf(a) ^ signOf(b);
    if (whole >> 63 || scale > result_places) [[unlikely]] {
        Small reduced;
        if (std::max(scaleOf(a), scaleOf(b)) > most_places || !reduce(whole, scale, reduced)) return false;
        product = {reduced.size, reduced.scale, negative};
        return true;
    }
    product = {low, scale, negative & (low != 0)};
    return true;
}

inline bool roundQuickly(Small& a, int32_t places, Rounding rounding = Rounding::half_up) {
    const int32_t excess = a.scale - places;
    uint64_t size = a.size;
    if (excess > 0) {
        const Reciprocal& power = reciprocals[excess];
        if (rounding == Rounding::half_up) size += power.half;
        if ((size | a.size) >> 63) return false;
        size = static_cast<uint64_t>(static_cast<unsigned __int128>(size) * power.factor >> 64) >> power.shift;
    } else if (excess < 0) {
        if (size > raisable[-excess]) return false;
        size *= powers_of_ten[-excess].low;
    } else if (size >> 63) {
        return false;
    }
    if (!size) {
        if (a.size) return false;   // it got lost
        a.negative = 0;
    }
    a.size = size;
    a.scale = places;
    return true;
}
// The same for a value of up to 80 bits, as quotients are: with one division.
bool roundLong(const SH_DEC& a, int32_t places, Small& out, Rounding rounding);
inline bool roundQuickly(const SH_DEC& a, int32_t places, Small& out, Rounding rounding = Rounding::half_up) {
    if (!hasFewPlaces(a)) return false;
    if (a.words[4] || low64(a) >> 63) return roundLong(a, places, out, rounding);
    out = {low64(a), scaleOf(a), signOf(a)};
    return roundQuickly(out, places, rounding);
}

}   // namespace decimal
