// Reads dates and times as people type them: numbers and month names, in the order of the user's region.
//
// The fields of a text count by position: three for the date, whose order is a setting, then hour, minute,
// second and the fraction. A first field of four digits is a year, and the rest of the date follows it as
// month and day. The caller's record is written only when the whole text was understood.

#include <cstring>

#include "foundation/dates/datetime.h"
#include "foundation/formats/locale_settings.h"
#include "foundation/text/multibyte.h"
#include "platform/profile.h"
#include "platform/settings_mark.h"

using namespace dates;

namespace {

enum Fault : int32_t {
    understood,
    bad_day,
    bad_month,
    bad_second,
    bad_minute,
    bad_hour,
    bad_text,
    bad_year,
    bad_fraction
};

enum Field { month, day, year, hour, minute, second, fraction, field_count };

constexpr Field date_orders[][3] = {{month, day, year}, {day, month, year}, {year, month, day}};
constexpr int32_t year_first = 2, first_of_time = 3, longest_token = 19;

// Of the fields that are checked by their value alone.
constexpr struct {
    int32_t lowest, highest;
    Fault fault;
} ranges[field_count] = {
    {1, 12, bad_month}, {1, 31, bad_day}, {}, {0, 23, bad_hour}, {0, 59, bad_minute}, {0, 59, bad_second}, {},
};

class DateText {
public:
    DateText(const char* text, int32_t kind) : at_(text), kind_(kind) {
        first_ = position_ = kind == parse_time ? first_of_time : 0;
        last_ = kind == parse_time || kind == parse_date_time ? fraction : first_of_time - 1;
    }

    Fault read() {
        while (*at_) {
            Fault fault = text::isSpace(*at_) ? (++at_, understood) : readNext();
            if (fault) return fault;
        }
        return checkWhole();
    }

    void store(SH_TIME* out) const {
        if (kind_ != parse_time) {
            out->year = static_cast<int16_t>(values_[year] - 1900);
            out->month = static_cast<uint8_t>(values_[month] - 1);
            out->day = static_cast<uint8_t>(values_[day]);
        } else {
            out->year = no_date;
        }
        if (kind_ == parse_date) {
            out->hour = no_time;
            return;
        }
        out->hour = static_cast<uint8_t>(valueOrZero(hour));
        out->minute = static_cast<uint8_t>(valueOrZero(minute));
        out->second = static_cast<uint8_t>(valueOrZero(second));
        out->microseconds = valueOrZero(fraction);
    }

private:
    static constexpr int32_t missing = -1;

    int32_t valueOrZero(Field field) const { return values_[field] == missing ? 0 : values_[field]; }

    Field fieldHere() {
        if (position_ >= first_of_time) return Field(position_);
        if (order_ == missing) order_ = regionalOrder();
        return date_orders[order_][position_];
    }

    static bool isLetter(char byte) { return byte & 0x80 || text::isLetter(static_cast<uint8_t>(byte)); }

    static int32_t regionalOrder() {
        thread_local platform::SettingsMark mark;
        thread_local int32_t order;
        if (mark.isOld()) order = GetProfileIntA("intl", "iDate", 0);
        return order >= 0 && order <= year_first ? order : 0;
    }

    Fault readNext() {
        if (closed_) return bad_text;
        if ((at_[1] | 0x20) == 'm' && ((*at_ | 0x20) == 'a' || (*at_ | 0x20) == 'p')) return readHalfOfDay();
        if (position_ > last_) return bad_text;
        if (std::strchr(",-./:", *at_)) {
            ++at_;
            return position_ == first_ ? bad_text : understood;
        }
        if (text::isDigit(*at_)) return readNumber();
        if (isLetter(*at_) && fieldHere() == month) return readMonthName();
        return bad_text;
    }

    Fault readHalfOfDay() {
        bool afternoon = (*at_ | 0x20) == 'p';
        int32_t& value = values_[hour];
        at_ += 2;
        if (value == missing) return bad_text;
        if (afternoon) {
            if (value == 12) return understood;
            value += 12;
            if (value > 23) return bad_hour;
        } else if (value == 12) {
            value = 0;
        } else if (value == 0 && valueOrZero(minute) == 0) {
            return bad_hour;
        }
        closed_ = true;
        return understood;
    }

    Fault readNumber() {
        constexpr int32_t beyond_all_ranges = 10'000'000;
        int32_t value = 0, digits = 0;
        for (; text::isDigit(*at_); ++at_, ++digits) {
            if (digits == longest_token) return bad_text;
            if (value < beyond_all_ranges) value = value * 10 + (*at_ - '0');
        }
        if (position_ == 0 && digits == 4) order_ = year_first;

        Field field = fieldHere();
        ++position_;
        if (field == year) return takeYear(value, digits);
        if (field == fraction) return takeFraction(value, digits);
        if (value < ranges[field].lowest || value > ranges[field].highest) return ranges[field].fault;
        values_[field] = value;
        return understood;
    }

    Fault takeYear(int32_t value, int32_t digits) {
        if (digits != 2 && digits != 4) return bad_year;
        values_[year] = digits == 4 ? value : dates::yearOfTwoDigits(value);
        return understood;
    }

    Fault takeFraction(int32_t value, int32_t digits) {
        if (value > 999'999) return bad_fraction;
        for (; digits < 6; ++digits) value *= 10;
        values_[fraction] = value;
        return understood;
    }

    // A point after a shortened name is read as any separator is.
    Fault readMonthName() {
        char name[longest_token + 1];
        int32_t length = 0;
        for (; isLetter(*at_); ++at_) {
            if (length == longest_token) return bad_text;
            name[length++] = *at_;
        }
        name[length] = 0;
        auto beginsLike = [&name](const char* known) {   // most are told apart by their first letters
            return (*known | *name) & 0x80 || (*known | 0x20) == (*name | 0x20);
        };
        for (const formats::MonthName& known : formats::localeSettings().parsedMonths)
            if (beginsLike(known.name) && lstrcmpiA(known.name, name) == 0) {
                values_[month] = known.month;
                ++position_;
                return understood;
            }
        return bad_text;
    }

    Fault checkWhole() const {
        if (kind_ == parse_time) return values_[hour] == missing ? bad_text : understood;
        if (values_[day] == missing || values_[month] == missing || values_[year] == missing) return bad_text;
        return values_[day] > daysInMonth(values_[year], values_[month] - 1) ? bad_day : understood;
    }

    const char* at_;
    int32_t kind_;
    int32_t order_ = missing;           // of the date; the setting is read once it counts
    int32_t first_, position_, last_;   // of the fields: where the text begins, what is next, what may be
    bool closed_ = false;               // nothing may follow
    int32_t values_[field_count] = {missing, missing, missing, missing, missing, missing, missing};
};

}   // namespace

int32_t shdtParse(SH_TIME* out, const char* text, int32_t kind) {
    if (!out || !text) return bad_text;
    DateText date(text, kind);
    Fault fault = date.read();
    if (!fault) date.store(out);
    return fault;
}
