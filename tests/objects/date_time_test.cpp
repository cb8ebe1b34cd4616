// Date and time objects.

#include "velmorandine/utilities.h"

#include <gtest/gtest.h>

#include "fixture.h"

using namespace objects;

namespace {

SH_TIME at(int year, int month, int day, int hour = no_time, int minute = 0, int second = 0, int microseconds = 0) {
    SH_TIME value;
    shdtBuildTime(&value, year, month, day, hour, minute, second, microseconds);
    return value;
}

SH_TIME timeOnly(int hour, int minute = 0) {
    SH_TIME value = at(1900, 1, 0, hour, minute);
    value.year = no_date;
    return value;
}

Counted<IDateTime> object(const SH_TIME& value) {
    Counted<IDateTime> made;
    CreateDateTimeFromPSH_TIME(&value, made.out());
    return made;
}

std::string fields(const SH_TIME& value) {
    char text[64];
    snprintf(text, sizeof text, "%d-%d-%d %d:%d:%d.%d", value.year == no_date ? 0 : value.year + 1900, value.month + 1,
             value.day, value.hour, value.minute, value.second, value.microseconds);
    return text;
}

}   // namespace

TEST(DateTime, AddsAsACalendarDoes) {
    struct {
        SH_TIME from;
        int32_t unit, amount;
        SH_TIME expected;
    } cases[] = {
        {at(2000, 12, 5), unit_month, 1, at(2001, 1, 5)},
        {at(2000, 3, 5), unit_month, 14, at(2001, 5, 5)},
        {at(2000, 3, 31), unit_month, -1, at(2000, 2, 29)},
        {at(2000, 1, 31), unit_month, 1, at(2000, 2, 29)},
        {at(2000, 2, 29), unit_year, 1, at(2001, 2, 28)},
        {at(2000, 1, 5), unit_month, -13, at(1998, 12, 5)},
        {at(2000, 2, 5), unit_year, -101, at(1899, 2, 5)},
        {at(2000, 2, 28), unit_day, 2, at(2000, 3, 1)},
        {at(2000, 1, 1, 20), unit_hour, 30, at(2000, 1, 3, 2)},
        {at(2000, 1, 1, 1), unit_hour, -2, at(1999, 12, 31, 23)},
        {at(2000, 1, 1, 0, 0), unit_minute, -1, at(1999, 12, 31, 23, 59)},
        {at(2000, 1, 1, 23, 59, 59), unit_second, 1, at(2000, 1, 2, 0)},
        {at(2000, 1, 1, 10, 0, 0, 700000), unit_microsecond, 1500000, at(2000, 1, 1, 10, 0, 2, 200000)},
        {at(2000, 1, 1, 10), unit_microsecond, -1, at(2000, 1, 1, 9, 59, 59, 999999)},
        {at(2000, 1, 1), unit_hour, 25, at(2000, 1, 2, 1)},   // a date counts as its midnight
        {at(2000, 1, 1), unit_hour, 0, at(2000, 1, 1)},
        {timeOnly(23), unit_hour, 2, timeOnly(1)},   // a time goes round the clock
        {timeOnly(23), unit_day, 2, timeOnly(23)},
        {at(2000, 1, 1, 10), 7, 2, at(2000, 1, 1, 10)},
    };
    for (auto& row : cases) {
        Counted<IDateTime> sum;
        SH_TIME value = {};
        ASSERT_EQ(object(row.from)->Add(row.unit, sum.out(), row.amount), S_OK) << fields(row.from);
        CopyDateTimeToPSH_TIME(sum.get(), &value);
        EXPECT_EQ(fields(value), fields(row.expected)) << row.amount << " of " << row.unit;
    }
    for (int32_t unit : {unit_year, unit_month, unit_day, unit_hour}) {
        Counted<IDateTime> sum;
        EXPECT_EQ(object(at(2000, 1, 1))->Add(unit, sum.out(), INT32_MAX), E_FAIL) << unit;
        EXPECT_FALSE(sum);
    }
}

TEST(DateTime, ComparesEachKindByItsOwnPart) {
    auto earlier = object(at(2000, 1, 31, 10)), later = object(at(2000, 2, 1, 9));
    int32_t order = 9, days = 9;
    EXPECT_EQ(earlier->Compare(later.get(), &order), S_OK);
    EXPECT_EQ(order, -1);
    EXPECT_EQ(earlier->Compare(earlier.get(), &order), S_OK);
    EXPECT_EQ(order, 0);
    EXPECT_EQ(query<ITime>(earlier.get())->Compare(query<ITime>(later.get()).get(), &order), S_OK);
    EXPECT_EQ(order, 1);
    EXPECT_EQ(later->Difference(earlier.get(), unit_day, &days), S_OK);
    EXPECT_EQ(days, -30);
}

TEST(DateTime, ReadsTextAndRefusesWhatIsNone) {
    Counted<IDate> date;
    Counted<ITime> time;
    int32_t year = 0, month = 0, weekday = 0, minute = 0;
    ASSERT_EQ(CreateDateFromLPTSTR("1899-01-01", date.out()), S_OK);
    date->Year(&year);
    date->Month(&month);
    date->DayOfWeek(&weekday);
    EXPECT_EQ(year, 1899);
    EXPECT_EQ(month, 1);
    EXPECT_EQ(weekday, 1);
    EXPECT_TRUE(query<ITime>(date.get()));
    ASSERT_EQ(CreateTimeFromString(text("12:34 PM").get(), time.out()), S_OK);
    time->Minute(&minute);
    EXPECT_EQ(minute, 34);

    IDate* refused = date.get();
    EXPECT_EQ(CreateDateFromLPTSTR("2001-02-29", &refused), E_FAIL);
    EXPECT_EQ(refused, nullptr);
    EXPECT_EQ(CreateTimeFromString(text(nullptr).get(), time.out()), E_FAIL);
}

TEST(DateTime, PrintsWhatItHas) {
    EXPECT_EQ(printed(object(at(2000, 12, 31)).get()), "12/31/00");
    EXPECT_EQ(printed(object(at(2000, 12, 31, 0, 30)).get()), "12/31/00");
    EXPECT_EQ(printed(object(at(2000, 12, 31, 13, 30)).get()), "12/31/00 13:30:00");
    EXPECT_EQ(printed(object(timeOnly(13, 30)).get()), "13:30:00");
    EXPECT_EQ(printed(object(timeOnly(0, 30)).get()), "00:30:00");
}
