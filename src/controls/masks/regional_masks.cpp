// The settings hold pictures such as "d/M/yyyy" or "h:mm:ss tt", whose runs of letters may have other lengths than those of
// masks. A picture may have the name of the weekday, too, which nobody has to type.

#include "controls/masks/regional_masks.h"

#include <algorithm>

#include "controls/masks/edit_mask.h"
#include "platform/profile.h"
#include "platform/text.h"

namespace masks {

namespace {

constexpr uint32_t longest = 255;

class Picture {
public:
    Picture(Letters picture, int32_t type) : picture_(std::move(picture)), type_(type) {}

    std::optional<Letters> mask() {
        while (at_ < picture_.size())
            if (!element()) return std::nullopt;
        if (mask_.empty() || mask_.size() >= longest) return std::nullopt;
        return mask_;
    }

private:
    bool element() {
        const char32_t letter = picture_[at_];
        size_t length = 1;
        while (at_ + length < picture_.size() &&
               platform::upperCode(picture_[at_ + length]) == platform::upperCode(letter))
            ++length;
        const bool isWeekday = platform::upperCode(letter) == 'D' && length > 2;
        if (isWeekday && hasDay()) return leaveOut(length);
        const size_t shown = length == 3 ? 3 : 2;   // a name, or a number with its zero
        switch (platform::upperCode(letter)) {
        case 'M': return put(length <= (afterHour_ ? 2 : 4), length, Letters(shown, 'm'));
        case 'D': return put(length <= 4, length, Letters(shown, 'd'));
        case 'Y': return put(length == 2 || length == 4, length, Letters(length, 'y'));
        case 'H': afterHour_ = true; return put(length <= 2, length, U"hh");
        case 'S': return put(length <= 2, length, U"ss");
        case 'F': return put(length <= 6, length, Letters(length, 'f'));
        case 'A':
        case 'T':
            for (const Letters half : {U"AM/PM", U"am/pm"})
                if (picture_.compare(at_, 5, half) == 0) return put(true, 5, half);
            return put(picture_.compare(at_, 2, U"tt") == 0, 2, U"AM/PM");
        case '\\':
            if (at_ + 1 < picture_.size()) literal(picture_[at_ + 1]);
            at_ += 2;
            return true;
        case '[': at_ = std::min(picture_.find(']', at_), picture_.size() - 1) + 1; return true;   // a colour
        case '\'':
        case '"': {
            const size_t end = std::min(picture_.find(letter, at_ + 1), picture_.size());
            for (const char32_t each : picture_.substr(at_ + 1, end - at_ - 1)) literal(each);
            at_ = end + 1;
            return true;
        }
        default:
            literal(letter);
            ++at_;
            return true;
        }
    }

    bool hasDay() const {
        for (size_t at = 0, end; (at = picture_.find_first_of(U"dD", at)) != picture_.npos; at = end) {
            end = std::min(picture_.find_first_not_of(U"dD", at), picture_.size());
            if (end - at <= 2) return true;
        }
        return false;
    }

    bool leaveOut(size_t length) {   // with the signs before it, or behind the first part
        constexpr const char32_t* signs = U" .,-/";
        at_ += length;
        mask_.resize(mask_.find_last_not_of(signs) + 1);
        if (mask_.empty()) at_ = std::min(picture_.find_first_not_of(signs, at_), picture_.size());
        return true;
    }

    bool put(bool isKnown, size_t length, const Letters& part) {
        mask_ += part;
        at_ += length;
        return isKnown;
    }
    void literal(char32_t letter) {
        if (letter == '~' || KZE_FindMaskChar(letter, type_)) mask_ += '~';
        mask_ += letter;
    }

    const Letters picture_;
    const int32_t type_;
    Letters mask_;
    size_t at_ = 0;
    bool afterHour_ = false;
};

Letters setting(const char* key, const char* fallback) {
    char text[longest + 1];
    GetProfileStringA("intl", key, fallback, text, sizeof text);
    return lettersOf(text);
}

}   // namespace

std::optional<Letters> maskOfPicture(const Letters& picture, int32_t type) {
    return Picture(picture, type).mask();
}

std::optional<Letters> dateMask() {
    return Picture(setting("sShortDate", "mm/dd/yy"), mask_date).mask();
}

std::optional<Letters> timeMask() {
    Letters picture = setting("sTimeFormat", "hh:mm");
    if (GetProfileIntA("intl", "iTime", 1) == 0) picture += U" AM/PM";
    return Picture(std::move(picture), mask_time).mask();
}

Letters currencyMask(int32_t digits) {
    const Region& settings = region();
    Letters number;
    for (int32_t left = digits - settings.currencyDigits; left > 0; --left) {
        number += '#';
        if (settings.groupsCurrency && left > 1 && left % 3 == 1) number += ',';
    }
    if (settings.currencyDigits > 0) number += U"." + Letters(static_cast<size_t>(settings.currencyDigits), '0');
    return settings.currencyLeads() ? settings.currency + number : number + settings.currency;
}

}   // namespace masks
