#include "control/field_mask.h"

#include <algorithm>
#include <cstring>

#include "controls/masks/edit_mask.h"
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
    KZE_SetAutoskip(field_, 1);   // it tells when it is full
    return field_;
}

void FieldMask::show(const Value& item, const std::string& text) {
    forgetTyping();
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
    if (hasErasedTime()) return {.text = "", .shown = windowText(field_)};
    const View::Typed shown = asShown(item);
    return hasKeys() && hasLostKeys(shown) ? View::Typed{.text = *keys_, .shown = *keys_, .data = {}, .isCut = true}
                                           : shown;
}

std::optional<View::Typed> FieldMask::typedTooMuch() const {
    if (!keys_) return std::nullopt;
    return View::Typed{.text = *keys_, .shown = *keys_, .data = {}, .isCut = true};
}

bool FieldMask::isOfTime() const {
    const int32_t type = KZE_FmtGetDataType(field_);
    return type == mask_date || type == mask_time || type == mask_datetime;
}

bool FieldMask::isOfText() const {
    return KZE_FmtGetDataType(field_) == mask_string;
}

void FieldMask::noteFull() {
    const std::string text = windowText(field_);
    const bool hasShortYear = mask_.size() - (mask_.find_last_not_of("yY") + 1) == 2;        // 12:20 ends with minutes
    const bool isCentury = hasShortYear && (text.ends_with("19") || text.ends_with("20"));   // of 1.1.2026
    isFull_ = isOfTime() && !isCentury;
}

bool FieldMask::takesLetters() const {
    return isOfText() && mask_.find_first_of("aAxX!^") != mask_.npos;
}

bool FieldMask::hasKeys() const {
    return keys_ && !isOfTime() && !signsOf(*keys_, takesLetters()).empty();
}

bool FieldMask::hasTimeOfDay() const {
    return keys_ && KZE_FmtGetDataType(field_) == mask_time && !signsOf(*keys_).empty();
}

FieldMask::Selection FieldMask::selection() const {
    Selection now;
    SendMessageA(field_, EM_GETSEL, reinterpret_cast<uintptr_t>(&now.from), reinterpret_cast<intptr_t>(&now.to));
    return now;
}

void FieldMask::noteErasing() {
    isFull_ = false;
    const auto [from, to] = selection();
    const size_t end = windowText(field_).size();
    if (from != to)
        isEmptied_ = from == 0 && to >= end;
    else if (from >= end)
        erasedFrom_ = End::last;
    else if (from == 0)
        erasedFrom_ = End::first;
    keys_.reset();
}

void FieldMask::noteErased() {
    const uint32_t caret = selection().from;
    if (erasedFrom_ == End::last ? caret == 0
                                 : erasedFrom_ == End::first && (isBlank() || caret >= windowText(field_).size()))
        isEmptied_ = true;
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

bool FieldMask::isBlank() const {
    return selection().from <= blankField().begin && looksBlank();
}

bool FieldMask::looksBlank() const {
    return windowText(field_) == blankField().text;
}

bool FieldMask::hasErasedTime() const {
    return isEmptied_ && KZE_FmtGetDataType(field_) == mask_time;
}

// Whether the next keys alone make the item: nothing stands there that they could join.
bool FieldMask::isTypedAnew(const Selection& at) const {
    const std::string text = windowText(field_);
    const Blank blank = blankField();
    if (at.from != at.to) return at.from <= blank.begin && at.to >= text.size();
    if (isOfTime() && at.from <= blank.begin) return true;   // over another date
    if (text != blank.text) return false;
    if (isOfText() || at.from >= text.size()) return true;   // who clicks behind it types from the first place on
    const bool isPlaceHeld = text.find_first_not_of('0', blank.begin) == blank.begin + 1;   // by the 0 of 0.00
    return at.from <= blank.begin + isPlaceHeld;
}

void FieldMask::keepKey(uint32_t key) {
    isFull_ = false;
    if (key < ' ') return keys_.reset();
    const Selection at = selection();
    const bool isAnew = isTypedAnew(at);
    if (at.from != at.to && !isAnew) keys_.reset();
    if (isAnew && !keys_) keys_ = "";
    isEmptied_ = false;
    erasedFrom_ = End::none;
    const bool isOfNumber = !isOfText() && !isOfTime();
    if (!keys_ || (isOfNumber && (key > '9' || !std::strchr("0123456789.,-", static_cast<char>(key))))) return;
    char bytes[4];
    keys_->append(bytes, platform::putCharacter(bytes, key));
}

// A letter in place of a digit is heard to be refused, but what comes behind the last place goes without a word.
bool FieldMask::hasLostKeys(const View::Typed& kept) const {
    if (isOfText()) return signsOf(*keys_, takesLetters()) != signsOf(kept.text, takesLetters());
    const bool isTypedByPlace =
        mask_.starts_with("00") && signsOf(kept.shown) == *keys_;   // 12345 is 123.45 under 000.00
    return !isTypedByPlace && isOtherNumber(*keys_, kept.text, mask_);
}

}   // namespace presentation
