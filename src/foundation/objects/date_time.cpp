// How `Add` moves a value: years and months count in months, everything shorter in microseconds of the day with the
// overflow in whole days. So negative amounts borrow as a calendar does. A date without a time counts as midnight
// once hours or less are added to it; a time without a date stays one and goes round the clock.
//
// A move by months or years that reaches a shorter month ends at its last day: 31 January and a month is 29 February.

#include "velmorandine/utilities.h"

#include <algorithm>

#include "foundation/formats/display_format.h"
#include "foundation/objects/text_parts.h"

using namespace objects;

namespace {

// Implements dates and times as one immutable class over an SH_TIME, with the arithmetic in free
// functions beneath it. The factories at the end parse or copy a value into a new object. Add
// copies the value, lets `move` send it to the month, day or time arithmetic by its unit, and
// wraps the outcome in another object. Comparing and subtracting read the other object's value
// directly instead of asking through its interface. Marks in the year and hour fields, `no_date`
// and `no_time`, say which half is missing, and the arithmetic must look at them before it uses
// those fields.
constexpr int64_t second_length = 1'000'000, minute_length = 60 * second_length, hour_length = 60 * minute_length,
                  day_length = 24 * hour_length;

// Gives the field as it is stored, the year counted from 1900 and the month from 0. That does no
// harm in a subtraction, where both offsets cancel out. An unknown unit gives 0 on both sides and
// so a difference of 0.
int32_t fieldOf(const SH_TIME& value, int32_t unit) {
    switch (unit) {
    case unit_year: return value.year;
    case unit_month: return value.month;
    case unit_day: return value.day;
    case unit_hour: return value.hour;
    case unit_minute: return value.minute;
    case unit_second: return value.second;
    case unit_microsecond: return value.microseconds;
    default: return 0;
    }
}

// Works on one running count of months. January 1900 less one month is 0 * 12 + 0 - 1 = -1, which
// gives month 11 and year (-1 - 11) / 12 = -1, December 1899.
bool moveMonths(SH_TIME& value, int64_t months) {
    int64_t total = int64_t{value.year} * 12 + value.month + months;
    // The remainder of a negative number is negative in C++, so 12 is added and the remainder
    // taken again to land in 0 to 11.
    int64_t month = (total % 12 + 12) % 12;
    int64_t year = (total - month) / 12;
    // Checked before the year is narrowed to 16 bits. The result must also stay above `no_date`,
    // or a moved date would read as one that is missing.
    if (year <= no_date || year > INT16_MAX) return false;
    value.year = static_cast<int16_t>(year);
    value.month = static_cast<uint8_t>(month);
    // The day is only ever cut down, so moving back does not undo a move: 31 January 2024 plus a
    // month is 29 February, and less a month again 29 January.
    value.day = static_cast<uint8_t>(std::min<int32_t>(value.day, dates::daysInMonth(value.year + 1900, value.month)));
    return true;
}

// The cast loses nothing for the callers here: a day amount starts out as an int32_t, and a carry
// from hours or less is smaller than the amount that caused it.
bool moveDays(SH_TIME& value, int64_t days) {
    return shdtRelativeDate(&value, &value, static_cast<int32_t>(days));
}

// Adds to the microseconds since midnight and splits the sum into a time of day and whole days.
// 00:30 less one hour is -0.5 hours: the rest is 23.5 hours, so the time becomes 23:30 and (-0.5 -
// 23.5) / 24 = -1 day is carried.
bool moveTime(SH_TIME& value, int64_t microseconds) {
    int64_t total = microseconds;
    // Without a time the old fields are left out of the sum, which makes the value start from
    // midnight. The writes below then replace the mark with a real hour.
    if (value.hour != no_time)
        total +=
            value.hour * hour_length + value.minute * minute_length + value.second * second_length + value.microseconds;
    int64_t rest = (total % day_length + day_length) % day_length;
    value.hour = static_cast<uint8_t>(rest / hour_length);
    value.minute = static_cast<uint8_t>(rest % hour_length / minute_length);
    value.second = static_cast<uint8_t>(rest % minute_length / second_length);
    value.microseconds = static_cast<int32_t>(rest % second_length);
    // The carry is passed on even when it is zero or the value has no date, so the round-the-clock
    // behaviour of a bare time rests on `shdtRelativeDate` accepting such a value.
    return moveDays(value, (total - rest) / day_length);
}

bool move(SH_TIME& value, int32_t unit, int64_t amount) {
    // An amount of 0 must leave early, since moveTime would turn a date without a time into one at
    // midnight. Years, months and days on a value without a date succeed and change nothing; the
    // test relies on these units having the lowest numbers.
    if (amount == 0 || (value.year == no_date && unit <= unit_day)) return true;
    switch (unit) {
    case unit_year: return moveMonths(value, amount * 12);
    case unit_month: return moveMonths(value, amount);
    case unit_day: return moveDays(value, amount);
    case unit_hour: return moveTime(value, amount * hour_length);
    case unit_minute: return moveTime(value, amount * minute_length);
    case unit_second: return moveTime(value, amount * second_length);
    case unit_microsecond: return moveTime(value, amount);
    default: return true;
    }
}

// The marks are tested first, so that the tests further down see a real hour and a real year.
const char* printedForm(const SH_TIME& value) {
    if (value.hour == no_time) return "[SHORTDATE]";
    if (value.year == no_date) return "[TIME]";
    if (value.hour == 0) return "[SHORTDATE]";   // midnight prints as the date alone
    return value.day ? "[SHORTDATE] [TIME]" : "[TIME]";
}

class DateTime final : public CountedObject<DateTime, IDateTime, IDate, ITime, IPrintable> {
public:
    explicit DateTime(const SH_TIME& value) noexcept : value_(value) {}

    // The distances go from coarse to fine: days decide first, then the time, then what is left
    // within it. Through IDate the time is ignored, and through ITime the date.
    HRESULT Compare(IDateTime* other, int32_t* out) override {
        return compareBy(other, out, {shdtDiffDate, shdtDiffTime, shdtDiffMSec});
    }
    HRESULT Compare(IDate* other, int32_t* out) override { return compareBy(other, out, {shdtDiffDate}); }
    HRESULT Compare(ITime* other, int32_t* out) override { return compareBy(other, out, {shdtDiffTime, shdtDiffMSec}); }

    HRESULT GetDate(IDate** out) override { return out ? handOut<IDate>(this, out) : E_INVALIDARG; }
    // The object keeps its date when it is seen as an ITime, so adding an hour to 23:30 through
    // that interface still carries into the next day.
    HRESULT GetTime(ITime** out) override { return out ? handOut<ITime>(this, out) : E_INVALIDARG; }

    HRESULT Difference(IDateTime* other, int32_t unit, int32_t* out) override { return difference(other, unit, out); }
    HRESULT Difference(IDate* other, int32_t unit, int32_t* out) override { return difference(other, unit, out); }
    HRESULT Difference(ITime* other, int32_t unit, int32_t* out) override { return difference(other, unit, out); }

    HRESULT Add(int32_t unit, IDateTime** out, int32_t amount) override { return add(unit, out, amount); }
    HRESULT Add(int32_t unit, IDate** out, int32_t amount) override { return add(unit, out, amount); }
    HRESULT Add(int32_t unit, ITime** out, int32_t amount) override { return add(unit, out, amount); }

    HRESULT Year(int32_t* out) override { return give(value_.year + 1900, out); }
    HRESULT Month(int32_t* out) override { return give(value_.month + 1, out); }
    HRESULT Day(int32_t* out) override { return give(value_.day, out); }
    HRESULT DayOfWeek(int32_t* out) override { return give(shdtDayOfWeek(&value_) + 1, out); }
    HRESULT Hour(int32_t* out) override { return give(value_.hour, out); }
    HRESULT Minute(int32_t* out) override { return give(value_.minute, out); }
    HRESULT Second(int32_t* out) override { return give(value_.second, out); }
    HRESULT Microsecond(int32_t* out) override { return give(value_.microseconds, out); }

    HRESULT ToString(IString** out) override {
        char mask[512], text[49];
        if (shformatCmplDateTimeMask(mask, printedForm(value_), sizeof mask) != 0) return E_FAIL;
        shformatDateTime(text, sizeof text - 1, mask, &value_, format_by_value);
        return CreateString(text, out);
    }

    template <class Interface>
    static const SH_TIME& valueOf(Interface* object) {
        // Each interface lies at its own offset in the object, and the cast corrects for that.
        // Nothing checks at run time that the object really is a DateTime.
        return static_cast<DateTime*>(object)->value_;
    }

private:
    using Distance = int32_t (*)(const SH_TIME*, const SH_TIME*);

    template <class Interface>
    HRESULT compareBy(Interface* other, int32_t* out, std::initializer_list<Distance> distances) {
        if (!other || !out) return E_INVALIDARG;
        *out = 0;
        // The first distance that is not zero settles the result; the later ones are then no
        // longer asked.
        for (Distance distance : distances)
            if (*out == 0) *out = signOf(distance(&value_, &valueOf(other)));
        return S_OK;
    }

    template <class Interface>
    HRESULT difference(Interface* other, int32_t unit, int32_t* out) {
        return other ? give(fieldOf(value_, unit) - fieldOf(valueOf(other), unit), out) : E_INVALIDARG;
    }

    template <class Interface>
    HRESULT add(int32_t unit, Interface** out, int32_t amount) {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        // The move works on a copy, so a failure halfway through leaves this object as it was and
        // `*out` null.
        SH_TIME moved = value_;
        return move(moved, unit, amount) ? createObject<DateTime>(out, moved) : E_FAIL;
    }

    // Const because GetDate and GetTime share the object instead of copying it: a change would
    // show through every interface handed out.
    const SH_TIME value_;
};

// The value is taken as it stands, marks included, without a check of its ranges.
template <class Interface>
HRESULT fromValue(const SH_TIME* value, Interface** out) {
    return value ? createObject<DateTime>(out, *value) : E_INVALIDARG;
}

template <class Interface>
HRESULT fromText(const char* text, int32_t kind, Interface** out) {
    if (!text || !out) return E_INVALIDARG;
    *out = nullptr;
    SH_TIME value = {};
    // Here 0 means success, the opposite of `shdtRelativeDate` above, whose result is used as true
    // for success.
    return shdtParse(&value, text, kind) == 0 ? createObject<DateTime>(out, value) : E_FAIL;
}

template <class Interface>
HRESULT fromString(IString* string, int32_t kind, Interface** out) {
    std::string_view text;
    HRESULT result = textOf(string, &text);
    // Only the start of the text is passed on and its length is dropped, so the bytes have to end
    // with a zero.
    return result < 0 ? result : fromText(text.data(), kind, out);
}

template <class Interface>
HRESULT copyValue(Interface* object, SH_TIME* out) {
    // Tested before `out`, so a null object succeeds even with a null destination. The destination
    // then keeps its old content, and a caller who may pass null should fill it beforehand.
    if (!object) return S_OK;
    if (!out) return E_INVALIDARG;
    *out = DateTime::valueOf(object);
    return S_OK;
}

}   // namespace

// The factories for text differ only in the kind passed to the parser and in the interface
// returned; the object behind them is of the same class.
HRESULT CreateDateTimeFromLPTSTR(const char* text, IDateTime** out) {
    return fromText(text, parse_date_time, out);
}
HRESULT CreateDateFromLPTSTR(const char* text, IDate** out) {
    return fromText(text, parse_date, out);
}
HRESULT CreateTimeFromLPTSTR(const char* text, ITime** out) {
    return fromText(text, parse_time, out);
}

HRESULT CreateDateTimeFromString(IString* text, IDateTime** out) {
    return fromString(text, parse_date_time, out);
}
HRESULT CreateDateFromString(IString* text, IDate** out) {
    return fromString(text, parse_date, out);
}
HRESULT CreateTimeFromString(IString* text, ITime** out) {
    return fromString(text, parse_time, out);
}

HRESULT CreateDateTimeFromPSH_TIME(const SH_TIME* value, IDateTime** out) {
    return fromValue(value, out);
}
HRESULT CreateDateFromPSH_TIME(const SH_TIME* value, IDate** out) {
    return fromValue(value, out);
}
HRESULT CreateTimeFromPSH_TIME(const SH_TIME* value, ITime** out) {
    return fromValue(value, out);
}

HRESULT CopyTimeToPSH_TIME(ITime* time, SH_TIME* out) {
    return copyValue(time, out);
}
HRESULT CopyDateToPSH_TIME(IDate* date, SH_TIME* out) {
    return copyValue(date, out);
}
HRESULT CopyDateTimeToPSH_TIME(IDateTime* value, SH_TIME* out) {
    return copyValue(value, out);
}
