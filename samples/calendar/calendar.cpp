// A control for windows of applications: a month in which a person chooses a day, by mouse or keys.
//
// `docs/controls.md` tells how it is built and used, and leads through what a control consists of.

#include <chrono>
#include <cmath>
#include <string>

#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "velmorandine/controls.h"
#include "velmorandine/dates.h"

using namespace std::chrono;

namespace {

// Shows one month as a grid of eight rows and seven columns and keeps a single chosen day, which
// also decides the month on view. draw and press both take their cells from cell and their dates
// from firstShown, so a click lands on the day painted there. Clicks and keys end in choose, which
// limits the day to this range and fires changed. A script goes through setValue instead, where
// dayOf throws for a day outside the range and no event is fired.
constexpr sys_days first_day = sys_days(year(1) / 1 / 1), last_day = sys_days(year(9999) / 12 / 31);
constexpr sys_days day_zero = sys_days(year(1899) / 12 / 30);   // of dates that scripts pass

struct Language {
    LCID number;
    uint32_t firstWeekday;   // 0 is Sunday
    const char* weekdays[7];
    const char* months[12];
};
// English has to stay first, because language() falls back to the first entry.
constexpr Language languages[] = {
    {0x09,
     0,
     {"Su", "Mo", "Tu", "We", "Th", "Fr", "Sa"},
     {"January", "February", "March", "April", "May", "June", "July", "August", "September", "October", "November",
      "December"}},
    {0x07,
     1,
     {"So", "Mo", "Di", "Mi", "Do", "Fr", "Sa"},
     {"Januar", "Februar", "März", "April", "Mai", "Juni", "Juli", "August", "September", "Oktober", "November",
      "Dezember"}},
    {0x0C,
     1,
     {"di", "lu", "ma", "me", "je", "ve", "sa"},
     {"janvier", "février", "mars", "avril", "mai", "juin", "juillet", "août", "septembre", "octobre", "novembre",
      "décembre"}},
};

automation::Date dateOf(sys_days day) {
    return {static_cast<double>((day - day_zero).count())};
}
sys_days dayOf(automation::Date date) {
    // Checked before the cast, which is undefined for numbers too large for int32_t; NaN fails
    // both comparisons and is refused too. The upper limit is the day after last_day, so that a
    // time on the last day still counts.
    const bool isThere = date.days >= dateOf(first_day).days && date.days < dateOf(last_day).days + 1;
    if (!isThere) throw std::runtime_error("The calendar has no such day.");   // an error of the script
    // Floor drops the time of day downwards on both sides of day_zero: 2.75 is 1 January 1900,
    // -1.25 becomes -2 and 28 December 1899.
    return day_zero + days(static_cast<int32_t>(std::floor(date.days)));
}

sys_days today() {
    SH_TIME now;
    shdtNow(&now);
    return sys_days(year(now.year + 1900) / (now.month + 1) / now.day);
}

}   // namespace

class Calendar final : public automation::Control<Calendar> {
public:
    static constexpr automation::ClassDescription about = {
        "Samples.Calendar",
        "Calendar",
        {0x8E4C1D72, 0x3A56, 0x4B0F, {0x9C, 0x21, 0x5D, 0x7E, 0x60, 0xA8, 0xF3, 0x14}},
        automation::usual_control};

    // ---- what scripts use

    static constexpr automation::Event<automation::Date> changed{"Changed", {"value"}};

    automation::Date value() const { return dateOf(day_); }
    void setValue(automation::Date value) {
        // Converted before change begins, so a day that is refused leaves day_ as it was.
        const sys_days day = dayOf(value);
        change("Value", [&] { day_ = day; });
    }

    static std::span<const automation::Member> members() {
        static constexpr automation::Member all[] = {
            automation::property<&Calendar::value, &Calendar::setValue>("Value").asDefault(),
        };
        return all;
    }
    static std::span<const automation::EventDescription> events() {
        static constexpr automation::EventDescription all[] = {changed};
        return all;
    }

    // ---- what a person sees: a line with the month between two arrows, the weekdays, and six weeks

    void draw(HDC context, const RECT& place) override {
        const COLORREF text = textColor(), back = backColor();
        const HGDIOBJ fontBefore = SelectObject(context, font());
        SetBkMode(context, TRANSPARENT);
        fill(context, place, back);
        SetTextColor(context, text);

        const Language& words = language();
        const year_month_day chosen = day_;
        write(context, cell(place, 0, 0), "‹");
        write(context, cell(place, 0, 6), "›");
        RECT title = cell(place, 0, 1);
        title.right = cell(place, 0, 5).right;
        write(context, title,
              words.months[static_cast<unsigned>(chosen.month()) - 1] + (" " + std::to_string(int(chosen.year()))));
        // With firstWeekday 1, column 0 shows entry 1, Monday, and column 6 wraps round to entry
        // 0, Sunday.
        for (uint32_t column = 0; column < 7; ++column)
            write(context, cell(place, 1, column), words.weekdays[(column + words.firstWeekday) % 7]);

        const sys_days first = firstShown();
        // Up to 6 blank cells before the first and 31 days make 37, which five weeks of 35 cells
        // can't hold.
        for (uint32_t i = 0; i < 42; ++i) {
            const sys_days day = first + days(i);
            const year_month_day date = day;
            if (date.month() != chosen.month()) continue;
            const RECT around = cell(place, 2 + i / 7, i % 7);
            if (day == day_) fill(context, around, GetSysColor(COLOR_HIGHLIGHT));
            // Set anew for each day, or the days after the chosen one would keep its highlighted
            // text colour.
            SetTextColor(context, day == day_ ? GetSysColor(COLOR_HIGHLIGHTTEXT) : text);
            write(context, around, std::to_string(static_cast<unsigned>(date.day())));
            if (day == day_ && window() && GetFocus() == window()) DrawFocusRect(context, &around);
        }
        SelectObject(context, fontBefore);
    }

    // ---- what a person does

    intptr_t receive(uint32_t message, uintptr_t word, intptr_t value) override {
        switch (message) {
        case WM_LBUTTONDOWN: press({static_cast<int16_t>(value), static_cast<int16_t>(value >> 16)}); return 0;
        case WM_KEYDOWN:
            if (pressKey(static_cast<int32_t>(word))) return 0;
            break;
        // Otherwise a dialog would use the arrow keys to move between its controls.
        case WM_GETDLGCODE: return DLGC_WANTARROWS;
        case WM_SETFOCUS:
        case WM_KILLFOCUS: repaint(); break;
        default: break;
        }
        return Control::receive(message, word, value);
    }

private:
    void choose(sys_days day) {
        day = std::clamp(day, first_day, last_day);
        // Nothing is fired when the day stays the same, as after VK_LEFT on first_day, or when
        // change returns false. value() is read after the change and so gives the new day.
        if (day != day_ && change("Value", [&] { day_ = day; })) fire(changed, value());
    }
    void moveByMonths(int32_t count) {   // from 31 January to the last day of February
        const year_month_day date = day_;
        const year_month month = date.year() / date.month() + months(count);
        // A day past the end of the month counts on into the next: 31 February 2023 becomes 3
        // March, and the smaller of that and 28 February is taken.
        choose(std::min(sys_days(month / date.day()), sys_days(month / last)));
    }

    void press(POINT point) {
        RECT place;
        GetClientRect(window(), &place);
        for (int32_t row = 0; row < 8; ++row)
            for (int32_t column = 0; column < 7; ++column) {
                if (!cell(place, row, column).contains(point)) continue;
                // Row 3, column 2 is 9 days after the first cell. For rows 0 and 1 the result
                // means nothing and is not used.
                const sys_days day = firstShown() + days((row - 2) * 7 + column);
                if (row == 0 && (column == 0 || column == 6)) moveByMonths(column ? 1 : -1);
                if (row >= 2 && year_month_day(day).month() == year_month_day(day_).month()) choose(day);
                return;
            }
    }

    bool pressKey(int32_t key) {
        const year_month_day date = day_;
        switch (key) {
        case VK_LEFT: choose(day_ - days(1)); return true;
        case VK_RIGHT: choose(day_ + days(1)); return true;
        case VK_UP: choose(day_ - days(7)); return true;
        case VK_DOWN: choose(day_ + days(7)); return true;
        case VK_PRIOR: moveByMonths(-1); return true;
        case VK_NEXT: moveByMonths(1); return true;
        case VK_HOME: choose(date.year() / date.month() / 1); return true;
        case VK_END: choose(date.year() / date.month() / last); return true;
        default: return false;
        }
    }

    const Language& language() const {   // English for those that are missing
        constexpr LCID without_country = 0x3FF;
        // The low ten bits are the language without the country: 0x0407 and 0x0807 both give 0x07,
        // German.
        for (const Language& one : languages)
            if (one.number == (Control::language() & without_country)) return one;
        return languages[0];
    }
    sys_days firstShown() const {
        const year_month_day date = day_;
        const sys_days first = date.year() / date.month() / 1;
        // Adding 7 keeps the unsigned difference from wrapping below zero. 1 September 2024 is a
        // Sunday: with weeks from Monday, (0 + 7 - 1) % 7 is 6, and the grid begins on 26 August.
        return first - days((weekday(first).c_encoding() + 7 - language().firstWeekday) % 7);
    }

    // Multiplying before dividing lets neighbours share an edge and spreads the remainder: a width
    // of 100 has edges at 0, 14, 28, 42, 57, 71, 85 and 100.
    static RECT cell(const RECT& place, int32_t row, int32_t column) {
        const auto x = [&](int32_t column) { return place.left + place.width() * column / 7; };
        const auto y = [&](int32_t row) { return place.top + place.height() * row / 8; };
        return {x(column), y(row), x(column + 1), y(row + 1)};
    }
    static void write(HDC context, RECT place, const std::string& text) {
        DrawTextA(context, text.c_str(), -1, &place, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    }
    static void fill(HDC context, const RECT& place, COLORREF color) {
        const HBRUSH brush = CreateSolidBrush(color);
        FillRect(context, &place, brush);
        DeleteObject(brush);
    }

    sys_days day_ = today();
};

KZ_CLASSES(Calendar)
