#include "control/field_mask.h"

#include <algorithm>
#include <optional>

#include "conversion.h"
#include "platform/text.h"
#include "toolkit/controls.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

namespace presentation {

namespace {

int32_t maskType(Type type) {
    switch (type) {
    case Type::text: return mask_string;
    case Type::date: return mask_date;
    case Type::time: return mask_time;
    case Type::datetime: return mask_datetime;
    case Type::decimal: return mask_decimal;
    case Type::whole:
    case Type::real:
    case Type::truth:
    case Type::blob: break;
    }
    return mask_number;
}

bool isDigit(char c) {
    return c >= '0' && c <= '9';
}

std::string signsOf(std::string text, bool hasLetters = false) {   // digits and a plus, and letters without their case
    CharUpperA(text.data());
    const auto isLetter = [](char c) { return (c >= 'A' && c <= 'Z') || c & 0x80; };
    std::erase_if(text, [&](char c) { return !isDigit(c) && c != '+' && !(hasLetters && isLetter(c)); });
    return text;
}

// Of 99999.99 a mask keeps 9,999.99 under #,##0.00, and of 7.5 it makes 75 under ##0.
bool isOtherNumber(const std::string& keys, const std::string& kept, std::string_view mask) {
    std::optional<Value> typed = typedValue(keys, Type::decimal);
    if (const size_t point = keys.find_last_of(".,"); !typed && point != keys.npos) {   // that of another country
        std::string number = keys;
        number[point] = '.';
        std::erase(number, ',');
        typed = plainValue(number, Type::decimal);
    }
    const std::optional<Value> value = typedValue(kept, Type::decimal);
    const std::optional<Value> unit = plainValue(mask.find('%') == mask.npos ? "1" : "0.01", Type::decimal);
    SH_DEC meant;
    return !typed || !value || typed->isNull || !MultiplyDecimal(&meant, &typed->decimal, &unit->decimal) ||
           !sameValue(Value::of(meant), *value);
}

}   // namespace

std::string windowText(HWND window) {
    std::string text(static_cast<size_t>(GetWindowTextLengthA(window)), '\0');
    GetWindowTextA(window, text.data(), static_cast<int32_t>(text.size() + 1));
    return text;
}

HWND FieldMask::make(const Part& part, uint32_t extendedStyle, uint32_t style, HWND parent, uint32_t id) {
    mask_ = part.edit.mask;
    KZE_CREATEINFO info{.context = memory_.get(), .mask = mask_.c_str(), .type = maskType(part.type)};
    field_ = CreateWindowExA(extendedStyle, "KZEDIT80", "", style, 0, 0, 10, 10, parent, id, nullptr, &info);
    return field_;
}

void FieldMask::show(const Value& item, const std::string& text) {
    wasNull_ = item.isNull;
    // By its value: of a text the mask would read a date in an order of its own, and take 0.077 for 0.077 percent.
    const double real = item.type == Type::whole ? static_cast<double>(item.whole) : item.real;
    if (isTime(item.type))
        KZE_FmtSetData(field_, item.isNull ? nullptr : &item.time);
    else if (item.type == Type::decimal)
        KZE_FmtSetData(field_, item.isNull ? nullptr : &item.decimal);
    else if (isNumber(item.type))
        KZE_FmtSetData(field_, item.isNull ? nullptr : &real);
    else
        showText(text);
}

void FieldMask::showText(const std::string& text) {
    KZE_FmtSetDataString(field_, text.c_str());
    void* const data = KZE_FmtGetData(field_);
    hasLiterals_ = data && windowText(field_) == text && text != static_cast<const char*>(data);
    kzstg_fee(memory_.get(), data);
}

bool FieldMask::shows(const SH_TIME* time) const {
    KZE_FMTRESULT* const understood = KZE_FmtFormatData(field_, time);
    const bool isSame = !understood || windowText(field_) == understood->text;
    if (understood) kzstg_fee(memory_.get(), understood->text);
    kzstg_fee(memory_.get(), understood);
    return isSame;
}

std::string FieldMask::input() const {
    void* const data = KZE_FmtGetData(field_);
    const std::string input = data ? static_cast<const char*>(data) : "";
    kzstg_fee(memory_.get(), data);
    return input;
}

std::string FieldMask::text(const char* data) const {
    std::string text = data ? data : "";
    if (hasLiterals_ && text.find(' ') == text.npos) return windowText(field_);
    text.resize(text.find_last_not_of(' ') + 1);   // places that nobody has filled
    return text;
}

// As a person would write it without the mask.
View::Typed FieldMask::asShown(const Value& item) const {
    void* const data = KZE_FmtGetData(field_);   // null: there is no value
    const int32_t type = KZE_FmtGetDataType(field_);
    View::Typed typed{.text = "", .shown = windowText(field_)};
    if (type == mask_string) {
        typed.text = text(static_cast<const char*>(data));
    } else if (type == mask_number || type == mask_decimal) {
        const std::optional<Value> value = typedValue(data ? static_cast<const char*>(data) : "", Type::decimal);
        if (value) typed.text = typedText(*value);
    } else {
        const Type own = type == mask_date ? Type::date : type == mask_time ? Type::time : Type::datetime;
        const auto* const time = static_cast<const SH_TIME*>(data);
        typed.isCut = !shows(time);   // 31.00.2026 is a day of January to a mask, and 05.04.0000 none
        if (typed.isCut) {
            typed.text = typed.shown;
        } else if (time) {
            SH_TIME likeItem = *time;   // under DD.MM.YY the century isn't seen: it stays that of the item
            if (isTime(item.type) && !item.isNull && (time->year - item.time.year) % 100 == 0)
                likeItem.year = item.time.year;
            typed.text = typedText(Value::of(shows(&likeItem) ? likeItem : *time, own));
        }
    }
    kzstg_fee(memory_.get(), data);
    return typed;
}

View::Typed FieldMask::typed(const Value& item) const {
    const View::Typed shown = asShown(item);
    if (!hasKeys() || !hasLostKeys(shown)) return shown;
    const std::string all = keys().alone;
    return {.text = all, .shown = all, .data = {}, .isCut = true};
}

KZE_TYPED FieldMask::keys() const {
    KZE_TYPED typed;
    KZE_GetTyped(field_, &typed);
    return typed;
}

bool FieldMask::takesLetters() const {
    return KZE_FmtGetDataType(field_) == mask_string && mask_.find_first_of("aAxX!^") != mask_.npos;
}

bool FieldMask::hasKeys() const {
    const char* const alone = keys().alone;
    return alone && !signsOf(alone, takesLetters()).empty();
}

bool FieldMask::isFull() const {
    return keys().extent == typed_whole;
}

FieldMask::Blank FieldMask::blankField() const {
    Blank blank;
    KZE_FMTRESULT* const empty = KZE_FmtFormatData(field_, nullptr);
    if (empty) {
        blank = {empty->text, static_cast<uint32_t>(empty->caret)};
        kzstg_fee(memory_.get(), empty->text);
    }
    kzstg_fee(memory_.get(), empty);
    return blank;
}

bool FieldMask::looksBlank() const {
    return windowText(field_) == blankField().text;
}

bool FieldMask::isEmptied() const {
    if (!wasNull_ && KZE_FmtGetDataType(field_) != mask_time) return false;
    const Blank blank = blankField();
    uint32_t caret = 0;
    SendMessageA(field_, EM_GETSEL, reinterpret_cast<uintptr_t>(&caret), 0);
    return !hasKeys() && windowText(field_) == blank.text && (caret <= blank.begin || caret >= blank.text.size());
}

// A letter in place of a digit is heard to be refused, but what comes behind the last place goes without a word.
bool FieldMask::hasLostKeys(const View::Typed& kept) const {
    const auto [alone, extent] = keys();
    const int32_t type = KZE_FmtGetDataType(field_);
    if (type == mask_string) {   // the signs that only stand there may have been typed, too
        const std::string typed = signsOf(alone, takesLetters());
        return typed != signsOf(input(), takesLetters()) && typed != signsOf(kept.shown, takesLetters());
    }
    if (type != mask_number && type != mask_decimal) return extent == typed_too_much;
    const bool isTypedByPlace =
        mask_.starts_with("00") && signsOf(kept.shown) == alone;   // 12345 is 123.45 under 000.00
    return !isTypedByPlace && isOtherNumber(alone, kept.text, mask_);
}

}   // namespace presentation
