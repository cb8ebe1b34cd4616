// Functions on numbers. Most give a double, whatever the argument's type.
//
// A logarithm or root of a number below zero raises an error, and gives the number back if the script goes on.

#include <cmath>
#include <cstdlib>

#include "engine/run_control.h"
#include "objmgr/errors.h"
#include "objmgr/handlers/call.h"
#include "objmgr/session/session.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/types.h"
#include "platform/clock.h"

using namespace sysfunc;

namespace {

constexpr int32_t error_divide_by_zero = 20501, error_negative = 20505;
constexpr int32_t greatest_factorial = 170, random_limit = 0x7FFF;
constexpr double pi = 3.141592653589793;

int32_t giveComputed(obThis* session, int32_t count, double (*compute)(double value)) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cell();
    if (arguments.anyNull()) return giveReal(session, 0, true);
    return giveReal(session, isNumber(*cell) ? compute(ot_get_double_value(session, cell)) : 0);
}

// `isAllowed` tells whether the function is defined for the value.
int32_t givePositive(obThis* session, int32_t count, bool (*isAllowed)(double value), double (*compute)(double value)) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cell();
    if (arguments.anyNull()) return giveReal(session, 0, true);
    const double value = isNumber(*cell) ? ot_get_double_value(session, cell) : 0;
    if (isAllowed(value)) return giveReal(session, compute(value));
    rt_error(session, error_negative);
    return giveReal(session, value);
}

int32_t giveGreater(obThis* session, int32_t count, bool wantsGreater) {
    Arguments arguments(session, count);
    OB_DATA_NODE *a = arguments.cell(), *b = arguments.cell();
    if (arguments.anyNull()) return giveReal(session, 0, true);
    const uint16_t type = ot_math_type_convert(a->type, b->type);
    if (!isNumber(type)) return giveReal(session, 0);
    double first = ot_get_double_value(session, a), second = ot_get_double_value(session, b);
    if (type == type_real) first = static_cast<float>(first), second = static_cast<float>(second);
    if (type == type_unsignedlong) {
        first = ot_get_ulong_value(session, a);
        second = ot_get_ulong_value(session, b);
    }
    return giveReal(session, (first > second) == wantsGreater ? first : second);
}

// Decimals are rounded as they are, all other numbers as the decimals that they show.
int32_t giveRounded(obThis* session, SH_DEC* (*round)(SH_DEC* result, const SH_DEC* value, int16_t places)) {
    int32_t noValue = 0, noPlaces = 0;
    SH_DEC* value = ot_get_decarg(session, &noValue);
    const int32_t places = ot_get_intarg(session, &noPlaces);
    const bool isNull = noValue || noPlaces || !round(value, value, static_cast<int16_t>(places));
    ot_set_return_dec(session, value, isNull);
    return 1;
}

double remainder(obThis* session, uint16_t type, OB_DATA_NODE* a, OB_DATA_NODE* b, bool& isByZero) {
    switch (type) {
    case type_integer:
    case type_long: {
        const int64_t divisor = ot_get_long_value(session, b);
        isByZero = divisor == 0;
        return isByZero ? 0 : static_cast<double>(ot_get_long_value(session, a) % divisor);
    }
    case type_unsignedinteger:
    case type_unsignedlong: {
        const uint32_t divisor = ot_get_ulong_value(session, b);
        isByZero = divisor == 0;
        return isByZero ? 0 : ot_get_ulong_value(session, a) % divisor;
    }
    case type_real: {
        const float divisor = ot_get_float_value(session, b);
        isByZero = divisor == 0;
        return std::fmod(ot_get_float_value(session, a), divisor);
    }
    case type_double: {
        const double divisor = ot_get_double_value(session, b);
        isByZero = divisor == 0;
        return std::fmod(ot_get_double_value(session, a), divisor);
    }
    default: return 0;
    }
}

int32_t giveDecimalRemainder(obThis* session, OB_DATA_NODE* a, OB_DATA_NODE* b) {
    SH_DEC *first = ot_get_dec_value(session, a), *second = ot_get_dec_value(session, b);
    SH_DEC result;
    ZeroDecimal(&result);
    const bool isNull = TestSignDecimal(second) == 0 || !ModuloDecimal(&result, first, second);
    double value = 0;
    ConvDecToDouble(&value, &result);
    kzstg_fee(session->heap, first);
    kzstg_fee(session->heap, second);
    return giveReal(session, value, isNull);
}

}   // namespace

SYSTEM_FUNCTION(fnAbs) {
    return giveComputed(session, count, std::fabs);
}

SYSTEM_FUNCTION(fnCeiling) {
    return giveComputed(session, count, std::ceil);
}

SYSTEM_FUNCTION(fnSin) {
    return giveComputed(session, count, std::sin);
}

SYSTEM_FUNCTION(fnCos) {
    return giveComputed(session, count, std::cos);
}

SYSTEM_FUNCTION(fnTan) {
    return giveComputed(session, count, std::tan);
}

SYSTEM_FUNCTION(fnArcSin) {
    return giveComputed(session, count, std::asin);
}

SYSTEM_FUNCTION(fnArcCos) {
    return giveComputed(session, count, std::acos);
}

SYSTEM_FUNCTION(fnArcTan) {
    return giveComputed(session, count, std::atan);
}

SYSTEM_FUNCTION(fnExp) {
    return giveComputed(session, count, std::exp);
}

SYSTEM_FUNCTION(fnPi) {
    return giveComputed(session, count, [](double value) { return value * pi; });
}

SYSTEM_FUNCTION(fnLog) {
    return givePositive(
        session, count, [](double value) { return value > 0; }, std::log);
}

SYSTEM_FUNCTION(fnLogTen) {
    return givePositive(
        session, count, [](double value) { return value >= 0; },
        [](double value) { return value == 0 ? 0 : std::log10(value); });
}

SYSTEM_FUNCTION(fnSqrt) {
    return givePositive(
        session, count, [](double value) { return value >= 0; }, std::sqrt);
}

SYSTEM_FUNCTION(fnFact) {
    Arguments arguments(session, count);
    const auto number = static_cast<int16_t>(arguments.shortNumber());
    if (arguments.anyNull() || number > greatest_factorial) return giveReal(session, 0, true);
    long double product = 1;
    for (int32_t factor = 2; factor <= number; ++factor) product *= factor;
    return giveReal(session, static_cast<double>(product));
}

SYSTEM_FUNCTION(fnInt) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cell();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    if (!isNumber(*cell)) return giveInteger(session, 0);
    const double value = std::floor(ot_get_double_value(session, cell));
    return giveInteger(session, std::fabs(value) < 9e18 ? static_cast<int32_t>(static_cast<int64_t>(value)) : 0);
}

SYSTEM_FUNCTION(fnIntHigh) {
    Arguments arguments(session, count);
    const int32_t value = arguments.number();
    return giveInteger(session, arguments.anyNull() ? -1 : value >> 16, arguments.anyNull());
}

SYSTEM_FUNCTION(fnIntLow) {
    Arguments arguments(session, count);
    const int32_t value = arguments.number();
    return giveInteger(session, arguments.anyNull() ? -1 : value, arguments.anyNull());
}

SYSTEM_FUNCTION(fnSign) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cell();
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    const double value = isNumber(*cell) ? ot_get_double_value(session, cell) : 0;
    return giveInteger(session, (value > 0) - (value < 0));
}

SYSTEM_FUNCTION(fnMax) {
    return giveGreater(session, count, true);
}

SYSTEM_FUNCTION(fnMin) {
    return giveGreater(session, count, false);
}

SYSTEM_FUNCTION(fnMod) {
    Arguments arguments(session, count);
    OB_DATA_NODE *a = arguments.cell(), *b = arguments.cell();
    if (arguments.anyNull()) return giveReal(session, 0, true);
    const uint16_t type = ot_math_type_convert(a->type, b->type);
    if (type == type_decimal) return giveDecimalRemainder(session, a, b);
    bool isByZero = false;
    const double result = remainder(session, type, a, b, isByZero);
    giveReal(session, isByZero ? 0 : result, isByZero);
    return isByZero ? rt_error(session, error_divide_by_zero) : 1;
}

SYSTEM_FUNCTION(fnRand) {
    Arguments arguments(session, count);
    OB_DATA_NODE* cell = arguments.cell();
    if (arguments.anyNull()) return giveLong(session, 0, true);
    const double limit = isNumber(*cell) ? std::trunc(ot_get_double_value(session, cell)) : 0;
    if (!(limit > 0)) return giveLong(session, 0);
    return giveLong(session, ot_rand(session, limit > random_limit ? random_limit + 1 : static_cast<int32_t>(limit)));
}

SYSTEM_FUNCTION(fnRandomize) {
    Arguments arguments(session, count);
    const auto seed = static_cast<uint16_t>(arguments.shortNumber());
    if (arguments.anyNull()) return giveInteger(session, 0, true);
    ot_randomize(session, seed ? seed : GetTickCount());
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnRound) {
    return giveRounded(session, RoundDecimal);
}

SYSTEM_FUNCTION(fnTruncate) {
    return giveRounded(session, TruncateDecimal);
}
