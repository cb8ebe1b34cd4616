// The two buttons at the right edge of a masked field. They step a number, the part of a date or time in which the caret stands,
// or through the code table; so do the keys Up and Down.

#include <algorithm>
#include <cmath>
#include <tuple>

#include "controls/classes.h"
#include "controls/masks/masked_edit.h"
#include "controls/masks/reading.h"
#include "foundation/process/attach.h"
#include "platform/near.h"
#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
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
        const auto bound = [&](const std::string& text) {
            return doubleOf(numberIn(mask_, lettersOf(text)).value_or(""));
        };
        lowest_ = bound(range_.substr(0, middle));
        highest_ = bound(range_.substr(std::min(middle + 1, range_.size())));
        if (!highest_) highest_ = HUGE_VAL;   // 0: no end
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
    const double now = doubleOf(number), step = up ? increment_ : -increment_, sum = now + step;
    const auto isPast = [&](double value) { return up ? value > highest_ : value < lowest_; };
    if (isPast(now) ? std::isinf(highest_) : isPast(sum)) return false;
    double next = isPast(now) ? (up ? lowest_ : highest_) : sum;
    next = up ? std::max(next, lowest_) : std::min(next, highest_);

    SH_DEC exact = decimalOf(number), by;
    if (next == sum)
        AddDecimal(&exact, &exact, ConvLongToDecimal(&by, static_cast<int32_t>(step)));
    else
        ConvDoubleToDecimal(&exact, &next);
    if (mask_.isPercent()) DivideDecimal(&exact, &exact, ConvLongToDecimal(&by, 100)), next /= 100;
    setData(mask_.type() == mask_decimal ? static_cast<const void*>(&exact) : &next, By::person);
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
    SH_TIME lowest = parseTime(mask_, range_.substr(0, middle)),
            highest = parseTime(mask_, range_.substr(std::min(middle + 1, range_.size())));
    if (isAfter(lowest, highest)) lowest = highest = no_value;
    const SH_TIME& start = up ? lowest : highest;

    std::optional<SH_TIME> value = partsOf(mask_, before.text);
    if (!value || (isBlank(mask_, before.text) && !before.isEntered)) {
        SH_TIME now;
        value = isNone(start) ? *shdtNow(&now) : start;
    } else {
        if (value->year == no_date) value->year = 0;
        if (value->hour == no_time) value->hour = 0;
        if (!spinPart(*value, part, up, start, up ? highest : lowest)) return false;
    }
    change(before, masks::show(mask_, &*value).text, part.runStart);
    if (!isGone_) select(part.runStart, part.runStart + part.runLength);
    return true;
}

// From the end of the range it goes on at its start. The day is not corrected when the month or the year changes: the person comes to it next.
bool MaskedEdit::spinPart(SH_TIME& value, const Place& part, bool up, const SH_TIME& start, const SH_TIME& end) const {
    constexpr int32_t first_year = 1800, end_year = 3000, last_year = 9999;
    const Input input = part.input;
    const bool isOfYear = isOfDate(input) && input != Input::year;
    int32_t first = isOfYear, last = highestOf(input), unit = input == Input::year ? increment_ : 1;
    if (input == Input::day) last = dates::daysInMonth(fullYear(value), value.month);
    if (input == Input::dayOfYear) last = daysInYear(fullYear(value));
    if (input == Input::fraction) last = 999999;
    for (size_t i = part.runLength; input == Input::fraction && i < 6; ++i) unit *= 10;
    int64_t next = partOf(value, input) + int64_t{up ? unit : -unit};
    if (input == Input::year) {
        if (next < 0 || next > last_year || (isNone(end) && (up ? next >= end_year : next < first_year))) return false;
    } else if (next < first || next > last) {
        next = up ? first : last;
    }
    setPart(value, input, static_cast<int32_t>(next));

    const auto isPast = [&](const SH_TIME& bound) { return up ? isAfter(value, bound) : isAfter(bound, value); };
    const bool isPastEnd = isPast(end);
    if (isPastEnd && isOfYear) setPart(value, input, up ? first : last);
    if (isPastEnd && input == Input::year && isNone(start)) return false;
    if ((isPastEnd && !isOfYear) || (up ? isAfter(start, value) : isAfter(value, start))) {
        if (start.year != no_date)
            value.year = std::min<int16_t>(start.year, end_year - 1900), value.month = start.month,
            value.day = start.day;
        if (start.hour != no_time && mask_.type() != mask_date)
            value.hour = start.hour, value.minute = start.minute, value.second = start.second,
            value.microseconds = start.microseconds;
    }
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
