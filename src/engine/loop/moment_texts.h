// Dates and times as texts by a mask, as masks mostly are: numbers with signs between them, such as dd.mm.yyyy hh:mm. What
// they mean is told in `foundation/formats/display_date_mask.cpp`, which does all others.

#pragma once

#include <algorithm>
#include <string_view>
#include <utility>

#include "objmgr/values/moments.h"

namespace interpreter::moment_texts {

inline constexpr size_t longest_mask = 24, longest = 2 * longest_mask;

class Writer {
public:
    Writer(char* out, const SH_TIME& value) : first_(out), at_(out), value_(value) {}

    // The length, or 0 for what takes more care.
    size_t write(std::string_view mask) {
        if (mask.size() > longest_mask || !isUsual()) return 0;
        for (const char *letter = mask.data(), *end = letter + mask.size(); letter < end;) {
            if (isBetween(*letter)) {
                *at_++ = *letter++;
                continue;
            }
            const char* next = letter + 1;
            while (next < end && *next == *letter) ++next;
            if (!element(*letter, static_cast<size_t>(next - letter))) return 0;
            letter = next;
        }
        return static_cast<size_t>(at_ - first_);
    }

private:
    static bool isBetween(char letter) {
        return letter == ' ' || (letter >= ',' && letter <= '/') || letter == ':';   // also - and .
    }
    // A time alone has zeros for the day, and is shown with the first one of 1900.
    bool isUsual() const {
        const bool isDay = value_.day ? value_.day <= 31 && value_.month < 12 : !value_.year && !value_.month;
        return isDay && value_.year >= -900 && value_.year <= 8099 && value_.hour < 24 && value_.minute < 60 &&
               value_.second < 60 && static_cast<uint32_t>(value_.microseconds) < 1'000'000;
    }
    bool element(char letter, size_t count) {
        switch (letter) {
        case 'y': return count == 4 ? year() : count == 2 && number((value_.year + 1900) % 100, 2);
        case 'm':
            if (count > 2) return false;
            return number(std::exchange(isAfterHour_, false) ? value_.minute : value_.month + 1, count);
        case 'd': return count <= 2 && number(value_.day ? value_.day : 1, count);
        case 'h': isAfterHour_ = true; return count <= 2 && number(value_.hour, count);
        case 's': return count <= 2 && number(value_.second, count);
        default: return false;
        }
    }
    bool year() {
        const int32_t year = value_.year + 1900;
        return number(year / 100, 2) && number(year % 100, 2);
    }
    bool number(int32_t value, size_t digits) {   // below 100
        if (digits == 2 || value >= 10) *at_++ = static_cast<char>('0' + value / 10);
        *at_++ = static_cast<char>('0' + value % 10);
        return true;
    }

    char *first_, *at_;
    const SH_TIME& value_;
    bool isAfterHour_ = false;
};

}   // namespace interpreter::moment_texts
