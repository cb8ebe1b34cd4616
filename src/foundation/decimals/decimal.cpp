// The exported arithmetic of decimals.
//
// They begin with the short way for most operands (decimal_quick.h). Whatever does not fit takes the general path
// (decimal_number.h, and the functions named `storeAny...` here), which serves all operands.

#include "foundation/decimals/decimal.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/decimals/decimal_quick.h"

using namespace decimal;

namespace {

SH_DEC* copy(SH_DEC* result, const SH_DEC* a) {
    *result = *a;
    return result;
}

// 1 when a < b, for values less than 2^63 apart. Without a branch, since half of all results round up.
uint64_t isBelow(uint64_t a, uint64_t b) {
    // The difference wraps round when a is the smaller, which sets its top bit: 3 - 5 is 2^64 - 2
    // and gives 1, while 5 - 3 and equal values give 0.
    return (a - b) >> 63;
}

[[gnu::noinline]] SH_DEC* storeAnySum(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, bool subtract) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    Number second = open(*b);
    // This flips the sign of a copy, so a subtraction becomes a sum and the caller's record stays
    // as it was.
    second.negative ^= subtract;
    auto total = sum(open(*a), second);
    if (!total || !normalise(*total)) return fail(decimal_overflow);
    return store(result, *total);
}

SH_DEC* storeSum(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, bool subtract) {
    Small total;
    // The pointers are tested first because the short way takes references. A null goes on to the
    // general path, which reports it.
    return result && a && b && addQuickly(*a, *b, subtract, total) ? store(result, total)
                                                                   : storeAnySum(result, a, b, subtract);
}

// Stores the result of an operation. An overflow is a failure, a value that was rounded to zero only a warning.
SH_DEC* storeChecked(SH_DEC* result, const std::optional<Number>& value) {
    // The scale was chosen by the caller, so a magnitude beyond 63 bits can't be brought down by
    // dropping places, as normalise would do.
    if (!value || !isFinished(value->magnitude)) return fail(decimal_overflow);
    if (value->magnitude.isZero()) warn(decimal_underflow);
    return store(result, *value);
}

[[gnu::noinline]] SH_DEC* storeAnyProduct(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    Number left = open(*a), right = open(*b);
    int32_t scale = std::min(left.scale + right.scale, result_places);
    // Zeros leave before the multiplication, so a zero further down can only come from rounding:
    // 10^-10 times itself has 20 places and loses its only digit.
    if (!left.sign() || !right.sign()) return store(result, false, scale, 0);
    auto value = product(left, right);
    if (!value || !normalise(*value)) return fail(decimal_overflow);
    if (value->magnitude.isZero()) warn(decimal_underflow);
    return store(result, *value);
}

SH_DEC* storeProduct(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, Rounding rounding) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    int32_t scale = std::max(a->scale, b->scale);
    if (scale > result_places) return fail(decimal_bad_places);
    Number left = open(*a), right = open(*b);
    if (!left.sign() || !right.sign()) return store(result, false, scale, 0);
    auto value = product(left, right);
    // For 1.25 times 0.5 the product is 0.625 and the scale 2, so half_up stores 0.63 and cut
    // 0.62. An empty product is handed on and becomes the overflow in storeChecked.
    return storeChecked(result, value ? rescaled(*value, scale, rounding) : value);
}

[[gnu::noinline]] SH_DEC* storeAnyQuotient(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    Number left = open(*a), right = open(*b);
    if (!right.sign()) return fail(decimal_division_by_zero);
    if (!left.sign()) return copy(result, a);
    auto value = quotient(left, right);
    if (!value) return fail(decimal_overflow);
    // Unlike in storeChecked, a quotient that vanishes is a failure here, and result stays
    // unwritten.
    if (value->magnitude.isZero()) return fail(decimal_underflow);
    // There is no normalise here: a quotient may have a few bits more than 63, and words[4] takes
    // those above 64.
    return store(result, *value);
}

SH_DEC* storeQuotient(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, Rounding rounding) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    int32_t scale = std::max(a->scale, b->scale);
    if (scale > result_places) return fail(decimal_bad_places);
    Number left = open(*a), right = open(*b);
    if (!right.sign()) return fail(decimal_division_by_zero);
    if (!left.sign()) return store(result, false, scale, 0);
    // The scale is at least that of a, so the dividend is only raised. For 2.00 by 3 that is 200 /
    // 3 = 66 with remainder 2, stored as 0.67, or as 0.66 when cut.
    return storeChecked(result, quotient(left, right, scale, rounding));
}

SH_DEC* storeRescaled(SH_DEC* result, const SH_DEC* a, int32_t places, Rounding rounding) {
    if (int32_t code = faultFor(result, a)) return fail(code);
    if (places < 0 || places > result_places) return fail(decimal_bad_places);
    Small quick;
    if (roundQuickly(*a, places, quick, rounding)) return store(result, quick);
    Number value = open(*a);
    // A zero takes the new places and loses its sign. It leaves here so that storeChecked doesn't
    // take it for an underflow.
    if (!value.sign()) return store(result, false, places, 0);
    // More places can overflow too: 5 with 18 places is 5 * 10^18 and stays below 2^63, 10 with 18
    // places does not.
    return storeChecked(result, rescaled(value, places, rounding));
}

int32_t order(const SH_DEC& a, const SH_DEC& b) {
    Aligned quick;
    if (align(a, b, quick)) {
        const int64_t left = withSign(quick.a, signOf(a)), right = withSign(quick.b, signOf(b));
        return (left > right) - (left < right);
    }
    return compare(open(a), open(b));
}

}   // namespace

// With one division. The general path drops places in stages: down to 79 bits, to 23 places, to 18 places, to 63 bits.
// Each stage rounds and may so lift the remainder of the next to its half; here that means to round up from a little below
// the half. False when this path can't tell.
bool decimal::reduce(unsigned __int128 product, int32_t scale, Small& out) {
    // The digits of what lies above the given bits are the places to drop: 2^70 has 128 above 63
    // bits, so three places go.
    auto digitsAbove = [product](int32_t bits) {
        const unsigned __int128 above = product >> bits;
        return digitsIn({static_cast<uint32_t>(above >> 64), static_cast<uint64_t>(above)});
    };
    // Each value counts the places dropped from the start to the end of its stage, not those of
    // the stage alone. A stage with nothing to do repeats the value before it.
    const int32_t first = digitsAbove(79), second = std::max(first, scale - working_places),
                  third = std::max(second, scale - result_places), all = std::max(third, digitsAbove(63));
    // More places than there are would make the scale negative. Up to 10^18 the power, and with it
    // the remainder, stays below 2^63, as isBelow needs.
    if (all > scale || all > 18) return false;
    auto half = [](int32_t places) { return powers_of_ten[places].low / 2; };   // none for a stage without places
    // The lifts of earlier stages lower the limit for rounding up. With third 1 and all 3 it is
    // 500 - 5 = 495: the digits 1495 become 150 and then 2, while 1494 becomes 149 and then 1.
    const uint64_t up = half(all) - half(third < all ? third : 0) - half(second < third ? second : 0) -
                        half(first < second ? first : 0);
    uint64_t remainder;
    // The high half is less than the power, because `all` covers the digits above 63 bits, so the
    // quotient fits 64 bits.
    const uint64_t quotient = divideWide(static_cast<uint64_t>(product >> 64), static_cast<uint64_t>(product),
                                         powers_of_ten[all].low, remainder);
    out = {quotient + 1 - isBelow(remainder, up), scale - all, 0};
    return out.size != 0 && out.size >> 63 == 0;   // from 2^63 on the last stage may have had more to do
}

bool decimal::roundLong(const SH_DEC& a, int32_t places, Small& out, Rounding rounding) {
    const int32_t excess = scaleOf(a) - places;
    if (excess <= 0 || places < 0) return false;
    const uint64_t power = powers_of_ten[excess].low, half = rounding == Rounding::half_up ? power / 2 : 0;
    // Adding the half first rounds with a single division: 1255 less one place is (1255 + 5) / 10
    // = 126. A cut adds nothing.
    const auto raised = (static_cast<unsigned __int128>(a.words[4]) << 64 | low64(a)) + half;
    const auto high = static_cast<uint64_t>(raised >> 64);
    if (high >= power) return false;
    uint64_t remainder;
    out = {divideWide(high, static_cast<uint64_t>(raised), power, remainder), places, signOf(a)};
    // A zero may be a true one or an underflow, and from 2^63 on the size is too long for a
    // result. The general path tells these cases apart.
    return out.size && !(out.size >> 63);
}

// errorHook starts with this routine, which ignores the codes, so a warning leaves no trace until
// errorHook points elsewhere.
void DecimalErrorHook(int32_t, int32_t) {}

SH_DEC* AddDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeSum(result, a, b, false);
}
SH_DEC* SubtractDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeSum(result, a, b, true);
}

SH_DEC* MultiplyDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    Small product;
    return result && a && b && multiplyQuickly(*a, *b, product) ? store(result, product)
                                                                : storeAnyProduct(result, a, b);
}

SH_DEC* MultiplyDecimalAndRound(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeProduct(result, a, b, Rounding::half_up);
}
SH_DEC* MultiplyDecimalAndTruncate(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeProduct(result, a, b, Rounding::cut);
}

SH_DEC* DivideDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    // Faults and zeros go to the general path, which reports them. The divisor must stay below
    // 2^63, because the rounding compares two parts of it with isBelow.
    if (faultFor(result, a, b) || a->words[4] | b->words[4] || !low64(*a) || !low64(*b) || low64(*b) >> 63)
        return storeAnyQuotient(result, a, b);
    Magnitude dividend{0, low64(*a)}, divisor{0, low64(*b)};
    int32_t places = dividendPlaces(dividend, scaleOf(*a), divisor, scaleOf(*b));
    int32_t scale = places + scaleOf(*a) - scaleOf(*b);
    // 10^19 is the last power of ten that 64 bits hold, and a negative scale is an overflow for
    // the general path to report. 1 by 3 stays here with 18 places: 10^18 / 3 is
    // 333333333333333333.
    if (places <= 0 || places > 19 || scale < 0) return storeAnyQuotient(result, a, b);

    const auto raised = static_cast<unsigned __int128>(dividend.low) * powers_of_ten[places].low;
    uint64_t high = static_cast<uint64_t>(raised >> 64), above = 0, remainder;
    // This is long division in digits of 2^64. The upper digit is split off first, since
    // divideWide returns only 64 bits of quotient.
    if (high >= divisor.low) above = high / divisor.low, high %= divisor.low;
    const uint64_t low = divideWide(high, static_cast<uint64_t>(raised), divisor.low, remainder);
    // Comparing the remainder with what it lacks to the divisor finds the half without doubling: 2
    // by 3 leaves 2 against 1, so the last digit becomes 7. The added one may carry into the high
    // part.
    const Magnitude quotient =
        Magnitude{static_cast<uint32_t>(above), low} + Magnitude{0, 1 - isBelow(remainder, divisor.low - remainder)};
    if (quotient.isZero()) return fail(decimal_underflow);
    return store(result, signOf(*a) ^ signOf(*b), scale, quotient.low, static_cast<uint16_t>(quotient.high));
}

SH_DEC* DivideDecimalAndRound(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeQuotient(result, a, b, Rounding::half_up);
}
SH_DEC* DivideDecimalAndTruncate(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeQuotient(result, a, b, Rounding::cut);
}

// The remainder is taken from the aligned magnitudes, so it is exact also where the quotient times the divisor
// would have more digits than a result holds.
SH_DEC* ModuloDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    Number left = open(*a), right = open(*b);
    if (!right.sign()) return fail(decimal_division_by_zero);
    Wide dividend(left.magnitude), divisor(right.magnitude);
    if (left.scale < right.scale)
        dividend.raise(right.scale - left.scale);
    else
        divisor.raise(left.scale - right.scale);

    // The remainder has the sign of the dividend: -7.5 by 2 is taken as 75 and 20 and leaves 15,
    // so -1.5. A dividend smaller than the divisor is itself the remainder.
    Number rest{dividend.narrow(), std::max(left.scale, right.scale), left.negative};
    if (dividend.compare(divisor) >= 0) {
        // The divisor fits the narrow form here: if it was raised, the dividend was not, and the
        // divisor is no larger than that. divideBy leaves the quotient in dividend, which the next
        // test reads.
        rest.magnitude = dividend.divideBy(divisor.narrow());
        if (dividend.bits() > 63) return store(result, false, a->scale, 0);
    }
    return normalise(rest) ? store(result, rest) : fail(decimal_overflow);
}

SH_DEC* RoundDecimal(SH_DEC* result, const SH_DEC* a, int16_t places) {
    return storeRescaled(result, a, places, Rounding::half_up);
}
SH_DEC* TruncateDecimal(SH_DEC* result, const SH_DEC* a, int16_t places) {
    return storeRescaled(result, a, places, Rounding::cut);
}

SH_DEC* AbsoluteDecimal(SH_DEC* result, const SH_DEC* a) {
    if (int32_t code = faultFor(result, a)) return fail(code);
    bool zero = open(*a).sign() == 0;
    copy(result, a);
    // Bit 0 is the sign. A zero keeps its flags as they came.
    if (!zero) result->flags &= ~1;
    return result;
}

SH_DEC* ChangeSignDecimal(SH_DEC* result, const SH_DEC* a) {
    if (int32_t code = faultFor(result, a)) return fail(code);
    copy(result, a);
    // A zero is turned too and may then carry the sign bit, but Number::sign still reads it as 0.
    result->flags ^= 1;
    return result;
}

SH_DEC* ZeroDecimal(SH_DEC* result) {
    return result ? store(result, false, 2, 0) : fail(decimal_null);
}

SH_DEC* MinimumDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    // Of equal values the minimum is a and the maximum is b, so 1.0 and 1.00 each come out once,
    // with their own places.
    return copy(result, order(*a, *b) <= 0 ? a : b);
}
SH_DEC* MaximumDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    return copy(result, order(*a, *b) > 0 ? a : b);
}

int32_t TestSignDecimal(const SH_DEC* a) {
    int32_t code = fault(a);
    return code ? failed(code) : open(*a).sign();
}

int32_t CompareDecimal(const SH_DEC* a, const SH_DEC* b) {
    int32_t code = fault(a, b);
    return code ? failed(code) : order(*a, *b);
}

int32_t DecimalPrecision(const SH_DEC* a) {
    int32_t code = fault(a);
    // This counts the places after the point, closing zeros included: 1.50 gives 2.
    return code ? failed(code) : a->scale;
}

int32_t MagnitudeOfDecimal(const SH_DEC* a) {
    int32_t code = fault(a);
    // Zero has no leading digit and gives -32767.
    return code ? failed(code) : leadingPlace(open(*a));
}
