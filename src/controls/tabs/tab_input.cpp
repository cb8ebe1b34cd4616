// What a person does with the tab control: choosing tabs, the arrows of a line that doesn't fit, tips.

#include <utility>

#include "controls/tabs/tab_window.h"
#include "controls/tooltip.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/look.h"

using namespace platform;

namespace {

intptr_t pageOf(HWND tabControl) {   // that is shown: the program's own value for it, or its place
    TCITEMEXT item;
    item.mask = TCIF_PARAM;
    const intptr_t selected = SendMessageA(tabControl, TCM_GETCURSEL, 0, 0);
    SendMessageA(tabControl, TCM_GETITEMA, static_cast<uintptr_t>(selected), reinterpret_cast<intptr_t>(&item));
    return item.value ? item.value : selected;
}

}   // namespace

// Field, parent and page are read before the focus moves, since GetFocus() gives the tabs
// afterwards. With a null window no focus moves, here or in the destructor; press() uses that for
// a click that turns no page.
LeavingPage::LeavingPage(HWND tabControl)
    : tabs_(tabControl), field_(GetFocus()), around_(GetParent(field_)), page_(pageOf(tabControl)) {
    if (tabs_ && IsChild(tabs_, field_)) isLeft_ = platform::takeFocus(tabs_);
}

// If the tabs still hold the focus and the page is the same, the change didn't happen and the
// person goes back to the field. A focus that has moved on, or was on the tabs from the start,
// stays.
LeavingPage::~LeavingPage() {
    if (tabs_ && tabs_ != field_ && GetFocus() == tabs_ && pageOf(tabs_) == page_)
        SetFocus(IsWindowVisible(field_) ? field_ : around_);   // a list has its field only with the keys
}

namespace tabs {

namespace {

constexpr uint32_t arrow_timer = 1000, arrow_period = 125;   // milliseconds; the first one doesn't scroll

}   // namespace

void TabControl::takeFocus() const {
    if (GetFocus() != window_) SetFocus(window_);
}

// Has to come before press() and tellClick(), which find the tab again from what is kept here.
void TabControl::noteClicked(POINT point) {
    const int32_t index = hitTab(point);
    clicked_ = {index, isTab(index) ? tab(index).value : 0, platform::mapped(point, window_, 0)};
}

// The index is tried first, then the value: if the tab with value 7 stood at 2 and another was
// inserted before it, the loop finds it at 3. A value of 0 names no tab, so nothing is searched
// for then.
int32_t TabControl::clickedNow() const {
    const auto isIt = [&](int32_t index) { return isTab(index) && tab(index).value == clicked_.value; };
    if (isIt(clicked_.index)) return clicked_.index;
    for (int32_t index = 0; clicked_.value && index < count(); ++index)
        if (isIt(index)) return index;
    return -1;
}

// Selecting a tab can move its row, so a pointer that stood still may now be over another tab.
// Within the double-click distance the tab first clicked is told, beyond it the one under the
// pointer.
void TabControl::tellClick(int32_t code, POINT point) const {
    const POINT onScreen = platform::mapped(point, window_, 0);
    const bool hasMoved = std::abs(onScreen.x - clicked_.onScreen.x) > GetSystemMetrics(SM_CXDOUBLECLK) ||
                          std::abs(onScreen.y - clicked_.onScreen.y) > GetSystemMetrics(SM_CYDOUBLECLK);
    NMTCSELCHANGE told{{}, -1, hasMoved ? hitTab(point) : clickedNow()};
    notify(told.header, code);
}

void TabControl::press(POINT point) {
    const int32_t meant = clickedNow();
    const bool takesKeys = has(TCS_FOCUSONBUTTONDOWN) && !has(TCS_FOCUSNEVER);
    const bool turns = !hitArrow(point) && isTab(meant) && meant != selected_ && !tab(meant).isDisabled;
    const LeavingPage leaving(turns ? window_ : 0);
    if (!leaving.isLeft() || !(takesKeys ? platform::takeFocus(window_) : takeOver(window_))) return;
    endPress(true);
    // Taking the focus can run the program's code, which may change the tabs, so arrow and tab are
    // looked up again instead of reusing the answers above.
    if (const uint32_t arrow = hitArrow(point)) {
        pressed_ = arrow;
        isOverPressed_ = skipsTick_ = true;
        SetCapture(window_);
        SetTimer(window_, arrow_timer, arrow_period, nullptr);
        redrawArrows();
        return;
    }
    const int32_t hit = clickedNow();
    if (hit < 0) return;
    if (hit == selected_ && !has(TCS_FOCUSNEVER))
        takeFocus();
    else if (!tab(hit).isDisabled)
        select(hit, true);
}

void TabControl::release(POINT point) {
    // Before endPress(), which clears pressed_. Letting go beside the arrow scrolls nothing.
    if (pressed_ && hitArrow(point) == pressed_) scroll();
    endPress(true);
}

void TabControl::endPress(bool releasesMouse) {
    // Cleared first: ReleaseCapture() sends a message before it returns, and a call that leads
    // back here finds nothing left to end.
    if (!std::exchange(pressed_, 0)) return;
    isOverPressed_ = false;
    KillTimer(window_, arrow_timer);
    redrawArrows();
    if (releasesMouse) ReleaseCapture();
}

void TabControl::repeat(uintptr_t timer) {
    // The first tick, after 125 ms, is dropped; the second, at 250 ms, scrolls, and so do later
    // ones while the pointer is over the arrow. A short click thus scrolls once, in release().
    if (std::exchange(skipsTick_, false) || timer != arrow_timer) return;
    if (pressed_ && isOverPressed_) scroll();
}

void TabControl::scroll() {
    // Keeps first_ between 0 and count() - 1: with five tabs the next arrow stops at 4.
    if (pressed_ == TCHT_ONNEXTARROW ? first_ >= count() - 1 : first_ <= 0) return;
    first_ += pressed_ == TCHT_ONNEXTARROW ? 1 : -1;
    layOut(Reason::scrolled);
}

void TabControl::redrawArrows() const {
    const RECT both = nextArrow_.with(previousArrow_);
    InvalidateRect(window_, &both, 0);
}

void TabControl::move(POINT point) {
    const uint32_t arrow = hitArrow(point);
    if (pressed_) {
        if (std::exchange(isOverPressed_, arrow == pressed_) != isOverPressed_) redrawArrows();
        return;
    }
    const int32_t hit = arrow ? -1 : hitTab(point);
    setHot(hit >= 0 && tab(hit).isDisabled ? -1 : hit, arrow);
    tellWhenLeft(window_);
}

void TabControl::setHot(int32_t hot, uint32_t arrow) {
    if (std::exchange(hotArrow_, arrow) != arrow) redrawArrows();
    const int32_t before = std::exchange(hotTab_, hot);
    if (before == hot) return;
    for (const int32_t each : {before, hot})
        if (isTab(each)) InvalidateRect(window_, &tab(each).place, 0);
}

// ---- keys -----------------------------------------------------------------------------------------------------------

void TabControl::pressKey(int32_t key, intptr_t flags) {
    if (key == VK_RETURN) notify(NM_RETURN);
    NMTCKEYDOWN notification{{}, static_cast<uint16_t>(key), static_cast<uint32_t>(flags)};
    notify(notification.header, TCN_KEYDOWN);
    if (const int32_t next = nextFor(key); next >= 0) select(next, true);
}

// A search leaves out its end, so the selected tab isn't found again: of five tabs with 2
// selected, End tries 4 and 3, Home 0 and 1. With nothing selected, Home and Left are stopped
// beforehand, because their loops would start past the end and not meet it.
int32_t TabControl::nextFor(int32_t key) const {
    const auto search = [&](int32_t from, int32_t end, int32_t step) {
        for (int32_t i = from; i != end; i += step)
            if (tab(i).isSelectable()) return i;
        return -1;
    };
    switch (key) {
    case VK_END: return search(count() - 1, selected_, -1);
    case VK_HOME: return selected_ < 0 ? -1 : search(0, selected_, 1);
    case VK_RIGHT:
    case VK_DOWN: return search(selected_ + 1, count(), 1);
    case VK_LEFT:
    case VK_UP: return selected_ < 0 ? -1 : search(selected_ - 1, -1, -1);
    default: return -1;
    }
}

// ---- tips -----------------------------------------------------------------------------------------------------------

void TabControl::addTips() const {
    if (!tips_ || !has(TCS_TOOLTIPS | TCSX_TIPS)) return;
    for (int32_t i = 0; i < count(); ++i) {
        // The id is the index that answerTip() reads back. The place is given once, when the tool
        // is added, so layOut() removes the tools and adds them again.
        TOOLINFOA tool{
            .window = window_, .id = static_cast<uint32_t>(i), .place = tab(i).place, .text = LPSTR_TEXTCALLBACK};
        SendMessageA(tips_, TTM_ADDTOOLA, 0, reinterpret_cast<intptr_t>(&tool));
    }
}

void TabControl::removeTips() const {
    if (!tips_) return;
    for (int32_t i = 0; i < count(); ++i) {
        TOOLINFOA tool{.window = window_, .id = static_cast<uint32_t>(i), .place = {}};
        SendMessageA(tips_, TTM_DELTOOLA, 0, reinterpret_cast<intptr_t>(&tool));
    }
}

void TabControl::relay(uint32_t message, uintptr_t word, intptr_t value) const {
    if (!tips_) return;
    const MSG event{.window = window_, .message = message, .word = word, .value = value, .time = 0};
    SendMessageA(tips_, TTM_RELAYEVENT, 0, reinterpret_cast<intptr_t>(&event));
}

void TabControl::answerTip(NMTTDISPINFOA& question) const {
    // Stays empty if the parent gives no text. A tab's own tip is handed over as a pointer into
    // the tab, not copied into the buffer.
    question.buffer[0] = '\0';
    const auto index = static_cast<int32_t>(question.header.id);
    if (!isTab(index)) return;
    if (const auto& tip = tab(index).tip)
        question.text = tip->c_str();
    else
        SendMessageA(GetParent(window_), WM_NOTIFY, question.header.id, reinterpret_cast<intptr_t>(&question));
}

}   // namespace tabs
