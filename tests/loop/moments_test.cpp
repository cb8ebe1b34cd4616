// Dates and times in scripts: wherever one lies, it keeps its value when the place from which it came changes.

#include "bodies.h"

namespace {

constexpr Body bodies[] = {
    {"in variables, arguments and results", R"(
        date d, e = Date(2024, 2, 28)
        time t = Time(8, 5, 9)
        datetime m
        string s = String(d, "yyyy-mm-dd") + String(Hour(t)) + String(Year(Date(m)))
        d = e
        e = RelativeDate(e, 2)
        m = DateTime(Later(d, 1), t)
        t = RelativeTime(t, 100000)
        return s + " " + String(d, "yyyy-mm-dd") + " " + String(e, "mm-dd") + " " + String(m, "dd hh:mm:ss") + &
               " " + String(t, "hh:mm:ss") + " " + String(DaysAfter(d, Later(e, 10))))",
     "1900-01-0181900 2024-02-28 03-01 29 08:05:09 23:59:59 12"},
    {"in fields, items and shared places", R"(
        n_test o
        date all[]
        long i, days
        o = create n_test
        o.Day = Date(2020, 12, 31)
        o.Moment = DateTime(o.Day, Time(1, 2, 3))
        for i = 1 to 5
            all[i] = RelativeDate(o.Day, i)
            o.Day = all[i]
            o.Days[i] = o.Day
        end for
        all[2] = all[1]
        o.Day = all[1]
        all[1] = Date(1999, 1, 1)
        for i = 1 to 5
            days += DaysAfter(o.Day, o.Days[i])
        end for
        return String(days) + String(all[2], " dd") + String(o.Day, " yyyy") + String(o.Moment, " hh:mm:ss"))",
     "30 01 2021 01:02:03"},
    {"through references", R"(
        date d = Date(2020, 1, 1), all[3]
        time t
        n_test o
        o = create n_test
        Move(d, t)
        Move(all[2], o.Clock)
        Move(all[2], o.Clock)
        return String(d, "mm-dd ") + String(t, "ss ") + String(all[2], "yy-mm-dd ") + String(o.Clock, "ss"))",
     "01-08 30 00-01-15 59"},
    {"compared", R"(
        date a = Date(2020, 1, 31), b = Date(2020, 2, 1), none
        time t = Time(23, 0, 0), u = Time(1, 59, 59)
        datetime m = DateTime(a, t), n = DateTime(b, u)
        long i
        SetNull(none)
        if a < b then i += 1
        if a <= b and not a = b then i += 2
        if b > Later(a, 0) then i += 4
        if Later(a, 1) = b then i += 8
        if t > u and t >= u and t <> u then i += 16
        if m < n and n >= m then i += 32
        if m = DateTime(Later(b, -1), t) then i += 64
        if none = a or none <> a or none < b then i += 128
        if IsNull(none = a) and IsNull(Later(none, 1)) and IsNull(Year(none)) then i += 256
        if DateTime(a, u) < m and Date(m) = a and Time(n) = u then i += 512
        return i)",
     "895"},
    {"null, and with a value again", R"(
        date d = Date(2020, 1, 1)
        string s
        long i
        for i = 1 to 4
            if i = 2 then SetNull(d)
            if i = 3 then d = Later(Date(2001, 2, 3), 1)
            if i = 4 then d = RelativeDate(d, i)
            if IsNull(d) then s += "none" else s += String(d, "dd")
        end for
        return s)",
     "01none0408"},
    {"as texts by masks, and from texts", R"(
        string masks[] = {"yyyy-mm-dd hh:mm:ss", "d.m.yy", "mm hh:m", "mmm d", "hh:mm AM/PM"}, s
        datetime both
        long i
        both = DateTime(Date("2025-03-01"), Time("7:05 pm"))
        for i = 1 to 5
            s += String(both, masks[i]) + "|" + String(Time(both), masks[i]) + "|"
        end for
        if IsDate("2024-02-30") or not IsTime("12:30") or Date("x") <> Date(1900, 1, 1) then s += "?"
        return s)",
     "2025-03-01 19:05:00|1900-01-01 19:05:00|1.3.25|1.1.00|03 19:5|01 19:5|Mar 1|Jan 1|07:05 PM|07:05 PM|"},
    {"of any type", R"(
        any a, b
        date d = Date(2020, 1, 1)
        a = d
        d = Later(d, 1)
        b = Later(a, 2)
        a = Time(1, 2, 3)
        return String(b, "dd ") + String(a) + ClassName(b) + String(Given(d), " dd") + String(Given(Later(d, 1)), " dd"))",
     "03 01:02:03date 02 03"},
    {"left behind by an exception", R"(
        date d
        n_test o
        long i, n, none[]
        o = create n_test
        o.Day = Date(2020, 5, 6)
        o.Days[1] = o.Day
        for i = 1 to 12
            try
                case Mod(i, 4)
                when 0
                    d = Later(Later(d, 1), Fails(d))
                when 1
                    d = Later(o.Day, none[i])
                when 2
                    if Later(o.Days[1], 2) > o.Day and Later(o.Day, none[i]) = d then n = 0
                when 3
                    o.Day = Later(Later(o.Days[1], i), Fails(RelativeDate(o.Day, 1)))
                end case
            catch (RuntimeError e)
                n++
            end try
        end for
        return String(n) + String(d, " dd") + String(o.Day, " mm-dd") + String(o.Days[1], " dd"))",
     "12 01 05-06 06"},
    {"that don't exist", R"(
        return String(Date(2023, 2, 29), "yyyy-mm-dd ") + String(Time(25, 0, 0), "hh:mm ") + &
               String(Date(2024, 2, 29), "mm-dd ") + String(RelativeTime(Time(0, 0, 1), -5), "hh:mm:ss"))",
     "1900-01-01 00:00 02-29 00:00:00"},
};

constexpr char functions[] = R"(
global type n_test from NonVisualObject
public:
   date Day, Days[]
   time Clock
   datetime Moment
end type
forward prototypes
public function date Later (date d, long days)
public subroutine Move (ref date d, ref time t)
public function any Given (any a)
public function long Fails (date d)
end prototypes
public function date Later (date d, long days)
   if days = 0 then return d
   date moved
   moved = Later(d, 0)
   d = RelativeDate(moved, days)
   return d
end function
public subroutine Move (ref date d, ref time t)
   date old
   old = d
   d = RelativeDate(d, 7)
   if DaysAfter(old, d) = 7 then t = RelativeTime(t, 30 - Second(t) / 30)
end subroutine
public function any Given (any a)
   return a
end function
public function long Fails (date d)
   long none[]
   return none[Day(d)]
end function
)";

TEST(Scripts, KeepDatesAndTimes) {
    runBodies({{"n_test.sru", functions}}, bodies);
}

}   // namespace
