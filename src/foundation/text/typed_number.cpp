// Is a text that someone typed a number, by the user's own separators?
//
// The thousands separator may stand anywhere in the integer part. Exponents count up to 308, the
// largest power of ten that a double holds.

#include <cstring>

#include "foundation/formats/locale_settings.h"
#include "foundation/text/multibyte.h"

using namespace text;

namespace {

constexpr int32_t largest_exponent = 308, longest_exponent = 3;

class NumberText {
public:
    explicit NumberText(const char* text) : at_(text), settings_(formats::localeSettings()) {}

    bool isValid() {
        skipSpace();
        if ((*at_ == '+' || *at_ == '-') && (isDigit(at_[1]) || at_[1] == settings_.decimal)) ++at_;
        if (!isDigit(*at_) && *at_ != settings_.decimal) return false;
        bool digits = skipDigits(settings_.thousands);
        if (*at_ == settings_.decimal) {
            ++at_;
            digits |= skipDigits("");
        }
        if ((*at_ == 'e' || *at_ == 'E') && !exponent()) return false;
        skipSpace();
        return digits && !*at_;
    }

private:
    void skipSpace() {
        while (*at_ && isSpace(*at_)) ++at_;
    }

    bool skipDigits(const char* separator) {
        const char* first = at_;
        for (;;) {
            if (isDigit(*at_))
                ++at_;
            else if (const char* after = formats::afterSeparator(at_, separator))
                at_ = after;
            else
                return at_ != first;
        }
    }

    bool exponent() {
        ++at_;
        if (*at_ == '+' || *at_ == '-') ++at_;
        int32_t value = 0, length = 0;
        for (; isDigit(*at_); ++at_, ++length) {
            if (length == longest_exponent) return false;
            value = value * 10 + (*at_ - '0');
        }
        return length > 0 && value <= largest_exponent;
    }

    const char* at_;
    const formats::LocaleSettings& settings_;
};

}   // namespace

int32_t shIsValidReal(const char* text) {
    return text && NumberText(text).isValid();
}
