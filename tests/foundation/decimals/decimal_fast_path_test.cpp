// Decimal arithmetic beside a reference that works with written digits, as at school.
//
// The library computes in machine words and takes shortcuts for common values; the reference takes none. Both must
// agree on every record and every error, for operands of all sizes and scales, most of all near the limits.

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <random>
#include <string>

#include "foundation/decimals/decimal.h"
#include "foundation/decimals/decimal_number.h"

namespace {

// A whole number: its digits without leading zeros, so that zero has none.
struct Whole {
    std::string digits;

    // All zeros, or no text at all, leave an empty string. The other operations rely on this,
    // since equal numbers must have equal digits; "007" becomes "7".
    Whole(std::string text = "") : digits(text.erase(0, std::min(text.find_first_not_of('0'), text.size()))) {}
    bool operator==(const Whole&) const = default;
    // Without leading zeros the longer number is the larger, and at equal length the order of the
    // texts is that of the numbers.
    bool operator<(const Whole& other) const {
        return digits.size() != other.digits.size() ? digits.size() < other.digits.size() : digits < other.digits;
    }
    bool operator>=(const Whole& other) const { return !(*this < other); }

    // Places count from the right, 0 being the units. Beyond the first digit there are zeros, so
    // numbers of unequal length can be added.
    int at(size_t place) const { return place < digits.size() ? digits[digits.size() - 1 - place] - '0' : 0; }
    Whole raised(int places) const { return digits + std::string(places, '0'); }
    // Cutting more digits than there are gives zero: 2 less 5 wraps as a size but turns into -3 as
    // an int, and the maximum makes it 0.
    Whole cut(int places) const { return digits.substr(0, std::max<int>(digits.size() - places, 0)); }
    // Looks only at the highest digit dropped, half going up: 1250 without two places is 13.
    Whole rounded(int places) const {
        return places > 0 && at(places - 1) >= 5 ? cut(places) + Whole("1") : cut(places);
    }

    Whole operator+(const Whole& other) const {
        std::string sum;
        int carry = 0;
        // One place more than the longer number, for a last carry. If there is none, the
        // constructor removes the zero.
        for (size_t i = 0; i < std::max(digits.size(), other.digits.size()) + 1; ++i) {
            carry += at(i) + other.at(i);
            sum += static_cast<char>('0' + carry % 10);
            carry /= 10;
        }
        return {{sum.rbegin(), sum.rend()}};
    }
    // Needs other to be no larger than this number, as a borrow left at the end is lost. Digits
    // come out from the right and are turned at the end: 12 - 5 gives "70", then "07", then "7".
    Whole operator-(const Whole& other) const {
        std::string difference;
        int borrow = 0;
        for (size_t i = 0; i < digits.size(); ++i) {
            int digit = at(i) - other.at(i) - borrow;
            borrow = digit < 0;
            difference += static_cast<char>('0' + digit + 10 * borrow);
        }
        return {{difference.rbegin(), difference.rend()}};
    }
    Whole operator*(const Whole& other) const {
        Whole product;
        for (char digit : other.digits) {
            // What has been gathered so far moves one place up, then the next digit adds its
            // multiple: times 23 is twice, then twenty times, then three times more.
            product = product.raised(1);
            for (int i = digit - '0'; i > 0; --i) product = product + *this;
        }
        return product;
    }
    // Long division. The divisor must not be zero, or the inner loop would not end. Each digit is
    // taken down to the remainder, which stays below the divisor: 17 over 5 gives 0, then 3, with
    // 2 left.
    Whole over(const Whole& divisor, Whole& remainder) const {
        std::string quotient;
        remainder = {};
        for (char digit : digits) {
            remainder = Whole(remainder.digits + digit);
            char count = '0';
            for (; remainder >= divisor; ++count) remainder = remainder - divisor;
            quotient += count;
        }
        return quotient;
    }
};

Whole twoTo(int exponent) {
    Whole power("1");
    for (int i = 0; i < exponent; ++i) power = power + power;
    return power;
}

const Whole limit63 = twoTo(63), limit79 = twoTo(79), limit80 = twoTo(80);

// The value is the magnitude divided by ten to the power of the scale, so 1.25 is 125 with scale
// 2.
struct Value {
    Whole magnitude;
    int scale;
    bool negative;
    int code = 0;   // an error when the result is nothing, else a warning
    bool nothing = false;
};

Value failure(int code) {
    return {{}, 0, false, code, true};
}

// Drops places in steps of four, then up to three, until the value is below half a unit.
void reduce(Value& value, const Whole& unit) {
    Whole& rest = value.magnitude;
    bool half = false;
    // Only the highest of each four dropped digits is remembered, and nothing is rounded yet, so
    // the value is rounded once at the end. With a unit of 10, 46000 is cut to 4, half is set by
    // the 6, and the result is 5.
    for (; rest >= unit * Whole("500"); value.scale -= 4) {
        half = rest.at(3) >= 5;
        rest = rest.cut(4);
    }
    // One to three more places bring the value below half the unit. Their own highest digit then
    // decides the rounding, and half no longer matters.
    int places = rest >= unit * Whole("50") ? 3 : rest >= unit * Whole("5") ? 2 : rest + rest >= unit ? 1 : 0;
    if (places > 0)
        rest = rest.rounded(places);
    else if (half)
        rest = rest + Whole("1");
    // The scale may fall below 0 here. Callers take that as overflow, since digits before the
    // point were dropped.
    value.scale -= places;
}

void limitScale(Value& value, int most) {
    if (value.scale <= most) return;
    value.magnitude = value.magnitude.rounded(value.scale - most);
    value.scale = most;
}

Value normalised(Value value) {
    // The places are limited first. What is still too large then gives up further places until it
    // lies below about 2^63.
    limitScale(value, 18);
    reduce(value, twoTo(64));
    return value.scale < 0 ? failure(decimal_overflow) : value;
}

Value added(Value a, Value b) {
    // These refer to a and b themselves, which are copies, so rescaling through them changes the
    // operands used below.
    Value& coarse = a.scale < b.scale ? a : b;
    Value& fine = a.scale < b.scale ? b : a;
    // The coarser number gains places as long as it stays below 2^79. If that is not enough, the
    // finer one is rounded to meet it, so both have the same scale afterwards.
    for (; coarse.scale < fine.scale && coarse.magnitude.raised(1) < limit79; ++coarse.scale)
        coarse.magnitude = coarse.magnitude.raised(1);
    limitScale(fine, coarse.scale);
    if (a.negative != b.negative) {
        // The larger magnitude gives the sign. When they are equal it is that of a, so -5 + 5 is a
        // zero marked as negative.
        bool first = a.magnitude >= b.magnitude;
        Whole difference = first ? a.magnitude - b.magnitude : b.magnitude - a.magnitude;
        return normalised({difference, a.scale, first ? a.negative : b.negative});
    }
    // A sum of 2^80 or more costs both numbers one place before they are added. Whole numbers have
    // none to give.
    if (a.magnitude + b.magnitude >= limit80) {
        if (a.scale == 0) return failure(decimal_overflow);
        limitScale(a, a.scale - 1);
        limitScale(b, b.scale - 1);
    }
    return normalised({a.magnitude + b.magnitude, a.scale, a.negative});
}

Value multiplied(const Value& a, const Value& b) {
    if (a.magnitude == Whole() || b.magnitude == Whole()) return {{}, std::min(a.scale + b.scale, 18), false};
    Value product{a.magnitude * b.magnitude, a.scale + b.scale, a.negative != b.negative};
    // The order of these roundings decides the last digit. If 499995 are the places 19 to 24,
    // rounding to 23 makes them 50000, which then rounds up at 18; rounding once would go down.
    reduce(product, limit80);
    if (product.scale < 0) return failure(decimal_overflow);
    limitScale(product, 23);
    product = normalised(product);
    // The zero is still returned as a result, and the code is only a warning.
    if (!product.nothing && product.magnitude == Whole()) product.code = decimal_underflow;
    return product;
}

// Gives 2 for 5, 0 for 1 and -1 for zero.
int highestBit(const Whole& value) {
    int bit = -1;
    for (Whole power("1"); value >= power; power = power + power) ++bit;
    return bit;
}

Value divided(const Value& a, const Value& b) {
    if (b.magnitude == Whole()) return failure(decimal_division_by_zero);
    if (a.magnitude == Whole()) return a;
    auto scaled = [&](int places) { return places < 0 ? a.magnitude.rounded(-places) : a.magnitude.raised(places); };
    // With cap places the quotient would have a scale of exactly 18. If it is not positive, no
    // places are added.
    int cap = b.scale - a.scale + 18, places = 0;
    if (cap > 0) {
        // Estimates how many digits bring the quotient near 2^62, with 3/10 for the logarithm of
        // 2. For 1 / 3 this is 3 * 63 / 10 = 18, which equals cap. It may be negative, and then
        // scaled() rounds the dividend.
        places = std::min(3 * (highestBit(b.magnitude) - highestBit(a.magnitude) + 62) / 10, cap);
        // The estimate can be one short, so another place is added if the quotient stays below
        // 2^79.
        if (places < cap && scaled(places + 1) < b.magnitude * limit79) ++places;
    }
    Whole remainder, quotient = scaled(places).over(b.magnitude, remainder);
    // A remainder of at least half the divisor rounds up: 2 / 3 ends in 7.
    if (remainder + remainder >= b.magnitude) quotient = quotient + Whole("1");
    Value result{quotient, places + a.scale - b.scale, a.negative != b.negative};
    if (result.scale < 0) return failure(decimal_overflow);
    limitScale(result, 18);
    // A quotient that vanishes gives no result at all, unlike a product.
    return result.magnitude == Whole() ? failure(decimal_underflow) : result;
}

Value dividedAndRounded(const Value& a, const Value& b) {
    int scale = std::max(a.scale, b.scale);
    if (scale > 18) return failure(decimal_bad_places);
    if (b.magnitude == Whole()) return failure(decimal_division_by_zero);
    if (a.magnitude == Whole()) return {{}, scale, false};
    // The result has the places of the finer operand. The shift is not negative, as scale is at
    // least that of a: 1.00 / 3 becomes 100 over 3, hence 0.33.
    Whole remainder, quotient = a.magnitude.raised(scale + b.scale - a.scale).over(b.magnitude, remainder);
    if (remainder + remainder >= b.magnitude) quotient = quotient + Whole("1");
    if (quotient >= limit63) return failure(decimal_overflow);
    return {quotient, scale, a.negative != b.negative, quotient == Whole() ? decimal_underflow : 0};
}

Value roundedTo(const Value& a, int places) {
    if (places > 18) return failure(decimal_bad_places);
    if (a.magnitude == Whole()) return {{}, places, false};
    // The magnitude is rounded without its sign, so halves go away from zero: -2.5 becomes -3.
    Whole result = places < a.scale ? a.magnitude.rounded(a.scale - places) : a.magnitude.raised(places - a.scale);
    if (result >= limit63) return failure(decimal_overflow);
    return {result, places, a.negative, result == Whole() ? decimal_underflow : 0};
}

Value remainderOf(const Value& a, const Value& b) {
    if (b.magnitude == Whole()) return failure(decimal_division_by_zero);
    int scale = std::max(a.scale, b.scale);
    Whole remainder;
    // On a common scale the remainder is that of whole numbers: 7.5 modulo 2 is 75 over 20, which
    // leaves 15, that is 1.5. The sign is that of a, whatever b has.
    Whole quotient = a.magnitude.raised(scale - a.scale).over(b.magnitude.raised(scale - b.scale), remainder);
    // With so large a quotient the answer is a plain zero without an error.
    if (quotient >= limit63) return {{}, a.scale, false};
    return normalised({remainder, scale, a.negative});
}

Value order(const Value& a, const Value& b) {
    int scale = std::max(a.scale, b.scale);
    Whole left = a.magnitude.raised(scale - a.scale), right = b.magnitude.raised(scale - b.scale);
    // Equal values return a with its own scale, so 1.0 and 1.00 give the first. Zeros are equal
    // whatever their signs.
    if (left == right && (a.negative == b.negative || left == Whole())) return a;
    // Of two negative numbers the one with the larger magnitude is less.
    bool less = a.negative != b.negative ? a.negative : (left < right) != a.negative;
    return less ? a : b;
}

// ---- the two beside each other

SH_DEC toRecord(const Value& value) {
    SH_DEC record{value.negative, static_cast<int16_t>(value.scale), {}, 0};
    Whole rest = value.magnitude;
    for (uint16_t& word : record.words) {
        Whole remainder;
        rest = rest.over(Whole("65536"), remainder);
        // The words are filled from the lowest up. The "0" in front is needed because zero has no
        // digits, and stoi throws on an empty text.
        word = static_cast<uint16_t>(std::stoi("0" + remainder.digits));
    }
    return record;
}

// Scale and sign are written out as well, so that zeros which differ only in these do not pass as
// equal.
std::string show(const SH_DEC& record, int code) {
    char text[32];
    ConvDecimalToAscii(text, &record);
    return std::string(text) + " scale " + std::to_string(record.scale) + " sign " + std::to_string(record.flags) +
           " " + std::to_string(code);
}

class Operands {
public:
    Value next() {
        int kind = pick(12);
        // Short numbers, long ones, those around the limits, and those just below a half. The
        // longest have 24 digits, which is still below 2^80.
        Whole magnitude = kind < 5    ? written(pick(10))
                          : kind < 8  ? written(pick(24))
                          : kind < 11 ? nearLimit()
                                      : nearHalf();
        // The braces are evaluated from left to right, which fixes the order of the draws. Scales
        // reach 28, beyond the 18 allowed for results, so that the refusals are tested too.
        return {magnitude, kind == 0 ? pick(28) : kind % 2 ? pick(4) : pick(18), pick(1) == 1};
    }

private:
    // Both ends are included, so pick(1) is 0 or 1. The engine gives the same numbers with every
    // standard library, which its distributions need not do.
    int pick(int most) { return static_cast<int>(random_() % (most + 1)); }
    Whole written(int size) {
        std::string digits;
        for (int i = 0; i < size; ++i) digits += static_cast<char>('0' + pick(9));
        return digits;
    }
    Whole nearLimit() {
        Whole limit = pick(1) ? twoTo(pick(80)) : Whole("1").raised(pick(23));
        Whole distance(std::to_string(pick(2)));
        // Goes up to 2 beside a power of two or ten. Where subtracting would fall below zero it
        // adds instead, and the result is held below 2^80.
        return std::min(pick(1) || limit < distance ? limit + distance : limit - distance, limit80 - Whole("1"));
    }

    Whole nearHalf() {   // 4999...: rounds down at once, but up when it is rounded in two steps
        return written(pick(4)).digits + "4" + std::string(pick(10), '9') + written(pick(8)).digits;
    }

    std::mt19937 random_{20};   // the same numbers in every run
};

int32_t reported;

}   // namespace

TEST(DecimalRoads, AgreeWithWrittenDigits) {
    struct {
        const char* name;
        SH_DEC* (*operation)(SH_DEC*, const SH_DEC*, const SH_DEC*);
        Value (*reference)(const Value&, const Value&);
    } operations[] = {
        {"+", AddDecimal, [](const Value& a, const Value& b) { return added(a, b); }},
        {"-", SubtractDecimal,
         [](const Value& a, const Value& b) {
             // The reference subtracts by adding b with its sign turned.
             return added(a, {b.magnitude, b.scale, !b.negative});
         }},
        {"*", MultiplyDecimal, multiplied},
        {"/", DivideDecimal, divided},
        {"/ rounded", DivideDecimalAndRound, dividedAndRounded},
        {"modulo", ModuloDecimal, remainderOf},
        {"least of", MinimumDecimal, order},
        {"to the places of",
         [](SH_DEC* result, const SH_DEC* a, const SH_DEC* b) { return RoundDecimal(result, a, b->scale); },
         [](const Value& a, const Value& b) { return roundedTo(a, b.scale); }},
    };
    decimal::errorHook = [](int32_t code, int32_t) { reported = code; };
    Operands operands;
    for (int i = 0; i < 20000; ++i) {
        Value a = operands.next(), b = operands.next();
        SH_DEC left = toRecord(a), right = toRecord(b);
        for (auto& each : operations) {
            SH_DEC result;
            // Successful operations need not call the hook, so the code of the one before must be
            // cleared.
            reported = 0;
            SH_DEC* given = each.operation(&result, &left, &right);
            Value expected = each.reference(a, b);
            // A null pointer means no result, and then only the codes are compared. Otherwise
            // digits, scale, sign and code must all agree, and a failure prints the operands to
            // repeat it with.
            ASSERT_EQ(
                given ? show(result, reported) : "nothing " + std::to_string(reported),
                expected.nothing ? "nothing " + std::to_string(expected.code) : show(toRecord(expected), expected.code))
                << show(left, 0) << "  " << each.name << "  " << show(right, 0);
        }
    }
}
