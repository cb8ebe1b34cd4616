// The exported arithmetic of decimals.
//
// Most magnitudes are below 2^63, and so are their results: these take a fast path, in 64-bit integers. Whatever
// does not fit takes the general path (decimal_number.h, and the functions named `storeAny...` here), which
// serves all operands. Where both could go, both give the same record, down to the last digit.

#include "foundation/decimals/decimal.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/decimals/decimal_number.h"

using namespace decimal;

namespace {

constexpr uint64_t quick_limit = 1ull << 62;   // two operands below it have a sum that needs no check

constexpr auto raisable = [] {   // by number of places: the largest value that stays below the limit when raised
    std::array<uint64_t, result_places + 1> limits{};
    for (int32_t i = 0; i <= result_places; ++i) limits[i] = (quick_limit - 1) / powers_of_ten[i].low;
    return limits;
}();

SH_DEC* copy(SH_DEC* result, const SH_DEC* a) {
    *result = *a;
    return result;
}

// The value with a sign, found without a branch: signs come in no order that the processor could learn.
int64_t withSign(int64_t value, uint32_t negative) {
    int64_t mask = -static_cast<int32_t>(negative);
    return (value ^ mask) - mask;
}

// 1 when a < b, for values less than 2^63 apart. Without a branch, since half of all results round up.
uint64_t isBelow(uint64_t a, uint64_t b) {
    return (a - b) >> 63;
}

// Two operands as integers of one scale.
struct Aligned {
    int64_t a, b;
    int32_t scale;
};

inline bool align(const SH_DEC& a, const SH_DEC& b, Aligned& out) {
    if (a.words[4] | b.words[4]) return false;
    int32_t places = scaleOf(b) - scaleOf(a);
    int32_t left = std::max(places, 0), right = std::max(-places, 0);   // the places by which each operand is raised
    if (left + right > result_places || low64(a) > raisable[left] || low64(b) > raisable[right]) return false;
    out = {withSign(low64(a) * powers_of_ten[left].low, signOf(a)),
           withSign(low64(b) * powers_of_ten[right].low, signOf(b)), scaleOf(a) + left};
    return true;
}

[[gnu::noinline]] SH_DEC* storeAnySum(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, bool subtract) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    Number second = open(*b);
    second.negative ^= subtract;
    auto total = sum(open(*a), second);
    if (!total || !normalise(*total)) return fail(decimal_overflow);
    return store(result, *total);
}

inline SH_DEC* storeSum(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, bool subtract) {
    Aligned quick;
    if (faultFor(result, a, b) || !align(*a, *b, quick) || quick.scale > result_places)
        return storeAnySum(result, a, b, subtract);
    int64_t total = subtract ? quick.a - quick.b : quick.a + quick.b;
    uint32_t negative = static_cast<uint64_t>(total) >> 63 | ((total == 0) & signOf(*a));
    return store(result, negative, quick.scale, withSign(total, negative));
}

// Stores the result of an operation. An overflow is a failure, a value that was rounded to zero only a warning.
SH_DEC* storeChecked(SH_DEC* result, const std::optional<Number>& value) {
    if (!value || !isFinished(value->magnitude)) return fail(decimal_overflow);
    if (value->magnitude.isZero()) warn(decimal_underflow);
    return store(result, *value);
}

[[gnu::noinline]] SH_DEC* storeAnyProduct(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    Number left = open(*a), right = open(*b);
    int32_t scale = std::min(left.scale + right.scale, result_places);
    if (!left.sign() || !right.sign()) return store(result, false, scale, 0);
    auto value = product(left, right);
    if (!value || !normalise(*value)) return fail(decimal_overflow);
    if (value->magnitude.isZero()) warn(decimal_underflow);
    return store(result, *value);
}

// Brings a product to 63 bits and 18 places with one division. The general path drops places in stages: down
// to 79 bits, to 23 places, to 18 places, to 63 bits. Each stage rounds and may so lift the remainder of the next
// to its half; here that means to round up from a little below the half. False when this path can't tell.
bool reduce(Limbs<4> product, uint64_t& value, int32_t& scale) {
    int32_t first = digitsIn(product.above(79)), second = std::max(first, scale - working_places),
            third = std::max(second, scale - result_places), all = std::max(third, digitsIn(product.above(63)));
    if (all > scale || all > 18) return false;
    auto half = [](int32_t places) { return powers_of_ten[places].low / 2; };   // none for a stage without places
    uint64_t up = half(all) - half(third < all ? third : 0) - half(second < third ? second : 0) -
                  half(first < second ? first : 0);
    uint64_t remainder = product.divideBy(powers_of_ten[all]).low;
    value = product.narrow().low + 1 - isBelow(remainder, up);
    scale -= all;
    return value != 0 && value >> 63 == 0;   // from 2^63 on the last stage may have had more to do
}

SH_DEC* storeProduct(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, Rounding rounding) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    int32_t scale = std::max(a->scale, b->scale);
    if (scale > result_places) return fail(decimal_bad_places);
    Number left = open(*a), right = open(*b);
    if (!left.sign() || !right.sign()) return store(result, false, scale, 0);
    auto value = product(left, right);
    return storeChecked(result, value ? rescaled(*value, scale, rounding) : value);
}

[[gnu::noinline]] SH_DEC* storeAnyQuotient(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    Number left = open(*a), right = open(*b);
    if (!right.sign()) return fail(decimal_division_by_zero);
    if (!left.sign()) return copy(result, a);
    auto value = quotient(left, right);
    if (!value) return fail(decimal_overflow);
    if (value->magnitude.isZero()) return fail(decimal_underflow);
    return store(result, *value);
}

SH_DEC* storeQuotient(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, Rounding rounding) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    int32_t scale = std::max(a->scale, b->scale);
    if (scale > result_places) return fail(decimal_bad_places);
    Number left = open(*a), right = open(*b);
    if (!right.sign()) return fail(decimal_division_by_zero);
    if (!left.sign()) return store(result, false, scale, 0);
    return storeChecked(result, quotient(left, right, scale, rounding));
}

SH_DEC* storeRescaled(SH_DEC* result, const SH_DEC* a, int32_t places, Rounding rounding) {
    if (int32_t code = faultFor(result, a)) return fail(code);
    if (places < 0 || places > result_places) return fail(decimal_bad_places);
    int32_t excess = scaleOf(*a) - places;
    if (excess > 0 && excess <= result_places && a->words[4] == 0 && low64(*a) < quick_limit) {
        uint64_t power = powers_of_ten[excess].low;
        uint64_t value = (low64(*a) + (rounding == Rounding::half_up ? power / 2 : 0)) / power;
        if (value) return store(result, signOf(*a), places, value);
    }
    Number value = open(*a);
    if (!value.sign()) return store(result, false, places, 0);
    return storeChecked(result, rescaled(value, places, rounding));
}

int32_t order(const SH_DEC& a, const SH_DEC& b) {
    Aligned quick;
    if (align(a, b, quick)) return (quick.a > quick.b) - (quick.a < quick.b);
    return compare(open(a), open(b));
}

}   // namespace

void DecimalErrorHook(int32_t, int32_t) {}

SH_DEC* AddDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeSum(result, a, b, false);
}
SH_DEC* SubtractDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeSum(result, a, b, true);
}

SH_DEC* MultiplyDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (faultFor(result, a, b) || a->words[4] | b->words[4]) return storeAnyProduct(result, a, b);
    int32_t scale = scaleOf(*a) + scaleOf(*b);
    uint64_t value;
    bool fits = !__builtin_mul_overflow(low64(*a), low64(*b), &value) && value >> 63 == 0 && scale <= result_places;
    if (!fits && !reduce(Limbs<4>({0, low64(*a)}, {0, low64(*b)}), value, scale)) return storeAnyProduct(result, a, b);
    return store(result, (signOf(*a) ^ signOf(*b)) & (value != 0), scale, value);
}

SH_DEC* MultiplyDecimalAndRound(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeProduct(result, a, b, Rounding::half_up);
}
SH_DEC* MultiplyDecimalAndTruncate(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeProduct(result, a, b, Rounding::cut);
}

SH_DEC* DivideDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (faultFor(result, a, b) || a->words[4] | b->words[4] || !low64(*a) || !low64(*b) || low64(*b) >> 63)
        return storeAnyQuotient(result, a, b);
    Magnitude dividend{0, low64(*a)}, divisor{0, low64(*b)};
    int32_t places = dividendPlaces(dividend, scaleOf(*a), divisor, scaleOf(*b));
    int32_t scale = places + scaleOf(*a) - scaleOf(*b);
    if (places <= 0 || places > 19 || scale < 0) return storeAnyQuotient(result, a, b);

    Limbs<4> limbs(dividend, powers_of_ten[places]);
    uint64_t remainder = limbs.divideBy(divisor).low;
    Magnitude quotient = limbs.narrow() + Magnitude{0, 1 - isBelow(remainder, divisor.low - remainder)};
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

    Number rest{dividend.narrow(), std::max(left.scale, right.scale), left.negative};
    if (dividend.compare(divisor) >= 0) {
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
    if (!zero) result->flags &= ~1;
    return result;
}

SH_DEC* ChangeSignDecimal(SH_DEC* result, const SH_DEC* a) {
    if (int32_t code = faultFor(result, a)) return fail(code);
    copy(result, a);
    result->flags ^= 1;
    return result;
}

SH_DEC* ZeroDecimal(SH_DEC* result) {
    return result ? store(result, false, 2, 0) : fail(decimal_null);
}

SH_DEC* MinimumDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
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
    return code ? failed(code) : a->scale;
}

int32_t MagnitudeOfDecimal(const SH_DEC* a) {
    int32_t code = fault(a);
    return code ? failed(code) : leadingPlace(open(*a));
}
