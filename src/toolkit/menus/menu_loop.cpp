#include "toolkit/menus/menu_loop.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/menus/menu_bar.h"
#include "toolkit/messages/message_queue.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

namespace platform::menus {

namespace {

thread_local MenuLoop* running_loop = nullptr;

constexpr const char* popup_class = "#Menu";
constexpr uint32_t tick = 100;   // milliseconds
constexpr uint32_t ticks_before_opening = 2;
constexpr int32_t overlap = 3;   // of a menu with the one that it opened from

intptr_t popupProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_PAINT && running()) {
        running()->paint(window);
        return 0;
    }
    return message == WM_MOUSEACTIVATE ? MA_NOACTIVATE : DefWindowProcA(window, message, word, value);
}

HWND makePopup(HWND owner, POINT place, SIZE size) {
    const WNDCLASSA popup{.name = popup_class, .procedure = popupProcedure, .cursor = systemCursor(IDC_ARROW)};
    RegisterClassA(&popup);   // does nothing from the second time on
    const HWND window = CreateWindowExA(WS_EX_TOOLWINDOW | WS_EX_TOPMOST, popup_class, "", WS_POPUP, place.x, place.y,
                                        size.cx, size.cy, owner, 0, nullptr, nullptr);
    if (window) ShowWindow(window, SW_SHOWNOACTIVATE);
    return window;
}

// Where a menu of this size opens so that all of it can be seen.
int32_t fit(int32_t wished, int32_t size, int32_t from, int32_t to) {
    return std::max(from, std::min(wished, to - size));
}

}   // namespace

MenuLoop* running() {
    return running_loop;
}

// ---- the loop ----------------------------------------------------------------------------------------------------------

template <class Begin>
uint32_t MenuLoop::run(HMENU menu, bool isBar, Begin begin) {
    if (running_loop || !IsWindow(window_) || presenting::isNobodyThere()) return 0;   // nobody would ever choose
    running_loop = this;
    isSystemMenu_ = GetMenu(window_) != menu && systemMenuOf(window_) == menu;
    GetCursorPos(&pointer_);
    active_ = GetActiveWindow();
    SetCapture(window_);
    if (presenting::Presenter* const display = presenting::presenter()) {
        display->grab(true);
        hasGrab_ = true;
    }
    timer_ = SetTimer(0, 0, tick, nullptr);
    tell(WM_ENTERMENULOOP, !isBar, 0);
    SetCursor(systemCursor(IDC_ARROW));
    tell(WM_INITMENU, menu, 0);
    withinMemory(0, [&] {
        begin();
        MSG message;
        while (!isOver()) {
            if (!awaitMessage()) continue;
            if (!GetMessageA(&message, 0, 0, 0)) {
                PostQuitMessage(static_cast<int32_t>(message.word));
                break;
            }
            handle(message);
        }
        return 1;
    });

    KillTimer(0, timer_);
    hide();
    if (!levels_.empty()) closeAfter(0);
    if (!levels_.empty() && levels_.front().popup) DestroyWindow(levels_.front().popup);
    const bool hadBar = hasBar();
    levels_.clear();
    running_loop = nullptr;
    if (GetCapture() == window_) ReleaseCapture();
    if (hadBar) redrawBar(window_);
    tell(WM_MENUSELECT, halves(0, 0xFFFF), 0);
    tell(WM_EXITMENULOOP, !isBar, 0);
    return command_;
}

void MenuLoop::hide() {
    presenting::Presenter* const display = presenting::presenter();   // which may have gone meanwhile
    if (std::exchange(hasGrab_, false) && display) display->grab(false);
    for (const Level& level : levels_)
        if (level.popup) ShowWindow(level.popup, SW_HIDE);
}

bool MenuLoop::isOver() const {
    return done_ || levels_.empty() || !IsWindow(window_) || GetCapture() != window_ || GetActiveWindow() != active_;
}

// Nobody sees well that the bar still has the keys, behind Alt or Escape. What it has no use for belongs to a text, or is a shortcut.
bool MenuLoop::leavesKey(const MSG& next) const {
    const auto key = static_cast<int32_t>(next.word);
    if (next.message != WM_KEYDOWN || levels_.size() != 1 || levels_[0].popup || key == VK_CONTROL) return false;
    if (isDown(VK_CONTROL) || key == VK_BACK || key == VK_TAB || key == VK_SPACE || key == VK_DELETE) return true;
    InputEvent pressed{};   // the key still waits, with what it writes
    while (inputAfter(pressed.serial, &pressed)) {
        if (pressed.kind != InputEvent::key || !pressed.down || pressed.number != key) continue;
        const uint32_t letter = upperCode(characterAt(pressed.text.c_str()).code);
        return letter > ' ' &&
               std::ranges::none_of(levels_[0].items, [=](const Item& item) { return letterOf(item) == letter; });
    }
    return false;
}

// A press beside the menus ends them and stays where it is, for what the person has pressed on: what is typed next would go on in
// the field before. False when there is nothing to take.
bool MenuLoop::awaitMessage() {
    MSG next;
    MsgWaitForMultipleObjects(0, nullptr, INFINITE);
    if (!PeekMessageA(&next, 0, 0, 0, 0)) return false;
    const bool isPress = next.message == WM_LBUTTONDOWN || next.message == WM_LBUTTONDBLCLK ||
                         next.message == WM_RBUTTONDOWN || next.message == WM_RBUTTONDBLCLK;
    done_ |= (isPress && hit(next.point).level >= levels_.size()) || leavesKey(next);
    return !done_;
}

void MenuLoop::handle(const MSG& message) {
    if (message.message == WM_TIMER && !message.window && message.word == timer_) {
        if (++rest_ == ticks_before_opening) settle();
        return;
    }
    POINT point = pointOf(message.value);
    if (WM_MOUSEFIRST <= message.message && message.message <= WM_MOUSELAST) ClientToScreen(message.window, &point);
    switch (message.message) {
    case WM_MOUSEMOVE: return move(point);
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK: return press(point);
    case WM_LBUTTONUP: return release(point);
    case WM_RBUTTONUP:
        if (flags_ & TPM_RIGHTBUTTON) release(point);
        return;
    case WM_MBUTTONDOWN:
    case WM_MBUTTONUP:
    case WM_MBUTTONDBLCLK:
    case WM_MOUSEWHEEL:
    case WM_KEYUP:
    case WM_SYSKEYUP: return;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        if (!key(static_cast<int32_t>(message.word))) TranslateMessage(&message);
        return;
    case WM_CHAR:
    case WM_SYSCHAR: return letter(upperCode(static_cast<uint32_t>(message.word)));
    default: DispatchMessageA(&message);
    }
}

intptr_t MenuLoop::tell(uint32_t message, uintptr_t word, intptr_t value) const {
    return flags_ & TPM_NONOTIFY || !IsWindow(window_) ? 0 : SendMessageA(window_, message, word, value);
}

// ---- opening and closing -------------------------------------------------------------------------------------------------

bool MenuLoop::enterBar(HMENU bar) {
    Level level{.menu = bar, .items = itemsOf(bar)};
    const RECT place = barOnScreen(window_);
    if (place.isEmpty()) return false;
    level.origin = {place.left, place.top};
    level.layout = layOutBar(level.items, place.width());
    levels_.push_back(std::move(level));
    return true;
}

POINT MenuLoop::placeFor(const Wish& wish, const Layout& layout) const {
    const RECT work = workArea(), &spared = wish.spared;
    const auto [width, height] = layout.size;
    const int32_t over = spared.top - height, right = spared.right - overlap, left = spared.left - width + overlap;
    POINT at = wish.point;
    if (wish.side == Side::under) {
        at.x = layout.mirrored ? spared.right - width : spared.left;
        at.y = spared.bottom + height > work.bottom && over >= work.top ? over : spared.bottom;
    } else if (wish.side == Side::beside) {
        const bool fitsRight = right + width <= work.right, fitsLeft = left >= work.left;
        at.x = (layout.mirrored ? fitsLeft || !fitsRight : !fitsRight && fitsLeft) ? left : right;
        at.y = spared.top - layout.boxes.front().top;
    } else {
        if (flags_ & (TPM_RIGHTALIGN | TPM_CENTERALIGN)) at.x -= flags_ & TPM_RIGHTALIGN ? width : width / 2;
        const bool isOver = flags_ & TPM_BOTTOMALIGN || at.y + height > work.bottom;
        if (isOver && at.y - height >= work.top) at.y -= height;
    }
    at = {fit(at.x, width, work.left, work.right), fit(at.y, height, work.top, work.bottom)};
    const RECT covered = RECT{at.x, at.y, at.x + width, at.y + height}.within(spared);
    if (wish.side == Side::at_point && !covered.isEmpty()) {
        if (spared.bottom + height <= work.bottom)
            at.y = spared.bottom;
        else if (over >= work.top)
            at.y = over;
    }
    return at;
}

// The window may change the menu in WM_INITMENUPOPUP, or do anything else there.
bool MenuLoop::openMenu(HMENU menu, int32_t position, const Wish& wish) {
    tell(WM_INITMENUPOPUP, menu, static_cast<intptr_t>(halves(position, isSystemMenu_)));
    Level level{.menu = menu, .items = itemsOf(menu)};
    if (level.items.empty() || !IsWindow(window_)) return false;
    level.layout = layOutPopup(level.items, workArea().height(), runsFromRight(menu));
    level.origin = placeFor(wish, level.layout);
    level.popup = makePopup(window_, level.origin, level.layout.size);
    if (!level.popup) return false;
    levels_.push_back(std::move(level));
    return true;
}

void MenuLoop::open(size_t level, int32_t item, bool selectFirst) {
    closeAfter(level);
    const Item& header = levels_[level].items[static_cast<size_t>(item)];
    if (!header.below || !header.isEnabled()) return;
    const bool fromBar = !levels_[level].popup;
    if (!openMenu(header.below, item, {fromBar ? Side::under : Side::beside, levels_[level].boxOf(item)})) return;
    levels_[level].opened = item;
    if (selectFirst) step(1);
}

void MenuLoop::closeAfter(size_t level) {
    while (levels_.size() > level + 1) {
        const HWND popup = levels_.back().popup;
        levels_.pop_back();
        DestroyWindow(popup);
    }
    levels_[level].opened = -1;
}

// ---- choosing --------------------------------------------------------------------------------------------------------------

void MenuLoop::select(size_t level, int32_t item, bool byMouse) {
    if (std::exchange(levels_[level].selected, item) == item) return;
    redraw(levels_[level]);
    tellSelection(level, byMouse);
}

const MenuLoop::Level* MenuLoop::selectedIn(size_t level) const {
    while (level > 0 && levels_[level].selected < 0) --level;
    return levels_[level].selected < 0 ? nullptr : &levels_[level];
}

void MenuLoop::tellSelection(size_t level, bool byMouse) const {
    const Level* at = selectedIn(level);
    if (!at) return;
    const Item& item = at->items[static_cast<size_t>(at->selected)];
    const uint32_t state = (item.flags & 0xFFF & ~MFT_RADIOCHECK) | MF_HILITE | (byMouse ? MF_MOUSESELECT : 0) |
                           (isSystemMenu_ ? MF_SYSMENU : 0);
    const int32_t named = item.below ? at->selected : static_cast<int32_t>(item.command);
    tell(WM_MENUSELECT, halves(named, static_cast<int32_t>(state)), static_cast<intptr_t>(at->menu));
}

void MenuLoop::askForHelp() const {
    const Level* at = selectedIn(levels_.size() - 1);
    if (!at) return;
    const Item& item = at->items[static_cast<size_t>(at->selected)];
    const HELPINFO help{window_, item.below ? 0 : static_cast<int32_t>(item.command), pointer_, true, item.below};
    tell(WM_HELP, 0, reinterpret_cast<intptr_t>(&help));
}

void MenuLoop::choose(size_t level, int32_t item, bool byKey) {
    select(level, item, !byKey);
    if (isOver()) return;
    const Item& chosen = levels_[level].items[static_cast<size_t>(item)];
    if (!chosen.isEnabled()) return;
    if (chosen.below) return open(level, item, byKey);
    command_ = chosen.command;
    done_ = true;
}

// ---- the mouse ---------------------------------------------------------------------------------------------------------------

MenuLoop::Hit MenuLoop::hit(POINT point) const {
    for (size_t index = levels_.size(); index-- > 0;) {
        const Level& level = levels_[index];
        const POINT inside{point.x - level.origin.x, point.y - level.origin.y};
        if (!RECT{0, 0, level.layout.size.cx, level.layout.size.cy}.contains(inside)) continue;
        const int32_t item = level.layout.itemAt(inside);
        return {index, item >= 0 && level.items[static_cast<size_t>(item)].isSeparator() ? -1 : item};
    }
    return {};
}

void MenuLoop::move(POINT point) {
    if (point == pointer_) return;   // the display reports the mouse again when a window opens under it
    if (std::abs(point.x - pointer_.x) + std::abs(point.y - pointer_.y) > 2) mouseUsed_ = true;
    pointer_ = point;
    rest_ = 0;
    const auto [level, item] = hit(point);
    if (level >= levels_.size()) return;
    for (size_t above = 0; above < level; ++above)   // on the way here the mouse may have crossed other items
        if (std::exchange(levels_[above].selected, levels_[above].opened) != levels_[above].opened)
            redraw(levels_[above]);
    const bool isBar = !levels_[level].popup;
    if (isBar && item < 0) return;
    select(level, item, true);
    if (isBar && levels_.size() > 1 && levels_[level].opened != item) open(level, item, false);
}

// The mouse rests on an item: its menu opens, that of another one closes.
void MenuLoop::settle() {
    const auto [level, item] = hit(pointer_);
    if (!mouseUsed_ || level >= levels_.size() || !levels_[level].popup || item < 0) return;
    if (levels_[level].selected == item && levels_[level].opened != item) open(level, item, false);
}

void MenuLoop::press(POINT point) {
    mouseUsed_ = true;
    pointer_ = point;
    const auto [level, item] = hit(point);
    if (level >= levels_.size()) {
        done_ = true;
        return;
    }
    if (item < 0) return;
    const bool isOpen = levels_[level].opened == item;
    if (isOpen && !levels_[level].popup) done_ = true;   // a second press on the bar closes its menu
    select(level, item, true);
    if (!isOpen && !isOver()) open(level, item, false);
}

void MenuLoop::release(POINT point) {
    if (!mouseUsed_) return;   // the press that opened the menu
    const auto [level, item] = hit(point);
    if (level < levels_.size() && item >= 0 && levels_[level].opened != item) choose(level, item, false);
}

// ---- keys ----------------------------------------------------------------------------------------------------------------------

bool MenuLoop::key(int32_t key) {
    const size_t index = levels_.size() - 1;
    const Level& level = levels_[index];
    const bool inBar = !level.popup;
    const int32_t selected = level.selected;
    const bool hasMenu = selected >= 0 && level.items[static_cast<size_t>(selected)].below;
    if (level.layout.mirrored && (key == VK_LEFT || key == VK_RIGHT)) key = VK_LEFT + VK_RIGHT - key;
    letters_ = true;
    switch (key) {
    case VK_MENU:
    case VK_F10: done_ = true; break;
    case VK_ESCAPE:
        if (index == 0)
            done_ = true;
        else
            closeAfter(index - 1);
        break;
    case VK_UP:
    case VK_DOWN:
        if (!inBar)
            step(key == VK_DOWN ? 1 : -1);
        else if (hasMenu)
            open(index, selected, true);
        break;
    case VK_F1: askForHelp(); break;
    case VK_HOME:
    case VK_END:
        levels_[index].selected = -1;
        step(key == VK_HOME ? 1 : -1);
        break;
    case VK_RETURN:
        if (selected >= 0) choose(index, selected, true);
        break;
    case VK_RIGHT:
        if (!inBar && hasMenu)
            open(index, selected, true);
        else
            stepInBar(1);
        break;
    case VK_LEFT:
        if (index > 1 || (index == 1 && !hasBar()))
            closeAfter(index - 1);
        else
            stepInBar(-1);
        break;
    default: return false;
    }
    return true;
}

void MenuLoop::step(int32_t by) {   // to the next item that is no separator, round the ends
    const size_t index = levels_.size() - 1;
    const Level& level = levels_[index];
    const auto count = static_cast<int32_t>(level.items.size());
    int32_t item = level.selected < 0 && by < 0 ? count : level.selected;
    for (int32_t tries = 0; tries < count; ++tries) {
        item = (item + by + count) % count;
        if (!level.items[static_cast<size_t>(item)].isSeparator()) return select(index, item, false);
    }
}

void MenuLoop::stepInBar(int32_t by) {
    if (!hasBar()) return;
    const bool wasOpen = levels_.size() > 1;
    closeAfter(0);
    step(by);
    if (wasOpen && !isOver()) open(0, levels_.front().selected, true);
}

void MenuLoop::letter(uint32_t letter) {
    if (letter < ' ' || levels_.empty()) return;
    const size_t index = levels_.size() - 1;
    const std::vector<Item>& items = levels_[index].items;
    const auto isMeant = [&](const Item& item) { return letterOf(item) == letter; };
    const auto count = std::ranges::count_if(items, isMeant);
    if (count == 0) {
        enum : uint16_t { ignore, close, execute, pick };   // the window may know what the letter means
        const intptr_t answer = tell(WM_MENUCHAR, halves(static_cast<int32_t>(letter), MF_POPUP),
                                     static_cast<intptr_t>(levels_[index].menu));
        const int32_t item = lowHalf(answer);
        const bool exists = index < levels_.size() && static_cast<size_t>(item) < levels_[index].items.size();
        if (highHalf(answer) == close) done_ = true;
        if (highHalf(answer) == execute && exists) choose(index, item, true);
        if (highHalf(answer) == pick && exists) select(index, item, false);
        if (highHalf(answer) == ignore) MessageBeep(0);
        return;
    }
    auto item = levels_[index].selected;   // the next one with this letter, after the selected one
    do item = (item + 1) % static_cast<int32_t>(items.size());
    while (!isMeant(items[static_cast<size_t>(item)]));
    if (count == 1)
        choose(index, item, true);
    else
        select(index, item, false);
}

// ---- painting --------------------------------------------------------------------------------------------------------------------

void MenuLoop::redraw(const Level& level) const {
    if (level.popup)
        InvalidateRect(level.popup, nullptr, 0);
    else
        redrawBar(window_);
}

void MenuLoop::paint(HWND popup) const {
    PAINTSTRUCT paint;
    if (!BeginPaint(popup, &paint)) return;
    for (const Level& level : levels_)
        if (level.popup == popup) paintPopup(paint.context, level.items, level.layout, {level.selected, letters_});
    EndPaint(popup, &paint);
}

Showing MenuLoop::showingInBar(HWND window) const {
    return window == window_ && hasBar() ? Showing{levels_.front().selected, letters_} : Showing{};
}

// ---- the ways in --------------------------------------------------------------------------------------------------------------------

uint32_t MenuLoop::trackPopup(HMENU menu, POINT point, const RECT* spare) {
    return run(menu, false, [&] { openMenu(menu, 0, {Side::at_point, spare ? *spare : RECT{}, point}); });
}

uint32_t MenuLoop::trackBar(HMENU bar, POINT pressedAt) {
    return run(bar, true, [&] {
        if (enterBar(bar)) press(pressedAt);
        if (!levels_.empty() && levels_.front().selected < 0) done_ = true;   // beside the items
    });
}

uint32_t MenuLoop::trackBar(HMENU bar, uint32_t letterPressed) {
    letters_ = true;
    return run(bar, true, [&] {
        if (!enterBar(bar)) return;
        if (!letterPressed) return step(1);
        letter(upperCode(letterPressed));
        if (levels_.front().selected < 0) done_ = true;
    });
}

}   // namespace platform::menus
