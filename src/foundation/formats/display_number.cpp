// Shows numbers through a compiled mask.

#include "foundation/formats/display_number.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/formats/display_digits.h"
#include "foundation/formats/display_format.h"
#include "foundation/formats/locale_settings.h"

using namespace formats;

namespace {

constexpr int32_t digits_a_group = 3;

// Writes one number through one section. It works on its own copies of the reader and the digits,
// which show() uses up, so an object serves a single call. `point_` and `placesShown_` tell the
// placeholders which digit comes next.
class NumberText {
public:
    NumberText(ShownText& out, MaskReader mask, const Digits& digits, bool negative, bool ownSign)
        : out_(out), mask_(mask), digits_(digits), point_(digits.point()), negative_(negative), minus_(ownSign) {}

    uint32_t show(NumberSectionType type, int32_t places) {
        // Both need the placeholders of the whole section counted before the first one is written.
        if (type == number_scientific) makeMantissa();
        if (type == number_text) alignTextDigits(std::max(places, 0));
        uint32_t colour = 0;
        while (uint8_t code = mask_.take()) {
            switch (code) {
            case code_colour: colour = mask_.takeColour(); break;
            case number_integer: integer(false); break;
            case number_grouped: integer(settings_.grouping != 0 && *settings_.thousands); break;
            case number_point: sign(), out_.put(settings_.decimal); break;
            case number_fraction: fraction(); break;
            case number_exponent:
            case number_signed_exponent: exponent(code == number_signed_exponent); break;
            case number_digit: sign(), textDigit(); break;
            case number_general: general(); return colour;
            default: out_.putLiteral(code, mask_);
            }
        }
        return colour;
    }

private:
    // In front of the first digits or the point.
    void sign() {
        // Only the first caller writes it, so literals ahead of the first placeholder stand before
        // the minus.
        if (std::exchange(minus_, false)) out_.put('-');
    }

    // `left` counts the digits still to go before the point. 1234 has a point of 4: after the 1,
    // `left` is 4 and 4 % 3 is 1, so the separator follows. With three "0", 5 starts at index -2
    // and becomes 005. The count of "#" is read only to get past it.
    void integer(bool grouped) {
        int32_t zeros = mask_.takeArgument();
        mask_.takeArgument();
        sign();
        for (int32_t left = std::max(point_, zeros); left > 0; --left) {
            out_.put(digits_.at(point_ - left));
            if (grouped && left > 1 && left % digits_a_group == 1) out_.putWhole(settings_.thousands);
        }
    }

    // A mask may have several groups after the point; each goes on where the one before it ended.
    void fraction() {
        int32_t zeros = mask_.takeArgument(), most = zeros + mask_.takeArgument();
        sign();
        // Places that still hold digits, zeros after the point included: 0.05 is the digit 5 with
        // a point of -1, which makes 1 + 1 = 2. Fewer than `zeros` are filled up, more than `most`
        // are cut.
        int32_t significant = digits_.count() - point_ - placesShown_;
        int32_t count = std::clamp(significant, zeros, most);
        for (int32_t i = 0; i < count; ++i) out_.put(digits_.at(point_ + placesShown_ + i));
        placesShown_ += count;
    }

    // The mantissa has as many integer digits as placeholders, and the exponent makes up for it.
    void makeMantissa() {
        int32_t integers = 0, fractions = 0;
        MaskReader mask = mask_;
        while (uint8_t code = mask.take()) {
            // Arguments count from 32 and so are passed over here like the higher codes.
            if (code > number_fraction) continue;
            int32_t placeholders = mask.takeArgument();
            placeholders += mask.takeArgument();
            (code == number_fraction ? fractions : integers) += placeholders;
        }
        // 12345 with one integer and two fraction placeholders keeps 123, and the exponent is 5 -
        // 1 = 4. The point is read after rounding, since a carry moves it: 9.999 becomes 1 with a
        // point of 2, shown as 1.00 with exponent 1.
        digits_.round(integers + fractions);
        exponent_ = digits_.count() ? digits_.point() - integers : 0;
        point_ = integers;
    }

    void exponent(bool withPlus) {
        int32_t zeros = mask_.takeArgument();
        mask_.takeArgument();
        if (exponent_ < 0)
            out_.put('-');
        else if (withPlus)
            out_.put('+');
        out_.putNumber(std::abs(exponent_), zeros);
    }

    // Leading zeros fill the placeholders that the value leaves over.
    void alignTextDigits(int32_t places) {
        int32_t placeholders = 0;
        MaskReader mask = mask_;
        while (uint8_t code = mask.take()) placeholders += code == number_digit;
        // With three placeholders 15 gives 2 + 0 - 3 = -1, so the output starts with the zero at
        // index -1: 015. With one it gives 1, and the output starts at 0.
        lastTextDigit_ = point_ + places - placeholders;
        nextDigit_ = std::min(lastTextDigit_, 0);
    }

    // The first placeholder also takes the digits that are too many for the pattern: 15 as `0 kg` is "15 kg".
    void textDigit() {
        for (++lastTextDigit_; nextDigit_ < lastTextDigit_; ++nextDigit_) out_.put(digits_.at(nextDigit_));
    }

    void general() {
        // Not `minus_`: the sign also appears in a section meant for negative values.
        if (negative_) out_.put('-');
        if (digits_.count() == 0) return out_.put('0');
        // For binary numbers only: 1e15 has a point of 16 and is written out, 1e16 is not.
        if (digits_.scale() < 0 && (point_ > 16 || point_ < -4)) return generalExponent();

        if (point_ <= 0) out_.put('0');
        for (int32_t i = 0; i < point_; ++i) out_.put(digits_.at(i));
        // The scale brings back zeros that the digits have dropped: a decimal 1.50 has the digits
        // 15 and a scale of 2.
        int32_t places = std::max(digits_.count() - point_, digits_.scale());
        if (places <= 0) return;
        out_.put(settings_.decimal);
        for (int32_t i = 0; i < places; ++i) out_.put(digits_.at(point_ + i));
    }

    void generalExponent() {
        out_.put(digits_.at(0));
        out_.put(settings_.decimal);
        for (int32_t i = 1; i < std::max(digits_.count(), 2); ++i) out_.put(digits_.at(i));
        out_.put('E');
        out_.put(point_ > 0 ? '+' : '-');
        out_.putNumber(std::abs(point_ - 1), 1);
    }

    const LocaleSettings& settings_ = localeSettings();
    ShownText& out_;
    MaskReader mask_;
    Digits digits_;
    int32_t point_;
    bool negative_;
    bool minus_;   // is still to be written, since the mask has no section for negative values
    int32_t placesShown_ = 0;
    int32_t exponent_ = 0;
    int32_t nextDigit_ = 0;       // of a text pattern
    int32_t lastTextDigit_ = 0;   // after the last one that the placeholders so far take
};

int32_t signOf(double value) {
    return (value > 0) - (value < 0);
}
int32_t signOf(const SH_DEC& value) {
    bool isZero = std::ranges::all_of(value.words, [](uint16_t word) { return word == 0; });
    return isZero ? 0 : value.flags & 1 ? -1 : 1;
}

bool isNumber(double value) {
    return std::isfinite(value);
}
bool isNumber(const SH_DEC& value) {
    return value.scale >= 0 && value.scale <= 28;
}

const char* sectionFor(int32_t sign, const char* compiled) {
    return sign > 0 ? nullptr : findSection(compiled, sign < 0 ? section_negative : section_zero);
}

template <class Value>
uint32_t showNumber(char* out, uint32_t limit, const char* compiled, const Value* value, int32_t selector) {
    // Declared first, since its destructor writes the NUL on each return below.
    ShownText shown(out, limit);
    const Value zero{};
    if (!value) {
        value = &zero;
        if (selector == format_by_value) selector = format_null_section;
    }
    if (!isNumber(*value)) {
        shown.put('?');
        return 0;
    }

    // Taken before rounding, so -0.001 with two places still uses the section for negative values,
    // if there is one.
    int32_t sign = signOf(*value);
    uint8_t marker = selectedSection(selector);
    const char* section = marker == section_value ? sectionFor(sign, compiled) : nullptr;
    bool ownSign = !section && sign < 0 && marker == section_value;
    if (!section) section = findSection(compiled, marker);
    if (!section) return 0;

    MaskReader mask(section);
    auto type = static_cast<NumberSectionType>(mask.takeArgument());
    // The value is rounded before it is shifted, so a percentage needs two more places: 0.12345
    // with one place is rounded to 0.123 and shown as 12.3.
    int32_t places = mask.takeArgument(), hundredfold = type == number_percent ? 2 : 0;
    if (places == number_every_place)
        places = Digits::every_place;
    else
        places += hundredfold;
    Digits digits(*value, places);
    digits.shift(hundredfold);
    return NumberText(shown, mask, digits, sign < 0, ownSign).show(type, places);
}

}   // namespace

uint32_t shformatDouble(char* out, uint32_t limit, const char* compiled, double value, int32_t selector) {
    return showNumber(out, limit, compiled, &value, selector);
}

// The value stays a float, so Digits takes it by 8 significant digits: 0.1f is 0.1, not
// 0.10000000149.
uint32_t shformatReal(char* out, uint32_t limit, const char* compiled, const float* value, int32_t selector) {
    return showNumber(out, limit, compiled, value, selector);
}

uint32_t shformatDecimal(char* out, uint32_t limit, const char* compiled, const SH_DEC* value, int32_t selector) {
    return showNumber(out, limit, compiled, value, selector);
}
