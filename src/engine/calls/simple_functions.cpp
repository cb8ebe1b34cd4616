// The system functions that work on their arguments alone, by how they treat these (simple_functions.h).

#include "engine/calls/simple_functions.h"

#include <algorithm>
#include <span>

// clang-format off
#define ONLY_READ(X) \
    X(fnAsc) X(fnClassName) X(fnDate) X(fnDateTime) X(fnDay) X(fnDayName) X(fnDayNumber) X(fnDaysAfter) X(fnDec) \
    X(fnDouble) X(fnFill) X(fnHour) X(fnInteger) X(fnLastPos) X(fnLeft) X(fnLeftTrim) X(fnLen) X(fnLong) X(fnLower) \
    X(fnMatch) X(fnMid) X(fnMinute) X(fnMonth) X(fnPos) X(fnReal) X(fnRelativeDate) X(fnRelativeTime) X(fnReplace) \
    X(fnRight) X(fnRightTrim) X(fnSecond) X(fnSecondsAfter) X(fnString) X(fnTime) X(fnTrim) X(fnUpper) X(fnWordCap) \
    X(fnYear)
#define MAY_KEEP(X) \
    X(fnAbs) X(fnArcCos) X(fnArcSin) X(fnArcTan) X(fnCeiling) X(fnChar) X(fnCos) X(fnExp) X(fnFact) X(fnFillC) \
    X(fnFillW) X(fnInt) X(fnIntHigh) X(fnIntLow) X(fnLeftC) X(fnLeftTrimW) X(fnLeftW) X(fnLenW) X(fnLog) X(fnLogTen) \
    X(fnLong2) X(fnMatchW) X(fnMax) X(fnMidC) X(fnMidW) X(fnMin) X(fnMod) X(fnNow) X(fnPi) X(fnPosW) X(fnRand) \
    X(fnRandomize) X(fnReplaceW) X(fnRightC) X(fnRightTrimW) X(fnRightW) X(fnRound) X(fnSign) X(fnSin) X(fnSpace) \
    X(fnSqrt) X(fnTan) X(fnToday) X(fnTrimW) X(fnTruncate)
// clang-format on

#define X(name) KZ_API int32_t name(obThis* session, int32_t argumentCount);
ONLY_READ(X)
MAY_KEEP(X)
#undef X

namespace {

#define X(name) name,
constexpr OB_NATIVE_FUNC only_read[] = {ONLY_READ(X)};
constexpr OB_NATIVE_FUNC may_keep[] = {MAY_KEEP(X)};
#undef X

bool isIn(std::span<const OB_NATIVE_FUNC> functions, OB_NATIVE_FUNC function) {
    return std::ranges::find(functions, function) != functions.end();
}

}   // namespace

bool simple_functions::onlyReads(OB_NATIVE_FUNC function) {
    return isIn(only_read, function);
}

bool simple_functions::isAlone(OB_NATIVE_FUNC function) {
    return onlyReads(function) || isIn(may_keep, function);
}

bool simple_functions::isRound(OB_NATIVE_FUNC function) {
    return function == fnRound;
}

bool simple_functions::isTruncate(OB_NATIVE_FUNC function) {
    return function == fnTruncate;
}
