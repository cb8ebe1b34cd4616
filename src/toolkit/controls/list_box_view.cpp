// What a list box shows: heights, scrolling, painting.
//
// Heights are looked at only from the first item that is seen on. While many items are added the scroll bar's thumb is left
// as it is until the next painting; whether there is a bar at all is settled at once.

#include <algorithm>

#include "toolkit/contexts.h"
#include "toolkit/controls/list_box.h"
#include "toolkit/font.h"
#include "toolkit/look.h"
#include "toolkit/window.h"

namespace platform::controls {

namespace {

constexpr int32_t air = 3;           // above and below a text
constexpr uint32_t tab_units = 32;   // from stop to stop, when the program sets none

}   // namespace

bool ListBox::showsFocus() const {
    return hasFocus_ || dropsDown() || (combo_ && IsChild(combo_, GetFocus()));
}

void ListBox::setFont(HFONT font, bool redraw) {
    font_ = font;
    TEXTMETRICA metrics{};
    if (GetTextMetricsA(Measuring(window_, font), &metrics)) {
        textHeight_ = std::max(1, metrics.height);
        averageWidth_ = std::max(1, metrics.averageWidth);
    }
    if (!ownsDrawing()) itemHeight_ = textHeight_ + air;
    fitHeight();
    updateBars();
    if (redraw) repaintAll();
}

void ListBox::measure() {   // items that are drawn by the parent and have one height
    if (!is(LBS_OWNERDRAWFIXED)) return;
    MEASUREITEMSTRUCT measured{controlType(),
                               static_cast<uint32_t>(GetDlgCtrlID(control())),
                               UINT32_MAX,
                               static_cast<uint32_t>(client_.width()),
                               static_cast<uint32_t>(textHeight_ + air),
                               0};
    SendMessageA(GetParent(control()), WM_MEASUREITEM, measured.controlId, reinterpret_cast<intptr_t>(&measured));
    itemHeight_ = static_cast<int32_t>(std::clamp<uint32_t>(measured.height, 1, UINT16_MAX));
    fitHeight();
}

int32_t ListBox::heightOf(int32_t index) const {
    return is(LBS_OWNERDRAWVARIABLE) && isItem(index) ? std::max<int32_t>(1, item(index).height) : itemHeight_;
}

RECT ListBox::placeOf(int32_t index) const {
    const int32_t width = std::max(client_.right, extent_);
    int64_t y = 0;
    if (is(LBS_OWNERDRAWVARIABLE)) {
        for (int32_t each = top_; each < index; ++each) y += heightOf(each);
        for (int32_t each = index; each < top_; ++each) y -= heightOf(each);
    } else {
        y = int64_t{index - top_} * itemHeight_;
    }
    const auto top = static_cast<int32_t>(std::clamp<int64_t>(y, INT32_MIN / 2, INT32_MAX / 2));
    return {-scrolledX_, top, width - scrolledX_, top + heightOf(index)};
}

int32_t ListBox::itemAt(POINT point) const {
    int32_t index = top_, y = 0;
    if (!is(LBS_OWNERDRAWVARIABLE)) {
        if (point.y < 0) return -1;
        index += point.y / itemHeight_;
    } else {
        while (index < count() && y + heightOf(index) <= point.y) y += heightOf(index++);
    }
    return isItem(index) ? index : -1;
}

int32_t ListBox::wholeItems() const {
    if (!is(LBS_OWNERDRAWVARIABLE)) return std::max(1, client_.height() / itemHeight_);
    int32_t items = 0;
    for (int32_t y = 0; top_ + items < count(); ++items) {
        y += heightOf(top_ + items);
        if (y > client_.height()) break;
    }
    return std::max(1, items);
}

int32_t ListBox::lastTop() const {
    if (!is(LBS_OWNERDRAWVARIABLE)) return std::max(0, count() - wholeItems());
    int32_t index = count();
    for (int32_t rest = client_.height(); index > 0 && (rest -= heightOf(index - 1)) >= 0;) --index;
    return std::min(index, std::max(0, count() - 1));
}

// ---- scrolling ---------------------------------------------------------------------------------------------------------

void ListBox::scrollTo(int32_t top) {
    refill_.forget();
    top = std::clamp(top, 0, lastTop());
    if (top == top_) return;
    aimed_ = -1;
    keepSeen(window_);
    top_ = top;
    repaintAll();
    updateBars();
}

void ListBox::scrollSideways(int32_t x) {
    x = std::clamp(x, 0, std::max(0, extent_ - client_.width()));
    if (x == scrolledX_) return;
    scrolledX_ = x;
    repaintAll();
    updateBars();
}

void ListBox::showItem(int32_t index) {
    if (index < top_) return scrollTo(index);
    if (!is(LBS_OWNERDRAWVARIABLE)) {
        if (const int32_t fitting = wholeItems(); index >= top_ + fitting) scrollTo(index - fitting + 1);
        return;
    }
    int32_t top = top_;
    for (int32_t over = placeOf(index).bottom - client_.height(); over > 0 && top < index; ++top) over -= heightOf(top);
    scrollTo(top);
}

void ListBox::scrollByBar(int32_t bar, uintptr_t request) {
    const bool down = bar == SB_VERT;
    const int32_t page = down ? std::max(1, wholeItems() - 1) : client_.width();
    int32_t to = down ? top_ : scrolledX_;
    switch (lowHalf(static_cast<intptr_t>(request))) {
    case SB_LINEUP: to -= down ? 1 : averageWidth_; break;
    case SB_LINEDOWN: to += down ? 1 : averageWidth_; break;
    case SB_PAGEUP: to -= page; break;
    case SB_PAGEDOWN: to += page; break;
    case SB_TOP: to = 0; break;
    case SB_BOTTOM: to = down ? count() : extent_; break;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: to = requestedPosition(window_, bar, request); break;
    default: return;
    }
    down ? scrollTo(to) : scrollSideways(to);
}

void ListBox::itemsChanged(int32_t from) {
    top_ = std::clamp(top_, 0, std::max(0, count() - 1));
    const RECT place = placeOf(std::max(from, top_));
    if (place.top < client_.height()) {
        const RECT changed{0, std::max(0, place.top), client_.right, client_.bottom};
        InvalidateRect(window_, from <= top_ ? nullptr : &changed, 0);
    }
    const bool needsBar = lastTop() > 0, hasBar = hasDownBar_;
    if (wantsDownBar_ && (needsBar != hasBar || top_ > lastTop())) return updateBars();
    if (!barsAreOld_) RedrawWindow(window_, nullptr, 0, RDW_INTERNALPAINT);
    barsAreOld_ = true;
}

void ListBox::updateBars() {
    barsAreOld_ = false;
    const uint32_t mask = SIF_RANGE | SIF_PAGE | SIF_POS | (is(LBS_DISABLENOSCROLL) ? SIF_DISABLENOSCROLL : 0);
    SCROLLINFO info{mask, 0, 0, 0, 0, 0};
    if (wantsDownBar_) {
        const int32_t last = lastTop();
        top_ = std::min(top_, last);
        info.maximum = std::max(0, count() - 1);
        info.page = static_cast<uint32_t>(std::max(1, count() - last));
        info.position = top_;
        hasDownBar_ = last > 0 || is(LBS_DISABLENOSCROLL);
        SetScrollInfo(window_, SB_VERT, &info, 1);
    }
    if (wantsSideBar_) {
        info.maximum = std::max(0, extent_ - 1);
        info.page = static_cast<uint32_t>(std::max(1, client_.width()));
        info.position = scrolledX_;
        scrolledX_ = SetScrollInfo(window_, SB_HORZ, &info, 1);
    }
}

// To whole items. Another font may have room for more of them again, so the height counts that was given from outside.
void ListBox::fitHeight() {
    if (is(LBS_NOINTEGRALHEIGHT | LBS_OWNERDRAWVARIABLE) || combo_) return;
    const RECT place = platform::windowPlace(window_);
    if (place.height() != fittedHeight_) givenHeight_ = place.height();
    const int32_t room = givenHeight_ - place.height() + client_.height();
    fittedHeight_ = room > itemHeight_ ? givenHeight_ - room % itemHeight_ : givenHeight_;
    if (fittedHeight_ != place.height())
        SetWindowPos(window_, 0, 0, 0, place.width(), fittedHeight_, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void ListBox::setTabStops(int32_t count, const int32_t* stops) {
    tabStops_.clear();
    const auto pixels = [&](int64_t units) {
        return static_cast<int32_t>(std::clamp<int64_t>(units * averageWidth_ / 4, 1, INT16_MAX));
    };
    for (int32_t each = 0; stops && each < count; ++each) tabStops_.push_back(pixels(stops[each]));
    repaintAll();
}

intptr_t ListBox::answerView(uint32_t message, uintptr_t word, intptr_t value) {
    const auto index = static_cast<int32_t>(word);
    switch (message) {
    case LB_GETTOPINDEX: return top_;
    case LB_SETTOPINDEX:
        if (!isItem(index)) return LB_ERR;
        scrollTo(index);
        return LB_OKAY;
    case LB_GETITEMRECT: *reinterpret_cast<RECT*>(value) = placeOf(index); return isItem(index) ? LB_OKAY : LB_ERR;
    case LB_ITEMFROMPOINT: {
        const int32_t found = itemAt(platform::pointOf(value));
        const bool isThere = found >= 0 && found < UINT16_MAX && client_.contains(platform::pointOf(value));
        return halves(isThere ? found : found < 0 ? std::min(count() - 1, UINT16_MAX - 1) : UINT16_MAX, !isThere);
    }
    case LB_GETHORIZONTALEXTENT: return extent_;
    case LB_SETHORIZONTALEXTENT:
        if (extent_ == index) return LB_OKAY;
        extent_ = std::max(0, index);
        updateBars();
        repaintAll();
        return LB_OKAY;
    case LB_SETTABSTOPS: setTabStops(index, reinterpret_cast<const int32_t*>(value)); return is(LBS_USETABSTOPS);
    case LB_GETITEMHEIGHT: return index && !isItem(index) ? LB_ERR : heightOf(index);
    case LB_SETITEMHEIGHT: {
        const int32_t height = lowHalf(value);
        const bool isOwn = is(LBS_OWNERDRAWVARIABLE);
        if (height == 0 || (isOwn && !isItem(index))) return LB_ERR;
        if (isOwn)
            item(index).height = static_cast<uint16_t>(height);
        else
            itemHeight_ = height;
        fitHeight();
        updateBars();
        repaintAll();
        return LB_OKAY;
    }
    default: return DefWindowProcA(window_, message, word, value);
    }
}

// ---- painting ------------------------------------------------------------------------------------------------------------

void ListBox::repaint(int32_t index) const {
    if (index < top_ || !isItem(index)) return;
    const RECT place = placeOf(index);
    InvalidateRect(window_, &place, 0);
}

void ListBox::paint(HDC context, const RECT& part) {
    // The parent knows a combo box, not its list.
    HBRUSH ground = groundOfList(control(), context);
    if (dropsDown() && isTransparent(ground)) ground = GetSysColorBrush(COLOR_WINDOW);   // nothing is behind it
    RECT rest = client_;
    for (int32_t index = top_; index < count() && rest.top < part.bottom; ++index) {
        const int32_t bottom = rest.top + heightOf(index);
        const RECT place{-scrolledX_, rest.top, std::max(client_.right, extent_) - scrolledX_, bottom};
        if (bottom > part.top) drawItem(context, index, place, ground);
        rest.top = bottom;
    }
    if (!rest.isEmpty()) fillGround(window_, context, rest, ground);
    if (count() || !hasFocus_) return;
    const RECT first{0, 0, client_.right, itemHeight_};
    if (ownsDrawing())
        letOwnerDraw(context, -1, first, ODS_FOCUS);
    else
        DrawFocusRect(context, &first);
}

void ListBox::drawItem(HDC context, int32_t index, const RECT& place, HBRUSH ground) {
    const bool isEnabled = IsWindowEnabled(control()), isSelected = item(index).isSelected && !is(LBS_NOSEL),
               isFocused = hasFocus_ && index == caret_ && !is(LBS_NOSEL);
    const COLORREF text = GetTextColor(context), back = GetBkColor(context);
    if (ownsDrawing()) {
        fillGround(window_, context, place, ground);
        letOwnerDraw(context, index, place,
                     (isSelected ? ODS_SELECTED : 0) | (isFocused ? ODS_FOCUS : 0) | (isEnabled ? 0 : ODS_DISABLED));
    } else {
        const bool isBright = isSelected && isEnabled && showsFocus();
        const int32_t chosen = isBright ? COLOR_HIGHLIGHT : isEnabled ? COLOR_INACTIVECAPTION : COLOR_3DLIGHT;
        fillGround(window_, context, place, isSelected ? GetSysColorBrush(chosen) : ground);
        if (isBright) SetTextColor(context, GetSysColor(COLOR_HIGHLIGHTTEXT));
        if (isSelected && isEnabled && !isBright) SetTextColor(context, GetSysColor(COLOR_WINDOWTEXT));
        if (!isEnabled) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
        drawText(context, index, place);
        // One selected item shows by itself where the keys are.
        const RECT line = place.grownBy(-1, -1);
        if (isFocused && (selectsMany() || !isSelected)) DrawFocusRect(context, &line);
    }
    SetTextColor(context, text);
    SetBkColor(context, back);
}

void ListBox::drawText(HDC context, int32_t index, const RECT& place) {
    const Item& drawn = item(index);
    const auto length = static_cast<int32_t>(drawn.length());
    const bool hasEdge = GetWindowLongA(window_, GWL_EXSTYLE) & WS_EX_CLIENTEDGE;
    const int32_t inset = column_text_inset - (hasEdge ? 2 : 1), top = place.top + (place.height() - textHeight_) / 2;
    SetBkMode(context, TRANSPARENT);
    if (GetWindowLongA(window_, GWL_EXSTYLE) & WS_EX_RIGHT) {
        const int32_t width = sizeOfLine(context, {drawn.text(), drawn.length()}).cx;
        TextOutA(context, place.right - inset - width, top, drawn.text(), length);
    } else if (is(LBS_USETABSTOPS)) {
        const int32_t usual = static_cast<int32_t>(tab_units) * averageWidth_ / 4;
        const auto stops = static_cast<int32_t>(tabStops_.size());
        TabbedTextOutA(context, place.left + inset, top, drawn.text(), length, stops ? stops : 1,
                       stops ? tabStops_.data() : &usual, place.left + inset);
    } else {
        TextOutA(context, place.left + inset, top, drawn.text(), length);
    }
}

void ListBox::letOwnerDraw(HDC context, int32_t index, const RECT& place, uint32_t state) {
    const int32_t saved = SaveDC(context);
    drawByParent(control(), context, place, controlType(), state, index < 0 ? ODA_FOCUS : ODA_DRAWENTIRE, index,
                 index < 0 ? 0 : item(index).data);
    RestoreDC(context, saved);
}

}   // namespace platform::controls
