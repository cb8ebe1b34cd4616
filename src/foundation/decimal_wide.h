// Whole numbers for decimal arithmetic: the magnitude of a record, and the wider ones in between.
//
// A magnitude is 80 bits in a record and has room for 96 here. Products and scaled dividends are Wide:
// limbs of 32 bits, which is what the processor multiplies and divides at once. Every step is exact;
// only dropping places rounds, and it rounds once, however many places go.

#pragma once

#include <array>
#include <compare>
#include <cstdint>

namespace decimal {

struct Magnitude {
    uint32_t high = 0;   // stands first, so that comparison begins with it
    uint64_t low = 0;

    friend constexpr auto operator<=>(const Magnitude&, const Magnitude&) = default;
    constexpr bool isZero() const { return high == 0 && low == 0; }
};

constexpr Magnitude operator+(Magnitude a, Magnitude b) {
    uint64_t low = a.low + b.low;
    return {a.high + b.high + (low < a.low), low};
}

constexpr Magnitude operator-(Magnitude a, Magnitude b) { return {a.high - b.high - (a.low < b.low), a.low - b.low}; }

constexpr Magnitude halved(Magnitude a) { return {a.high >> 1, a.low >> 1 | static_cast<uint64_t>(a.high) << 63}; }

constexpr Magnitude timesTen(Magnitude a) {
    Magnitude twice = a + a;
    return twice + twice + twice + twice + twice;
}

inline constexpr auto powers_of_ten = [] {   // 10^0 to 10^24: all that 80 bits hold
    std::array<Magnitude, 25> powers{{{0, 1}}};
    for (uint32_t i = 1; i < powers.size(); ++i) powers[i] = timesTen(powers[i - 1]);
    return powers;
}();

int32_t digitsIn(Magnitude value);   // 0 for zero

enum class Rounding { half_up, cut };

// Up to 224 bits: the widest dividend, 80 bits raised by 36 places, has 200.
class Wide {
public:
    explicit Wide(Magnitude value);
    Wide(Magnitude a, Magnitude b);   // their product

    bool isZero() const { return size_ == 0; }
    int32_t bits() const;                  // up to the highest that is set
    Magnitude narrow() const { return {limbs_[2], static_cast<uint64_t>(limbs_[1]) << 32 | limbs_[0]}; }
    Magnitude aboveBit79() const;          // what is left when 79 bits are cut off
    int32_t compare(const Wide& other) const;

    void raise(int32_t places);                      // times 10^places
    bool drop(int32_t places, Rounding rounding);    // true when digits other than zeros went
    uint32_t divideBy(uint32_t divisor);             // leaves the quotient, returns the remainder
    Magnitude divideBy(Magnitude divisor);

private:
    void multiplyBy(uint32_t factor);
    void increment();
    void trim();

    static constexpr int32_t capacity = 7;
    uint32_t limbs_[capacity] = {};   // the least significant first; zero from `size_` on
    int32_t size_ = 0;
};

}  // namespace decimal
