// The two buttons at the right edge of a masked field. They step a number, the part of a date or time in which the caret stands,
// or through the code table; so do the keys Up and Down.

#include <algorithm>
#include <tuple>

#include "controls/classes.h"
#include "controls/masks/masked_edit.h"
#include "controls/masks/reading.h"
#include "foundation/process/attach.h"
#include "foundation/text/storage_text.h"
#include "platform/near.h"
#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/look.h"
#include "toolkit/user.h"

using namespace masks;

namespace {

constexpr uint32_t repeat_timer = 1, repeat_interval = 150;   // milliseconds

void paintButton(HDC context, const RECT& place, bool isUp, uint32_t state) {
    if (state & (DFCS_PUSHED | DFCS_HOT))
        FillRect(context, &place,
                 GetSysColorBrush(state & DFCS_PUSHED ? platform::pressed_shade : platform::over_shade));
    DrawFrameControl(context, &place, DFC_SCROLL, (isUp ? DFCS_SCROLLUP : DFCS_SCROLLDOWN) | DFCS_FLAT | state);
}

RECT upperHalf(const RECT& place) {
    return {place.left, place.top, place.right, (place.top + place.bottom + 1) / 2};
}
RECT lowerHalf(const RECT& place) {
    const RECT upper = upperHalf(place);
    return upper.movedBy(0, upper.height());
}

}   // namespace

// ---- the window -----------------------------------------------------------------------------------------------------

uint32_t MaskedEdit::setSpin(int32_t increment, const char* range, const char* codes, uint32_t flags) {
    range_ = range ? range : "";
    if (!mask_.isTime()) {
        const size_t middle = std::min(range_.find('~'), range_.size());
        lowest_ = doubleOf(numberIn(mask_, lettersOf(range_.substr(0, middle))).value_or(""));
        highest_ =
            middle < range_.size() ? doubleOf(numberIn(mask_, lettersOf(range_.substr(middle + 1))).value_or("")) : 0;
    }
    codes_ = CodeTable(codes);
    hasCodes_ = codes != nullptr;
    code_ = 0;
    increment_ = increment ? increment : 1;
    onlyCodes_ = flags & spin_only_codes;
    usesCodes_ = flags & spin_uses_codes;
    return 4u | (onlyCodes_ ? 0x400u : 0u) | (usesCodes_ ? 0x800u : 0u);
}

void MaskedEdit::createSpin() {
    if (spin_ || isGone_) return;
    spin_ =
        CreateWindowExA(0, control_classes::spin, "", WS_CHILD, 0, 0, 0, 0, window_, 0, process::libraryModule(), this);
    makeRoomForSpin();
}

void MaskedEdit::destroySpin() {
    if (!spin_) return;
    DestroyWindow(spin_);
    pass(EM_SETRECT);   // the whole window again
}

void MaskedEdit::makeRoomForSpin() const {
    RECT client;
    if (!spin_ || !GetClientRect(window_, &client) || client.isEmpty()) return;
    const int32_t width = GetSystemMetrics(SM_CXVSCROLL);
    MoveWindow(spin_, client.right - width, 0, width, client.height(), 1);
    ShowWindow(spin_, SW_SHOWNA);
    client.right -= width + 2;
    pass(EM_SETRECT, 0, reinterpret_cast<intptr_t>(&client));
}

void MaskedEdit::paintSpin(HDC context, const RECT& place) const {
    if (spinColor_) platform::fill(context, {place.left - 2, place.top, place.right, place.bottom}, spinColor_);
    const bool isEnabled = IsWindowEnabled(window_);
    const auto stateOf = [&](Half half) {
        return !isEnabled                        ? DFCS_INACTIVE
               : pressed_ == half && !isOutside_ ? DFCS_PUSHED
               : over_ == half                   ? DFCS_HOT
                                                 : 0;
    };
    paintButton(context, upperHalf(place), true, stateOf(Half::up));
    paintButton(context, lowerHalf(place), false, stateOf(Half::down));
}

void MaskedEdit::endSpin() {
    if (pressed_ == Half::none) return;
    pressed_ = Half::none;
    KillTimer(spin_, repeat_timer);
    if (GetCapture() == spin_) ReleaseCapture();
    InvalidateRect(spin_, nullptr, 1);
}

intptr_t MaskedEdit::answerSpin(uint32_t message, uintptr_t word, intptr_t value) {
    RECT client = platform::clientArea(spin_);
    const POINT point = platform::pointOf(value);
    const Half half = !client.contains(point) ? Half::none : point.y < upperHalf(client).bottom ? Half::up : Half::down;
    switch (message) {
    case WM_DESTROY:
        pressed_ = Half::none;
        spin_ = 0;
        return 0;
    case WM_SETREDRAW:
        if (word) ShowWindow(spin_, SW_HIDE);
        return 0;
    case WM_ERASEBKGND: {
        const bool isQuiet = !IsWindowEnabled(window_) || isReadOnly();
        FillRect(static_cast<HDC>(word), &client, GetSysColorBrush(isQuiet ? COLOR_BTNFACE : COLOR_WINDOW));
        return 1;
    }
    case WM_PAINT: {
        PAINTSTRUCT paint;
        const HDC context = BeginPaint(spin_, &paint);
        paintSpin(context, client);
        EndPaint(spin_, &paint);
        return 0;
    }
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (!platform::takeFocus(window_) || isGone_) return 0;
        pressed_ = half == Half::up ? Half::up : Half::down;
        isOutside_ = false;
        SetCapture(spin_);
        SetTimer(spin_, repeat_timer, repeat_interval, nullptr);
        InvalidateRect(spin_, nullptr, 1);
        spin(pressed_ == Half::up);
        return 0;
    case WM_TIMER:
        if (pressed_ != Half::none && !isOutside_) spin(pressed_ == Half::up);
        return 0;
    case WM_MOUSEMOVE:
        if (over_ == Half::none) platform::tellWhenLeft(spin_);
        if (over_ == half && isOutside_ == (half == Half::none)) return 0;
        over_ = half;
        isOutside_ = half == Half::none;
        InvalidateRect(spin_, nullptr, 1);
        return 0;
    case WM_MOUSELEAVE:
        over_ = Half::none;
        InvalidateRect(spin_, nullptr, 1);
        return 0;
    case WM_LBUTTONUP:
    case WM_CAPTURECHANGED: endSpin(); return 0;
    default: return DefWindowProcA(spin_, message, word, value);
    }
}

intptr_t KZE_SpinWndProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory<intptr_t>(0, [&]() -> intptr_t {
        if (message == WM_CREATE) {
            auto* edit = static_cast<MaskedEdit*>(reinterpret_cast<const CREATESTRUCTA*>(value)->creationData);
            if (edit) SetPropA(window, "MAIN", nearAddress(edit));
            return edit ? 0 : -1;
        }
        MaskedEdit* edit = MaskedEdit::of(window);
        if (!edit || !edit->hasSpin(window)) return DefWindowProcA(window, message, word, value);
        if (message == WM_DESTROY) RemovePropA(window, "MAIN");
        const MaskedEdit::Kept kept(*edit);
        return edit->answerSpin(message, word, value);
    });
}

// ---- a step ---------------------------------------------------------------------------------------------------------

void MaskedEdit::spin(bool up) {
    if (usesCodes_ && codes_.codes().empty()) return;
    if (!usesCodes_ && showRefused()) return MessageBeep(MB_OK);   // there is no value to step from
    const Letters before = content().text;
    notify(mask_was_stepped);   // EN_CHANGE comes once, with what changes
    if (isGone_) return;
    const bool isChanged = usesCodes_         ? spinCode(up)
                           : mask_.isNumber() ? spinNumber(up)
                                              : mask_.isTime() && spinTime(up);
    if (isGone_) return;
    if (isChanged) pass(EM_SETMODIFY, 1);
    if (content().text == before) notify(EN_CHANGE);
}

bool MaskedEdit::spinCode(bool up) {
    const auto& codes = codes_.codes();
    size_t next = up ? 0 : codes.size() - 1;
    if (showsCode_) next = (code_ + (up ? 1 : codes.size() - 1)) % codes.size();
    showCode(codes[next]);
    tellNewText();
    return true;
}

// In the unit that is shown: 25% is 25.
bool MaskedEdit::spinNumber(bool up) {
    const std::string number = numberOf(mask_, content().text);
    const double now = doubleOf(number), step = up ? increment_ : -increment_;
    const bool hasEnd = highest_ != 0;
    double next = now + step;
    if (up) {
        if (hasEnd && now > highest_)
            next = lowest_;
        else if (hasEnd && next > highest_)
            return false;
        next = std::max(next, lowest_);
    } else {
        if (now < lowest_ && !hasEnd) return false;
        if (now < lowest_)
            next = highest_;
        else if (next < lowest_)
            return false;
        if (hasEnd) next = std::min(next, highest_);
    }

    if (mask_.type() == mask_decimal) {
        SH_DEC exact = decimalOf(number), by;
        ConvLongToDecimal(&by, static_cast<int32_t>(step));
        if (next == now + step)
            AddDecimal(&exact, &exact, &by);
        else
            ConvDoubleToDecimal(&exact, &next);
        SH_DEC hundred;
        if (mask_.isPercent()) DivideDecimal(&exact, &exact, ConvLongToDecimal(&hundred, 100));
        setData(&exact, By::person);
    } else {
        if (mask_.isPercent()) next /= 100;
        setData(&next, By::person);
    }
    if (!isGone_) select(0, content().text.size());
    return true;
}

bool MaskedEdit::isAfter(const SH_TIME& a, const SH_TIME& b) const {
    if (mask_.type() != mask_time && a.year != no_date && b.year != no_date) {
        const std::tuple x(a.year, a.month, a.day), y(b.year, b.month, b.day);
        if (x != y) return x > y;
    }
    if (mask_.type() == mask_date || a.hour == no_time || b.hour == no_time) return false;
    return std::tuple(a.hour, a.minute, a.second, a.microseconds) >
           std::tuple(b.hour, b.minute, b.second, b.microseconds);
}

bool MaskedEdit::spinTime(bool up) {
    const Content before = content();
    const auto& places = mask_.places();
    if (before.text.empty()) return false;
    size_t caret = std::min(before.from, places.size());
    while (caret && mask_.inputAt(caret) == Input::literal) --caret;   // behind what was typed last
    if (mask_.inputAt(caret) == Input::halfDay) {
        const size_t start = mask_.halfDayPlace(), length = places[start].runLength;
        const bool isMorning = before.text.substr(start, length).starts_with(region().morning);
        Letters half = isMorning ? region().afternoon : region().morning, text = before.text;
        half.resize(length, ' ');
        change(before, text.replace(start, length, half), before.from);
        return true;
    }
    if (mask_.inputAt(caret) == Input::literal) return false;
    const Place part = places[caret];

    const size_t middle = std::min(range_.find('~'), range_.size());
    const auto bound = [&](const std::string& text) -> std::optional<SH_TIME> {
        const SH_TIME value = text.empty() ? no_value : parseTime(mask_, text);
        return isNone(value) ? std::nullopt : std::optional(value);
    };
    std::optional<SH_TIME> lowest = bound(range_.substr(0, middle)),
                           highest = bound(middle < range_.size() ? range_.substr(middle + 1) : "");
    if (lowest && highest && isAfter(*lowest, *highest)) lowest.reset(), highest.reset();

    std::optional<SH_TIME> value = partsOf(mask_, before.text);
    if (!value || (isBlank(mask_, before.text) && !before.isEntered)) {
        SH_TIME now;
        value = up && lowest ? *lowest : !up && highest ? *highest : *shdtNow(&now);
    } else {
        if (value->year == no_date) value->year = 0;
        if (value->hour == no_time) value->hour = 0;
        if (!spinPart(*value, part, up, lowest ? &*lowest : nullptr, highest ? &*highest : nullptr)) return false;
    }
    change(before, masks::show(mask_, &*value).text, part.runStart);
    if (!isGone_) select(part.runStart, part.runStart + part.runLength);
    return true;
}

// The day is not corrected when the month or the year changes: the person comes to it next.
bool MaskedEdit::spinPart(SH_TIME& value, const Place& part, bool up, const SH_TIME* lowest,
                          const SH_TIME* highest) const {
    const int32_t step = up ? 1 : -1, year = fullYear(value);
    const auto isBeyond = [&] { return up ? highest && isAfter(value, *highest) : lowest && isAfter(*lowest, value); };
    // Turns over at the ends, and where the range ends.
    const auto turn = [&](int32_t now, int32_t first, int32_t last, auto set) {
        const int32_t next = now + step;
        const bool isOver = next < first || next > last;
        set(isOver ? (up ? first : last) : next);
        if (!isOver && isBeyond()) set(up ? first : last);
    };
    const auto take = [&](const SH_TIME& bound) {
        constexpr int16_t last_year = 3000 - 1900;
        const SH_TIME before = value;
        value = bound;
        value.year = std::min(bound.year, last_year);
        if (bound.year == no_date) value.year = before.year, value.month = before.month, value.day = before.day;
        if (bound.hour == no_time || mask_.type() == mask_date)
            value.hour = before.hour, value.minute = before.minute, value.second = before.second,
            value.microseconds = before.microseconds;
    };

    const SH_TIME before = value;
    switch (part.input) {
    case Input::day:
        turn(value.day, 1, dates::daysInMonth(year, value.month),
             [&](int32_t day) { value.day = static_cast<uint8_t>(day); });
        break;
    case Input::month:
    case Input::monthName:
        turn(value.month, 0, 11, [&](int32_t month) { value.month = static_cast<uint8_t>(month); });
        break;
    case Input::dayOfYear:
        turn(dayOfYear(value), 1, daysInYear(year), [&](int32_t day) { setDayOfYear(value, day); });
        break;
    case Input::hour: value.hour = static_cast<uint8_t>((value.hour + 24 + step) % 24); break;
    case Input::minute: value.minute = static_cast<uint8_t>((value.minute + 60 + step) % 60); break;
    case Input::second: value.second = static_cast<uint8_t>((value.second + 60 + step) % 60); break;
    case Input::fraction: {
        int32_t unit = 1;
        for (size_t i = part.runLength; i < 6; ++i) unit *= 10;
        value.microseconds += step * unit;
        if (value.microseconds < 0) value.microseconds = 999999;
        if (value.microseconds > 999999) value.microseconds = 0;
        break;
    }
    case Input::year: {
        constexpr int32_t first_year = 1800, end_year = 3000, most = 9999;
        const int64_t next = year + int64_t{step} * increment_;
        if (next < 0 || next > most || (up ? !highest && next >= end_year : !lowest && next < first_year)) return false;
        value.year = static_cast<int16_t>(next - 1900);
        break;
    }
    default: return false;
    }

    const bool turns = part.input == Input::day || part.input == Input::month || part.input == Input::monthName ||
                       part.input == Input::dayOfYear;
    if (!turns && isBeyond()) {
        const SH_TIME* other = up ? lowest : highest;
        if (other) {
            take(*other);
        } else if (part.input == Input::year) {
            value = before;
            return false;
        }
    }
    if (up ? lowest && isAfter(*lowest, value) : highest && isAfter(value, *highest)) take(up ? *lowest : *highest);
    return true;
}

// ---- for callers that draw a control without a window ---------------------------------------------------------------

int32_t KZE_GetSpinWidth(HWND, const RECT*) {
    return GetSystemMetrics(SM_CXVSCROLL);
}

void KZE_PaintSpinOnce(const RECT* place, HDC context) {
    if (!place) return;
    RECT spin = *place;
    spin.left = spin.right - GetSystemMetrics(SM_CXVSCROLL);
    paintButton(context, upperHalf(spin), true, 0);
    paintButton(context, lowerHalf(spin), false, 0);
}
