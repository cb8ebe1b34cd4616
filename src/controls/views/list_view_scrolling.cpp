// Scrolling a list view: its bars, the wheel, and items that are brought into view.

#include <algorithm>

#include "controls/units.h"
#include "controls/views/list_view_control.h"
#include "toolkit/input.h"

namespace list_views {

namespace {

int32_t nearestStep(int32_t position, int32_t step) {
    return (position + step / 2) / step * step;
}

}   // namespace

void ListView::updateBars() {
    barsAreOld_ = false;
    if (is(LVS_NOSCROLL)) return;
    const uint32_t shown = platform::styleOf(window_);
    const int32_t barWidth = GetSystemMetrics(SM_CXVSCROLL), barHeight = GetSystemMetrics(SM_CYHSCROLL);
    const int32_t width = client_.right + (shown & WS_VSCROLL ? barWidth : 0),
                  height = client_.bottom + (shown & WS_HSCROLL ? barHeight : 0);
    if (hasRows()) {   // fewer rows than before: the last one stays at the bottom
        const POINT before = origin_;
        origin_.x = std::clamp(origin_.x, 0, std::max(0, content_.right - client_.right));
        origin_.y = std::clamp(origin_.y, 0, std::max(0, content_.bottom - client_.bottom));
        if (origin_ != before) {
            repaintAll();
            moveHeader();
        }
    }
    const auto all = [&](int32_t pageWidth, int32_t pageHeight) {
        return RECT{0, 0, pageWidth, pageHeight}.movedBy(origin_.x, origin_.y).with(content_);
    };
    const RECT least = all(width - barWidth, height - barHeight);
    bool down = least.height() > height || least.top<origin_.y, right = least.width()> width || least.left < origin_.x;
    if (right && least.height() > height - barHeight) down = true;
    if (down && least.width() > width - barWidth) right = true;

    const int32_t pageWidth = width - (down ? barWidth : 0), pageHeight = height - (right ? barHeight : 0);
    const RECT content = all(pageWidth, pageHeight);
    const SCROLLINFO none{SIF_ALL, 0, 0, 0, 0, 0},
        downwards{SIF_ALL, content.top, content.bottom - 1, static_cast<uint32_t>(std::max(0, pageHeight)), origin_.y,
                  0},
        sideways{SIF_ALL, content.left, content.right - 1, static_cast<uint32_t>(std::max(0, pageWidth)), origin_.x, 0};
    SetScrollInfo(window_, SB_VERT, down ? &downwards : &none, 1);
    SetScrollInfo(window_, SB_HORZ, right ? &sideways : &none, 1);
    moveHeader();
}

bool ListView::scrollBy(int32_t right, int32_t down) {
    if (is(LVS_NOSCROLL)) return false;
    layOut();
    const auto clamped = [&](int32_t bar, int32_t position, int32_t by) {
        SCROLLINFO info{SIF_RANGE | SIF_PAGE, 0, 0, 0, 0, 0};
        if (by == 0 || !GetScrollInfo(window_, bar, &info)) return 0;
        const int32_t last = info.maximum - std::max(0, static_cast<int32_t>(info.page) - 1);
        const auto to = std::clamp<int64_t>(int64_t{position} + by, info.minimum, std::max(info.minimum, last));
        return static_cast<int32_t>(to) - position;
    };
    right = clamped(SB_HORZ, origin_.x, right);
    down = clamped(SB_VERT, origin_.y, down);
    if (right == 0 && down == 0) return true;
    keepSeen(window_);
    refill_.forget();
    origin_ = {origin_.x + right, origin_.y + down};
    if (right) SetScrollPos(window_, SB_HORZ, origin_.x, 1);
    if (down) SetScrollPos(window_, SB_VERT, origin_.y, 1);
    if (isReport()) {
        ScrollWindow(window_, -right, -down, &client_, &client_);
        if (right) moveHeader();
    } else {
        ScrollWindow(window_, -right, -down, nullptr, nullptr);
    }
    UpdateWindow(window_);
    return true;
}

intptr_t ListView::scrollByBar(int32_t bar, uintptr_t request) {
    if (!redraws_) return 0;
    layOut();
    const bool down = bar == SB_VERT;
    const int32_t width = client_.width(), height = client_.height(),
                  column = isList() ? std::max(1, smallCell().cx) : 0;
    int32_t line = std::max(1, (down ? height : width) / 10), page = 9 * line;
    if (down && hasRows()) {
        line = rowHeight_;
        page = line * std::max(1, (height - line) / line);
    } else if (!down && isList()) {
        line = column;
        page = line * std::max(1, width / line);
    }
    SCROLLINFO info{SIF_RANGE | SIF_PAGE, 0, 0, 0, 0, 0};
    GetScrollInfo(window_, bar, &info);
    const int32_t now = down ? origin_.y : origin_.x, first = info.minimum,
                  last = std::max(first, info.maximum - std::max(0, static_cast<int32_t>(info.page) - 1));
    int32_t to = now;
    switch (platform::lowHalf(static_cast<intptr_t>(request))) {
    case SB_LINEUP: to -= line; break;
    case SB_LINEDOWN: to += line; break;
    case SB_PAGEUP: to -= page; break;
    case SB_PAGEDOWN: to += page; break;
    case SB_TOP: to = first; break;
    case SB_BOTTOM: to = last; break;
    case SB_ENDSCROLL: updateBars(); return 0;
    default: to = platform::controls::requestedPosition(window_, bar, request);
    }
    if (to > first && to < last && (down ? isReport() : isList())) to = nearestStep(to, line);
    to = std::clamp(to, first, last);
    if (to == now) return 0;
    endEdit();
    return scrollBy(down ? 0 : to - now, down ? to - now : 0);
}

// One notch waits until the pointer goes on: only more than a notch scrolls.
void ListView::turnWheel(uintptr_t word) {
    const auto keys = platform::lowHalf(static_cast<intptr_t>(word));
    const auto by = static_cast<int16_t>(platform::highHalf(static_cast<intptr_t>(word)));
    if (keys != 0 && keys != MK_MBUTTON) return;
    int32_t& rest = keys ? wheelRight_ : wheelDown_;
    const int32_t lines = shMouseWheelScrollLines(), bar = keys ? SB_HORZ : SB_VERT;
    const auto scroll = [&](uint16_t line, uint16_t page) {
        if (lines < 0) scrollByBar(bar, page);
        for (int32_t each = 0; each < lines; ++each) scrollByBar(bar, line);
    };
    rest += by;
    for (; rest < -WHEEL_DELTA; rest += WHEEL_DELTA) scroll(SB_LINEDOWN, SB_PAGEDOWN);
    for (; rest > WHEEL_DELTA; rest -= WHEEL_DELTA) scroll(SB_LINEUP, SB_PAGEUP);
}

bool ListView::ensureVisible(int32_t index, bool partIsEnough, const RECT* label) {
    if (!redraws_) return true;
    if (!isItem(index)) return false;
    layOut();
    const Places places = placesOf(index);
    const RECT inContent = places.icon.with(label ? *label : places.label),
               place = inContent.movedBy(-origin_.x, -origin_.y), visible = place.within(client_);
    if (visible == place || (partIsEnough && !visible.isEmpty())) return true;

    const auto shift = [](int32_t from, int32_t to, int32_t first, int32_t end) {
        if (to - from > end - first) return std::max(0, from - first);
        return from < first ? from - first : std::max(0, to - end);
    };
    int32_t right = shift(place.left, place.right, client_.left, client_.right),
            down = shift(place.top, place.bottom, client_.top, client_.bottom);
    const auto toWholeStep = [](int32_t origin, int32_t by, int32_t step) {
        if (by == 0) return 0;
        int32_t target = nearestStep(origin + by, step);
        if (by > 0 && target < origin + by) target += step;
        if (by < 0 && target > origin + by) target -= step;
        return target - origin;
    };
    if (isList()) right = toWholeStep(origin_.x, right, std::max(1, smallCell().cx));
    if (isReport()) down = toWholeStep(origin_.y, down, rowHeight_);
    if (inContent.bottom > content_.bottom) {
        content_.bottom = inContent.bottom;
        updateBars();
    }
    scrollBy(right, down);
    return true;
}

void ListView::changeSize(int32_t width, int32_t height) {
    const RECT before = std::exchange(client_, {0, headerHeight_, width, height});
    const bool isOther = before.right != width || before.bottom != height;
    if (!isOther) return;
    layoutIsOld_ = true;
    if (isList() || (!hasRows() && is(LVS_AUTOARRANGE)))
        repaintAll();
    else if (redraws_)
        RedrawWindow(window_, nullptr, 0, RDW_INTERNALPAINT);
}

}   // namespace list_views
