// Decimals: what each operation gives, and what it reports.

#include "foundation/decimals/decimal.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>

#include "foundation/decimals/decimal_number.h"

namespace {

// A later report overwrites an earlier one, so whoever reads the code has to clear it before the
// next operation, as show does. Zero means that nothing was reported.
int32_t reported;   // what the error routine heard last

// The constructor runs anew for each test, so the hook is in place and the code is zero before the
// test body starts. The hook is a lambda without captures, so the code it writes to has to live
// outside the class.
class Decimal : public testing::Test {
protected:
    Decimal() {
        decimal::errorHook = [](int32_t code, int32_t) { reported = code; };
        reported = 0;
    }
};

// Turns text into an operand and fails the test if the text is refused. The copy is needed because
// ConvAsciiToDecimal takes a writable buffer and cuts trailing blanks off in place. Clearing the
// code at the end keeps a report from the parsing out of the result that is checked next.
SH_DEC parse(const std::string& text) {
    std::string copy = text;
    SH_DEC value{};
    EXPECT_EQ(ConvAsciiToDecimal(&value, copy.data()), &value) << text;
    reported = 0;
    return value;
}

// The text of a result, with its error when there is one: "-0.50", "-304", "0 -305".
std::string show(const SH_DEC* value) {
    // Taken and cleared before the conversion to text, so that the code shown is the one left by
    // the operation under test.
    int32_t code = reported;
    reported = 0;
    // The longest text, a sign, "0." and 28 decimals, has 31 characters and fills this array with
    // its terminator.
    char text[32] = "";
    // A null result leaves the text empty, so a failure shows as the bare code, while a value that
    // came with a warning shows both.
    if (value) ConvDecimalToAscii(text, value);
    std::string shown = text;
    if (code) shown += (shown.empty() ? "" : " ") + std::to_string(code);
    return shown;
}

using Operation = SH_DEC* (*)(SH_DEC*, const SH_DEC*, const SH_DEC*);
using Rescaling = SH_DEC* (*)(SH_DEC*, const SH_DEC*, int16_t);

// Builds a value without the parser, for scales, signs and sizes that text would not give. The
// number is high * 2^64 + low, divided by 10^scale, and flags 1 makes it negative. Copying low
// over the first four words relies on a little-endian machine.
SH_DEC record(uint16_t flags, int16_t scale, uint64_t low, uint16_t high = 0) {
    SH_DEC value{flags, scale, {}, 0};
    __builtin_memcpy(value.words, &low, sizeof low);
    value.words[4] = high;
    return value;
}

}   // namespace

TEST_F(Decimal, Arithmetic) {
    // Expected texts fix the scale as well as the value. A product adds the scales, so -1.5 * 1.50
    // gives -2.250, but 10 + 10 places are cut to 18. Where the places do not fit, the sum is
    // rounded: 9000000000000000000 + 0.6 ends in 1. A remainder takes the sign of the dividend. In
    // the tie of 1.50 and 1.5 the minimum is the first operand and the maximum the second. Code
    // -305 can come with a zero or, as for 0.000000000000000001 / 9, without a result.
    struct {
        Operation operation;
        const char *a, *b, *result;
    } cases[] = {
        {AddDecimal, "0.5", "-0.5", "0.0"},
        {AddDecimal, "1.25", "3", "4.25"},
        {AddDecimal, "9000000000000000000", "9000000000000000000", "-304"},
        {AddDecimal, "9000000000000000000", "0.6", "9000000000000000001"},
        {AddDecimal, "900000000000000000.5", "9000000000000000000", "-304"},
        {SubtractDecimal, "1", "1.001", "-0.001"},
        {MultiplyDecimal, "0.0000000000", "5.0000000000", "0.000000000000000000"},
        {MultiplyDecimal, "-1.5", "1.50", "-2.250"},
        {MultiplyDecimal, "0.000000000000000001", "0.1", "0.000000000000000000 -305"},
        {MultiplyDecimal, "9000000000000000000", "9000000000000000000", "-304"},
        {MultiplyDecimal, "123456789.123456789", "987654321.987654321", "121932631356500531.3"},
        // The digits after ...386 are 49999 and more: rounded in stages, as they are, they carry.
        {MultiplyDecimal, "2.207242031463634303", "0.240340754520745699", "0.530490215251873387"},
        {MultiplyDecimalAndRound, "1.5", "0.3", "0.5"},
        {MultiplyDecimalAndTruncate, "1.5", "0.3", "0.4"},
        {MultiplyDecimalAndRound, "0.00", "7", "0.00"},
        {DivideDecimal, "1", "3", "0.333333333333333333"},
        {DivideDecimal, "2", "3", "0.666666666666666667"},
        {DivideDecimal, "100", "3", "33.333333333333333333"},
        {DivideDecimal, "-1", "0.000000000000000003", "-333333333333333333.3"},
        {DivideDecimal, "1", "0.00", "-309"},
        {DivideDecimal, "0.000", "7", "0.000"},
        {DivideDecimal, "0.000000000000000001", "9", "-305"},
        {DivideDecimalAndRound, "2.00", "3", "0.67"},
        {DivideDecimalAndTruncate, "2.00", "3", "0.66"},
        {DivideDecimalAndRound, "1", "3", "0 -305"},
        {DivideDecimalAndRound, "9000000000000000000", "0.1", "-304"},
        {ModuloDecimal, "7.5", "-2", "1.5"},
        {ModuloDecimal, "-7.5", "2", "-1.5"},
        {ModuloDecimal, "1000000000000000000", "0.7", "0.3"},
        {ModuloDecimal, "9000000000000000000", "0.7", "0"},
        {ModuloDecimal, "1", "0", "-309"},
        {MinimumDecimal, "1.50", "1.5", "1.50"},
        {MaximumDecimal, "1.50", "1.5", "1.5"},
        {MaximumDecimal, "-3", "-3.01", "-3"},
    };
    for (auto& each : cases) {
        SCOPED_TRACE(std::string(each.a) + " and " + each.b);
        SH_DEC a = parse(each.a), b = parse(each.b), result;
        // The operation runs before show does, so its report is already there to be read. The
        // result starts uninitialised, which means an operation must fill all of it.
        EXPECT_EQ(show(each.operation(&result, &a, &b)), each.result);
        // Here a is overwritten when the call succeeds, so this second run has to come after the
        // one with a separate result.
        SH_DEC* given = each.operation(&a, &a, &b);   // the result may be an operand; a failure leaves it alone
        EXPECT_EQ(show(given), each.result);
        // Null means failure, and then a must still print as the text it was parsed from.
        if (!given) {
            EXPECT_EQ(show(&a), each.a);
        }
    }
}

TEST_F(Decimal, Power) {
    // An exponent with a zero fraction counts as whole, so -2 ^ 2.0 gives 4, while -4 ^ 0.5 is
    // refused with -311. The exponent 40001 is beyond int16_t, yet being odd it must keep the
    // minus sign of -1. Too large a result fails with -304; too small a one gives 0.00 with -305.
    // Negative powers fill up the places: 0.5 ^ -30 is 2^30 with nine decimals.
    struct {
        const char *base, *exponent, *result;
    } cases[] = {
        {"2", "10", "1024"},
        {"-2", "3", "-8"},
        {"-2", "-2", "0.250000000000000000"},
        {"2", "-1", "0.500000000000000000"},
        {"5", "0", "1"},
        {"0", "0.5", "0.00"},
        {"0", "0", "-310"},
        {"-2", "0", "-310"},
        {"-4", "0.5", "-311"},
        {"10", "19", "-304"},
        {"10", "-32768", "0.00 -305"},
        {"0.1", "-30", "-304"},
        {"0.5", "-30", "1073741824.000000000"},
        {"-0.25", "-21", "-4398046511104.000000"},
        {"0.3", "-20", "28679719907.92441313"},
        {"0.000000000000000001", "-2", "-304"},
        {"-2", "2.0", "4"},
        {"-1", "40001", "-1.000000000000000000"},
        {"1.000001", "32767", "1.033309733089477167"},
        {"2", "0.5", "1.414213562373095049"},
        {"123.45", "-1.5", "0.000729060146635062"},
        {"10", "30.5", "-304"},
        {"10", "-30.5", "0.00 -305"},
        {"9000000000000000000", "9000000000000000000.5", "-304"},
    };
    for (auto& each : cases) {
        SCOPED_TRACE(std::string(each.base) + " ^ " + each.exponent);
        SH_DEC base = parse(each.base), exponent = parse(each.exponent);
        // The base is also the result, so PowerDecimal must have finished with the base before it
        // stores anything there.
        EXPECT_EQ(show(PowerDecimal(&base, &base, &exponent)), each.result);
    }
}

TEST_F(Decimal, RoundsHalfAwayFromZero) {
    // Ties move away from zero, so 2.5 gives 3 and -2.5 gives -3, while truncation turns -2.9 into
    // -2. More places than the value has are filled with zeros. A nonzero value that rounds to
    // zero reports -305, but 0.00 does not. Places outside 0 to 18 give -313, and 9.5 with 18
    // places gives -304 because its digits no longer fit.
    struct {
        Rescaling operation;
        const char* value;
        int16_t places;
        const char* result;
    } cases[] = {
        {RoundDecimal, "2.5", 0, "3"},
        {RoundDecimal, "-2.5", 0, "-3"},
        {RoundDecimal, "0.049999999999999999", 1, "0.0 -305"},
        {RoundDecimal, "1.5", 3, "1.500"},
        {RoundDecimal, "0.00", 5, "0.00000"},
        {RoundDecimal, "9.5", 18, "-304"},
        {RoundDecimal, "1", 19, "-313"},
        {RoundDecimal, "1", -1, "-313"},
        {TruncateDecimal, "-2.9", 0, "-2"},
        {TruncateDecimal, "0.123456789987654321", 12, "0.123456789987"},
    };
    for (auto& each : cases) {
        SCOPED_TRACE(each.value);
        SH_DEC value = parse(each.value);
        EXPECT_EQ(show(each.operation(&value, &value, each.places)), each.result);
    }
}

TEST_F(Decimal, SignsOrderAndSize) {
    // A zero with the minus flag has to be built by hand, since the parser reads "-000" as plain
    // 0. Neither its flag nor its three places may make it differ from the zero beside it.
    SH_DEC minusZero = record(1, 3, 0), zero, value;
    ZeroDecimal(&zero);
    EXPECT_EQ(show(&zero), "0.00");
    EXPECT_EQ(CompareDecimal(&minusZero, &zero), 0);
    EXPECT_EQ(TestSignDecimal(&minusZero), 0);
    EXPECT_EQ(AbsoluteDecimal(&value, &minusZero)->flags, 1);
    // Zero has no leading digit to count from, so this fixed value stands for its magnitude.
    EXPECT_EQ(MagnitudeOfDecimal(&zero), -32767);

    // The places differ on purpose: bringing 100000000000000000.5 to the 18 places of the third
    // value would take 36 digits, more than the 80 bits of a record hold, so a comparison cannot
    // simply scale up.
    const char* ascending[] = {"-9000000000000000000", "-0.01", "0.000000000000000001", "0.10", "100000000000000000.5"};
    for (int a = 0; a < 5; ++a)
        for (int b = 0; b < 5; ++b) {
            SH_DEC left = parse(ascending[a]), right = parse(ascending[b]);
            // The positions in the ascending list give the expected answer: -1, 0 or 1. Equal
            // positions compare two records parsed separately.
            EXPECT_EQ(CompareDecimal(&left, &right), (a > b) - (a < b)) << ascending[a] << " and " << ascending[b];
        }

    // The magnitude counts the digits before the point, 3 for 123.45, or goes below zero by the
    // zeros after it, -2 for -0.001. The precision is the number of decimals.
    struct {
        const char* value;
        int32_t magnitude, precision, sign;
    } cases[] = {{"123.45", 3, 2, 1}, {"-0.001", -2, 3, -1}, {"1000000000000000000", 19, 0, 1}};
    for (auto& each : cases) {
        value = parse(each.value);
        EXPECT_EQ(MagnitudeOfDecimal(&value), each.magnitude);
        EXPECT_EQ(DecimalPrecision(&value), each.precision);
        EXPECT_EQ(TestSignDecimal(&value), each.sign);
        // This changes value in place, so the line below gets the opposite sign: 123.45 arrives
        // there as -123.45, and -0.001 as 0.001.
        EXPECT_EQ(TestSignDecimal(ChangeSignDecimal(&value, &value)), -each.sign);
        EXPECT_EQ(TestSignDecimal(AbsoluteDecimal(&value, &value)), 1);
    }
}

TEST_F(Decimal, RefusesBadRecords) {
    // A scale of 28 is the last one accepted, so 29 and -1 lie just outside the range. The bad
    // record is tried on both sides, because each operand needs its own check.
    SH_DEC good = parse("1"), bad = record(0, 29, 1), result;
    bad.scale = 29;
    EXPECT_EQ(show(AddDecimal(&result, &good, &bad)), "-303");
    bad.scale = -1;
    EXPECT_EQ(show(DivideDecimal(&result, &bad, &good)), "-303");
    EXPECT_EQ(show(MultiplyDecimal(&result, nullptr, &good)), "-301");
    EXPECT_EQ(show(RoundDecimal(nullptr, &good, 0)), "-301");
    // There is no pointer to return as null here, so the code itself is the answer; it cannot be
    // mistaken for -1, 0 or 1.
    EXPECT_EQ(CompareDecimal(&good, &bad), -303);
    EXPECT_EQ(CompareDecimal(&bad, &good), -303);
    EXPECT_EQ(DecimalPrecision(nullptr), -301);
}

TEST_F(Decimal, ReadsText) {
    // One minus among the signs is enough and two do not cancel: "--5" is -5. Code -308 comes with
    // a rounded value, -307 without one. Rounding happens once, on all the digits: 49.5e-20 is
    // 0.495 of the last place and gives zero, though going through 0.5 would give one. Enormous
    // exponents must not wrap round, and a zero stays zero whatever its exponent.
    struct {
        const char *text, *result;
    } cases[] = {
        {"0", "0"},
        {"0.000", "0.000"},
        {"-000", "0"},
        {" \t1,234.5 \t", "1234.5"},
        {"--5", "-5"},
        {"+-+.5", "-0.5"},
        {"1.5e2", "150"},
        {"1E+2", "100"},
        {"1e-3", "0.001"},
        {"1.2.3", "-306"},
        {"12e", "-306"},
        {"12e-", "-306"},
        {"1e5x", "-306"},
        {"1 2", "-306"},
        {"", "-302"},
        {"123456789012345678901234567890", "-307"},
        {"12345678901234567890e-5", "123456789012345.6789 -308"},
        {"12345678901234567895.9e-5", "123456789012345.6790 -308"},
        {"9223372036854775807", "-307"},
        {"9221000000000000000", "9221000000000000000"},
        {"0.1234567890123456789", "0.123456789012345679 -308"},
        {"5e-20", "0.000000000000000000 -308"},
        {"9e-19", "0.000000000000000001 -308"},
        {"4.94e-19", "0.000000000000000000 -308"},
        {"49.5e-20", "0.000000000000000000 -308"},
        {"1e19", "-307"},
        {"1e99999999999999999999", "-307"},
        {"1e-99999999999999999999", "0.000000000000000000 -308"},
        {"0.0e99999999999999999999", "0"},
    };
    for (auto& each : cases) {
        SCOPED_TRACE(each.text);
        std::string text = each.text;
        SH_DEC value;
        EXPECT_EQ(show(ConvAsciiToDecimal(&value, text.data())), each.result);
    }

    // The trailing blanks are cut off in the caller's own buffer.
    char padded[] = "7  ";
    SH_DEC value;
    ConvAsciiToDecimal(&value, padded);
    EXPECT_STREQ(padded, "7");
    // With nothing to cut off, the parser must not write at all, not even a terminator over the
    // old one, or the test would crash here.
    static const char constant[] = "12.5";   // lies in memory that cannot be written
    EXPECT_EQ(show(ConvAsciiToDecimal(&value, const_cast<char*>(constant))), "12.5");
}

TEST_F(Decimal, WritesText) {
    char text[32];
    // All 80 bits set make 1208925819614629174706175, which has 25 digits; with 28 places three
    // zeros must follow the point.
    SH_DEC longest = record(1, 28, UINT64_MAX, UINT16_MAX), small = record(1, 28, 1);
    EXPECT_STREQ(ConvDecimalToAscii(text, &longest), "-0.0001208925819614629174706175");
    EXPECT_STREQ(ConvDecimalToAscii(text, &small), "-0.0000000000000000000000000001");
    longest.scale = 0;
    EXPECT_STREQ(ConvDecimalToAscii(text, &longest), "-1208925819614629174706175");
    longest.scale = 29;
    // A refused record still leaves readable text in the buffer, though the return value is null.
    EXPECT_EQ(ConvDecimalToAscii(text, &longest), nullptr);
    EXPECT_STREQ(text, "(null)");
    EXPECT_EQ(reported, -303);
}

TEST_F(Decimal, ConvertsIntegers) {
    // Rounding comes before the range check: 32767.5 becomes 32768, too big for int16_t but fine
    // for uint16_t, and -0.4 becomes 0, which the unsigned types accept. Dropping the zeros of
    // 2.00 loses nothing and reports nothing.
    struct {
        const char *value, *asInt, *asUns, *asLong, *asUnsLong;
    } cases[] = {
        {"-32768", "-32768", "0 -307", "-32768", "0 -307"},
        {"32767.5", "0 -307", "32768 -308", "32768 -308", "32768 -308"},
        {"1.4", "1 -308", "1 -308", "1 -308", "1 -308"},
        {"2.00", "2", "2", "2", "2"},
        {"-0.4", "0 -308", "0 -308", "0 -308", "0 -308"},
        {"-2147483648", "0 -307", "0 -307", "-2147483648", "0 -307"},
        {"4294967295.4", "0 -307", "0 -307", "0 -307", "4294967295 -308"},
        {"4294967296", "0 -307", "0 -307", "0 -307", "0 -307"},
    };
    for (auto& each : cases) {
        SCOPED_TRACE(each.value);
        SH_DEC value = parse(each.value);
        // The second argument is there for its type and its starting zero; the lambda works on its
        // own copy.
        auto converted = [&](auto convert, auto out) {
            int32_t code = convert(&out, &value);
            // Lost digits are heard by the hook alone, and the call still returns 0. For other
            // codes both must agree.
            EXPECT_EQ(code, reported == decimal_digits_lost ? 0 : reported);
            std::string shown = std::to_string(out) + (reported ? " " + std::to_string(reported) : "");
            reported = 0;
            return shown;
        };
        EXPECT_EQ(converted(ConvDecToInt, int16_t{}), each.asInt);
        EXPECT_EQ(converted(ConvDecToUns, uint16_t{}), each.asUns);
        EXPECT_EQ(converted(ConvDecToLong, int32_t{}), each.asLong);
        EXPECT_EQ(converted(ConvDecToUnsLong, uint32_t{}), each.asUnsLong);
    }
    SH_DEC value;
    // The lowest int32_t has no positive counterpart in its own type, so its digits must be found
    // without negating it there.
    EXPECT_EQ(show(ConvLongToDecimal(&value, INT32_MIN)), "-2147483648");
    EXPECT_EQ(show(ConvUnsLongToDecimal(&value, UINT32_MAX)), "4294967295");
}

TEST_F(Decimal, ConvertsFloatingPoint) {
    // The double nearest 0.1 is about 0.1000000000000000056, hence the 6 in the eighteenth place.
    // A nonzero value too small for 18 places gives -307 and not a zero.
    struct {
        double value;
        const char* result;
    } cases[] = {
        {0.1, "0.100000000000000006"},
        {0, "0.00"},
        {-2.5, "-2.500000000000000000"},
        {1e15, "1000000000000000.000"},
        {9.3e18, "-307"},
        {4e-19, "-307"},
        {std::numeric_limits<double>::quiet_NaN(), "-307"},
    };
    SH_DEC value;
    for (auto& each : cases) EXPECT_EQ(show(ConvDoubleToDecimal(&value, &each.value)), each.result) << each.value;

    // The double written as -1.255 lies slightly nearer to zero than that, so it is no tie and
    // gives -1.25; 0.125 is exact and rounds up. Zero comes out as 0.00 whatever places are asked
    // for.
    struct {
        double value;
        int16_t places;
        const char* result;
    } fixed[] = {{0.001, 2, "-307"}, {0.0, 5, "0.00"}, {-1.255, 2, "-1.25"}, {0.125, 2, "0.13"}, {1, 19, "-313"}};
    for (auto& each : fixed)
        EXPECT_EQ(show(ConvDoubleToDecimalRound(&value, each.value, each.places)), each.result) << each.value;
    // The table shows that this call returns null with -307; even so it stores a zero with the two
    // places asked for. The code it leaves behind is cleared by the next parse.
    ConvDoubleToDecimalRound(&value, 0.001, 2);
    EXPECT_EQ(value.scale, 2);
    EXPECT_EQ(TestSignDecimal(&value), 0);

    double back;
    float narrow, quarter = 0.25f;
    for (const char* text :
         {"0.1", "-123456789.987654321", "0.000000065536", "1000000000000000000", "0.333333333333333333"}) {
        value = parse(text);
        // Exact equality is meant: the result must be the very double that strtod finds, not a
        // neighbour from dividing in steps.
        EXPECT_EQ(*ConvDecToDouble(&back, &value), std::strtod(text, nullptr));
        EXPECT_EQ(*ConvDecToFloat(&narrow, &value), static_cast<float>(std::strtod(text, nullptr)));
    }
    EXPECT_EQ(show(ConvFloatToDecimal(&value, &quarter)), "0.250000000000000000");
    // This is -(2^64) / 10^28, with its one set bit in the fifth word, so a conversion that read
    // just the low 64 bits would give zero.
    SH_DEC tiny = record(1, 28, 0, 1);
    EXPECT_DOUBLE_EQ(*ConvDecToDouble(&back, &tiny), -18446744073709551616e-28);
}

TEST_F(Decimal, PacksDigits) {
    // Each half byte is a digit or a mark: D is minus, A the point, and C fills the front when the
    // count is odd. So -0.05 becomes C D 0 A 0 5, three bytes.
    struct {
        const char* value;
        std::string bytes;
    } cases[] = {{"-1.5", "\xD1\xA5"}, {"12.5", "\x12\xA5"}, {"5", "\xC5"}, {"-0.05", "\xCD\x0A\x05"}};
    for (auto& each : cases) {
        SCOPED_TRACE(each.value);
        SH_DEC value = parse(each.value), back;
        uint8_t bytes[16];
        uint32_t count;
        EXPECT_EQ(shDecToBCD(bytes, &count, &value), 0);
        EXPECT_EQ(std::string(bytes, bytes + count), each.bytes);
        EXPECT_EQ(show(shBCDToDec(bytes, count, &back)), each.value);
    }
    SH_DEC quotient, back;
    const SH_DEC hundred = parse("-100"), seven = parse("7");
    DivideDecimal(&quotient, &hundred, &seven);
    uint8_t bytes[16];
    uint32_t count;
    shDecToBCD(bytes, &count, &quotient);
    // The expected text comes from the quotient itself, so this checks that a long fraction
    // survives the round trip.
    EXPECT_EQ(show(shBCDToDec(bytes, count, &back)), show(&quotient));
    SH_DEC value;
    // The limit is on the bytes and not on the value: 35 bytes of zeros read as 0 and 36 are
    // refused. B is no valid mark, and C is refused after a digit.
    uint8_t many[36] = {}, letter[] = {0x1B}, filler[] = {0x1C};
    EXPECT_EQ(show(shBCDToDec(many, 35, &value)), "0");
    EXPECT_EQ(show(shBCDToDec(many, 36, &value)), "-306");
    EXPECT_EQ(show(shBCDToDec(letter, 1, &value)), "-306");
    EXPECT_EQ(show(shBCDToDec(filler, 1, &value)), "-306");
}
