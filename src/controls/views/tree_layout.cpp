// Where the rows of a tree are, and how it is scrolled.

#include "controls/fonts/fonts.h"
#include "controls/units.h"
#include "controls/views/tree_control.h"
#include "toolkit/contexts.h"
#include "toolkit/input.h"

using namespace platform;

namespace views {

namespace {

constexpr int32_t picture_gap = 3, label_air = 4, least_indent = 5, side_step = 20;
constexpr SIZE check_size{16, 16};

}   // namespace

intptr_t TreeView::answerView(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_SIZE:
        if (word == SIZE_RESTORED || word == SIZE_MAXIMIZED) takeSize(lowHalf(value), highHalf(value));
        return 0;
    case WM_PAINT: paint(static_cast<HDC>(word)); return 0;
    case WM_ERASEBKGND: return 1;   // painting covers all
    case WM_SETREDRAW: setRedraw(word != 0); return 0;
    case WM_SYSCOLORCHANGE:
    case WM_ENABLE: repaint(); return 0;
    case WM_SETFONT: setFont(static_cast<HFONT>(word)); return 0;
    case WM_GETFONT: return font_;
    case WM_STYLECHANGED:
        if (static_cast<int32_t>(word) == GWL_STYLE) takeStyle();
        return 0;
    case WM_VSCROLL:
    case WM_HSCROLL: {
        const bool down = message == WM_VSCROLL;
        const int32_t position = controls::requestedPosition(window_, down ? SB_VERT : SB_HORZ, word);
        const uint32_t request = lowHalf(static_cast<intptr_t>(word));
        return down ? scrollDown(request, position) : scrollSideways(request, position);
    }
    case WM_MOUSEWHEEL: turnWheel(word); return 1;

    case TVM_GETINDENT: return indent_;
    case TVM_SETINDENT: setIndent(std::min<int32_t>(static_cast<int32_t>(word), INT16_MAX)); return 1;
    case TVM_GETIMAGELIST:
        return reinterpret_cast<intptr_t>(word == TVSIL_NORMAL ? images_ : word == TVSIL_STATE ? states_ : nullptr);
    case TVM_SETIMAGELIST: return reinterpret_cast<intptr_t>(setImages(word, reinterpret_cast<KZ_BITMAPLIST*>(value)));
    case TVM_GETVISIBLECOUNT: return wholeRows();
    case TVM_GETITEMRECT: {
        if (!value) return 0;
        RECT& place = *reinterpret_cast<RECT*>(value);
        TreeItem* item = itemOf(static_cast<HTREEITEM>(place.left));
        layOut();
        if (!item || !isLaidOut(*item)) return 0;
        place = labelPlace(*item);
        if (!word) place = {0, place.top, client_.right, place.bottom};
        return 1;
    }
    case TVM_HITTEST: return value ? handleOf(hit(*reinterpret_cast<TVHITTESTINFO*>(value))) : 0;
    case TVM_ENSUREVISIBLE: refill_.forget(); return makeVisible(static_cast<HTREEITEM>(value));
    case TVM_CREATEDRAGIMAGE: return reinterpret_cast<intptr_t>(createDragImage(static_cast<HTREEITEM>(value)));
    case TVM_SETBKCOLOR:
        repaint();
        return static_cast<intptr_t>(std::exchange(groundColor_, static_cast<COLORREF>(value)));
    case TVM_SETTEXTCOLOR:
        repaint();
        return static_cast<intptr_t>(std::exchange(textColor_, static_cast<COLORREF>(value)));
    default: return DefWindowProcA(window_, message, word, value);
    }
}

// ---- measures ---------------------------------------------------------------------------------------------------------------------

void TreeView::measureRows() {
    textHeight_ = std::max(1, metricsOf(Measuring(window_, font_)).height);
    image_ = {};
    state_ = drawsChecks() ? check_size : SIZE{};
    if (images_) KZImageList_GetIconSize(images_, &image_.cx, &image_.cy);
    if (states_) KZImageList_GetIconSize(states_, &state_.cx, &state_.cy);
    imageWidth_ = image_.cx ? image_.cx + picture_gap : 0;
    stateWidth_ = state_.cx ? state_.cx + picture_gap : 0;
    rowHeight_ = std::max({textHeight_ + 2, image_.cy, state_.cy});
    rowHeight_ += rowHeight_ % 2;
    structureChanged();
    repaint();
}

void TreeView::setIndent(int32_t indent) {
    indent_ = std::max({indent, imageWidth_, least_indent});
    structureChanged();
    repaint();
}

KZ_BITMAPLIST* TreeView::setImages(uintptr_t kind, KZ_BITMAPLIST* images) {
    if (kind != TVSIL_NORMAL && kind != TVSIL_STATE) return nullptr;
    KZ_BITMAPLIST* const before = std::exchange(kind == TVSIL_NORMAL ? images_ : states_, images);
    measureRows();
    if (indent_ < imageWidth_) setIndent(imageWidth_);
    return before;
}

void TreeView::setFont(HFONT font) {
    font_ = font ? font : GetStockObject(ANSI_VAR_FONT);
    if (boldFont_) DeleteObject(std::exchange(boldFont_, 0));
    for (TreeItem* each = items_.firstRoot(); each; each = items_.nextInTree(each))
        each->labelWidth = TreeItem::unknown;
    measureRows();
}

HFONT TreeView::fontOf(const TreeItem& item) {
    if (!(item.state & TVIS_BOLD)) return font_;
    if (!boldFont_) {
        LOGFONTA font;
        GetObjectA(font_, sizeof font, &font);
        font.weight = FW_BOLD;
        boldFont_ = shCreateFontIndirect(&font);
    }
    return boldFont_ ? boldFont_ : font_;
}

void TreeView::setRedraw(bool redraws) {
    redraws_ = redraws;
    if (!redraws) return;
    structureChanged();
    hasOldPixels_ = false;
    repaint();
    if (selected_) makeVisible(selected_->handle);
}

void TreeView::takeStyle() {
    const uint32_t given = styleOf(window_);
    const uint32_t taken = given & TVS_HASLINES ? given : given & ~(TVS_HASBUTTONS | TVS_LINESATROOT);
    const bool getsChecks = taken & ~style_ & TVS_CHECKBOXES;
    style_ = taken;   // before the window has it, which comes back here
    if (taken != given) SetWindowLongA(window_, GWL_STYLE, static_cast<intptr_t>(taken));
    for (TreeItem* each = getsChecks ? items_.firstRoot() : nullptr; each; each = items_.nextInTree(each))
        if (!each->stateImage()) each->state |= unticked;
    measureRows();
}

void TreeView::takeSize(int32_t width, int32_t height) {
    if (client_ == RECT{0, 0, width, height}) return;
    client_ = {0, 0, width, height};
    barsAreOld_ = barsAreOld_ || !isPlacingBars_;
    repaint();
}

// ---- places -------------------------------------------------------------------------------------------------------------------------

int32_t TreeView::columnOf(const TreeItem& item) const {
    return (item.level - (has(TVS_LINESATROOT) ? 0 : 1)) * indent_;
}

int32_t TreeView::labelLeft(const TreeItem& item) const {
    return columnOf(item) + indent_ + stateWidthOf(item) + imageWidth_;
}

int32_t TreeView::labelWidth(TreeItem& item) {
    if (item.labelWidth != TreeItem::unknown) return item.labelWidth + label_air;
    const HTREEITEM handle = item.handle;
    const std::string_view label = labelOf(item);
    if (!measuring_) {
        measuring_ = GetDC(window_);
        measuringFont_ = 0;
    }
    if (const HFONT font = fontOf(item); font != measuringFont_) SelectObject(measuring_, measuringFont_ = font);
    const int32_t width = sizeOfLine(measuring_, label).cx;
    if (!measuresMany_) endMeasuring();
    if (item.handle == handle) item.labelWidth = width;
    return width + label_air;
}

void TreeView::endMeasuring() {
    measuresMany_ = false;
    if (!measuring_) return;
    SelectObject(measuring_, GetStockObject(SYSTEM_FONT));
    ReleaseDC(window_, std::exchange(measuring_, 0));
}

RECT TreeView::labelPlace(TreeItem& item) {
    const int32_t left = labelLeft(item) - scrolledX_, top = rowFromTop(item) * rowHeight_;
    return {left, top, left + labelWidth(item), top + rowHeight_};
}

void TreeView::layOut() {
    if (!redraws_ || isLayingOut_ || isPlacingBars_) return;
    isLayingOut_ = true;   // whoever is asked for a label may come back here
    for (int32_t attempt = 0; isOld_ && attempt < 3; ++attempt) countRows();
    if (barsAreOld_) placeBars();
    isLayingOut_ = false;
}

void TreeView::countRows() {
    isOld_ = false;
    barsAreOld_ = rowsAreNumbered_ = true;
    ++layout_;
    rows_ = widest_ = topRow_ = 0;
    for (TreeItem* each = top_; each; each = items_.parentOf(each))
        if (items_.parentOf(each) && !items_.parentOf(each)->isExpanded()) top_ = items_.parentOf(each);
    const uint32_t before = edits_;
    measuresMany_ = true;
    for (TreeItem* item = items_.firstRoot(); item; item = items_.nextShown(item)) {
        item->seenIn = layout_;
        item->row = rows_;
        if (item == top_) topRow_ = rows_;
        widest_ = std::max(widest_, labelLeft(*item) + labelWidth(*item));
        ++rows_;
        if (edits_ != before) break;   // the parent was asked for a label, and changed something
    }
    endMeasuring();
    isOld_ = isOld_ || edits_ != before;
}

// The rows below an item that is being expanded or collapsed come or go.
void TreeView::countBelow(TreeItem& item, bool come) {
    const uint32_t before = ++edits_;
    if (isOld_ || !isLaidOut(item)) return;
    const bool hidesTop = !come && top_ != &item && TreeItems::isWithin(top_, &item);
    if (hidesTop) top_ = &item;
    if (hidesTop || !redraws_ || !top_) return structureChanged();
    const bool isAbove = rowFromTop(item) < 0;
    const TreeItem* const top = top_;
    int32_t count = 0, widest = 0;
    const bool wasLayingOut = std::exchange(isLayingOut_, true);
    measuresMany_ = true;
    for (TreeItem* each = item.first; each && edits_ == before; each = items_.nextShownIn(each, &item)) {
        each->seenIn = come ? layout_ : 0;
        widest = std::max(widest, labelLeft(*each) + labelWidth(*each));
        ++count;
    }
    endMeasuring();
    isLayingOut_ = wasLayingOut;
    // Another row may be the widest now; or a label was asked for, and the answer changed something, or scrolled.
    if ((!come && widest >= widest_) || edits_ != before || top_ != top) structureChanged();
    rowsAreNumbered_ = false;
    barsAreOld_ = true;
    widest_ = std::max(widest_, widest);
    rows_ += come ? count : -count;
    if (isAbove) topRow_ += come ? count : -count;
}

// How far below the top item; above it below 0.
int32_t TreeView::rowFromTop(const TreeItem& item) const {
    if (rowsAreNumbered_ && !isOld_ && isLaidOut(item)) return item.row - topRow_;
    if (!isOld_ && &item == items_.firstRoot()) return -topRow_;
    const TreeItem *down = top_, *up = top_;
    for (int32_t distance = 0; down || up; ++distance) {
        if (down == &item) return distance;
        if (up == &item) return -distance;
        if (down) down = items_.nextShown(down);
        if (up) up = items_.previousShown(up);
    }
    return rows_;
}

void TreeView::setBar(int32_t bar, const SCROLLINFO& info) {
    SCROLLINFO& now = bars_[bar];
    if (now.maximum == info.maximum && now.page == info.page && now.position == info.position) return;
    now = info;
    SetScrollInfo(window_, bar, &info, !hasOldPixels_);
}

// A bar takes room, so that the other one may be needed as well.
void TreeView::placeBars() {
    barsAreOld_ = false;
    isPlacingBars_ = true;   // one that comes or goes changes the size
    const uint32_t style = styleOf(window_);
    const int32_t barWidth = GetSystemMetrics(SM_CXVSCROLL), barHeight = GetSystemMetrics(SM_CYHSCROLL);
    const int32_t wide = client_.width() + (style & WS_VSCROLL ? barWidth : 0), narrow = wide - barWidth;
    const int32_t high = client_.height() + (style & WS_HSCROLL ? barHeight : 0), low = high - barHeight;
    const auto fitting = [&](int32_t height) { return std::min(rows_ - topRow_, std::max(0, height) / rowHeight_); };
    const bool down = rows_ > fitting(widest_ > wide ? low : high);
    const int32_t width = down ? narrow : wide, excess = widest_ - width;
    const int32_t page = fitting(excess > 0 ? low : high);

    constexpr uint32_t mask = SIF_RANGE | SIF_PAGE | SIF_POS;
    SCROLLINFO info{mask, 0, 0, 0, 0, 0};
    if (rows_ > page) info = {mask, 0, rows_ - 1, static_cast<uint32_t>(page), topRow_, 0};
    setBar(SB_VERT, info);
    const int32_t scrolled = std::clamp(scrolledX_, 0, std::max(0, excess));
    if (std::exchange(scrolledX_, scrolled) != scrolled) repaint();
    info = {mask, 0, 0, 0, 0, 0};
    if (excess > 0) info = {mask, 0, width + excess, static_cast<uint32_t>(std::max(0, width)), scrolledX_, 0};
    setBar(SB_HORZ, info);
    isPlacingBars_ = false;
}

TreeItem* TreeView::hit(TVHITTESTINFO& test) {
    const POINT point = test.point;
    test.flags = 0;
    test.item = 0;
    if (!client_.contains(point)) {
        if (point.x < client_.left) test.flags |= TVHT_TOLEFT;
        if (point.x >= client_.right) test.flags |= TVHT_TORIGHT;
        if (point.y < client_.top) test.flags |= TVHT_ABOVE;
        if (point.y >= client_.bottom) test.flags |= TVHT_BELOW;
        return nullptr;
    }
    TreeItem* item = top_;
    for (int32_t row = point.y / rowHeight_; item && row > 0; --row) item = items_.nextShown(item);
    if (!item) {
        test.flags = TVHT_NOWHERE;
        return nullptr;
    }
    const int32_t label = labelLeft(*item) - scrolledX_, image = label - imageWidth_,
                  state = image - stateWidthOf(*item);
    test.item = item->handle;
    test.flags = point.x >= label + labelWidth(*item)              ? TVHT_ONITEMRIGHT
                 : point.x >= label                                ? TVHT_ONITEMLABEL
                 : point.x >= image                                ? TVHT_ONITEMICON
                 : point.x >= state                                ? TVHT_ONITEMSTATEICON
                 : has(TVS_HASLINES) && point.x >= state - indent_ ? TVHT_ONITEMBUTTON
                                                                   : TVHT_ONITEMINDENT;
    return itemOf(test.item);
}

// ---- scrolling ------------------------------------------------------------------------------------------------------------------------

void TreeView::setTop(TreeItem* item) {
    if (item == top_) return;
    if (item && top_ && !isOld_)
        topRow_ += rowFromTop(*item);
    else
        structureChanged();
    top_ = item;
    barsAreOld_ = true;
    repaint();
}

// The last page stays full, after rows have gone.
void TreeView::fillLastPage() {
    if (!top_ || !redraws_) return;
    TreeItem* item = items_.lastShown();
    bool hasPassedTop = item == top_;
    for (int32_t row = 1; row < wholeRows(); ++row) {
        TreeItem* above = items_.previousShown(item);
        if (!above) break;
        item = above;
        hasPassedTop = hasPassedTop || item == top_;
    }
    if (hasPassedTop) setTop(item);
}

bool TreeView::makeVisible(HTREEITEM handle) {
    TreeItem* item = itemOf(handle);
    if (!item) return false;
    if (!redraws_) return true;
    layOut();
    if (itemOf(handle) != item) return false;
    if (!isLaidOut(*item)) {
        while (TreeItem* closed = items_.parentOf(item)) {   // the innermost first, so that little is shown in between
            while (closed && closed->isExpanded()) closed = items_.parentOf(closed);
            if (!closed) break;
            if (!expand(closed->handle, TVE_EXPAND) || itemOf(handle) != item) return false;
        }
        layOut();
        if (itemOf(handle) != item) return false;
    }
    const int32_t row = rowFromTop(*item), fitting = wholeRows();
    if (row >= 0 && row < fitting) return true;
    scrollTo(topRow_ + (row < 0 ? row : row - std::max(0, fitting - 1)));
    return true;
}

bool TreeView::scrollTo(int32_t row) {
    TreeItem* item = row > 0 ? top_ : items_.firstRoot();
    int32_t reached = row > 0 ? topRow_ : 0;
    while (item && reached != row) {
        TreeItem* next = reached < row ? items_.nextShown(item) : items_.previousShown(item);
        if (!next) break;
        reached += reached < row ? 1 : -1;
        item = next;
    }
    if (item == top_) return false;
    top_ = item;
    topRow_ = reached;
    repaint();
    placeBars();
    moveTip(0);
    return true;
}

namespace {

struct Steps {
    int32_t line, page, minimum, maximum;
};

int32_t positionAfter(uint32_t request, int32_t now, int32_t asked, const Steps& steps) {
    switch (request) {
    case SB_LINEUP: now -= steps.line; break;
    case SB_LINEDOWN: now += steps.line; break;
    case SB_PAGEUP: now -= steps.page; break;
    case SB_PAGEDOWN: now += steps.page; break;
    case SB_TOP: now = steps.minimum; break;
    case SB_BOTTOM: now = steps.maximum; break;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK: now = asked; break;
    default: return now;
    }
    return std::clamp(now, steps.minimum, std::max(steps.minimum, steps.maximum));
}

Steps stepsOf(HWND window, int32_t bar, int32_t line) {
    SCROLLINFO info{SIF_RANGE | SIF_PAGE, 0, 0, 0, 0, 0};
    GetScrollInfo(window, bar, &info);
    const auto page = static_cast<int32_t>(info.page);
    return {line, page, info.minimum, info.maximum ? info.maximum - std::max(0, page - 1) : 0};
}

}   // namespace

bool TreeView::scrollDown(uint32_t request, int32_t position, int32_t lines) {
    if (!redraws_) return false;
    layOut();
    const bool scrolls = scrollTo(positionAfter(request, topRow_, position, stepsOf(window_, SB_VERT, lines)));
    fitEditor();   // which may leave the view by hand
    return scrolls;
}

bool TreeView::scrollSideways(uint32_t request, int32_t position, int32_t lines) {
    if (!redraws_) return false;
    layOut();
    const int32_t x = positionAfter(request, scrolledX_, position, stepsOf(window_, SB_HORZ, lines * side_step));
    if (x == scrolledX_) return false;
    scrolledX_ = x;
    repaint();
    placeBars();
    fitEditor();
    return true;
}

void TreeView::turnWheel(uintptr_t word) {
    const uint32_t held = lowHalf(static_cast<intptr_t>(word));
    const bool sideways = held == MK_MBUTTON;
    if (held && !sideways) return;
    int32_t& rest = sideways ? sideWheelRest_ : wheelRest_;
    rest += static_cast<int16_t>(highHalf(static_cast<intptr_t>(word)));
    const int32_t steps = rest / WHEEL_DELTA;
    rest %= WHEEL_DELTA;
    constexpr int32_t usual_lines = 3;
    const int32_t told = shMouseWheelScrollLines(), lines = std::abs(steps) * (told < 0 ? usual_lines : told);
    if (!lines) return;
    const uint32_t request = steps > 0 ? SB_LINEUP : SB_LINEDOWN;
    sideways ? scrollSideways(request, 0, lines) : scrollDown(request, 0, lines);
}

// ---- what has to be painted again -------------------------------------------------------------------------------------------------------

void TreeView::repaint() {
    if (hasOldPixels_ || !redraws_ || isEnding_) return;
    hasOldPixels_ = true;
    RedrawWindow(window_, nullptr, 0, RDW_INVALIDATE | RDW_FRAME);   // the scroll bars as well, once
}

void TreeView::repaint(const TreeItem* item) {
    if (!item || hasOldPixels_ || !redraws_) return;
    if (isOld_) return repaint();
    if (!isLaidOut(*item)) return;
    const int32_t top = rowFromTop(*item) * rowHeight_;
    const RECT place{0, top, client_.right, top + rowHeight_};
    if (top + rowHeight_ > 0 && top < client_.bottom) InvalidateRect(window_, &place, 0);
}

}   // namespace views
