// Numbers that tell most values apart, so that sorting rarely looks at the values themselves.
//
// The rank of a smaller value is never larger, but different values may have the same one. A text's rank are its first eight letters and
// digits in lower case, up to any other character. Where one text has such a character and the other one a letter, the rank doesn't tell:
// accents, hyphens and the end of a text have their own places in the order.

#pragma once

#include <bit>
#include <cstdint>

#include "conversion.h"

namespace presentation {

inline uint64_t rankOfText(std::string_view text) {
    uint64_t rank = 0;
    for (size_t i = 0; i < 8; ++i) {
        const char c = i < text.size() ? text[i] : '\0';
        const auto lower = static_cast<uint8_t>(c | 0x20);
        const bool isDigit = c >= '0' && c <= '9';
        if (!isDigit && !(lower >= 'a' && lower <= 'z')) return i ? rank << (8 * (8 - i)) : 0;
        rank = rank << 8 | (isDigit ? static_cast<uint8_t>(c) : lower);
    }
    return rank;
}

// A text may leave out what all others begin with, too.
inline uint64_t rankOf(const Value& value, size_t leftOut = 0) {
    constexpr uint64_t sign = uint64_t{1} << 63;
    if (value.isNull) return 0;
    switch (value.type) {
    case Type::text: return rankOfText(value.text().substr(leftOut));
    case Type::blob: return 1;   // all alike
    case Type::whole:
    case Type::truth: return static_cast<uint64_t>(value.whole) ^ sign;
    case Type::decimal:
    case Type::real: {
        const double real =
            value.type == Type::real ? value.real : static_cast<double>(ConvDecToDoubleValue(&value.decimal));
        const auto bits = std::bit_cast<uint64_t>(real + 0.0);   // one zero
        return bits & sign ? ~bits : bits | sign;
    }
    case Type::date:
    case Type::time:
    case Type::datetime: {
        const SH_TIME& time = value.time;
        const auto day = static_cast<uint64_t>((time.year - no_date) * 12 + time.month) * 32 + time.day;
        const uint64_t second = time.hour == no_time ? 0 : (time.hour * 60u + time.minute) * 60u + time.second;
        return (day << 17 | second) << 20 | static_cast<uint32_t>(time.microseconds);
    }
    }
    return 0;
}

// Negative, positive, or 0 when the values have to be compared.
inline int32_t orderOfRanks(uint64_t a, uint64_t b, bool areTexts) {
    if (a == b) return 0;
    if (areTexts) {
        const int shift = 56 - std::countl_zero(a ^ b) / 8 * 8;   // of the first byte that differs
        if (!(a >> shift & 0xFF) || !(b >> shift & 0xFF)) return 0;
    }
    return a < b ? -1 : 1;
}

}   // namespace presentation
