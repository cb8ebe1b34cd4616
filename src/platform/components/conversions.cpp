// Converting a value to another type.
//
// Whole numbers, currency, decimals and texts of numbers meet as a whole number of 128 bits with decimal places. So 17.5 in a text is
// 17.5 as currency, and nothing takes the way through a double but doubles.

#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <limits>
#include <optional>
#include <string_view>

#include "platform/blanks.h"
#include "platform/components/elements.h"
#include "platform/counted.h"
#include "platform/real_digits.h"
#include "platform/text.h"

using namespace platform;

namespace {

using Magnitude = unsigned __int128;

// Currency is a 64-bit whole number of ten-thousandths: 17.5 is stored as 175000.
constexpr uint8_t most_places = 28, places_of_currency = 4;
constexpr uint8_t negative_sign = 0x80;
// The largest number of 38 digits is below 2^128, so any that passes this limit fits a Magnitude.
constexpr uint32_t most_digits = 38;
// A decimal keeps its number in 96 bits: 32 in `high` and 64 in `uint64`.
constexpr Magnitude most_of_decimal = (Magnitude{1} << 96) - 1;
constexpr int64_t seconds_a_day = 86400;
// Day 0 of a VT_DATE. Days before it are negative.
constexpr std::chrono::sys_days first_day{std::chrono::year{1899} / 12 / 30};

// The value is magnitude / 10^places, so 17.5 is 175 with one place. A zero may still have
// isNegative set, for instance -0.4 after rounding; whoever uses the sign has to look at the
// magnitude, too.
struct Exact {
    Magnitude magnitude = 0;
    uint32_t places = 0;
    bool isNegative = false;
};

// Holds up to 10^38; the next power would overflow. Callers keep the exponent within that.
Magnitude powerOfTen(uint32_t exponent) {
    Magnitude power = 1;
    while (exponent--) power *= 10;
    return power;
}

// The nearest one with no more places; halves go to the even one.
Exact rounded(Exact number, uint32_t places) {
    // Places aren't filled up: 17.5 rounded to four places still has one, which the conversion to
    // currency has to make up for.
    if (number.places <= places) return number;
    const Magnitude divisor = powerOfTen(number.places - places), rest = number.magnitude % divisor;
    Magnitude whole = number.magnitude / divisor;
    // For 2.5 the divisor is 10, the rest 5 and the whole 2, which is even and stays; 3.5 becomes
    // 4.
    if (rest > divisor - rest || (rest == divisor - rest && whole % 2)) ++whole;
    return {whole, places, number.isNegative};
}

std::string textOf(const Exact& number) {
    std::string digits;
    // Goes on past the last digit until one stands before the point: 5 with two places gives
    // "005", and then "0.05".
    for (Magnitude left = number.magnitude; left || digits.size() <= number.places; left /= 10)
        digits.insert(digits.begin(), static_cast<char>('0' + static_cast<int>(left % 10)));
    if (number.places) {
        digits.insert(digits.size() - number.places, 1, '.');
        // Within the fraction, since a point was just put in; a whole 100 keeps its zeros.
        // "17.5000" becomes "17.5", and "17.0000" becomes "17." and loses the point next.
        digits.erase(digits.find_last_not_of('0') + 1);
        if (digits.ends_with('.')) digits.pop_back();
    }
    return (number.isNegative && number.magnitude ? "-" : "") + digits;
}

std::optional<double> floatingOf(std::string_view text) {
    // `from_chars` takes a minus but no plus. It also reads "inf" and "nan", which the test for
    // finite numbers below turns away.
    if (text.starts_with('+')) text.remove_prefix(1);
    double number;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(number)) return {};
    return number;
}

// Nothing for a number that is too long or too large.
std::optional<Exact> exactOf(std::string_view text) {
    // Digits gather in one whole number, while `exponent` says where the point belongs. "-1.75e1"
    // starts with exponent 1, reads 175 and lowers it to -1 for the two digits behind the point:
    // 175 with one place, negative, so -17.5.
    Exact number;
    if (text.starts_with('-') || text.starts_with('+')) {
        number.isNegative = text[0] == '-';
        text.remove_prefix(1);
    }
    int32_t exponent = 0;
    if (const size_t at = text.find_first_of("eE"); at != text.npos) {
        std::string_view digits = text.substr(at + 1);
        if (digits.starts_with('+')) digits.remove_prefix(1);
        const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), exponent);
        if (error != std::errc() || end != digits.data() + digits.size()) return {};
        text = text.substr(0, at);
    }
    uint32_t digits = 0;
    bool isFraction = false, isNumber = false;
    for (const char character : text) {
        if (character == '.' && !isFraction) {
            isFraction = true;
            continue;
        }
        if (character < '0' || character > '9') return {};
        isNumber = true;
        // Further digits of a fraction are dropped without moving the exponent. Further digits
        // before the point can't be dropped without changing the size, so there the text is
        // refused below.
        if (isFraction && digits == most_digits) continue;
        // Leading zeros don't count as digits, but those behind the point still lower the
        // exponent: 0.001 has one digit and three places.
        if (number.magnitude || character != '0') ++digits;
        if (digits > most_digits) return {};
        number.magnitude = number.magnitude * 10 + static_cast<uint32_t>(character - '0');
        exponent -= isFraction;
    }
    if (!isNumber) return {};
    if (!number.magnitude) return Exact{};
    if (exponent > 0) {
        // Tested before multiplying: "12e3" has 2 + 3 = 5 digits and becomes 12000, while "1e38"
        // would need 39 and is refused.
        if (digits + static_cast<uint32_t>(exponent) > most_digits) return {};
        number.magnitude *= powerOfTen(static_cast<uint32_t>(exponent));
    } else {
        number.places = static_cast<uint32_t>(-exponent);
        // Too small for this form, so it counts as zero here; `readNumber` notices and takes a
        // double instead.
        if (number.places > most_digits) return Exact{};
    }
    return number;
}

Exact whole(int64_t value) {
    // Widened with its sign first and negated as an unsigned number, so that even the lowest
    // int64_t, which has no positive counterpart of its size, gives 2^63.
    return {value < 0 ? -static_cast<Magnitude>(static_cast<__int128>(value)) : static_cast<Magnitude>(value), 0,
            value < 0};
}

// While `exact` is empty, `floating` counts.
struct Number {   // one of the two
    std::optional<Exact> exact;
    double floating = 0;
};

// False for what is no number.
bool readNumber(const VARIANT& value, Number* out) {
    switch (value.type) {
    case VT_EMPTY: out->exact = Exact{}; return true;
    case VT_I1: out->exact = whole(value.int8); return true;
    case VT_UI1: out->exact = whole(value.uint8); return true;
    case VT_I2: out->exact = whole(value.int16); return true;
    case VT_UI2: out->exact = whole(value.uint16); return true;
    case VT_I4:
    case VT_INT: out->exact = whole(value.int32); return true;
    case VT_UI4:
    case VT_UINT: out->exact = whole(value.uint32); return true;
    case VT_I8: out->exact = whole(value.int64); return true;
    case VT_UI8: out->exact = Exact{value.uint64}; return true;
    // VARIANT_TRUE is -1, so true becomes -1 as a number, whatever nonzero value was stored.
    case VT_BOOL: out->exact = whole(value.boolean ? VARIANT_TRUE : 0); return true;
    case VT_CY:
        out->exact = whole(value.currency);
        out->exact->places = places_of_currency;
        return true;
    case VT_DECIMAL:
        if (value.scale > most_places) return false;
        out->exact = Exact{Magnitude{value.high} << 64 | value.uint64, value.scale, (value.sign & negative_sign) != 0};
        return true;
    case VT_R4: out->floating = value.real; return true;
    case VT_R8: out->floating = value.number; return true;
    case VT_DATE: out->floating = value.date; return true;
    case VT_BSTR: {
        const std::string text = utf8Of(value.text);
        const std::string_view number = trimmed(text);
        out->exact = exactOf(number);
        // A zero isn't believed yet: "1e-50" is zero as an exact number, but not as a double. A
        // text too large for an exact one, such as "1e60", gets to the double as well.
        if (out->exact && out->exact->magnitude) return true;
        const std::optional<double> floating = floatingOf(number);
        out->floating = floating.value_or(0);
        if (out->floating != 0) out->exact.reset();   // too small for the places of an exact one
        // A real "0" stays exact. Text that neither way can read is no number.
        return out->exact || floating;
    }
    default: return false;
    }
}

// Nothing for what no 96 bits hold. Digits that a double doesn't really have are left out, unless it shall be whole.
std::optional<Exact> exactOf(const VARIANT& from, const Number& number, uint32_t places) {
    // Rounds as `rounded` does in all three ways, halves to even. `number` has to be what was read
    // from `from`, whose type is still needed below.
    if (number.exact) return rounded(*number.exact, places);
    // Written with a negation so that it also catches what isn't a number, for which every
    // comparison is false.
    if (!(std::fabs(number.floating) < 0x1p96)) return {};
    // A whole number is taken from the double itself, not from its digits: 2.5 gives 2 with a rest
    // of 0.5, and stays 2.
    if (!places) {
        const double size = std::fabs(number.floating);
        const auto whole = static_cast<Magnitude>(size);
        const double rest = size - static_cast<double>(whole);
        return Exact{whole + (rest > 0.5 || (rest == 0.5 && whole % 2)), 0, number.floating < 0};
    }
    // A float is asked for its own digits: widened to a double, 0.1 would show as 0.10000000149.
    const std::optional<Exact> exact =
        exactOf(from.type == VT_R4 ? digitsOfReal(from.real) : digitsOfReal(number.floating));
    return exact ? std::optional(rounded(*exact, places)) : exact;
}

template <class Integer>
HRESULT putWhole(const VARIANT& from, const Number& number, Integer* out) {
    const std::optional<Exact> exact = exactOf(from, number, 0);
    if (!exact) return DISP_E_OVERFLOW;
    using Limits = std::numeric_limits<Integer>;
    // A negative number may be one larger: for int8_t the limit is 127, but 128 with a minus,
    // which gives -128.
    const Magnitude most = static_cast<Magnitude>(Limits::max()) + (exact->isNegative && Limits::is_signed);
    // For unsigned types a negative number is refused after rounding, so -0.4 is still 0 and
    // passes.
    if (exact->magnitude > most || (exact->isNegative && exact->magnitude && !Limits::is_signed))
        return DISP_E_OVERFLOW;
    *out = static_cast<Integer>(exact->isNegative ? -exact->magnitude : exact->magnitude);
    return S_OK;
}

double floatingOf(const Number& number) {
    if (!number.exact) return number.floating;
    if (!number.exact->places) {
        const auto magnitude = static_cast<double>(number.exact->magnitude);
        return number.exact->isNegative ? -magnitude : magnitude;
    }
    // By way of the text, to get the double nearest to the decimal number. Dividing the magnitude
    // by a power of ten could round more than once.
    return floatingOf(textOf(*number.exact)).value_or(0);
}

// ---- dates

std::string textOfDate(double date) {
    if (!(std::fabs(date) < 1e7)) return "";
    // Cut toward zero, and the time is the distance from there: -1.25 is day -1 at 06:00, so
    // 1899-12-29 06:00:00.
    const auto day = static_cast<int64_t>(date);
    auto seconds = static_cast<int64_t>(std::fabs(date - static_cast<double>(day)) * seconds_a_day + 0.5);
    // Rounding to seconds can reach 86400, a whole day: 0.999999 becomes the next day at midnight,
    // not 24:00:00.
    const std::chrono::sys_days moment = first_day + std::chrono::days(day + seconds / seconds_a_day);
    seconds %= seconds_a_day;
    const std::chrono::year_month_day calendar(moment);
    char text[64];
    int32_t length = std::snprintf(text, sizeof text, "%04d-%02u-%02u", static_cast<int>(calendar.year()),
                                   static_cast<unsigned>(calendar.month()), static_cast<unsigned>(calendar.day()));
    // Midnight is left out, so a plain date has no time behind it.
    if (seconds)
        length += std::snprintf(text + length, sizeof text - static_cast<size_t>(length), " %02d:%02d:%02d",
                                static_cast<int>(seconds / 3600), static_cast<int>(seconds / 60 % 60),
                                static_cast<int>(seconds % 60));
    return {text, static_cast<size_t>(length)};
}

std::optional<double> dateOf(const std::string& text) {
    int year = 0, hour = 0, minute = 0, second = 0, used = 0;
    unsigned month = 0, day = 0;
    double days = 0;
    const char* rest = text.c_str();
    // `%n` isn't counted in the result. When no date matches, `rest` stays at the start and the
    // whole text is tried as a time on day 0: "06:00" gives 0.25.
    if (std::sscanf(rest, "%4d-%2u-%2u%n", &year, &month, &day, &used) == 3) {
        const std::chrono::year_month_day calendar{std::chrono::year{year}, std::chrono::month{month},
                                                   std::chrono::day{day}};
        // Refuses days that don't exist, such as 30 February.
        if (!calendar.ok()) return {};
        days = static_cast<double>((std::chrono::sys_days(calendar) - first_day).count());
        rest += used;
        if (!*rest) return days;
        if (*rest != ' ' && *rest != 'T') return {};
        ++rest;
    }
    used = 0;
    // `used` is set after the minutes and again after the seconds, which may be missing. "17:30"
    // ends at 5 and is complete; "17:30:" leaves the colon over and is refused.
    if (std::sscanf(rest, "%2d:%2d%n:%2d%n", &hour, &minute, &used, &second, &used) < 2 || rest[used]) return {};
    if (hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59) return {};
    const double time = (hour * 3600 + minute * 60 + second) / static_cast<double>(seconds_a_day);
    // The counterpart of `textOfDate`: before day 0 the time goes away from zero, so 06:00 on day
    // -1 is -1.25.
    return days < 0 ? days - time : days + time;
}

// ----

HRESULT putText(const VARIANT& from, VARIANT* out) {
    // Truth values, dates and floats come before `readNumber`, which would make them -1, a count
    // of days and the longer digits of a double. An empty value gives an empty text.
    Number number;
    std::string text;
    if (from.type == VT_BOOL)
        text = from.boolean ? "True" : "False";
    else if (from.type == VT_DATE)
        text = textOfDate(from.date);
    else if (from.type == VT_R4)
        text = digitsOfReal(from.real);
    else if (from.type != VT_EMPTY && !readNumber(from, &number))
        return DISP_E_TYPEMISMATCH;
    else if (from.type != VT_EMPTY)
        text = number.exact ? textOf(*number.exact) : digitsOfReal(number.floating);
    out->text = SysAllocStringUtf8(text.c_str());
    return out->text ? S_OK : E_OUTOFMEMORY;
}

// The type of *out is set afterwards. What it holds then is its own.
HRESULT convert(const VARIANT& from, VARTYPE type, VARIANT* out) {
    if (type == VT_BSTR) return putText(from, out);
    // Text that is no date goes on to the numbers, so "45000.5" still works as a count of days.
    if (type == VT_DATE && from.type == VT_BSTR)
        if (const std::optional<double> date = dateOf(std::string(trimmed(utf8Of(from.text))))) {
            out->date = *date;
            return S_OK;
        }
    // Other texts are judged by their number below: "2" is true, "0" is false, and a word is a
    // mismatch.
    if (type == VT_BOOL && from.type == VT_BSTR) {
        const std::string text = utf8Of(from.text);
        const bool isTrue = _stricmp(text.c_str(), "true") == 0;
        if (isTrue || _stricmp(text.c_str(), "false") == 0) {
            out->boolean = isTrue ? VARIANT_TRUE : VARIANT_FALSE;
            return S_OK;
        }
    }
    Number number;
    if (!readNumber(from, &number)) return DISP_E_TYPEMISMATCH;
    switch (type) {
    case VT_I1: return putWhole(from, number, &out->int8);
    case VT_UI1: return putWhole(from, number, &out->uint8);
    case VT_I2: return putWhole(from, number, &out->int16);
    case VT_UI2: return putWhole(from, number, &out->uint16);
    case VT_I4:
    case VT_INT: return putWhole(from, number, &out->int32);
    case VT_UI4:
    case VT_UINT: return putWhole(from, number, &out->uint32);
    case VT_I8: return putWhole(from, number, &out->int64);
    case VT_UI8: return putWhole(from, number, &out->uint64);
    // Not rounded first, so 0.4 is true.
    case VT_BOOL: out->boolean = floatingOf(number) != 0 ? VARIANT_TRUE : VARIANT_FALSE; return S_OK;
    case VT_R8: out->number = floatingOf(number); return S_OK;
    case VT_DATE: out->date = floatingOf(number); return S_OK;
    case VT_R4: {
        const double value = floatingOf(number);
        // Infinity passes as infinity; a finite number that a float can't hold is an overflow.
        if (std::isfinite(value) && std::fabs(value) > std::numeric_limits<float>::max()) return DISP_E_OVERFLOW;
        out->real = static_cast<float>(value);
        return S_OK;
    }
    case VT_CY: {
        std::optional<Exact> exact = exactOf(from, number, places_of_currency);
        // Tested before multiplying: below 2^96, times at most 10^4, stays within 128 bits.
        if (!exact || exact->magnitude > most_of_decimal) return DISP_E_OVERFLOW;
        // Fills up to four places: 17.5 is 175 with one place, times 10^3 gives 175000. As a
        // number without places it then goes through the range check of `putWhole`.
        exact->magnitude *= powerOfTen(places_of_currency - exact->places);
        exact->places = 0;
        return putWhole(from, Number{exact}, &out->currency);
    }
    case VT_DECIMAL: {
        std::optional<Exact> exact = exactOf(from, number, most_places);
        while (exact && exact->magnitude > most_of_decimal && exact->places) exact = rounded(*exact, exact->places - 1);
        if (!exact || exact->magnitude > most_of_decimal) return DISP_E_OVERFLOW;
        out->scale = static_cast<uint8_t>(exact->places);
        out->sign = exact->isNegative && exact->magnitude ? negative_sign : 0;
        out->high = static_cast<uint32_t>(exact->magnitude >> 64);
        out->uint64 = static_cast<uint64_t>(exact->magnitude);
        return S_OK;
    }
    default: return DISP_E_BADVARTYPE;
    }
}

HRESULT askForDefaultValue(IDispatch* object, VARIANT* out) {
    if (!object) return DISP_E_TYPEMISMATCH;
    // Keeps the object while its own code runs, which might let go of the variable that holds it.
    const Counted held(object);
    DISPPARAMS none = {};
    return callOutside(DISP_E_EXCEPTION, [&] {
        return object->Invoke(DISPID_VALUE, IID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_PROPERTYGET, &none, out, nullptr,
                              nullptr);
    });
}

HRESULT changeType(VARIANT* out, const VARIANT& from, VARTYPE type) {
    if (from.type == type) return VariantCopy(out, &from);
    const bool isObject = from.type == VT_DISPATCH || from.type == VT_UNKNOWN;
    if (isObject && (type == VT_DISPATCH || type == VT_UNKNOWN)) {
        VARIANT made = {};
        made.type = type;
        // A null object changes its type and stays null.
        if (from.unknown) {
            const GUID& wanted = type == VT_DISPATCH ? IDispatch::id : IID_IUnknown;
            if (from.unknown->QueryInterface(wanted, &made.reference) < 0) return DISP_E_TYPEMISMATCH;
        }
        // `out` and the source may be the same variable, so it is cleared when the new value is
        // ready. Until then a failure leaves it as it was.
        VariantClear(out);
        *out = made;
        return S_OK;
    }
    VARIANT value = {};
    if (from.type == VT_DISPATCH) {
        const HRESULT result = askForDefaultValue(from.dispatch, &value);
        // A default value that is an object again is refused, so objects that answer with each
        // other can't lead round in circles. `value` is cleared in every case.
        const HRESULT converted = result < 0 ? result
                                  : value.type == VT_DISPATCH || value.type == VT_UNKNOWN
                                      ? DISP_E_TYPEMISMATCH
                                      : VariantChangeType(out, &value, type);
        VariantClear(&value);
        return converted;
    }
    // Arrays convert to nothing but their own type, which was handled at the top.
    if (from.type & VT_ARRAY || type & (VT_ARRAY | VT_BYREF)) return DISP_E_TYPEMISMATCH;
    if (const HRESULT result = convert(from, type, &value); result < 0) return result;
    value.type = type;
    VariantClear(out);
    *out = value;
    return S_OK;
}

}   // namespace

HRESULT VariantChangeType(VARIANT* out, const VARIANT* source, VARTYPE type) {
    if (!out || !source) return E_INVALIDARG;
    return withinMemory([&] {
        if (!(source->type & VT_BYREF)) return changeType(out, *source, type);
        // A value held by reference is first copied into one of its own, so `changeType` needn't
        // know about references in its source.
        VARIANT value = {};
        HRESULT result = VariantCopyInd(&value, source);
        if (result >= 0) result = changeType(out, value, type);
        VariantClear(&value);
        return result;
    });
}
