// System functions that the interpreter knows by name. What they do is told in `sysfunc/`.
//
// Those of the two lists work on their arguments alone: they run no script and look at nothing else of the interpreter's. So
// they are called with less ado than others (simple_functions.h), and the loop does the usual case of many of them itself
// (engine/loop/function_calls.h).

#pragma once

#include "foundation/export.h"

#include <algorithm>
#include <cstdint>
#include <string_view>

struct obThis;

// The first list keeps, frees and changes none of its arguments.
// clang-format off
#define FUNCTIONS_ONLY_READ(X) \
    X(fnAsc) X(fnClassName) X(fnDate) X(fnDateTime) X(fnDay) X(fnDayName) X(fnDayNumber) X(fnDaysAfter) X(fnDec) \
    X(fnDouble) X(fnFill) X(fnHour) X(fnInteger) X(fnLastPos) X(fnLeft) X(fnLeftTrim) X(fnLen) X(fnLong) X(fnLower) \
    X(fnMatch) X(fnMid) X(fnMinute) X(fnMonth) X(fnPos) X(fnReal) X(fnRelativeDate) X(fnRelativeTime) X(fnReplace) \
    X(fnRight) X(fnRightTrim) X(fnSecond) X(fnSecondsAfter) X(fnString) X(fnTime) X(fnTrim) X(fnUpper) X(fnWordCap) \
    X(fnYear)
#define FUNCTIONS_MAY_KEEP(X) \
    X(fnAbs) X(fnArcCos) X(fnArcSin) X(fnArcTan) X(fnCeiling) X(fnChar) X(fnCos) X(fnExp) X(fnFact) X(fnFillC) \
    X(fnFillW) X(fnInt) X(fnIntHigh) X(fnIntLow) X(fnLeftC) X(fnLeftTrimW) X(fnLeftW) X(fnLenW) X(fnLog) X(fnLogTen) \
    X(fnLong2) X(fnMatchW) X(fnMax) X(fnMidC) X(fnMidW) X(fnMin) X(fnMod) X(fnNow) X(fnPi) X(fnPosW) X(fnRand) \
    X(fnRandomize) X(fnReplaceW) X(fnRightC) X(fnRightTrimW) X(fnRightW) X(fnRound) X(fnSign) X(fnSin) X(fnSpace) \
    X(fnSqrt) X(fnTan) X(fnToday) X(fnTrimW) X(fnTruncate)
// clang-format on

// Whether a function is in one of the lists, by the name that its declaration gives it.
inline bool worksAlone(std::string_view function) {
#define NAME(name) #name,
    static constexpr std::string_view names[] = {FUNCTIONS_ONLY_READ(NAME) FUNCTIONS_MAY_KEEP(NAME)};
#undef NAME
    return std::ranges::find(names, function) != std::end(names);
}

#define DECLARE(name) KZ_API int32_t name(obThis* session, int32_t argumentCount);
FUNCTIONS_ONLY_READ(DECLARE)
FUNCTIONS_MAY_KEEP(DECLARE)
DECLARE(fnObjClassName)

// Those that expressions of presentations call as well.
DECLARE(fnIsDate)
DECLARE(fnIsNumber)
DECLARE(fnIsTime)
DECLARE(fnReverse)
DECLARE(fnRgb)
#undef DECLARE
