// Whole numbers for decimal arithmetic: the magnitude of a record, and the wider ones in between.
//
// A magnitude is 80 bits in a record and has room for 96 here. Products and scaled dividends are made of
// limbs of 32 bits, which is what the processor multiplies and divides at once. Their number is fixed at compile
// time: four limbs serve operands below 2^64 and cost a third of the seven that serve all. Every step is
// exact; only dropping places rounds, and it rounds once, however many places go.

#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <utility>

namespace decimal {

struct Magnitude {
    uint32_t high = 0;
    uint64_t low = 0;

    constexpr bool isZero() const { return (high | low) == 0; }
};

// Without a branch, since the processor could not predict it.
constexpr bool operator<(Magnitude a, Magnitude b) {
    return a.high < b.high + (a.low < b.low);
}
constexpr bool operator>=(Magnitude a, Magnitude b) {
    return !(a < b);
}

constexpr Magnitude operator+(Magnitude a, Magnitude b) {
    uint64_t low = a.low + b.low;
    return {a.high + b.high + (low < a.low), low};
}

constexpr Magnitude operator-(Magnitude a, Magnitude b) {
    return {a.high - b.high - (a.low < b.low), a.low - b.low};
}

constexpr Magnitude halved(Magnitude a) {
    return {a.high >> 1, a.low >> 1 | static_cast<uint64_t>(a.high) << 63};
}

constexpr Magnitude timesTen(Magnitude a) {
    Magnitude twice = a + a;
    return twice + twice + twice + twice + twice;
}

inline constexpr auto powers_of_ten = [] {   // 10^0 to 10^24: all that 80 bits hold
    std::array<Magnitude, 25> powers{{{0, 1}}};
    for (uint32_t i = 1; i < powers.size(); ++i) powers[i] = timesTen(powers[i - 1]);
    return powers;
}();

inline int32_t bitsIn(Magnitude value) {
    return value.high ? 64 + std::bit_width(value.high) : std::bit_width(value.low);
}

inline int32_t digitsIn(Magnitude value) {   // 0 for zero
    int32_t bits = bitsIn(value);
    int32_t digits = bits * 1233 >> 12;   // log10(2); right or one too few
    return digits + (bits != 0 && value >= powers_of_ten[digits]);
}

enum class Rounding { half_up, cut };

constexpr uint32_t lowHalf(uint64_t value) {
    return static_cast<uint32_t>(value);
}
constexpr uint32_t highHalf(uint64_t value) {
    return static_cast<uint32_t>(value >> 32);
}
constexpr uint64_t pair(uint32_t high, uint32_t low) {
    return static_cast<uint64_t>(high) << 32 | low;
}

// Two limbs by one, for high < divisor: then the quotient is one limb and the processor has an instruction
// for it, which the compiler does not use since it cannot know.
inline uint32_t divideLimbs(uint32_t high, uint32_t low, uint32_t divisor, uint32_t& remainder) {
#ifndef __x86_64__
    remainder = static_cast<uint32_t>(pair(high, low) % divisor);
    return static_cast<uint32_t>(pair(high, low) / divisor);
#else
    uint32_t quotient;
    asm("divl %4" : "=a"(quotient), "=d"(remainder) : "0"(low), "1"(high), "r"(divisor) : "cc");
    return quotient;
#endif
}

// The same with words of 64 bits.
inline uint64_t divideWide(uint64_t high, uint64_t low, uint64_t divisor, uint64_t& remainder) {
#ifndef __x86_64__
    const unsigned __int128 dividend = static_cast<unsigned __int128>(high) << 64 | low;
    remainder = static_cast<uint64_t>(dividend % divisor);
    return static_cast<uint64_t>(dividend / divisor);
#else
    uint64_t quotient;
    asm("divq %4" : "=a"(quotient), "=d"(remainder) : "0"(low), "1"(high), "r"(divisor) : "cc");
    return quotient;
#endif
}

// The next limb of a quotient by a divisor of 64 bits, the highest of which is set. `rest` is what the dividend has
// left so far, below the divisor, and keeps what it has left then. The limb is guessed from the highest ones;
// often one too many, so that correction does without a branch, hardly ever two.
inline uint32_t quotientLimb(uint64_t& rest, uint32_t next, uint64_t divisor) {
    uint32_t top = highHalf(divisor), guess = UINT32_MAX, left = lowHalf(rest) + top;
    bool carry = left < top;
    if (highHalf(rest) < top) {
        guess = divideLimbs(highHalf(rest), lowHalf(rest), top, left);
        carry = false;
    }
    uint64_t part = pair(left, next), excess = static_cast<uint64_t>(guess) * lowHalf(divisor);
    uint32_t tooMany = !carry & (part < excess);
    rest = part - excess + (divisor & -static_cast<uint64_t>(tooMany));
    if (tooMany && rest >= divisor) {   // the guess was two too many
        rest += divisor;
        ++tooMany;
    }
    return guess - tooMany;
}

template <int size>
class Limbs {
public:
    explicit Limbs(Magnitude value) : limbs_{lowHalf(value.low), highHalf(value.low), value.high} {}

    Limbs(Magnitude a, Magnitude b) {   // the product; four limbs use only the low 64 bits of each
        constexpr int factorSize = size == 4 ? 2 : 3;
        const uint32_t left[] = {lowHalf(a.low), highHalf(a.low), a.high};
        const uint32_t right[] = {lowHalf(b.low), highHalf(b.low), b.high};
#pragma GCC unroll 8
        for (int i = 0; i < factorSize; ++i) {
            uint64_t sum = 0;
#pragma GCC unroll 8
            for (int j = 0; j < factorSize; ++j) {
                sum = static_cast<uint64_t>(left[i]) * right[j] + limbs_[i + j] + highHalf(sum);
                limbs_[i + j] = lowHalf(sum);
            }
            limbs_[i + factorSize] = highHalf(sum);
        }
    }

    Magnitude narrow() const {
        return {limbs_[2], pair(limbs_[1], limbs_[0])};
    }

    int32_t bits() const {   // up to the highest that is set
        for (int i = size - 1; i >= 0; --i)
            if (limbs_[i]) return 32 * i + std::bit_width(limbs_[i]);
        return 0;
    }

    Magnitude above(int32_t bits) const {   // without the lowest `bits` bits, 33 to 95 of them
        auto part = [this, bits](int32_t i) {
            uint32_t low = i < size ? limbs_[i] : 0, high = i + 1 < size ? limbs_[i + 1] : 0;
            return lowHalf(pair(high, low) >> bits % 32);
        };
        int32_t first = bits / 32;
        return {part(first + 2), pair(part(first + 1), part(first))};
    }

    int32_t compare(const Limbs& other) const {
        for (int i = size - 1; i >= 0; --i)
            if (limbs_[i] != other.limbs_[i]) return limbs_[i] < other.limbs_[i] ? -1 : 1;
        return 0;
    }

    void raise(int32_t places) {   // times 10^places
        for (; places > 0; places -= chunk_places) multiplyBy(chunk[std::min(places, chunk_places)]);
    }

    bool drop(int32_t places, Rounding rounding) {   // true when digits other than zeros were dropped
        if (places == 0) return false;
        uint32_t lost = 0;
        for (; places > chunk_places; places -= chunk_places) lost |= divideBy(chunk[chunk_places]);
        uint32_t remainder = divideBy(chunk[places]);
        if (rounding == Rounding::half_up && remainder >= chunk[places] / 2) increment();
        return (lost | remainder) != 0;
    }

    uint32_t divideBy(uint32_t divisor) {   // leaves the quotient, returns the remainder
        uint32_t remainder = 0;
#pragma GCC unroll 8
        for (int i = size - 1; i >= 0; --i) {
            if (remainder == 0 && limbs_[i] < divisor)
                remainder = std::exchange(limbs_[i], 0);
            else
                limbs_[i] = divideLimbs(remainder, limbs_[i], divisor, remainder);
        }
        return remainder;
    }

    Magnitude divideBy(Magnitude divisor) {
        if (divisor.high) return divideByBits(divisor);
        if (highHalf(divisor.low)) return {0, divideByPair(divisor.low)};
        return {0, divideBy(lowHalf(divisor.low))};
    }

private:
    static constexpr int32_t chunk_places = 9;   // the largest power of ten in a limb
    static constexpr uint32_t chunk[] = {1, 10, 100, 1000, 10000, 100000, 1000000, 10000000, 100000000, 1000000000};

    void multiplyBy(uint32_t factor) {
        uint64_t product = 0;
        for (uint32_t& limb : limbs_) {
            product = static_cast<uint64_t>(limb) * factor + highHalf(product);
            limb = lowHalf(product);
        }
    }

    void increment() {
        for (uint32_t& limb : limbs_)
            if (++limb != 0) return;
    }

    // Divides by up to 64 bits and returns the remainder. Dividend and divisor are shifted until the divisor's highest bit
    // is set, and the remainder is shifted back.
    uint64_t divideByPair(uint64_t divisor) {
        int shift = std::countl_zero(divisor);
        divisor <<= shift;
        uint64_t rest = highHalf(pair(0, limbs_[size - 1]) << shift);
        for (int i = size - 1; i >= 0; --i) {
            uint32_t next = highHalf(pair(limbs_[i], i ? limbs_[i - 1] : 0) << shift);
            bool below = highHalf(rest) == 0 && pair(lowHalf(rest), next) < divisor;
            limbs_[i] = below ? 0 : quotientLimb(rest, next, divisor);
            if (below) rest = pair(lowHalf(rest), next);
        }
        return rest >> shift;
    }

    // Divides bit by bit, for divisors above 64 bits. They are rare: no finished result is one.
    Magnitude divideByBits(Magnitude divisor) {
        Magnitude rest;
        for (int i = 32 * size - 1; i >= 0; --i) {
            uint32_t& limb = limbs_[i / 32];
            uint32_t bit = 1u << i % 32;
            rest = rest + rest + Magnitude{0, (limb & bit) != 0};
            limb &= ~bit;
            if (rest < divisor) continue;
            rest = rest - divisor;
            limb |= bit;
        }
        return rest;
    }

    uint32_t limbs_[size] = {};   // the least significant first
};

using Wide = Limbs<7>;   // 224 bits: the widest dividend, 80 bits raised by 36 places, has 200

}   // namespace decimal
