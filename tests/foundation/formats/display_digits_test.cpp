// The quick ways to a number's digits give the same ones as the long way, which is written down here: the
// value is rounded as a double, its 16 significant digits are printed, and noise in the last two goes.

#include "foundation/formats/display_digits.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <random>
#include <string>

using namespace formats;

namespace {

struct Expected {
    std::string digits;
    int32_t point;
};

void dropZeros(std::string& digits) {
    digits.erase(digits.find_last_not_of('0') + 1);
}

Expected printed(double magnitude) {
    char text[32];
    std::snprintf(text, sizeof text, "%.15e", magnitude);
    Expected result{text[0] + std::string(text + 2, 15), std::atoi(text + 18) + 1};
    std::string last = result.digits.substr(14);
    if (last == "99" || last == "01") {
        std::snprintf(text, sizeof text, "%.14e", std::stod("0." + result.digits));
        result.digits = text[0] + std::string(text + 2, 14);
        if (text[0] == '1' && last == "99" && result.digits.find_last_not_of('0') == 0) ++result.point;
    }
    dropZeros(result.digits);
    if (result.digits.empty()) result.point = 0;
    return result;
}

Expected rounded(double magnitude, int32_t places) {
    double power = std::pow(10.0, places), scaled = magnitude * power, whole;
    double fraction = std::modf(scaled + std::max(1e-13, scaled * 0x1p-51), &whole);
    return printed((fraction >= 0.5 ? whole + 1 : whole) / power);
}

std::string textOf(const Digits& digits) {
    std::string text;
    for (int32_t i = 0; i < digits.count(); ++i) text += digits.at(i);
    return text;
}

}   // namespace

TEST(Digits, AreTheSameOnEveryRoad) {
    std::mt19937_64 random(20);
    for (int32_t round = 0; round < 300'000; ++round) {
        // Amounts with a few places, their neighbours, sums of them, and any doubles at all.
        int32_t places = random() % 7;
        double power = std::pow(10.0, random() % 7),
               value = static_cast<double>(random() % (uint64_t{1} << random() % 47)) / power;
        if (round % 4 == 1) value = std::nextafter(value, round % 8 == 1 ? 0.0 : 1e300);
        if (round % 4 == 2) value += static_cast<double>(random() % 1000) / power;
        if (round % 4 == 3)
            value = std::ldexp(static_cast<double>(random() >> 11), static_cast<int>(random() % 60) - 80);

        Expected all = printed(value);
        Digits every(value, Digits::every_place);
        ASSERT_EQ(textOf(every), all.digits) << std::hexfloat << value;
        ASSERT_EQ(every.point(), all.point) << std::hexfloat << value;

        if (value * std::pow(10.0, places) >= 1e14) continue;   // beyond, the long way may cut off a digit
        Expected few = rounded(value, places);
        Digits some(value, places);
        ASSERT_EQ(textOf(some), few.digits) << std::hexfloat << value << " to " << places;
        ASSERT_EQ(some.point(), few.point) << std::hexfloat << value << " to " << places;
    }
}
