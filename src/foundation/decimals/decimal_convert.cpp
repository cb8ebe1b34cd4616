// Decimals from and to the machine's integers and floating-point numbers.
//
// Floating-point steps are done in extended precision, which holds every finished magnitude exactly.

#include <bit>
#include <cmath>
#include <limits>

#include "foundation/decimals/decimal_quick.h"

using namespace decimal;

namespace {

constexpr long double limit = 0x1p63L;

constexpr double power[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11, 1e12,
                            1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22, 1e23, 1e24};
constexpr uint32_t most_exact = 22;   // the last power that a double holds exactly

SH_DEC* storeInteger(SH_DEC* result, int64_t value) {
    if (!result) return fail(decimal_null);
    // The value was widened to 64 bits, so even the smallest int32_t can be negated: -2^31 becomes
    // 2^31.
    return store(result, value < 0, 0, value < 0 ? -value : value);
}

// Leaves 0.00 in the record although null is returned. The callers have tested result for null
// before.
SH_DEC* outOfRange(SH_DEC* result) {
    ZeroDecimal(result);
    return fail(decimal_out_of_range);
}

// Writes the rounded value, or 0 when the target type does not hold it.
template <class Integer>
int32_t toInteger(Integer* out, const SH_DEC* a) {
    if (out) *out = 0;
    if (int32_t code = faultFor(out, a)) return failed(code);
    int64_t value;
    bool changed;
    if (Small quick; roundQuickly(*a, 0, quick)) {
        value = withSign(quick.size, quick.negative);
        // Multiplying back shows whether digits were lost: 2.50 rounded to 3 gives 300 against
        // 250, while 3.00 gives 300 again.
        changed = quick.size * powers_of_ten[scaleOf(*a)].low != low64(*a);
    } else {
        Limbs<3> rounded(open(*a).magnitude);
        changed = rounded.drop(a->scale, Rounding::half_up);
        // No target type is wider than 32 bits, so a longer value can be refused before it gets
        // its sign.
        if (rounded.bits() > 32) return failed(decimal_out_of_range);
        value = withSign(rounded.narrow().low, signOf(*a));
    }
    if (value < std::numeric_limits<Integer>::min() || value > std::numeric_limits<Integer>::max())
        return failed(decimal_out_of_range);
    *out = static_cast<Integer>(value);
    // Lost places are only a warning: the rounded value is written and 0 returned.
    if (changed) warn(decimal_digits_lost);
    return 0;
}

}   // namespace

SH_DEC* ConvLongToDecimal(SH_DEC* result, int32_t value) {
    return storeInteger(result, value);
}
SH_DEC* ConvIntToDecimal(SH_DEC* result, int16_t value) {
    return storeInteger(result, value);
}
SH_DEC* ConvUnsToDecimal(SH_DEC* result, uint16_t value) {
    return storeInteger(result, value);
}
SH_DEC* ConvUnsLongToDecimal(SH_DEC* result, uint32_t value) {
    return storeInteger(result, value);
}

int32_t ConvDecToInt(int16_t* out, const SH_DEC* a) {
    return toInteger(out, a);
}
int32_t ConvDecToLong(int32_t* out, const SH_DEC* a) {
    return toInteger(out, a);
}
int32_t ConvDecToUns(uint16_t* out, const SH_DEC* a) {
    return toInteger(out, a);
}
int32_t ConvDecToUnsLong(uint32_t* out, const SH_DEC* a) {
    return toInteger(out, a);
}

// Takes as many places as fit, so the last ones show how the double differs from the decimal that was meant.
SH_DEC* ConvDoubleToDecimal(SH_DEC* result, const double* value) {
    if (!result || !value) return fail(decimal_null);
    if (*value == 0) return ZeroDecimal(result);
    long double size = std::fabs(*value);
    // The negated comparison lets NaN fail too. Below 5 * 10^-19, half of the eighteenth place,
    // the value would round to zero.
    if (!(size < limit) || size < 5e-19) return outOfRange(result);
    // As many as the size leaves room for, which its exponent tells but for one.
    constexpr int32_t log_of_two = 1233;   // by 4096
    const long double room = limit / size;
    const int32_t exponent = static_cast<int32_t>(std::bit_cast<uint64_t>(*value) >> 52 & 0x7FF) - 1023;
    // 1233 / 4096 is close to the decimal logarithm of 2. The loops below correct the estimate: 8
    // has the exponent 3, so 59 * 1233 >> 12 gives 17, and room, about 1.15 * 10^18, lifts it to
    // 18.
    int32_t scale = std::clamp((62 - exponent) * log_of_two >> 12, 0, result_places);
    while (scale < result_places && room >= power[scale + 1]) ++scale;
    while (scale > 0 && room < power[scale]) --scale;
    return store(result, *value < 0, scale, static_cast<uint64_t>(size * power[scale] + 0.5L));
}

SH_DEC* ConvDoubleToDecimalRound(SH_DEC* result, double value, int16_t places) {
    if (!result) return fail(decimal_null);
    if (places < 0 || places > result_places) return fail(decimal_bad_places);
    if (value == 0) return ZeroDecimal(result);
    long double size = std::fabs(value) * static_cast<long double>(power[places]);
    // A value that would round to zero is a failure here, not a warning: 0.004 with 2 places
    // becomes 0.4, which is under the half.
    if (!(size < limit) || size < 0.5L) return outOfRange(result);
    return store(result, value < 0, places, static_cast<uint64_t>(size + 0.5L));
}

SH_DEC* ConvFloatToDecimal(SH_DEC* result, const float* value) {
    double wide = value ? *value : 0;
    // A null is passed on so that it is reported there. The detour costs no digits, since a double
    // holds each float exactly.
    return ConvDoubleToDecimal(result, value ? &wide : nullptr);
}

long double ConvDecToDoubleValue(const SH_DEC* a) {
    if (int32_t code = fault(a)) {
        // The return value has no room for a code, so only the hook hears of the fault and the
        // caller gets 0.
        warn(code);
        return 0;
    }
    Number value = open(*a);
    long double size = static_cast<long double>(value.magnitude.low) + 0x1p64L * value.magnitude.high;
    int32_t scale = value.scale;
    // The table ends at 10^24, yet a scale may reach 28, so 25 places are taken off first: 27
    // leaves 2.
    if (scale > 24) {
        size *= 1e-25;
        scale -= 25;
    }
    size /= power[scale];
    return value.sign() < 0 ? -size : size;
}

double* ConvDecToDouble(double* out, const SH_DEC* a) {
    if (!out) return fail(decimal_null);
    // Where a double holds both exactly, the quotient is the nearest one.
    if (a && !a->words[4] && !(low64(*a) >> 53) && static_cast<uint32_t>(scaleOf(*a)) <= most_exact) {
        // One division means one rounding. A null or a bad scale doesn't get here but goes on to
        // ConvDecToDoubleValue, which reports it.
        const double size = static_cast<double>(low64(*a)) / power[scaleOf(*a)];
        *out = signOf(*a) && size != 0 ? -size : size;
        return out;
    }
    *out = static_cast<double>(ConvDecToDoubleValue(a));
    return out;
}

// The value is rounded to a double and then to a float. A faulty operand writes 0 and still
// returns out; only a null out gives null.
float* ConvDecToFloat(float* out, const SH_DEC* a) {
    if (!out) return fail(decimal_null);
    *out = static_cast<float>(static_cast<double>(ConvDecToDoubleValue(a)));
    return out;
}
