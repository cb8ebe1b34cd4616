#include "controls/masks/masked_edit.h"

#include <algorithm>
#include <utility>

#include "controls/masks/handing_out.h"
#include "controls/masks/reading.h"
#include "foundation/formats/locale_settings.h"
#include "platform/near.h"
#include "platform/text.h"
#include "toolkit/controls/edit.h"
#include "toolkit/editing_keys.h"
#include "toolkit/user.h"

using namespace masks;

namespace {

constexpr const char* record_name = "MAIN";

}   // namespace

MaskedEdit* MaskedEdit::of(HWND window) {
    return nearPointer<MaskedEdit>(GetPropA(window, record_name));
}

MaskedEdit::MaskedEdit(HWND window, const KZE_CREATEINFO& info)
    : window_(window),
      context_(info.context),
      pool_(info.pool),
      skips_(info.style & mask_autoskip),
      usesCodes_(info.style & mask_uses_codes),
      onlyCodes_(info.style & mask_only_codes) {}

MaskedEdit& MaskedEdit::attach(HWND window, const KZE_CREATEINFO& info) {
    auto* made = new MaskedEdit(window, info);
    SetPropA(window, record_name, nearAddress(made));
    return *made;
}

void MaskedEdit::begin(const KZE_CREATEINFO& info) {
    mask_ = Mask(info.mask, info.type);
    if (info.style & mask_spin)
        setSpin(info.increment, info.range, info.codes,
                (onlyCodes_ ? spin_only_codes : 0) | (usesCodes_ ? spin_uses_codes : 0));
    setMask(info.mask, info.type);
    if (info.text) setText(info.text);
    if (info.style & mask_spin) createSpin();
}

intptr_t KZE_SuperEditWndProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory<intptr_t>(message == WM_CREATE ? -1 : 0, [&]() -> intptr_t {
        MaskedEdit* edit = MaskedEdit::of(window);
        const auto* info =
            message == WM_CREATE
                ? static_cast<const KZE_CREATEINFO*>(reinterpret_cast<const CREATESTRUCTA*>(value)->creationData)
                : nullptr;
        if (info) edit = &MaskedEdit::attach(window, *info);
        if (!edit) return platform::controls::Edit::procedure(window, message, word, value);
        const MaskedEdit::Kept kept(*edit);
        const intptr_t answer = edit->answer(message, word, value);
        if (info && answer != -1) edit->begin(*info);
        return answer;
    });
}

intptr_t MaskedEdit::pass(uint32_t message, uintptr_t word, intptr_t value) const {
    return platform::controls::Edit::procedure(window_, message, word, value);
}

intptr_t MaskedEdit::answer(uint32_t message, uintptr_t word, intptr_t value) {
    const bool isOurs = !isFree();
    switch (message) {
    case WM_DESTROY:
        if (spin_) DestroyWindow(spin_);
        RemovePropA(window_, record_name);
        isGone_ = true;
        break;
    case WM_SIZE:
    case WM_SETFONT:
    case EM_SETMARGINS: {
        const intptr_t answer = pass(message, word, value);
        makeRoomForSpin();
        return answer;
    }
    case WM_ENABLE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        if (spin_) InvalidateRect(spin_, nullptr, 1);
        break;
    case WM_WININICHANGE: kzshr_intl(); break;

    case WM_KEYDOWN:
        if (platform::highHalf(static_cast<intptr_t>(word)) == 9) return 0;
        if (isOurs && pressKey(static_cast<int32_t>(word))) return 1;
        break;
    case WM_CHAR:
        if (typeCharacter(static_cast<char32_t>(word))) return 0;
        if (isOurs && word == platform::editing::redo_character) return takeBack(message, word, value);
        break;
    case WM_UNDO:
    case EM_UNDO:
        if (isOurs) return takeBack(message, word, value);
        break;
    case WM_SETTEXT: {
        const auto* const text = reinterpret_cast<const char*>(value);
        typing_.isEntered = !mask_.isTime() || !text || !isBlank(mask_, lettersOf(text));
        break;
    }
    case EM_SETSEL: typing_.isLeft = true; break;   // also where it was selected before
    case WM_LBUTTONDOWN:
        typing_.isLeft = true;
        showRefused();
        break;
    case WM_LBUTTONUP: {
        const intptr_t answer = pass(message, word, value);
        if (isOurs && (onlyCodes_ || !showsCode_)) snapCaret();   // a text that typing replaces has no places
        return answer;
    }
    case WM_COPY: copy(); return 0;
    case WM_CUT:
    case WM_CLEAR:
        if (!isOurs || isReadOnly()) break;
        if (message == WM_CUT) copy();
        if (content().isSelected()) erase(false);
        return 0;
    case WM_PASTE:
        if (!isOurs || isReadOnly()) break;
        paste();
        return 0;
    default: break;
    }
    return pass(message, word, value);
}

// ---- the edit control below -----------------------------------------------------------------------------------------

MaskedEdit::Content MaskedEdit::content() const {
    std::string text(static_cast<size_t>(pass(WM_GETTEXTLENGTH)) + 1, 0);
    text.resize(static_cast<size_t>(pass(WM_GETTEXT, text.size(), reinterpret_cast<intptr_t>(text.data()))));
    uint32_t from = 0, to = 0;
    pass(EM_GETSEL, reinterpret_cast<uintptr_t>(&from), reinterpret_cast<intptr_t>(&to));
    const std::string_view bytes = text;
    return {lettersOf(bytes), lettersOf(bytes.substr(0, from)).size(), lettersOf(bytes.substr(0, to)).size(),
            typing_.isEntered};
}

void MaskedEdit::select(size_t from, size_t to) const {
    const Letters text = content().text;
    const auto bytesBefore = [&](size_t place) {
        return bytesOf(std::u32string_view(text).substr(0, std::min(place, text.size()))).size();
    };
    pass(EM_SETSEL, bytesBefore(from), static_cast<intptr_t>(bytesBefore(to)));
    pass(EM_SCROLLCARET);
}

// The edit control gives all that stands there the case that its style asks for, also the mask's own letters.
Letters MaskedEdit::inItsCase(Letters text) const {
    const uint32_t style = GetWindowLongA(window_, GWL_STYLE);
    if (style & ES_UPPERCASE) std::ranges::transform(text, text.begin(), platform::upperCode);
    if (style & ES_LOWERCASE) std::ranges::transform(text, text.begin(), platform::lowerCode);
    return text;
}

// Only what differs is replaced, so that little is painted, but all that was selected: so it is again when that is taken back.
void MaskedEdit::change(const Content& before, Letters text, size_t caret, bool isEntered) {
    text = inItsCase(std::move(text));
    typing_.isEntered = isEntered;
    if (text != before.text) {
        const auto [a, b] = std::ranges::mismatch(before.text, text);
        const auto start = static_cast<size_t>(b - text.begin());
        size_t same = 0;
        while (same < std::min(before.text.size(), text.size()) - start &&
               before.text[before.text.size() - 1 - same] == text[text.size() - 1 - same])
            ++same;
        const size_t from = before.isSelected() ? std::min(start, before.from) : start;
        if (before.isSelected()) same = std::min(same, before.text.size() - before.to);
        select(from, before.text.size() - same);
        const std::string with = bytesOf(std::u32string_view(text).substr(from, text.size() - same - from));
        pass(EM_REPLACESEL, 1, reinterpret_cast<intptr_t>(with.c_str()));
        if (isGone_ || content().text != text) return;   // the parent has another idea
    } else if (isEntered != before.isEntered) {
        pass(EM_SETMODIFY, 1);
        notify(EN_UPDATE);
        notify(EN_CHANGE);
        if (isGone_ || content().text != text) return;
    }
    select(caret, caret);
}

void MaskedEdit::notify(uint16_t notification) const {
    if (!isGone_) platform::controls::notifyParent(window_, notification);
}

// A program knows which text it sets, so the edit control tells only of one without lines.
void MaskedEdit::tellNewText() const {
    if (isGone_ || !(GetWindowLongA(window_, GWL_STYLE) & ES_MULTILINE)) return;
    notify(EN_UPDATE);
    notify(EN_CHANGE);
}

void MaskedEdit::show(const std::string& text) const {
    pass(WM_SETTEXT, 0, reinterpret_cast<intptr_t>(text.c_str()));
}

void MaskedEdit::showCode(const CodeTable::Code& code) {
    showsCode_ = true;
    code_ = static_cast<size_t>(&code - codes_.codes().data());
    show(code.display);
}

void MaskedEdit::showMaskInstead() {
    if (!std::exchange(showsCode_, false)) return;
    const Shown empty = masks::show(mask_, nullptr);
    firstInput_ = empty.caret;
    show(bytesOf(empty.text));
    select(firstInput_, firstInput_);
    tellNewText();
}

bool MaskedEdit::isReadOnly() const {
    return GetWindowLongA(window_, GWL_STYLE) & ES_READONLY;
}

// ---- the value ------------------------------------------------------------------------------------------------------

bool MaskedEdit::setMask(const char* text, int32_t type) {
    asked_ = Mask(text, type);
    if (asked_.isText()) asked_ = Mask(bytesOf(inItsCase(asked_.text())).c_str(), type);
    mask_ = asked_;
    if (!usesCodes_) setData(nullptr);
    return asked_.isOwn();
}

Shown MaskedEdit::format(const void* value) const {
    Shown shown = masks::show(mask_, value);
    if (usesCodes_) useCode(mask_, codes_, value, shown);
    return shown;
}

bool MaskedEdit::isEmpty() const {
    if (showsCode_ || typing_.isEntered) return false;
    return textAsRead() == masks::show(mask_, nullptr).text || isOnlySign(content());
}

bool MaskedEdit::canBeValue(const Letters& shown) const {
    return mask_.isNumber() || shown != masks::show(mask_, nullptr).text || (mask_.isTime() && timeOf(mask_, shown));
}

void MaskedEdit::setData(const void* value, By by) {
    showsCode_ = false;
    if (mask_.isText()) mask_ = usesCodes_ || !value ? asked_ : maskFor(static_cast<const char*>(value), asked_);
    const Shown shown = masks::show(mask_, value);
    const bool isNothing = !value || (mask_.isTime() && isNone(*static_cast<const SH_TIME*>(value)));
    const Content before = content();
    const bool isEntered = !isNothing && canBeValue(shown.text);
    // A script writes back what it has read, which is 0 after a minus alone, and the person goes on.
    if (by == By::program && !usesCodes_ && (goesOn(before) || isText()) && shown.text == textAsRead() &&
        (isEntered == before.isEntered || (mask_.isNumber() && !typing_.keys.empty())))
        return;
    typing_ = {.isEntered = isEntered};
    if (usesCodes_) {
        if (!hasCodes_) return show("");
        if (const CodeTable::Code* code = codeOf(mask_, codes_, value, shown.text)) return showCode(*code);
    }
    firstInput_ = shown.caret;
    if (by == By::person) {   // typing replaces it when this is taken back
        typing_.found = {before.text, 0, before.text.size(), before.isEntered};
        typing_.now = {shown.text, firstInput_, firstInput_, typing_.isEntered};
        return change(Content(typing_.found), shown.text, firstInput_, typing_.isEntered);
    }
    show(bytesOf(shown.text));
    if (firstInput_ && !isGone_) select(firstInput_, firstInput_);
}

void MaskedEdit::setText(const char* text, By by) {
    if (!text) text = "";
    if (isText() && bytesOf(content().text) == text) return;   // a script writes back what it has read
    if (mask_.isText()) {
        const Letters letters = inItsCase(lettersOf(text));
        return setData(
            asked_.hasLiterals() && hasSignsOf(asked_, letters) ? masks::dataOf(asked_, letters).c_str() : text, by);
    }
    if (mask_.isTime()) {
        SH_TIME value = parseTime(mask_, text);
        // 4.3.2026 under d.m.yyyy is the fourth of March in each country.
        const bool isAsTyped = isNone(value) ? !isBlank(mask_, lettersOf(text)) : mask_.hasShortParts();
        if (const auto typed = isAsTyped ? pasted(mask_, lettersOf(text)) : std::nullopt)
            value = timeOf(mask_, lettersOf(*typed)).value_or(no_value);
        const std::optional<SH_TIME> read = timeOf(mask_, masks::show(mask_, &value).text);
        const bool isOther = read && mask_.has(Input::year) && read->year != value.year;   // 1931 for YY
        return isOther ? showUnread(text) : setData(&value, by);
    }
    const Letters written = lettersOf(text);
    const std::optional<std::string> read = numberIn(mask_, written);
    if (!read && std::ranges::any_of(written, isDigit)) return showUnread(text);
    const std::string number = mask_.isPercent() && read ? hundredthOf(*read) : read.value_or("");
    const double value = doubleOf(number);
    const SH_DEC exact = decimalOf(number);
    setData(mask_.type() == mask_decimal ? static_cast<const void*>(&exact) : &value, by);
    if (number.empty()) typing_.isEntered = false;
}

// It would become another value: so it is none, until somebody corrects it.
void MaskedEdit::showUnread(const char* text) {
    showsCode_ = false;
    const Letters all = inItsCase(lettersOf(text));
    typing_ = {
        .keys = all, .made = asRefused(all, 0), .now = {all, 0, 0, true}, .isEntered = true, .all = bytesOf(all)};
    show(typing_.all);
}

void MaskedEdit::showAsRead() {
    if (typed().extent == typed_too_much) MessageBeep(MB_OK);
    if (lacksPlace()) return void(showRefused());
    typing_.isLeft = true;
    typing_.made.isZeroLeft = false;
    const Content now = content();
    const Letters read = textAsRead(), left = showsCode_ || isEmpty() ? read : asLeft(mask_, read);
    if (left != now.text) change(now, left, firstInput_, now.isEntered);
}

void MaskedEdit::leave(bool comesBack) {
    if (comesBack && isText()) return;
    const Content before = content();
    Typing typed = typing_;
    typed.isLeft = !comesBack || !goesOn(before);
    showAsRead();
    if (isGone_ || lacksPlace()) return;
    if (content().text != before.text) select(before.from, before.to);
    typed.made.isZeroLeft = false;
    typed.now = content();
    typing_ = std::move(typed);
}

void* MaskedEdit::data() const {
    if (lacksPlace()) return nullptr;
    const Letters shown = textAsRead();
    if (const CodeTable::Code* code = usesCodes_ ? codes_.withDisplay(bytesOf(shown)) : nullptr) {
        if (code->data == CodeTable::null_data) return nullptr;
        if (!mask_.isTime()) return handOutText(code->data, context(), pool());
        const SH_TIME value = parseTime(mask_, code->data);
        return isNone(value) ? nullptr : handOutTime(value, context(), pool());
    }
    if (mask_.isText()) return handOutText(masks::dataOf(mask_, shown), context(), pool());
    if (mask_.isTime()) {
        const std::optional<SH_TIME> value = isEmpty() ? std::nullopt : timeOf(mask_, shown);
        return value ? handOutTime(*value, context(), pool()) : nullptr;
    }
    const std::string number = valueOf(mask_, shown);
    if (number.empty() && !shown.empty() && !typing_.isEntered) return nullptr;
    return handOutText(number.empty() ? "0" : number, context(), pool());   // #.## shows no digit of it
}

void* MaskedEdit::dataOf(const char* text) const {
    if (!text || !*text) return nullptr;
    if (const CodeTable::Code* code = usesCodes_ ? codes_.withDisplay(text) : nullptr) text = code->data.c_str();
    const Letters letters = inItsCase(lettersOf(text));
    if (mask_.isTime()) {
        SH_TIME value = parseTime(mask_, text);
        if (isNone(value) && letters.size() > mask_.length())   // something stands behind it, such as the end of a line
            value = parseTime(mask_, bytesOf(letters.substr(0, mask_.length())));
        return handOutTime(value, context(), pool());
    }
    if (mask_.isNumber()) return handOutText(numberOf(mask_, letters), context(), pool());
    // A text without the mask's literals is the data itself.
    for (size_t at = 0; at < std::min(letters.size(), mask_.length()); ++at)
        if (const Place& place = mask_.places()[at]; place.input == Input::literal && letters[at] != place.literal)
            return handOutText(text, context(), pool());
    return handOutText(masks::dataOf(mask_, letters), context(), pool());
}
