// Powers of decimals: by repeated squaring for small whole exponents, else as exp(y ln x).
//
// An empty result means overflow, a result of zero underflow. Both series work with 23 places
// and end with the first term that is zero there; the numbers in them are small, so their steps are taken
// without a look for overflow.

#include "foundation/decimals/decimal_number.h"

using namespace decimal;

namespace {

constexpr Number constant(const char* digits, int32_t scale) {
    Magnitude value;
    for (; *digits; ++digits) value = timesTen(value) + Magnitude{0, static_cast<uint64_t>(*digits - '0')};
    return {value, scale, false};
}

constexpr Number integer(int64_t value) {
    return {{0, static_cast<uint64_t>(value < 0 ? -value : value)}, 0, value < 0};
}

constexpr Number zero{{}, 2, false}, one = integer(1), seven_tenths = constant("7", 1);
constexpr Number log2_e = constant("144269504088896340735992", working_places);
constexpr Number ln_2 = constant("69314718055994530941723", working_places);
constexpr Number ln_10 = constant("230258509299404568401799", working_places);

Number negated(Number a) {
    a.negative = !a.negative;
    return a;
}

Number over(const Number& a, const Number& b) {
    return *quotient(a, b, working_places, Rounding::half_up);
}

// A whole number without its zeros after the point; others stay as they are.
Number withoutPlaces(const Number& a) {
    const Number whole = *rescaled(a, 0, Rounding::cut);
    return compare(whole, a) == 0 ? whole : a;
}

// The exponent as an integer, when it has no places and 16 bits hold it; else 0.
int32_t smallInteger(const Number& a) {
    if (a.scale != 0 || a.magnitude >= Magnitude{0, a.negative ? 32769u : 32768u}) return 0;
    int32_t value = static_cast<int32_t>(a.magnitude.low);
    return a.negative ? -value : value;
}

std::optional<Number> squaredUp(Number base, int32_t exponent) {
    std::optional<Number> total = one, square = base;
    for (;; square = product(*square, *square)) {
        if (!square) return std::nullopt;
        if (exponent & 1) total = product(*total, *square);
        if (!total || (exponent >>= 1) == 0) return total;
    }
}

// 1 / x with all digits that 79 bits hold; none when it is too large for a result.
std::optional<Number> inverseOf(const Number& x) {
    const int32_t integerDigits = 1 - leadingPlace(x);
    return integerDigits > 20 ? std::nullopt : quotient(one, x, working_places - integerDigits, Rounding::half_up);
}

// Powers of a small base would lose their digits after the last place, so those of its inverse are taken.
std::optional<Number> integerPower(const Number& base, int32_t exponent) {
    if (exponent > 0) return squaredUp(base, exponent);
    if (exponent < -1 && leadingPlace(base) <= 0) {
        const auto inverse = inverseOf(base);
        return inverse ? squaredUp(*inverse, -exponent) : inverse;
    }
    auto inverse = squaredUp(base, -exponent);
    if (!inverse) return zero;
    if (!inverse->sign()) return std::nullopt;
    return quotient(one, *inverse);
}

// x is brought between 0.7 and 1.4 by powers of ten and doublings; then ln x = 2 artanh((x - 1) / (x + 1)).
Number logarithm(Number x) {
    int32_t tens = leadingPlace(x) + 1;
    Number total = *product(integer(tens), ln_10);
    x.scale += tens;
    if (x.scale > working_places) x = *rescaled(x, working_places, Rounding::half_up);
    for (; compare(x, seven_tenths) <= 0; total = *sum(total, negated(ln_2))) x.magnitude = x.magnitude + x.magnitude;

    Number ratio = over(*sum(x, negated(one)), *sum(x, one));
    Number square = *product(ratio, ratio);
    Number power = *sum(ratio, ratio), term = power;
    for (int32_t divisor = 3; term.sign(); divisor += 2) {
        total = *sum(total, term);
        power = *product(power, square);
        term = over(power, integer(divisor));
    }
    return total;
}

// z = n ln 2 + r with a small r; then exp z = 2^n exp r.
std::optional<Number> exponential(const Number& z) {
    if (compare(z, integer(43)) > 0) return std::nullopt;
    if (compare(z, integer(-42)) < 0) return zero;
    Number doublings = *rescaled(*product(z, log2_e), 0, Rounding::half_up);
    Number rest = doublings.sign() ? *sum(z, negated(*product(doublings, ln_2))) : z;

    Number total = *sum(one, rest), term = rest;
    for (int32_t divisor = 2; term.sign(); ++divisor) {
        term = over(*product(term, rest), integer(divisor));
        total = *sum(total, term);
    }
    if (doublings.sign() > 0) return product(total, integer(int64_t{1} << doublings.magnitude.low));
    for (uint64_t i = 0; i < doublings.magnitude.low; ++i) total.magnitude = halved(total.magnitude);
    return total;
}

std::optional<Number> realPower(const Number& base, const Number& exponent) {
    Number logarithmOfBase = logarithm(base);
    if (auto z = product(exponent, logarithmOfBase)) return exponential(*z);
    if (exponent.negative == logarithmOfBase.negative) return std::nullopt;
    return zero;
}

}   // namespace

SH_DEC* PowerDecimal(SH_DEC* result, const SH_DEC* x, const SH_DEC* y) {
    if (int32_t code = faultFor(result, x, y)) return fail(code);
    Number base = open(*x), exponent = withoutPlaces(open(*y));
    if (!base.sign()) return exponent.sign() > 0 ? ZeroDecimal(result) : fail(decimal_zero_power);

    std::optional<Number> power;
    if (int32_t integerExponent = smallInteger(exponent)) {
        power = integerPower(base, integerExponent);
    } else if (!exponent.sign() && exponent.scale == 0) {
        if (base.negative) return fail(decimal_zero_power);
        power = one;
    } else {
        if (base.negative && exponent.scale != 0) return fail(decimal_bad_logarithm);
        const bool isNegative = base.negative && (exponent.magnitude.low & 1);
        base.negative = false;
        power = realPower(base, exponent);
        if (power) power->negative = isNegative;
    }
    if (!power || !normalise(*power)) return fail(decimal_overflow);
    if (!power->sign()) warn(decimal_underflow);
    return store(result, *power);
}
