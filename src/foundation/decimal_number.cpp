// The shared steps of decimal arithmetic, for operands of any magnitude and scale.

#include "foundation/decimal_number.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace decimal {

void (*errorHook)(int32_t code, int32_t unused) = DecimalErrorHook;

namespace {

constexpr Magnitude working_limit{1 << 15, 0};         // 2^79
constexpr Magnitude largest_raisable{3276, 0xCCCCCCCCCCCCCCCC};   // ten times it stays below the limit
static_assert(timesTen(largest_raisable) < working_limit);
static_assert(timesTen(largest_raisable + Magnitude{0, 1}) >= working_limit);

void drop(Magnitude& a, int32_t places, Rounding rounding) {
    Wide wide(a);
    wide.drop(places, rounding);
    a = wide.narrow();
}

void dropScale(Number& a, int32_t places) {
    drop(a.magnitude, places, Rounding::half_up);
    a.scale -= places;
}

// Raises the operand with fewer places as far as 79 bits allow; the other one loses the places beyond.
void align(Number& a, Number& b) {
    Number& coarse = a.scale < b.scale ? a : b;
    Number& fine = a.scale < b.scale ? b : a;
    for (; coarse.scale < fine.scale && coarse.magnitude <= largest_raisable; ++coarse.scale)
        coarse.magnitude = timesTen(coarse.magnitude);
    dropScale(fine, fine.scale - coarse.scale);
}

int32_t highestBit(Magnitude a) { return a.high ? 63 + std::bit_width(a.high) : std::bit_width(a.low) - 1; }

// 2r >= divisor, for the remainder r.
bool isHalf(Magnitude remainder, Magnitude divisor) { return remainder >= divisor - remainder; }

}  // namespace

bool normalise(Number& a) {
    if (a.scale > result_places) dropScale(a, a.scale - result_places);
    if (isFinished(a.magnitude)) return true;
    // The fewest places whose loss brings it below 2^63 are the digits of what lies above that.
    dropScale(a, digitsIn({0, a.magnitude.low >> 63 | static_cast<uint64_t>(a.magnitude.high) << 1}));
    return a.scale >= 0;
}

std::optional<Number> rescaled(const Number& a, int32_t scale, Rounding rounding) {
    Wide wide(a.magnitude);
    if (scale < a.scale) wide.drop(a.scale - scale, rounding);
    else wide.raise(scale - a.scale);
    if (wide.bits() > 80) return std::nullopt;
    return Number{wide.narrow(), scale, a.negative};
}

std::optional<Number> sum(Number a, Number b) {
    align(a, b);
    if (a.negative != b.negative) {
        if (a.magnitude < b.magnitude) std::swap(a, b);
        a.magnitude = a.magnitude - b.magnitude;
        return a;
    }
    if ((a.magnitude + b.magnitude).high >> 16) {
        if (a.scale == 0) return std::nullopt;
        dropScale(a, 1);
        dropScale(b, 1);
    }
    a.magnitude = a.magnitude + b.magnitude;
    return a;
}

std::optional<Number> product(const Number& a, const Number& b) {
    Wide wide(a.magnitude, b.magnitude);
    int32_t excess = digitsIn(wide.aboveBit79());
    wide.drop(excess, Rounding::half_up);
    Number result{wide.narrow(), a.scale + b.scale - excess, a.negative != b.negative};
    if (result.scale < 0) return std::nullopt;
    if (result.scale > working_places) dropScale(result, result.scale - working_places);
    return result;
}

std::optional<Number> quotient(const Number& a, const Number& b) {
    // Raising the dividend by this many places gives a quotient of 58 to 67 bits, unless 18 places come first.
    int32_t cap = b.scale - a.scale + result_places;
    int32_t places = 0;
    if (cap > 0)
        places = std::min(cap, 3 * (highestBit(b.magnitude) - highestBit(a.magnitude) + 62) / 10 + 1);

    Wide wide(a.magnitude);
    if (places < 0) wide.drop(-places, Rounding::half_up);
    else wide.raise(places);
    Magnitude remainder = wide.divideBy(b.magnitude);
    Number result{wide.narrow(), places + a.scale - b.scale, a.negative != b.negative};
    if (isHalf(remainder, b.magnitude)) result.magnitude = result.magnitude + Magnitude{0, 1};
    if (result.scale < 0) return std::nullopt;
    if (result.scale > result_places) dropScale(result, result.scale - result_places);
    return result;
}

std::optional<Number> quotient(const Number& a, const Number& b, int32_t scale, Rounding rounding) {
    Wide wide(a.magnitude);
    wide.raise(scale + b.scale - a.scale);
    Magnitude remainder = wide.divideBy(b.magnitude);
    if (wide.bits() > 79) return std::nullopt;
    Number result{wide.narrow(), scale, a.negative != b.negative};
    if (rounding == Rounding::half_up && isHalf(remainder, b.magnitude))
        result.magnitude = result.magnitude + Magnitude{0, 1};
    return result;
}

int32_t compare(const Number& a, const Number& b) {
    if (a.sign() != b.sign()) return a.sign() < b.sign() ? -1 : 1;
    Wide left(a.magnitude), right(b.magnitude);
    if (a.scale < b.scale) left.raise(b.scale - a.scale);
    else right.raise(a.scale - b.scale);
    return left.compare(right) * a.sign();
}

int32_t leadingPlace(const Number& a) {
    if (a.magnitude.isZero()) return -32767;
    return std::min(digitsIn(a.magnitude), 24) - a.scale;
}

}  // namespace decimal
