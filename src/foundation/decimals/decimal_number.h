// The general path of decimal arithmetic: records opened into numbers, and the steps that operations share.
//
// Numbers in between may use 79 bits and 23 places, more than a finished result has; `normalise` brings them
// to 63 bits and 18 places. Each of these stages rounds for itself, which shows in the last digit of results, so
// their order and limits are fixed. An empty result means overflow; no step fails in another way.

#pragma once

#include <cstddef>
#include <optional>

#include "foundation/decimals/decimal.h"
#include "foundation/decimals/decimal_wide.h"

namespace decimal {

inline constexpr int32_t most_places = 28, result_places = 18, working_places = 23;

struct Number {
    Magnitude magnitude;
    int32_t scale = 0;
    bool negative = false;

    int32_t sign() const { return magnitude.isZero() ? 0 : negative ? -1 : 1; }
};

// The routine that hears of errors and warnings: `DecimalErrorHook`, unless a test listens.
extern void (*errorHook)(int32_t code, int32_t unused);

inline void warn(int32_t code) {
    errorHook(code, 0);
}
inline int32_t failed(int32_t code) {
    warn(code);
    return code;
}
inline std::nullptr_t fail(int32_t code) {
    warn(code);
    return nullptr;
}

// Records are read by whole words: flags and scale together, then the magnitude.
inline int32_t head(const SH_DEC& a) {
    int32_t value;
    __builtin_memcpy(&value, &a, sizeof value);
    return value;
}
inline uint32_t signOf(const SH_DEC& a) {
    return head(a) & 1;
}
inline int32_t scaleOf(const SH_DEC& a) {
    return head(a) >> 16;
}
inline uint64_t low64(const SH_DEC& a) {
    uint64_t value;
    __builtin_memcpy(&value, a.words, sizeof value);
    return value;
}

// 0, or what is wrong with a record that was handed in.
inline int32_t fault(const SH_DEC* a) {
    if (!a) return decimal_null;
    return static_cast<uint32_t>(scaleOf(*a)) <= most_places ? 0 : decimal_bad_scale;
}
inline int32_t fault(const SH_DEC* a, const SH_DEC* b) {
    int32_t code = fault(a);
    return code ? code : fault(b);
}
int32_t faultFor(const void* result, const auto*... operands) {
    return result ? fault(operands...) : decimal_null;
}

inline SH_DEC* store(SH_DEC* result, bool negative, int32_t scale, uint64_t low, uint16_t high = 0) {
    // In one piece, since the next operation reads it as one: a processor waits when it reads what came as two writes.
    const uint32_t flagsAndScale = static_cast<uint32_t>(negative) | static_cast<uint32_t>(scale) << 16;
    __builtin_memcpy(result, &flagsAndScale, sizeof flagsAndScale);
    __builtin_memcpy(result->words, &low, sizeof low);
    const uint32_t rest = high;   // the last word of the record is unused
    __builtin_memcpy(&result->words[4], &rest, sizeof rest);
    return result;
}

inline Number open(const SH_DEC& a) {
    return {{a.words[4], low64(a)}, scaleOf(a), signOf(a) != 0};
}
inline SH_DEC* store(SH_DEC* result, const Number& a) {
    return store(result, a.negative, a.scale, a.magnitude.low, static_cast<uint16_t>(a.magnitude.high));
}

inline bool isFinished(Magnitude a) {
    return a.high == 0 && a.low >> 63 == 0;
}

// By how many places a dividend is raised: the quotient gets 58 to 67 bits, unless it has 18 places before.
inline int32_t dividendPlaces(Magnitude a, int32_t aScale, Magnitude b, int32_t bScale) {
    int32_t most = bScale - aScale + result_places;
    return most <= 0 ? 0 : std::min(most, 3 * (bitsIn(b) - bitsIn(a) + 62) / 10 + 1);
}

bool normalise(Number& a);   // false when it cannot be
std::optional<Number> rescaled(Number a, int32_t scale, Rounding rounding);
std::optional<Number> sum(Number a, Number b);
std::optional<Number> product(const Number& a, const Number& b);
std::optional<Number> quotient(const Number& a, const Number& b);   // as many places as fit, at most 18
std::optional<Number> quotient(const Number& a, const Number& b, int32_t scale, Rounding rounding);
int32_t compare(const Number& a, const Number& b);   // -1, 0, 1
int32_t leadingPlace(const Number& a);               // 3 for 123.45, -2 for 0.001

}   // namespace decimal
