// Dates: the arithmetic of days, and reading what people type.

#include "foundation/dates/datetime.h"

#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cmath>
#include <ostream>

#include "../regional_settings.h"

using namespace dates;

static bool operator==(const SH_TIME& a, const SH_TIME& b) {
    return a.microseconds == b.microseconds && a.year == b.year && a.month == b.month && a.day == b.day &&
           a.hour == b.hour && a.minute == b.minute && a.second == b.second;
}

// The record counts years from 1900 and months from 0. The plus signs make numbers of the small
// fields, which might otherwise be printed as characters.
static std::ostream& operator<<(std::ostream& out, const SH_TIME& value) {
    return out << value.year + 1900 << '-' << value.month + 1 << '-' << +value.day << ' ' << +value.hour << ':'
               << +value.minute << ':' << +value.second << '.' << value.microseconds;
}

namespace {

// Takes the year and the month as people write them, the month from 1.
SH_TIME at(int32_t year, int32_t month, int32_t day, int32_t hour = 0, int32_t minute = 0, int32_t second = 0,
           int32_t microseconds = 0) {
    SH_TIME value;
    return *shdtBuildTime(&value, year, month, day, hour, minute, second, microseconds);
}

// no_time in place of the hour marks a record without a time of day.
SH_TIME dateAlone(int32_t year, int32_t month, int32_t day) {
    return at(year, month, day, no_time);
}

// The record keeps the year less 1900, so 1900 is added here for no_date itself to end up in it.
SH_TIME timeAlone(int32_t hour, int32_t minute, int32_t second = 0, int32_t microseconds = 0) {
    return at(1900 + no_date, 1, 1, hour, minute, second, microseconds);
}

using DateParsing = WithRegion;

}   // namespace

TEST(Date, MovesByDays) {
    struct Case {
        SH_TIME from;
        int32_t days;
        SH_TIME to;
    };
    // 1900 has no 29 February and 2000 has one. 146097 days are 400 years with 97 leap days, after
    // which the calendar repeats. A move by 0 days keeps the time of day.
    for (const Case& c :
         {Case{at(2000, 2, 28), 1, at(2000, 2, 29)}, Case{at(2000, 2, 28), 2, at(2000, 3, 1)},
          Case{at(1900, 3, 1), -1, at(1900, 2, 28)}, Case{at(2000, 12, 31), 1, at(2001, 1, 1)},
          Case{at(2001, 1, 1), -1, at(2000, 12, 31)}, Case{at(1999, 5, 17, 13, 5), 0, at(1999, 5, 17, 13, 5)},
          Case{at(2000, 2, 29), 146097, at(2400, 2, 29)}, Case{at(1, 1, 1), -1, at(0, 12, 31)}}) {
        SH_TIME moved;
        EXPECT_EQ(shdtRelativeDate(&moved, &c.from, c.days), 1);
        EXPECT_EQ(moved, c.to) << c.from << " by " << c.days;
        EXPECT_EQ(shdtDiffDate(&c.to, &c.from), c.days);
    }
}

// Every day of a calendar's cycle and more, counted by hand.
TEST(Date, CountsEveryDay) {
    SH_TIME first = at(1599, 12, 31), day = first, moved;
    // Counts on to the end of 2009, which is more than the 400 years of the cycle.
    for (int32_t count = 0; day.year + 1900 < 2010; ++count) {
        ASSERT_EQ(shdtDiffDate(&day, &first), count) << day;
        // Sunday is 0. The first day, 31 December 1599, was a Friday, hence the 5.
        ASSERT_EQ(shdtDayOfWeek(&day), (count + 5) % 7) << day;
        shdtRelativeDate(&moved, &first, count);
        ASSERT_EQ(moved, day);
        // The day is advanced first and set right when it passes the end of its month. From
        // December the month passes 11 and the year moves on.
        if (++day.day <= daysInMonth(day.year + 1900, day.month)) continue;
        day.day = 1;
        if (++day.month < 12) continue;
        day.month = 0;
        ++day.year;
    }
    SH_TIME monday = at(1900, 1, 1);
    EXPECT_EQ(shdtDayOfWeek(&monday), 1);
}

TEST(Date, BearsFieldsOutOfRange) {
    SH_TIME wild = {-5, 32767, 200, 250, 99, 99, 99}, out;
    // Any answer will do here, so long as the call returns.
    shdtDayOfWeek(&wild);
    // Two thousand million days are over five million years, more than the year can hold. The move
    // is refused and the result is a copy of the source.
    EXPECT_EQ(shdtRelativeDate(&out, &wild, 2'000'000'000), 0);
    EXPECT_EQ(out, wild);
    EXPECT_EQ(shdtRelativeDate(&out, &wild, -2'000'000'000), 0);
    char name[30] = "kept";
    // Days run from 0 to 6. For 7 the buffer must stay untouched.
    EXPECT_EQ(shdtDayName(7, name), 0);
    EXPECT_STREQ(name, "kept");
    // None of these has a whole number that an integer could hold. Only coming back is asked of
    // the call.
    for (double day : {double{NAN}, double{INFINITY}, -1e300}) shMJDTimestampTodt(&out, day, day);
}

TEST(Date, ConvertsDayNumbers) {
    double day, fraction;
    // Day 0 of this count begins at midnight on 17 November 1858, so noon is the fraction 0.5.
    SH_TIME value = at(1858, 11, 17, 12);
    shdtToMJDTimestamp(&value, &day, &fraction);
    EXPECT_EQ(day, 0);
    EXPECT_EQ(fraction, 0.5);
    value = timeAlone(6, 0);
    // A record without a date gives day 0, and one without a time gives the fraction 0.
    EXPECT_EQ(*shdtToMJDDate(&value, &day), 0);
    value = dateAlone(2000, 1, 1);
    EXPECT_EQ(*shdtToMJDTime(&value, &fraction), 0);

    // Day 15020 is 1 January 1900. The fraction is dropped, and the time is midnight.
    EXPECT_EQ(*shMJDDateTodt(&value, 15020.75), at(1900, 1, 1));
    EXPECT_EQ(*shMJDTimestampTodt(&value, 51544, 0.5), at(2000, 1, 1, 12));
    // So close to 1 the product with the microseconds of a day can round up to the full 24 hours.
    // The date is still that of the line before, since only the time is set.
    EXPECT_EQ(*shMJDTimeTodt(&value, 1 - 1e-16), at(2000, 1, 1, 23, 59, 59, 999'999)) << "a day ends before 24:00";
}

TEST_F(DateParsing, ReadsDatesInTheOrderOfTheRegion) {
    struct Case {
        const char* order;
        const char* text;
        SH_TIME date;
    };
    // The orders are month first for 0, day first for 1 and year first for 2; the unknown 7 is
    // read like 0. A year of four digits in front is recognised under any of them here. Two digits
    // up to 49 mean 20xx, from 50 on 19xx.
    for (const Case& c :
         {Case{"0", "12/31/99", dateAlone(1999, 12, 31)}, Case{"1", "31.12.2049", dateAlone(2049, 12, 31)},
          Case{"2", "49-2-3", dateAlone(2049, 2, 3)}, Case{"0", "1999-12-31", dateAlone(1999, 12, 31)},
          Case{"1", "2004 2 29", dateAlone(2004, 2, 29)}, Case{"0", "jan. 5 2003", dateAlone(2003, 1, 5)},
          Case{"0", "Jan 5, 2003", dateAlone(2003, 1, 5)}, Case{"1", "5 sePTember 50", dateAlone(1950, 9, 5)},
          Case{"7", "12/31/1999", dateAlone(1999, 12, 31)}}) {
        set({{"iDate", c.order}});
        // Starts as the opposite, a time without a date, so that both the date and the mark for
        // "no time" must be written.
        SH_TIME parsed = timeAlone(0, 0);
        EXPECT_EQ(shdtParse(&parsed, c.text, parse_date), 0) << c.text;
        EXPECT_EQ(parsed, c.date) << c.text;
    }
}

TEST_F(DateParsing, FollowsTheRegionWhoeverChangesIt) {
    // The text is 2 January or 1 February, depending on the order, so the month shows which
    // setting was used.
    auto month = [] {
        SH_TIME parsed;
        shdtParse(&parsed, "1/2/99", parse_date);
        return parsed.month + 1;
    };
    EXPECT_EQ(month(), 1);
    WriteProfileStringA("intl", "iDate", "1");
    EXPECT_EQ(month(), 2) << "a change by this process counts at once";

    if (fork() == 0) {
        WriteProfileStringA("intl", "iDate", "0");
        // Leaves at once, so the child does not go on with the tests or write out buffers it
        // shares with the parent.
        _exit(0);
    }
    wait(nullptr);
    // A change by another process may take a while to be noticed. The steady clock keeps the limit
    // right even if the time of day is set meanwhile.
    auto patience = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (month() != 1 && std::chrono::steady_clock::now() < patience) usleep(1000);
    EXPECT_EQ(month(), 1);
}

TEST_F(DateParsing, ReadsTimes) {
    struct Case {
        const char* text;
        SH_TIME time;
    };
    // Twelve is the first hour of its half: 12:30 AM is 0:30, and 12 pm is noon. After a point, 5
    // is half a second; after a colon, 000012 is twelve microseconds.
    for (const Case& c :
         {Case{"12:30 AM", timeAlone(0, 30)}, Case{"12 pm", timeAlone(12, 0)}, Case{"1:05PM", timeAlone(13, 5)},
          Case{"11:59:59.5", timeAlone(11, 59, 59, 500'000)}, Case{"7:08:09:000012", timeAlone(7, 8, 9, 12)}}) {
        SH_TIME parsed = at(1900, 1, 1);
        EXPECT_EQ(shdtParse(&parsed, c.text, parse_time), 0) << c.text;
        EXPECT_EQ(parsed, c.time) << c.text;
    }
    SH_TIME parsed;
    EXPECT_EQ(shdtParse(&parsed, "1999-12-31 23:59:58:000007", parse_date_time), 0);
    EXPECT_EQ(parsed, at(1999, 12, 31, 23, 59, 58, 7));
    // With 0 as the kind a missing time becomes midnight, whereas parse_date marks it as missing.
    EXPECT_EQ(shdtParse(&parsed, "1999-12-31", 0), 0);
    EXPECT_EQ(parsed, at(1999, 12, 31));
}

TEST_F(DateParsing, ReportsWhatIsWrongAndLeavesTheRecord) {
    struct Case {
        const char* text;
        int32_t kind, fault;
    };
    // The faults are 1 for the day, 2 for the month, 3 for the second, 4 for the minute, 5 for the
    // hour, 6 for the form of the text, 7 for the year and 8 for the fraction. The row of nines is
    // still read as an hour and is too large, but the row of zeros before 12 fails by its form.
    for (const Case& c : {Case{"2001-02-29", parse_date, 1},
                          Case{"1/32/99", parse_date, 1},
                          Case{"1999-13-01", parse_date, 2},
                          Case{"1:2:60", parse_time, 3},
                          Case{"1:60", parse_time, 4},
                          Case{"24:00", parse_time, 5},
                          Case{"0:00 AM", parse_time, 5},
                          Case{"13 PM", parse_time, 5},
                          Case{"", parse_date, 6},
                          Case{"5 jan 2003", parse_date, 6},
                          Case{"/1/2/99", parse_date, 6},
                          Case{"1/2", parse_date, 6},
                          Case{"smarch 5 2003", parse_date, 6},
                          Case{"1/2/99 3", parse_date, 6},
                          Case{"am", parse_time, 6},
                          Case{"1 am 5", parse_time, 6},
                          Case{"1/2/99x", parse_date, 6},
                          Case{"00000000000000000012", parse_time, 6},
                          Case{"1/2/999", parse_date, 7},
                          Case{"1:2:3.1000000", parse_time, 8},
                          Case{"9999999999999999999", parse_time, 5}}) {
        // Every field has its own value, so that a stray write into any of them shows.
        SH_TIME parsed = at(1, 2, 3, 4, 5, 6, 7);
        EXPECT_EQ(shdtParse(&parsed, c.text, c.kind), c.fault) << c.text;
        EXPECT_EQ(parsed, at(1, 2, 3, 4, 5, 6, 7)) << c.text;
    }
}

TEST_F(DateParsing, WritesThePresentInTheShortForms) {
    // The clock is set to a known moment. Each form takes eight characters and the closing zero.
    testing_platform::setClock(1999, 12, 31, 13, 5, 9);
    char date[12], time[12];
    shdtString(date, time);
    EXPECT_STREQ(date, "12/31/99");
    EXPECT_STREQ(time, "13:05:09");
}
