// The exported arithmetic of decimals.
//
// Most values are below 2^63 with few places, and so are their results: these take the quick road, in plain
// 64-bit integers. Whatever does not fit goes the general road (decimal_number.h), which gives the same
// records for all operands. A quick road only answers where the general one would neither round nor drop.

#include "foundation/decimal.h"

#include <algorithm>

#include "foundation/decimal_number.h"

using namespace decimal;

namespace {

constexpr int64_t powerOfTen(int32_t places) { return static_cast<int64_t>(powers_of_ten[places].low); }

constexpr auto raisable = [] {   // what can be raised by so many places and stay below 2^63
    std::array<int64_t, result_places + 1> limits{};
    for (int32_t i = 0; i <= result_places; ++i) limits[i] = INT64_MAX / powerOfTen(i);
    return limits;
}();

bool isSmall(const SH_DEC& a) { return a.words[4] == 0 && a.words[3] < 0x8000; }

// Two operands as integers of one scale.
struct Aligned {
    int64_t a, b;
    int32_t scale;
};

bool raise(int64_t& value, int32_t places) {
    if (places > result_places || value > raisable[places]) return false;
    value *= powerOfTen(places);
    return true;
}

bool align(const SH_DEC& a, const SH_DEC& b, Aligned& out) {
    if (!isSmall(a) || !isSmall(b)) return false;
    out = {static_cast<int64_t>(low64(a)), static_cast<int64_t>(low64(b)), std::max(a.scale, b.scale)};
    if (a.scale < b.scale && !raise(out.a, b.scale - a.scale)) return false;
    if (b.scale < a.scale && !raise(out.b, a.scale - b.scale)) return false;
    if (a.flags & 1) out.a = -out.a;
    if (b.flags & 1) out.b = -out.b;
    return true;
}

SH_DEC* storeSum(SH_DEC* result, const SH_DEC* a, const SH_DEC* b, bool subtract) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    if (Aligned quick; align(*a, *b, quick) && quick.scale <= result_places) {
        int64_t total;
        bool overflow = __builtin_add_overflow(quick.a, subtract ? -quick.b : quick.b, &total);
        bool negative = total ? total < 0 : a->flags & 1;
        if (!overflow && total != INT64_MIN) return store(result, negative, quick.scale, negative ? -total : total);
    }
    Number second = open(*b);
    second.negative ^= subtract;
    auto general = sum(open(*a), second);
    if (!general || !normalise(*general)) return fail(decimal_overflow);
    return store(result, *general);
}

// A finished result, or what became of it: too large, or zero though it is not.
SH_DEC* storeChecked(SH_DEC* result, const std::optional<Number>& value) {
    if (!value || !isFinished(value->magnitude)) return fail(decimal_overflow);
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
    return storeChecked(result, value ? rescaled(*value, scale, rounding) : value);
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
    Number value = open(*a);
    if (!value.sign()) return store(result, false, places, 0);
    return storeChecked(result, rescaled(value, places, rounding));
}

int32_t order(const SH_DEC& a, const SH_DEC& b) {
    Aligned quick;
    if (align(a, b, quick)) return (quick.a > quick.b) - (quick.a < quick.b);
    return compare(open(a), open(b));
}

SH_DEC* copy(SH_DEC* result, const SH_DEC* a) {
    *result = *a;
    return result;
}

}  // namespace

void DecimalErrorHook(int32_t, int32_t) {}

SH_DEC* AddDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) { return storeSum(result, a, b, false); }
SH_DEC* SubtractDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) { return storeSum(result, a, b, true); }

SH_DEC* MultiplyDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    int32_t scale = a->scale + b->scale;
    bool negative = (a->flags ^ b->flags) & 1;
    if (isSmall(*a) && isSmall(*b) && scale <= result_places) {
        int64_t quick;
        if (!__builtin_mul_overflow(static_cast<int64_t>(low64(*a)), static_cast<int64_t>(low64(*b)), &quick))
            return store(result, negative && quick, scale, quick);
    }
    Number left = open(*a), right = open(*b);
    if (!left.sign() || !right.sign()) return store(result, false, std::min(scale, result_places), 0);
    auto value = product(left, right);
    if (!value || !normalise(*value)) return fail(decimal_overflow);
    if (value->magnitude.isZero()) warn(decimal_underflow);
    return store(result, *value);
}

SH_DEC* MultiplyDecimalAndRound(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeProduct(result, a, b, Rounding::half_up);
}
SH_DEC* MultiplyDecimalAndTruncate(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    return storeProduct(result, a, b, Rounding::cut);
}

SH_DEC* DivideDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b) {
    if (int32_t code = faultFor(result, a, b)) return fail(code);
    Number left = open(*a), right = open(*b);
    if (!right.sign()) return fail(decimal_division_by_zero);
    if (!left.sign()) return copy(result, a);
    auto value = quotient(left, right);
    if (!value) return fail(decimal_overflow);
    if (value->magnitude.isZero()) return fail(decimal_underflow);
    return store(result, *value);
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
    if (left.scale < right.scale) dividend.raise(right.scale - left.scale);
    else divisor.raise(left.scale - right.scale);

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

SH_DEC* ZeroDecimal(SH_DEC* result) { return result ? store(result, false, 2, 0) : fail(decimal_null); }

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
