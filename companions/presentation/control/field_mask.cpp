#include "control/field_mask.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "conversion.h"
#include "foundation/dates/datetime.h"
#include "toolkit/window.h"

namespace presentation {

namespace {

const void* dataOf(const Value& item, double& real) {   // as masks take it: null for none
    if (item.isNull) return nullptr;
    if (isTime(item.type)) return &item.time;
    if (item.type == Type::decimal) return &item.decimal;
    real = item.type == Type::whole ? static_cast<double>(item.whole) : item.real;
    return &real;
}

}   // namespace

std::string windowText(HWND window) {
    std::string text(static_cast<size_t>(GetWindowTextLengthA(window)), '\0');
    GetWindowTextA(window, text.data(), static_cast<int32_t>(text.size() + 1));
    return text;
}

HWND FieldMask::make(const Part& part, uint32_t extendedStyle, uint32_t style, HWND parent, uint32_t id) {
    KZE_CREATEINFO info{.context = memory_.get(), .mask = part.edit.mask.c_str(), .type = maskType(part.type)};
    field_ = CreateWindowExA(extendedStyle, "KZEDIT80", "", style, 0, 0, 10, 10, parent, id, nullptr, &info);
    return field_;
}

void FieldMask::show(const Value& item, const std::string& text) {
    // By its value: of a text the mask would read a date in an order of its own, and take 0.077 for 0.077 percent.
    if (double real = 0; isTime(item.type) || isNumber(item.type))
        KZE_FmtSetData(field_, dataOf(item, real));
    else
        showText(text);
}

void FieldMask::showText(const std::string& text) {
    KZE_FmtSetDataString(field_, text.c_str());
    void* const data = KZE_FmtGetData(field_);
    hasLiterals_ = data && windowText(field_) == text && text != static_cast<const char*>(data);
    kzstg_fee(memory_.get(), data);
}

std::string FieldMask::shown(const void* value) const {
    KZE_FMTRESULT* const made = KZE_FmtFormatData(field_, value);
    if (!made) return "";
    std::string text = made->text ? made->text : "";
    kzstg_fee(memory_.get(), made->text);
    kzstg_fee(memory_.get(), made);
    return text;
}

std::string FieldMask::text(const char* data) const {
    std::string text = data ? data : "";
    if (hasLiterals_ && text.find(' ') == text.npos) return shown(data);
    text.resize(text.find_last_not_of(' ') + 1);   // places that nobody has filled
    return text;
}

// What the mask doesn't show stays as the item has it: the century under DD.MM.YY, the day of the month under MM.YYYY, and under HH:MM the date.
SH_TIME FieldMask::withUnseen(const SH_TIME& typed, const SH_TIME& item) const {
    SH_TIME all = typed;
    const std::string seen = shown(&typed);
    const auto keep = [&](auto change) {
        SH_TIME changed = all;
        change(changed);
        if (shown(&changed) == seen) all = changed;
    };
    if ((typed.year - item.year) % 100 == 0) keep([&](SH_TIME& each) { each.year = item.year; });
    keep([&](SH_TIME& each) { each.month = item.month; });
    keep([&](SH_TIME& each) {
        each.day = std::min<uint8_t>(item.day, dates::daysInMonth(each.year + 1900, each.month));
    });
    keep([&](SH_TIME& each) { each.year = item.year, each.month = item.month, each.day = item.day; });
    keep([&](SH_TIME& each) {
        const SH_TIME date = std::exchange(each, item);
        each.year = date.year, each.month = date.month, each.day = date.day;
    });
    return all;
}

// As a person would write it without the mask.
View::Typed FieldMask::asShown(const Value& item) const {
    void* const data = KZE_FmtGetData(field_);   // null: there is no value
    const int32_t type = KZE_FmtGetDataType(field_);
    View::Typed typed{.text = "", .shown = windowText(field_)};
    std::string seen = typed.shown;   // when the field is left: 07:30 PM for 19:30
    if (type == mask_string) {
        typed.text = text(static_cast<const char*>(data));
    } else if (type == mask_number || type == mask_decimal) {
        const bool isNothing = !data || (item.isNull && KZE_IsEmpty(field_));   // also behind a minus alone
        const std::optional<Value> value = typedValue(isNothing ? "" : static_cast<const char*>(data), Type::decimal);
        if (value) typed.text = typedText(*value);
    } else {
        const Type own = type == mask_date ? Type::date : type == mask_time ? Type::time : Type::datetime;
        const auto* const time = static_cast<const SH_TIME*>(data);
        if (time) {
            seen = shown(time);
            typed.text =
                typedText(Value::of(isTime(item.type) && !item.isNull ? withUnseen(*time, item.time) : *time, own));
        } else if (seen != shown(nullptr)) {   // such as 31.02.2026
            typed.isCut = true;
            typed.text = seen;
        }
    }
    // The item may have more digits, or seconds, than are shown: they stay when the typing is taken back.
    if (double real = 0; data && !item.isNull && type != mask_string && shown(dataOf(item, real)) == seen)
        typed.text = typedText(item);
    kzstg_fee(memory_.get(), data);
    return typed;
}

View::Typed FieldMask::typed(const Value& item) const {
    const View::Typed shown = asShown(item);
    const auto [alone, extent] = keys();
    if (!alone || extent != typed_too_much) return shown;
    return {.text = alone, .shown = alone, .data = {}, .isCut = true};
}

KZE_TYPED FieldMask::keys() const {
    KZE_TYPED typed;
    KZE_GetTyped(field_, &typed);
    return typed;
}

}   // namespace presentation
