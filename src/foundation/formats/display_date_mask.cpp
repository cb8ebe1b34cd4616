// Compiles date and time masks, such as `dd.mm.yyyy hh:mm`.
//
// The letter "m" means the minute when an hour stands before it, else the month. One AM/PM element anywhere
// makes all hours of the mask count to 12. Keywords such as [SHORTDATE] put in the patterns of the user's
// region, which are masks themselves and are compiled in place.

#include <cstring>
#include <iterator>
#include <memory>
#include <string>
#include <utility>

#include "foundation/formats/display_date.h"
#include "foundation/formats/display_format.h"
#include "platform/profile.h"
#include "platform/registry.h"
#include "platform/settings_mark.h"
#include "platform/within_memory.h"

using namespace formats;

namespace {

// A regional text of the user: that of the profile, else that of the registry, where the usual one is entered. What the
// profile says is not: it would hold there after a person has taken it back, while dates are read in the usual order again.
std::string regionalText(const char* name, const char* fallback) {
    char text[128];
    if (GetProfileStringA("intl", name, "", text, sizeof text)) return text;
    const platform::OpenKey key(HKEY_CURRENT_USER, "Control Panel\\International", platform::OpenKey::creates);
    platform::RegistryValue known;
    if (!platform::storedValue(key, name, &known)) return known.data.c_str();
    platform::storeText(key, name, fallback);
    return fallback;
}

std::string replaceQuotes(std::string text, const char* by) {
    for (size_t at = 0; (at = text.find('\'', at)) != std::string::npos; at += std::strlen(by)) text.replace(at, 1, by);
    return text;
}

// A quote as the date's separator is a literal, though it stands in the pattern as it is.
std::string shortDatePattern() {
    std::string pattern = regionalText("sShortDate", "m/d/yy");
    return regionalText("sDate", "/") == "'" ? replaceQuotes(pattern, "''''") : pattern;
}

std::string longDatePattern() {
    return regionalText("sLongDate", "mmmm d, yyyy");
}

std::string timePattern() {
    std::string separator = "'" + replaceQuotes(regionalText("sTime", ":"), "''") + "'";
    return "hh" + separator + "mm" + separator + "ss";
}

// Keywords, and where their patterns come from.
constexpr struct {
    std::string_view name;
    std::string (*read)();
} keywords[] = {
    {"SHORTDATE", shortDatePattern},
    {"GENERAL", shortDatePattern},
    {"LONGDATE", longDatePattern},
    {"TIME", timePattern},
};

// What was last read for each of them from the settings. A module has little room for what each thread has of its own, so that is only
// the address.
struct KnownPattern {
    platform::SettingsMark mark = {};
    std::string text;
};
thread_local std::unique_ptr<KnownPattern[]> known_patterns;

// Elements made of one repeated letter. Of "g", "n" and "w" nothing is shown.
constexpr struct {
    char letter;
    uint8_t longest;
    DateCode code;
    MaskError fault;
} letters[] = {
    {'d', 4, date_day, mask_bad_day},     {'h', 2, date_hour, mask_bad_hour},   {'s', 2, date_second, mask_bad_second},
    {'n', 2, DateCode(), mask_bad_month}, {'w', 2, DateCode(), mask_bad_month},
};

constexpr std::string_view halves_of_day[] = {"AM/PM", "am/pm", "A/P", "a/p"};

class DateMaskCompiler : MaskCompiler {
public:
    DateMaskCompiler(char* compiled, uint32_t size, const char* mask, bool hasFullYears)
        : MaskCompiler(compiled, size, mask), hasFullYears_(hasFullYears) {}

    MaskError compile() {
        beginSection(value_sections);
        elements();
        if (halfDays_) countHoursToTwelve();
        return finish();
    }

private:
    void elements() {
        while (!rest.empty()) element();
    }

    void element() {
        uint8_t byte = static_cast<uint8_t>(rest.front());
        switch (byte | 0x20) {
        case 'a': return halfOfDay();
        case 'm': return monthOrMinute();
        case 'y': return year();
        case 'f': return fraction();
        case 'g': return takeRun() == 2 ? void() : fail(mask_bad_month);
        }
        for (const auto& rule : letters)
            if ((byte | 0x20) == rule.letter) return repeatedLetter(rule.longest, rule.code, rule.fault);

        take();
        switch (byte) {
        case ';': return beginSection(value_sections);
        case '[': return keyword(bracket());
        default: return text(byte);
        }
    }

    void repeatedLetter(uint32_t longest, DateCode code, MaskError fault) {
        uint32_t length = takeRun();
        if (length > longest) return fail(fault);
        if (code) put(static_cast<uint8_t>(code + length - 1));
        if (code == date_hour) afterHour_ = true;
    }

    void monthOrMinute() {
        if (!std::exchange(afterHour_, false)) return repeatedLetter(4, date_month, mask_bad_month);
        repeatedLetter(2, date_minute, mask_bad_minute);
    }

    void year() {
        uint32_t length = takeRun();
        if (length != 2 && length != 4) return fail(mask_bad_year);
        put(length == 2 && !hasFullYears_ ? date_year : date_year + 1);
    }

    void fraction() {
        uint32_t length = takeRun();
        if (length > 6) return fail(mask_bad_fraction);
        put(date_fraction);
        putArgument(length);
    }

    void halfOfDay() {
        for (uint8_t form = 0; form < std::size(halves_of_day); ++form)
            if (takeText(halves_of_day[form])) {
                put(static_cast<uint8_t>(date_half_of_day + form));
                halfDays_ = true;
                afterHour_ = false;
                return;
            }
        fail(mask_bad_half_of_day);
    }

    void keyword(std::string_view key) {
        if (key.empty()) return;
        if (key == "CURRENT") return put(date_current);
        if (!known_patterns) known_patterns = std::make_unique<KnownPattern[]>(std::size(keywords));
        for (size_t i = 0; i < std::size(keywords); ++i) {
            if (key != keywords[i].name || inPattern_) continue;
            KnownPattern& known = known_patterns[i];
            if (platform::SettingsMark mark = known.mark; mark.isOld()) {
                known.text = keywords[i].read();
                known.mark = mark;   // not before the pattern is there: reading it may fail
            }
            return insert(known.text);
        }
        fail(mask_unknown_key);
    }

    // What is around the pattern does not change the meaning of its letters, nor the other way round.
    void insert(const std::string& pattern) {
        std::string_view behind = std::exchange(rest, pattern);
        bool afterHour = std::exchange(afterHour_, false);
        inPattern_ = true;
        elements();
        inPattern_ = false;
        afterHour_ = afterHour;
        if (!error()) rest = behind;
    }

    void countHoursToTwelve() {
        for (char& code : compiled())
            if (code == date_hour || code == date_hour + 1) code += date_hour_of_half - date_hour;
    }

    const bool hasFullYears_;   // whatever the mask says
    bool afterHour_ = false;    // an hour stands before, and no minute since
    bool halfDays_ = false;
    bool inPattern_ = false;
};

}   // namespace

static int32_t compileMask(char* compiled, const char* mask, uint32_t size, bool hasFullYears) {
    return withinMemory<int32_t>(
        mask_too_large, [&] { return DateMaskCompiler(compiled, size, mask ? mask : "", hasFullYears).compile(); });
}

int32_t shformatCmplDateTimeMask(char* compiled, const char* mask, uint32_t size) {
    return compileMask(compiled, mask, size, false);
}

int32_t shformatCmplFullDateMask(char* compiled, const char* mask, uint32_t size) {
    return compileMask(compiled, mask, size, true);
}
