/*
 * Turns a typed length into display units, or display units into a decimal text in the person's
 * measure, taken from the "intl" profile settings. Both ways go through whole pixels, with
 * fractions held as integer thousandths. At the end it also answers for the mouse wheel.
 */
#include "controls/units.h"

#include <cstdio>
#include <cstdlib>
#include <string>

#include "platform/profile.h"
#include "platform/within_memory.h"
#include "toolkit/parameters.h"
#include "toolkit/screen.h"

namespace {

std::string decimalSign() {
    char sign[8] = "";
    GetProfileStringA("intl", "sDecimal", ".", sign, sizeof sign);
    return *sign ? sign : ".";
}

// A number with a fraction, in thousandths.
int64_t thousandths(std::string text) {
    // "2.5" becomes "2" + "500", so 2500. "-1.2345" gives -1234 and, as the fourth digit is 5 or
    // more, one further from zero: -1235. An empty text or one above 30 characters gives 0.
    constexpr size_t longest = 30;
    text.erase(0, text.find_first_not_of(' '));
    text.erase(text.find_last_not_of(' ') + 1);
    if (text.size() > longest) return 0;
    const std::string sign = decimalSign();
    const size_t point = text.find(sign);
    std::string fraction = point == text.npos ? "" : text.substr(point + sign.size());
    const int32_t more = fraction.size() > 3 && fraction[3] >= '5' && fraction[3] <= '9';
    fraction.resize(3, '0');
    const int64_t value = std::atoll((text.substr(0, point) + fraction).c_str());
    return value + (text[0] == '-' ? -more : more);
}

// Division cuts toward zero, so `half` is added with the sign of the value.
int64_t halfAway(int64_t value, int64_t times, int64_t half, int64_t divisor) {
    return (value * times + (value < 0 ? -half : half)) / divisor;
}

int32_t convert(const char* text, char* output, int32_t size, int32_t unit, bool isAcross) {
    if (!output || size < 5 || !text) return unit_error;
    *output = 0;
    constexpr int64_t density = platform::screen_pixels_per_inch;
    const auto measure = static_cast<int32_t>(GetProfileIntA("intl", "iMeasure", 1));
    const auto write = [&](const std::string& number) {
        // A number that fills the whole buffer is refused, since the NUL needs a place; the output
        // then stays empty.
        if (number.size() >= static_cast<size_t>(size)) return false;
        std::snprintf(output, static_cast<size_t>(size), "%s", number.c_str());
        return true;
    };
    if (unit == unit_centimetres || unit == unit_inches) {
        const int64_t value = thousandths(text);
        const int64_t pixels =
            unit == unit_inches ? halfAway(value, density, 499, 1000) : halfAway(value, density, 1269, 2540);
        // One inch is `density` pixels and gives 439 units across or 384 down, whatever the
        // density.
        const int64_t units =
            isAcross ? halfAway(pixels, 6144, 7 * density, 14 * density) : halfAway(pixels, 768, density, 2 * density);
        return write(std::to_string(units)) ? unit_display : unit_error;
    }
    if (unit != unit_display) return unit_error;
    const int64_t value = std::atoll(text);
    const int64_t pixels = isAcross ? halfAway(value, density * 7, 1536, 3072) : halfAway(value, density, 192, 384);
    // In thousandths again. With 96 pixels to the inch, 439 units across are 96 pixels, so 1000
    // and in the end "1.000".
    const int64_t result = measure == unit_centimetres ? pixels * 2540 / density
                           : measure == unit_inches    ? pixels * 1000 / density
                                                       : value;
    std::string digits = std::to_string(std::llabs(result));
    // At least four digits, so that one stands before the decimal sign: 500 becomes "0500", then
    // "0.500".
    digits.insert(0, digits.size() < 4 ? 4 - digits.size() : 0, '0');
    digits.insert(digits.size() - 3, decimalSign());
    return write((result < 0 ? "-" : "") + digits) ? measure : unit_error;
}

}   // namespace

int32_t shKZUnitConvert(const char* text, char* output, int32_t size, int32_t unit, int32_t isAcross, HWND) {
    return withinMemory(int32_t{unit_error}, [&] { return convert(text, output, size, unit, isAcross != 0); });
}

int32_t shMouseWheelPresent() {
    return GetSystemMetrics(SM_MOUSEWHEELPRESENT);
}
int32_t shMouseWheelScrollLines() {
    uint32_t lines = 0;
    if (!shMouseWheelPresent() || !SystemParametersInfoA(SPI_GETWHEELSCROLLLINES, 0, &lines, 0)) return -1;
    return static_cast<int32_t>(lines);
}
