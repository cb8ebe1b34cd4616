#include "controls/masks/region.h"

#include <strings.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "foundation/files/settings.h"
#include "foundation/formats/locale_settings.h"
#include "platform/lock.h"
#include "platform/profile.h"
#include "platform/settings_mark.h"
#include "platform/text.h"

namespace masks {

Letters lettersOf(std::string_view text) {
    Letters letters;
    letters.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const auto [code, size] = platform::characterIn(text, at);
        letters += code;
        at += size;
    }
    return letters;
}

std::string bytesOf(std::u32string_view letters) {
    std::string text;
    text.reserve(letters.size());
    for (const char32_t letter : letters) {
        char bytes[4];
        text.append(bytes, platform::putCharacter(bytes, letter));
    }
    return text;
}

Letters upperCase(Letters letters) {
    std::ranges::transform(letters, letters.begin(), platform::upperCode);
    return letters;
}

bool isLetter(char32_t character) {   // they stand behind signs and digits
    return platform::weightOf(character).letter >= platform::weightOf('a').letter;
}

namespace {

Region readRegion() {
    Region region;
    char text[32];
    const auto setting = [&](const char* key, const char* fallback) {
        GetProfileStringA("intl", key, fallback, text, sizeof text);
        return lettersOf(text);
    };
    // Numbers are formatted with these, whatever the file says by now.
    const formats::LocaleSettings& settings = formats::localeSettings();
    region.decimal = static_cast<char32_t>(settings.decimal);
    region.thousands = *settings.thousands ? platform::characterAt(settings.thousands).code : 0;

    region.currencyPlace = GetProfileIntA("intl", "iCurrency", 0);
    if (region.currencyPlace < 0 || region.currencyPlace > 3) region.currencyPlace = 0;
    region.currency = setting("sCurrency", "$");
    if (region.currencyPlace == 2) region.currency += ' ';
    if (region.currencyPlace == 3) region.currency.insert(0, 1, ' ');
    region.currencyDigits = GetProfileIntA("intl", "iCurrDigits", 2);
    region.groupsCurrency = std::atoi(bytesOf(setting("sMonGrouping", "3")).c_str()) != 0;

    constexpr size_t longest_half = 4;
    region.morning = setting("s1159", "AM").substr(0, longest_half);
    region.afternoon = setting("s2359", "PM").substr(0, longest_half);
    if (region.morning.empty()) region.morning = U"AM";
    if (region.afternoon.empty()) region.afternoon = U"PM";

    OS_UtilGetProfStr("Edit Mask Behaviors", "AutoCompleteDates", "YES", text, sizeof text);
    region.completesDates = strcasecmp(text, "YES") == 0;
    return region;
}

// A replaced record stays, since another thread may still be reading it. Settings change a few times in a process's life.
struct Published {
    Region region;
    const Published* replaced;
};
const Published* current;
platform::SettingsMark mark;
CRITICAL_SECTION reading;   // guards both

}   // namespace

const Region& region() {
    const Locked guard(reading);
    if (mark.isOld() || !current) {
        Region now = readRegion();
        if (!current || now != current->region) current = new Published{std::move(now), current};
    }
    return current->region;
}

}   // namespace masks
