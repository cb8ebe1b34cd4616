// Long multiplication and division by limbs of 32 bits.

#include "foundation/decimal_wide.h"

#include <algorithm>
#include <bit>

namespace decimal {

namespace {

constexpr int32_t chunk_places = 9;   // the largest power of ten in a limb
constexpr uint32_t chunk[] = {1, 10, 100, 1000, 10000, 100000, 1000000, 10000000, 100000000, 1000000000};

constexpr uint32_t lowHalf(uint64_t value) { return static_cast<uint32_t>(value); }
constexpr uint32_t highHalf(uint64_t value) { return static_cast<uint32_t>(value >> 32); }

// Two limbs by one, for high < divisor: then the quotient is one limb and the processor has an instruction
// for it, which the compiler does not use since it cannot know.
inline uint32_t divideLimbs(uint32_t high, uint32_t low, uint32_t divisor, uint32_t& remainder) {
    uint32_t quotient;
    asm("divl %4" : "=a"(quotient), "=d"(remainder) : "0"(low), "1"(high), "r"(divisor) : "cc");
    return quotient;
}

// The next limb of a quotient. `rest` is what is left of the dividend, one limb longer than the divisor, and the
// divisor's highest bit is set. The limb is guessed from the highest limbs and corrected with the next one;
// then it is right or one too many, which shows when its multiple is taken off the rest.
uint32_t quotientLimb(uint32_t* rest, const uint32_t* divisor, int32_t size) {
    uint32_t top = divisor[size - 1];
    uint32_t guess = UINT32_MAX;
    uint64_t remainder = static_cast<uint64_t>(rest[size - 1]) + top;
    if (rest[size] < top) {
        uint32_t left;
        guess = divideLimbs(rest[size], rest[size - 1], top, left);
        remainder = left;
    }
    while (highHalf(remainder) == 0 &&
           static_cast<uint64_t>(guess) * divisor[size - 2] > (remainder << 32 | rest[size - 2])) {
        --guess;
        remainder += top;
    }

    uint32_t carry = 0;
    for (int32_t i = 0; i < size; ++i) {
        uint64_t product = static_cast<uint64_t>(guess) * divisor[i] + carry;
        carry = highHalf(product) + (rest[i] < lowHalf(product));
        rest[i] -= lowHalf(product);
    }
    bool tooMany = rest[size] < carry;
    rest[size] = 0;
    if (!tooMany) return guess;

    uint64_t sum = 0;
    for (int32_t i = 0; i < size; ++i) {
        sum = static_cast<uint64_t>(rest[i]) + divisor[i] + highHalf(sum);
        rest[i] = lowHalf(sum);
    }
    return guess - 1;
}

}  // namespace

int32_t digitsIn(Magnitude value) {
    int32_t bits = value.high ? 64 + std::bit_width(value.high) : std::bit_width(value.low);
    int32_t digits = bits * 1233 >> 12;   // log10(2); right or one too few
    return digits + (value >= powers_of_ten[digits] && bits != 0);
}

Wide::Wide(Magnitude value) : limbs_{lowHalf(value.low), highHalf(value.low), value.high}, size_(3) { trim(); }

Wide::Wide(Magnitude a, Magnitude b) {
    const uint32_t left[] = {lowHalf(a.low), highHalf(a.low), a.high};
    const uint32_t right[] = {lowHalf(b.low), highHalf(b.low), b.high};
    int32_t leftSize = a.high ? 3 : 2, rightSize = b.high ? 3 : 2;
    for (int32_t i = 0; i < leftSize; ++i) {
        uint64_t sum = 0;
        for (int32_t j = 0; j < rightSize; ++j) {
            sum = static_cast<uint64_t>(left[i]) * right[j] + limbs_[i + j] + highHalf(sum);
            limbs_[i + j] = lowHalf(sum);
        }
        limbs_[i + rightSize] = highHalf(sum);
    }
    size_ = leftSize + rightSize;
    trim();
}

void Wide::trim() {
    while (size_ > 0 && limbs_[size_ - 1] == 0) --size_;
}

int32_t Wide::bits() const { return isZero() ? 0 : 32 * size_ - std::countl_zero(limbs_[size_ - 1]); }

Magnitude Wide::aboveBit79() const {
    auto part = [this](int32_t limb) { return limbs_[limb] >> 15 | limbs_[limb + 1] << 17; };
    return {part(4), static_cast<uint64_t>(part(3)) << 32 | part(2)};
}

int32_t Wide::compare(const Wide& other) const {
    for (int32_t i = std::max(size_, other.size_) - 1; i >= 0; --i)
        if (limbs_[i] != other.limbs_[i]) return limbs_[i] < other.limbs_[i] ? -1 : 1;
    return 0;
}

void Wide::multiplyBy(uint32_t factor) {
    uint64_t product = 0;
    for (int32_t i = 0; i < size_; ++i) {
        product = static_cast<uint64_t>(limbs_[i]) * factor + highHalf(product);
        limbs_[i] = lowHalf(product);
    }
    if (highHalf(product)) limbs_[size_++] = highHalf(product);
}

void Wide::increment() {
    int32_t i = 0;
    while (++limbs_[i] == 0) ++i;
    size_ = std::max(size_, i + 1);
}

void Wide::raise(int32_t places) {
    for (; places > chunk_places; places -= chunk_places) multiplyBy(chunk[chunk_places]);
    if (places > 0) multiplyBy(chunk[places]);
}

bool Wide::drop(int32_t places, Rounding rounding) {
    if (places == 0) return false;
    uint32_t lost = 0;
    for (; places > chunk_places && !isZero(); places -= chunk_places) lost |= divideBy(chunk[chunk_places]);
    if (isZero()) return lost != 0;
    uint32_t remainder = divideBy(chunk[places]);
    if (rounding == Rounding::half_up && remainder >= chunk[places] / 2) increment();
    return (lost | remainder) != 0;
}

uint32_t Wide::divideBy(uint32_t divisor) {
    uint32_t remainder = 0;
    for (int32_t i = size_ - 1; i >= 0; --i) limbs_[i] = divideLimbs(remainder, limbs_[i], divisor, remainder);
    trim();
    return remainder;
}

Magnitude Wide::divideBy(Magnitude divisor) {
    if (divisor.high == 0 && highHalf(divisor.low) == 0) return {0, divideBy(lowHalf(divisor.low))};

    // Both are shifted until the divisor's highest bit is set; the remainder is shifted back.
    const uint32_t limbs[] = {lowHalf(divisor.low), highHalf(divisor.low), divisor.high};
    int32_t divisorSize = divisor.high ? 3 : 2;
    int32_t shift = std::countl_zero(limbs[divisorSize - 1]);
    auto pair = [](uint32_t high, uint32_t low) { return static_cast<uint64_t>(high) << 32 | low; };

    uint32_t scaled[3] = {}, rest[capacity + 1] = {};
    for (int32_t i = 0; i < divisorSize; ++i) scaled[i] = highHalf(pair(limbs[i], i ? limbs[i - 1] : 0) << shift);
    for (int32_t i = 0; i < size_; ++i) rest[i] = highHalf(pair(limbs_[i], i ? limbs_[i - 1] : 0) << shift);
    if (size_ > 0) rest[size_] = highHalf(pair(0, limbs_[size_ - 1]) << shift);

    int32_t quotientSize = std::max(size_ - divisorSize + 1, 0);
    for (int32_t i = size_ - 1; i >= quotientSize; --i) limbs_[i] = 0;
    for (int32_t i = quotientSize - 1; i >= 0; --i) limbs_[i] = quotientLimb(rest + i, scaled, divisorSize);
    size_ = quotientSize;
    trim();

    auto unscaled = [&](int32_t i) { return lowHalf(pair(rest[i + 1], rest[i]) >> shift); };
    return {unscaled(2), pair(unscaled(1), unscaled(0))};
}

}  // namespace decimal
