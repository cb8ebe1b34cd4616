// Shows a date and time through a compiled mask. What the value lacks is shown as question marks.

#include "foundation/formats/display_date.h"

#include <cstdlib>

#include "foundation/formats/display_format.h"
#include "foundation/formats/locale_settings.h"

using namespace formats;

namespace {

constexpr SH_TIME nothing = {0, no_date, 0, 0, no_time, 0, 0};
constexpr std::string_view halves_of_day[][2] = {{"AM", "PM"}, {"am", "pm"}, {"A", "P"}, {"a", "p"}};

class DateText {
public:
    DateText(ShownText& out, const SH_TIME& value) : out_(out), value_(value) {}

    uint32_t show(MaskReader mask) {
        const LocaleSettings& names = localeSettings();
        uint32_t colour = 0;
        while (uint8_t code = mask.take()) {
            switch (code) {
            case date_month:
            case date_month + 1: number(hasMonth(), value_.month + 1, code - date_month + 1); break;
            case date_month + 2: name(hasMonth(), names.shortMonths, value_.month, "??"); break;
            case date_month + 3: name(hasMonth(), names.longMonths, value_.month, "???"); break;
            case date_day:
            case date_day + 1: number(hasDay(), value_.day, code - date_day + 1); break;
            case date_day + 2: name(hasDay() && hasMonth(), names.shortDays, shdtDayOfWeek(&value_), "???"); break;
            case date_day + 3: name(hasDay() && hasMonth(), names.longDays, shdtDayOfWeek(&value_), "??"); break;
            case date_year: year(2); break;
            case date_year + 1: year(4); break;
            case date_hour:
            case date_hour + 1: number(hasTime(), value_.hour, code - date_hour + 1); break;
            case date_hour_of_half:
            case date_hour_of_half + 1:
                number(hasTime(), (value_.hour + 11) % 12 + 1, code - date_hour_of_half + 1);
                break;
            case date_minute:
            case date_minute + 1: number(hasTime(), value_.minute, code - date_minute + 1); break;
            case date_second:
            case date_second + 1: number(hasTime(), value_.second, code - date_second + 1); break;
            case date_half_of_day:
            case date_half_of_day + 1:
            case date_half_of_day + 2:
            case date_half_of_day + 3: halfOfDay(halves_of_day[code - date_half_of_day]); break;
            case date_fraction: fraction(mask.takeArgument()); break;
            case date_current: shdtNow(&value_); break;
            case code_colour: colour = mask.takeColour(); break;
            default: out_.putLiteral(code, mask);
            }
        }
        return colour;
    }

private:
    bool hasDate() const { return value_.year != no_date; }
    bool hasMonth() const { return hasDate() && value_.month <= 11; }
    bool hasDay() const { return hasDate() && value_.day >= 1 && value_.day <= 31; }
    bool hasTime() const { return value_.hour != no_time; }

    void number(bool known, int32_t value, int32_t digits) {
        if (known)
            out_.putNumber(value, digits);
        else
            out_.put("??");
    }

    void name(bool known, const char (*names)[30], int32_t index, const char* missing) {
        out_.put(known ? names[index] : missing);
    }

    void year(int32_t digits) {
        if (!hasDate()) return out_.put(std::string_view("????", digits));
        int32_t year = value_.year + 1900;
        if (year < 0) out_.put('-');
        out_.putNumber(std::abs(year) % (digits == 2 ? 100 : 100'000), digits);
    }

    void halfOfDay(const std::string_view (&texts)[2]) {
        std::string_view text = texts[value_.hour >= 12];
        out_.put(hasTime() ? text : std::string_view("??", text.size()));
    }

    void fraction(uint32_t digits) {
        if (!hasTime()) return out_.put(std::string_view("??????").substr(0, digits));
        uint32_t left = static_cast<uint32_t>(value_.microseconds) % 1'000'000;
        for (uint32_t unit = 100'000; digits && unit; --digits, unit /= 10) {
            out_.put(static_cast<char>('0' + left / unit));
            left %= unit;
        }
    }

    ShownText& out_;
    SH_TIME value_;
};

}   // namespace

uint32_t shformatDateTime(char* out, uint32_t limit, const char* compiled, const SH_TIME* value, int32_t selector) {
    ShownText shown(out, limit);
    const char* section = findSection(compiled, selectedSection(selector));
    return section ? DateText(shown, value ? *value : nothing).show(MaskReader(section)) : 0;
}
