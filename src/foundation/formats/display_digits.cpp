// Most values that are shown are a few digits long. Such a value is scaled to an integer, whose digits are
// written directly. That gives the same digits as the slow path through 16 significant ones: a double
// lies so close to the decimal number of up to 14 digits which it stands for that its 15th and 16th digit
// can only be 00, 01 or 99, and the last two are rounded away.

#include "foundation/formats/display_digits.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <iterator>

using namespace formats;

namespace {

constexpr double powers_of_ten[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                    1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};   // exact ones
constexpr double first_without_fraction = 9007199254740992.0;                                            // 2^53
constexpr double highest_lift = 0.25;   // so that a whole number never becomes the next one

constexpr uint32_t group_unit = 1'000'000'000;
constexpr int32_t group_width = 9;

struct DigitPairs {
    char text[200];
    constexpr DigitPairs() : text() {
        for (int value = 0; value < 100; ++value) {
            text[2 * value] = static_cast<char>('0' + value / 10);
            text[2 * value + 1] = static_cast<char>('0' + value % 10);
        }
    }
};
constexpr DigitPairs pairs;

// Divides the number in 32-bit words, least significant first, and returns the remainder.
uint32_t divideByGroup(uint32_t (&words)[3]) {
    uint64_t remainder = 0;
    for (int i = 2; i >= 0; --i) {
        uint64_t dividend = remainder << 32 | words[i];
        words[i] = static_cast<uint32_t>(dividend / group_unit);
        remainder = dividend - uint64_t{words[i]} * group_unit;
    }
    return static_cast<uint32_t>(remainder);
}

}   // namespace

struct Digits::Precision {
    double bias;         // lifts a half that came out a little short, at least by this
    double error;        // and by this part of it, as the error grows with the value
    double exactBelow;   // scaled numbers have all their digits
    int32_t significant;
    bool (*isNoise)(int32_t lastTwoDigits);
};

Digits::Digits(double value, int32_t places) {
    static constexpr Precision precision = {1e-13, 0x1p-51, 1e15, 16,
                                            [](int32_t last) { return last == 99 || last == 1; }};
    double magnitude = std::fabs(value);
    if (places != every_place)
        setRounded(magnitude, places, precision);
    else if (!setCommon(magnitude))
        setSignificant(magnitude, precision);
}

Digits::Digits(float value, int32_t places) {
    static constexpr Precision precision = {1e-6, 0x1p-24, 1e7, 8,
                                            [](int32_t last) { return last >= 98 || last == 1 || last == 2; }};
    double magnitude = std::fabs(value);
    if (places == every_place)
        setSignificant(magnitude, precision);
    else
        setRounded(magnitude, places, precision);
}

Digits::Digits(const SH_DEC& value, int32_t places) {
    const uint16_t* from = value.words;
    uint32_t words[3] = {from[0] | uint32_t{from[1]} << 16, from[2] | uint32_t{from[3]} << 16, from[4]};
    if (words[2] == 0) {
        setInteger(uint64_t{words[1]} << 32 | words[0], value.scale);
    } else {
        uint32_t low = divideByGroup(words), middle = divideByGroup(words);
        putBefore(low, group_width);
        putBefore(middle, group_width);
        putBefore(words[0], 0);
        point_ = count() - value.scale;
        dropZeros();
    }
    scale_ = value.scale;
    if (places != every_place && places < value.scale) round(point_ + places);
}

// Up to six places are common. A value that is the nearest double to such a number stands for it.
bool Digits::setCommon(double magnitude) {
    constexpr int32_t places = 6;
    constexpr double limit = 1e14;
    double scaled = magnitude * powers_of_ten[places] + 0.5;
    if (scaled >= limit) return false;
    int64_t whole = static_cast<int64_t>(scaled);
    if (static_cast<double>(whole) / powers_of_ten[places] != magnitude) return false;
    setInteger(whole, places);
    return true;
}

void Digits::setRounded(double magnitude, int32_t places, const Precision& precision) {
    if (places >= static_cast<int32_t>(std::size(powers_of_ten))) {
        setSignificant(magnitude, precision);
        return round(point_ + places);
    }
    double power = powers_of_ten[places], scaled = magnitude * power;
    scaled += std::clamp(scaled * precision.error, precision.bias, highest_lift);
    if (scaled >= first_without_fraction) return setSignificant(magnitude, precision);

    int64_t whole = static_cast<int64_t>(scaled);
    if (scaled - static_cast<double>(whole) >= 0.5) ++whole;
    if (scaled < precision.exactBelow)
        setInteger(whole, places);
    else
        setSignificant(static_cast<double>(whole) / power, precision);
}

void Digits::setSignificant(double magnitude, const Precision& precision) {
    // One digit, a point, the other digits, "e", the exponent.
    char text[capacity];
    auto [end, error] =
        std::to_chars(text, std::end(text), magnitude, std::chars_format::scientific, precision.significant - 1);
    const char* exponent = text + precision.significant + 2;
    int32_t power = 0;
    std::from_chars(exponent + (*exponent == '+'), end, power);

    first_ = 0;
    end_ = precision.significant;
    text_[0] = text[0];
    std::memcpy(text_ + 1, text + 2, precision.significant - 1);
    point_ = power + 1;
    dropZeros();
    if (count() == precision.significant && precision.isNoise((text_[end_ - 2] - '0') * 10 + text_[end_ - 1] - '0'))
        round(precision.significant - 1);
}

void Digits::setInteger(uint64_t value, int32_t places) {
    while (value > UINT32_MAX) {
        uint64_t higher = value / group_unit;
        putBefore(static_cast<uint32_t>(value - higher * group_unit), group_width);
        value = higher;
    }
    putBefore(static_cast<uint32_t>(value), 0);
    point_ = count() - places;
    dropZeros();
}

void Digits::putBefore(uint32_t value, int32_t width) {
    int32_t last = first_;
    for (; value >= 100; value /= 100) std::memcpy(text_ + (first_ -= 2), pairs.text + 2 * (value % 100), 2);
    if (value >= 10)
        std::memcpy(text_ + (first_ -= 2), pairs.text + 2 * value, 2);
    else if (value > 0)
        text_[--first_] = static_cast<char>('0' + value);
    while (last - first_ < width) text_[--first_] = '0';
}

void Digits::round(int32_t count) {
    if (count >= this->count()) return;
    bool up = count >= 0 && text_[first_ + count] >= '5';
    end_ = first_ + (count > 0 ? count : 0);
    while (up && end_ > first_ && text_[end_ - 1] == '9') --end_;
    if (up && end_ > first_) {
        ++text_[end_ - 1];
    } else if (up) {
        text_[end_++] = '1';
        ++point_;
    }
    dropZeros();
}

void Digits::dropZeros() {
    while (end_ > first_ && text_[end_ - 1] == '0') --end_;
    if (end_ == first_) point_ = 0;
}
