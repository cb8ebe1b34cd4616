// The steps of decimal arithmetic, for operands of any magnitude and scale.

#include "foundation/decimals/decimal_number.h"

#include <algorithm>
#include <utility>

namespace decimal {

void (*errorHook)(int32_t code, int32_t unused) = DecimalErrorHook;

namespace {

constexpr Magnitude working_limit{1 << 15, 0};   // 2^79
constexpr int32_t working_digits = 24;           // of 2^79

void drop(Magnitude& a, int32_t places, Rounding rounding) {
    Limbs<3> limbs(a);
    limbs.drop(places, rounding);
    a = limbs.narrow();
}

void dropScale(Number& a, int32_t places) {
    drop(a.magnitude, places, Rounding::half_up);
    a.scale -= places;
}

// Raises a magnitude as far as 79 bits allow, and at most by `places`. Returns the number of places.
int32_t raise(Magnitude& a, int32_t places) {
    if (a.isZero()) return places;
    places = std::min(places, working_digits - digitsIn(a));   // may be one too many, since 2^79 begins with a 6
    for (; places > 0; --places) {
        Magnitude raised = Wide(a, powers_of_ten[places]).narrow();
        if (raised >= working_limit) continue;
        a = raised;
        return places;
    }
    return 0;
}

// Brings two operands to one scale. Places by which one cannot be raised any more are dropped from the other one.
void align(Number& a, Number& b) {
    if (a.scale == b.scale) return;
    Number& coarse = a.scale < b.scale ? a : b;
    Number& fine = a.scale < b.scale ? b : a;
    coarse.scale += raise(coarse.magnitude, fine.scale - coarse.scale);
    dropScale(fine, fine.scale - coarse.scale);
}

// 2r >= divisor, for the remainder r.
bool isHalf(Magnitude remainder, Magnitude divisor) {
    return remainder >= divisor - remainder;
}

}   // namespace

bool normalise(Number& a) {
    if (a.scale > result_places) dropScale(a, a.scale - result_places);
    if (isFinished(a.magnitude)) return true;
    // As in a product: the digits of what lies above 63 bits.
    dropScale(a, digitsIn({0, a.magnitude.low >> 63 | static_cast<uint64_t>(a.magnitude.high) << 1}));
    return a.scale >= 0;
}

std::optional<Number> rescaled(Number a, int32_t scale, Rounding rounding) {
    if (scale <= a.scale) {
        drop(a.magnitude, a.scale - scale, rounding);
    } else {
        Wide wide(a.magnitude);
        wide.raise(scale - a.scale);
        if (wide.bits() > 80) return std::nullopt;
        a.magnitude = wide.narrow();
    }
    a.scale = scale;
    return a;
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
    // The fewest places whose loss brings it below 2^79 are the digits of what lies above that.
    int32_t excess = digitsIn(wide.above(79));
    wide.drop(excess, Rounding::half_up);
    Number result{wide.narrow(), a.scale + b.scale - excess, a.negative != b.negative};
    if (result.scale < 0) return std::nullopt;
    if (result.scale > working_places) dropScale(result, result.scale - working_places);
    return result;
}

std::optional<Number> quotient(const Number& a, const Number& b) {
    int32_t places = dividendPlaces(a.magnitude, a.scale, b.magnitude, b.scale);
    Wide wide(a.magnitude);
    if (places < 0)
        wide.drop(-places, Rounding::half_up);
    else
        wide.raise(places);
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
    if (a.scale < b.scale)
        left.raise(b.scale - a.scale);
    else
        right.raise(a.scale - b.scale);
    return left.compare(right) * a.sign();
}

int32_t leadingPlace(const Number& a) {
    if (a.magnitude.isZero()) return -32767;
    return std::min(digitsIn(a.magnitude), 24) - a.scale;
}

}   // namespace decimal
