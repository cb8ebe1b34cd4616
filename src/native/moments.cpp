// Dates, times and date-times as objects of the native interface. The fields of their records are given and taken as they are.

#include <algorithm>
#include <cstdio>

#include "foundation/dates/datetime.h"
#include "native/record_value.h"

using namespace native;

namespace {

constexpr int16_t first_year = 1900;   // in the year's field of a record that gets no date
constexpr int32_t last_second = 24 * 60 * 60 - 1;

// Month and day stay 0, and so does the time, which makes this midnight without a date.
SH_TIME withoutDate() {
    SH_TIME record = {};
    record.year = first_year;
    return record;
}

// What the three kinds share: reading a text into the record and reading one field out of it.
// RecordValue does the rest and calls the `compare` of Self, so each kind has to define one.
template <class Self, class Kind, class... Roles>
class Moment : public RecordValue<Self, SH_TIME, Kind, Roles...> {
public:
    using RecordValue<Self, SH_TIME, Kind, Roles...>::RecordValue;

protected:
    using RecordValue<Self, SH_TIME, Kind, Roles...>::record_;

    int32_t parse(IKZIString* string, int32_t kind) {
        const char* text = textOf(string);
        if (!text) return KZRESULT_FAIL;
        // The parser works on a copy, so a text that it refuses leaves the object's record as it
        // was. A null object starts from the record without a date and stops being null when
        // parsing succeeds.
        SH_TIME parsed = record_.value_or(withoutDate());
        if (shdtParse(&parsed, text, kind) != 0) return KZRESULT_FAIL;
        record_ = parsed;
        return 0;
    }

    // The pointer to member picks the field, and `answer` widens it to the type of the result. A
    // null object fails and leaves the result unwritten.
    template <class Value, class Result>
    int32_t field(Value SH_TIME::*member, Result* out) const {
        return record_ ? answer((*record_).*member, out) : KZRESULT_FAIL;
    }
};

class Date final : public Moment<Date, IKZIDate, IKZIBlobForm<IKZIDate>, IKZITextForm<IKZIDate>> {
public:
    using Moment::Moment;

    // The first difference.
    static int32_t compare(const SH_TIME& a, const SH_TIME& b) {
        // The sign gives the order, but the size is no number of days: 1 March 2024 against 28
        // February 2024 gives 1, the difference of the months, though two days lie between them.
        if (a.year != b.year) return a.year - b.year;
        return a.month != b.month ? a.month - b.month : a.day - b.day;
    }

    int32_t GetYear(int16_t* out) override { return field(&SH_TIME::year, out); }
    int32_t GetMonth(int32_t* out) override { return field(&SH_TIME::month, out); }
    int32_t GetDay(int32_t* out) override { return field(&SH_TIME::day, out); }
    int32_t GetDayOfWeek(int32_t* out) override {
        return record_ ? answer(shdtDayOfWeek(&*record_), out) : KZRESULT_FAIL;
    }
    int32_t DaysBetween(IKZIDate* other, int32_t* out) override {
        // The other date is asked for its record through IKZIRawValue, so it need not be an object
        // of this class. The pointer leads into that object and must not be kept beyond the call.
        const SH_TIME* theirs = recordOf(other);
        return record_ && theirs ? answer(shdtDiffDate(&*record_, theirs), out) : KZRESULT_FAIL;
    }
    int32_t RelativeDate(int32_t days, IKZIDate** out) override {
        // The shifted date goes into a record of its own and from there into a new object; this
        // one keeps its date.
        SH_TIME moved = {};
        if (!record_ || !shdtRelativeDate(&moved, &*record_, days)) return KZRESULT_FAIL;
        return create<Date>(out, &moved);
    }
    int32_t ToText(IKZIString**) override { return KZRESULT_FAIL; }
    int32_t FromText(IKZIString* text) override { return parse(text, parse_date); }
    int32_t DayName(IKZIString** out) override {
        char name[100] = "";
        if (!record_) return KZRESULT_FAIL;
        shdtDayName(shdtDayOfWeek(&*record_), name);
        return CreateKZIString(name, out);
    }
};

class Time final : public Moment<Time, IKZITime> {
public:
    using Moment::Moment;

    // Looks at the time fields alone, so records of different dates compare as equal when their
    // times are the same.
    static int32_t compare(const SH_TIME& a, const SH_TIME& b) {
        if (a.hour != b.hour) return a.hour - b.hour;
        if (a.minute != b.minute) return a.minute - b.minute;
        return a.second != b.second ? a.second - b.second : a.microseconds - b.microseconds;
    }

    int32_t QueryInterface(const KZIID& id, void** out) override {
        // Two more ids, derived from byte 7 of Data4 in the interface's own id, are answered as if
        // that id had been asked for.
        const bool isOwnForm =
            id == native_ids::of(IKZITime::id.Data4[7], 1) || id == native_ids::of(IKZITime::id.Data4[7], 2);
        return Moment::QueryInterface(isOwnForm ? IKZITime::id : id, out);
    }

    int32_t GetHour(int32_t* out) override { return field(&SH_TIME::hour, out); }
    int32_t GetMinute(int32_t* out) override { return field(&SH_TIME::minute, out); }
    int32_t GetSecond(int32_t* out) override { return field(&SH_TIME::second, out); }
    int32_t SecondsBetween(IKZITime* other, int32_t* out) override {
        const SH_TIME* theirs = recordOf(other);
        return record_ && theirs ? answer(shdtDiffTime(&*record_, theirs), out) : KZRESULT_FAIL;
    }
    int32_t RelativeTime(int32_t seconds, IKZITime** out) override {
        if (!record_) return KZRESULT_FAIL;
        // Summed in 64 bits, as the seconds given may be near the limit of 32 bits. The result
        // stays within the day instead of wrapping: 23:59:50 is 86390, and 20 seconds more make
        // 86410, which is cut to 86399, or 23:59:59. A sum below zero becomes midnight.
        // Microseconds are dropped.
        const int64_t sum = int64_t{seconds} + record_->second + record_->minute * 60 + record_->hour * 3600;
        const auto moved = static_cast<int32_t>(std::clamp<int64_t>(sum, 0, last_second));
        return CreateKZITime(moved / 3600, moved % 3600 / 60, moved % 60, out);
    }
    int32_t ToText(IKZIString**) override { return KZRESULT_FAIL; }
    int32_t FromText(IKZIString* text) override { return parse(text, parse_time); }
};

class DateTime final : public Moment<DateTime, IKZIDateTime, IKZIBlobForm<IKZIDateTime>, IKZITextForm<IKZIDateTime>> {
public:
    using Moment::Moment;

    static int32_t compare(const SH_TIME& a, const SH_TIME& b) {
        // The times decide only between equal dates.
        const int32_t dates = Date::compare(a, b);
        return dates ? dates : Time::compare(a, b);
    }

    // The new object gets the whole record, so a date keeps the hours and a time keeps the day;
    // their comparisons pass over these. A null date-time gives objects that are null themselves.
    int32_t GetDate(IKZIDate** out) override { return create<Date>(out, recordOrNull()); }
    int32_t GetTime(IKZITime** out) override { return create<Time>(out, recordOrNull()); }
    int32_t ToText(IKZIString** out) override {
        char text[80] = "(Null)";
        if (record_)
            std::snprintf(text, sizeof text, "%d/%d/%d %d:%d:%d", record_->year + first_year, record_->month + 1,
                          record_->day, record_->hour, record_->minute, record_->second);
        return CreateKZIString(text, out);
    }
    int32_t FromText(IKZIString*) override { return KZRESULT_FAIL; }
};

}   // namespace

int32_t CreateKZIDate(int32_t year, int32_t month, int32_t day, IKZIDate** out) {
    SH_TIME record = {};
    record.year = static_cast<int16_t>(year);
    record.month = static_cast<uint8_t>(month);
    record.day = static_cast<uint8_t>(day);
    return create<Date>(out, &record);
}

int32_t CreateKZITime(int32_t hour, int32_t minute, int32_t second, IKZITime** out) {
    SH_TIME record = {};
    record.hour = static_cast<uint8_t>(hour);
    record.minute = static_cast<uint8_t>(minute);
    record.second = static_cast<uint8_t>(second);
    return create<Time>(out, &record);
}

int32_t CreateKZIDateToday(IKZIDate** out) {
    SH_TIME now = {};
    // The constructor copies the record, so it may lie on the stack here. The date made from it
    // keeps the time of day as well.
    return create<Date>(out, shdtNow(&now));
}

int32_t CreateKZITimeNow(IKZITime** out) {
    SH_TIME now = {};
    return create<Time>(out, shdtNow(&now));
}

// Both objects must be there and offer their records, but either record may be null. The result is
// never null itself: a null date leaves the year 1900 with month and day 0, and a null time leaves
// midnight.
int32_t CreateKZIDateTime(IKZIDate* date, IKZITime* time, IKZIDateTime** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    void *day = nullptr, *hours = nullptr;
    // These references keep both objects alive while their records are read through the bare
    // addresses below.
    const auto rawDate = query<IKZIRawValue<IKZIDate>>(date);
    const auto rawTime = query<IKZIRawValue<IKZITime>>(time);
    if (!rawDate || !rawTime || rawDate->GetRecordAddress(&day) < 0 || rawTime->GetRecordAddress(&hours) < 0)
        return KZRESULT_FAIL;
    SH_TIME record = withoutDate();
    if (const auto* from = static_cast<const SH_TIME*>(day)) {
        record.year = from->year;
        record.month = from->month;
        record.day = from->day;
    }
    if (const auto* from = static_cast<const SH_TIME*>(hours)) {
        record.hour = from->hour;
        record.minute = from->minute;
        record.second = from->second;
        record.microseconds = from->microseconds;
    }
    return create<DateTime>(out, &record);
}

// The factories for records take null as well and then make an object whose IsNull is true. They
// hand out the raw interface of the object, not its main one.
int32_t CreateKZIDateRuntime(const SH_TIME* record, IKZIRawValue<IKZIDate>** out) {
    return create<Date>(out, record);
}
int32_t CreateKZITimeRuntime(const SH_TIME* record, IKZIRawValue<IKZITime>** out) {
    return create<Time>(out, record);
}
int32_t CreateKZIDateTimeRuntime(const SH_TIME* record, IKZIRawValue<IKZIDateTime>** out) {
    return create<DateTime>(out, record);
}
