// Where the items of a list view stand.
//
// Rows of a table, and of a list, follow from the index. Icons keep their places, in cells of the icon view, also while they
// are small; new ones get the next free cell. Labels are measured once, when their size is first needed.

#include <algorithm>
#include <tuple>

#include "controls/classes.h"
#include "controls/views/header.h"
#include "controls/views/list_view_control.h"
#include "toolkit/contexts.h"
#include "toolkit/screen.h"

namespace list_views {

namespace {

constexpr uint32_t header_id = 1003;
constexpr int32_t above_icon = 2, above_label = 4, around_label = 4, label_air = 8;
constexpr int32_t least_label = 96;   // of a cell with a small icon
constexpr int32_t box_size = 16;      // a check box with its air
// With DT_NOPREFIX an ampersand in a label stays an ampersand and takes its full width.
constexpr uint32_t wrapped = DT_WORDBREAK | DT_EDITCONTROL | DT_NOPREFIX;

// 25 to a multiple of 10 is 60 / 20 = 3, so 30. Division in C++ cuts towards zero, so a negative
// remainder takes one more off: -7 gives -4 / 20 = 0, less 1, so -10.
int32_t nearestMultiple(int32_t place, int32_t of) {   // a half goes up
    const int32_t doubled = 2 * place + of, step = 2 * of;
    return (doubled / step - (doubled % step < 0)) * of;
}

}   // namespace

// ---- sizes ----------------------------------------------------------------------------------------------------------

SIZE ListView::textSize(std::string_view text) const {
    return platform::sizeOfLine(ruler_, text);
}

SIZE ListView::wrappedSize(const char* text) const {
    // DT_CALCRECT draws nothing. It takes the width given here as the limit for breaking lines and
    // writes the size needed back into the rectangle.
    RECT place{0, 0, iconCell().cx - around_label, 0};
    DrawTextA(ruler_, text, -1, &place, DT_CALCRECT | wrapped);
    return {place.width(), place.height()};
}

void ListView::measure() {
    // The font has to be in the ruler before anything is measured with it.
    SelectObject(ruler_, font_);
    // At least 1, which keeps rowHeight_ above 0 as well; many places divide by it. With icons of
    // 16, a text of 13 and grid lines, a row is max(17, 13) + 1 = 18.
    textHeight_ = std::max(1, textSize("Sample").cy);
    rowHeight_ = std::max(smallIcons_.height + 1, textHeight_) + (has(LVS_EX_GRIDLINES) ? 1 : 0);   // the line's
}

void ListView::forgetSizes() {
    // Each label is measured again when labelSize next needs it. The row height is found at once,
    // since the layout starts from it.
    for (auto& each : items_) each->label = {unmeasured, unmeasured};
    widestIsOld_ = true;
    measure();
}

SIZE ListView::iconCell() const {
    // The system's spacing is meant for its own icon size, so only the air around the icon is
    // taken from it. With a spacing of 75 and system icons of 32, pictures of 48 get a cell of 91.
    return {icons_.width + GetSystemMetrics(SM_CXICONSPACING) - GetSystemMetrics(SM_CXICON),
            icons_.height + GetSystemMetrics(SM_CYICONSPACING) - GetSystemMetrics(SM_CYICON)};
}

SIZE ListView::smallCell() {
    return {smallIcons_.width + std::max(least_label, widestLabel()), rowHeight_};
}

int32_t ListView::widestLabel() {
    if (!widestIsOld_) return widest_;
    // Cleared before the loop, because asking for texts may lead the parent to change one. The
    // mark it sets then survives, and the next call measures again.
    widestIsOld_ = false;
    int32_t widest = 0;
    for (int32_t index = 0; index < count(); ++index)
        widest = std::max(widest, view() == LVS_ICON ? textSize(textOf(index, 0)).cx + 2 : labelSize(index).cx);
    return widest_ = widest;
}

SIZE ListView::stateSize() const {
    if (!states_.list && has(LVS_EX_CHECKBOXES)) return {box_size, std::min(box_size, rowHeight_)};
    return {states_.width, states_.height};
}

SIZE ListView::labelSize(int32_t index) {
    // The kept size holds for the view and font it was measured with; forgetSizes drops it.
    if (item(index).label.cx != unmeasured) return item(index).label;
    const char* text = textOf(index, 0);
    SIZE size;
    if (view() != LVS_ICON) {
        size = {textSize(*text ? text : "XXXX").cx + 2, rowHeight_};
    } else if (is(LVS_NOLABELWRAP)) {
        size = textSize(*text ? text : "X");
        size.cx += around_label;
    } else {
        // A label that would not fit is cut to what the cell leaves. In a cell of 75 with an icon
        // of 32, a text of 39 makes 79 with its air, so the label gets a height of 35.
        const SIZE cell = iconCell();
        size = wrappedSize(*text ? text : "X");
        if (icons_.height + size.cy + label_air > cell.cy)
            size = {cell.cx - around_label, std::max(1, cell.cy - icons_.height - label_air)};
        else
            size.cx = *text ? size.cx + around_label : cell.cx;
    }
    return item(index).label = size;
}

// ---- columns --------------------------------------------------------------------------------------------------------

int32_t ListView::columnLeft(int32_t column) const {
    // Widths are added in the order seen, not by index. With {2, 0, 1} shown and column 2 being 30
    // wide, column 0 begins at 30.
    int32_t left = 0;
    for (const int32_t each : shown_) {
        if (each == column) break;
        left += this->column(each).width;
    }
    return left;
}

int32_t ListView::columnsWidth() const {
    int32_t width = 0;
    for (const Column& each : columns_) width += each.width;
    return width;
}

void ListView::moveHeader() const {
    // The header is pushed left by the scrolled distance and made wider by as much, so its right
    // end stays at the edge: an origin of 40 in 300 gives -40 and a width of 340.
    if (header_ && IsWindowVisible(header_))
        SetWindowPos(header_, 0, -origin_.x, 0, origin_.x + client_.right, headerHeight_,
                     SWP_NOZORDER | SWP_NOACTIVATE);
}

void ListView::updateHeader() {
    const uint32_t wanted = (is(LVS_NOSORTHEADER) ? 0 : HDS_BUTTONS) | (has(LVS_EX_HEADERDRAGDROP) ? HDS_DRAGDROP : 0);
    if (!isReport() || is(LVS_NOCOLUMNHEADER)) {
        headerHeight_ = 0;
        if (header_) ShowWindow(header_, SW_HIDE);
        return;
    }
    // A header with other styles is replaced rather than changed. header_ is emptied before the
    // window is destroyed, so whatever runs meanwhile finds none instead of a dying one.
    if (header_ && (platform::styleOf(header_) & (HDS_BUTTONS | HDS_DRAGDROP)) != wanted)
        DestroyWindow(std::exchange(header_, 0));
    if (!header_) {
        header_ = CreateWindowExA(0, control_classes::header, "", WS_CHILD | wanted, 0, 0, 0, 0, window_, header_id,
                                  nullptr, nullptr);
        // A new header has no headings yet, so they must be filled in below.
        headerIsOld_ = true;
    }
    if (!header_) return;
    if (SendMessageA(header_, WM_GETFONT, 0, 0) != static_cast<intptr_t>(font_))
        SendMessageA(header_, WM_SETFONT, font_, 0);

    // The room begins left of the window by the scrolled distance, which makes the header move
    // along with the columns.
    const RECT room{-origin_.x, 0, client_.right, client_.bottom};
    WINDOWPOS place{};
    HDLAYOUT layout{&room, &place};
    SendMessageA(header_, HDM_LAYOUT, 0, reinterpret_cast<intptr_t>(&layout));
    // This height is where the rows begin, so updateHeader has to run before the items are laid
    // out.
    headerHeight_ = place.height;
    SetWindowPos(header_, place.insertAfter, place.x, place.y, place.width, place.height, place.flags);

    if (std::exchange(headerIsOld_, false)) {
        // Surplus headings go first. Then each place is set anew, and inserted only where setting
        // fails because there is no such heading yet.
        while (SendMessageA(header_, HDM_GETITEMCOUNT, 0, 0) > columnCount())
            SendMessageA(header_, HDM_DELETEITEM, static_cast<uintptr_t>(columnCount()), 0);
        for (size_t index = 0; index < shown_.size(); ++index) {
            // The header counts places as seen, so place 0 gets the column that shown_ names
            // first.
            const Column& own = column(shown_[index]);
            const HDITEMA heading{.mask = HDI_WIDTH | HDI_FORMAT | HDI_TEXT,
                                  .width = own.width,
                                  .text = const_cast<char*>(own.title.text()),
                                  .bitmap = 0,
                                  .textCapacity = 0,
                                  .format = own.format & 3,
                                  .value = 0,
                                  .order = 0};
            if (!SendMessageA(header_, HDM_SETITEMA, index, reinterpret_cast<intptr_t>(&heading)))
                SendMessageA(header_, HDM_INSERTITEMA, index, reinterpret_cast<intptr_t>(&heading));
        }
    }
    ShowWindow(header_, SW_SHOWNA);
}

// ---- all items ------------------------------------------------------------------------------------------------------

void ListView::layoutChanged() {
    // Nothing is computed here. Several changes in a row cost one layout, done when layOut is next
    // called.
    layoutIsOld_ = true;
    repaintAll();
}

// A bar that comes or goes changes the room for the items, so there may be a second round.
void ListView::layOut() {
    // Measuring labels may ask the parent for texts, and its answer may lead back here. The inner
    // call returns at once and leaves the work to the outer one.
    if (isLayingOut_) return;
    isLayingOut_ = true;
    for (int32_t round = 0; layoutIsOld_ && round < 3; ++round) {
        // Cleared before the work, so that a change during the round sets it again and brings on
        // another one.
        layoutIsOld_ = false;
        updateHeader();
        client_.top = headerHeight_;
        if (isReport())
            layOutReport();
        else if (isList())
            layOutList();
        else if (is(LVS_AUTOARRANGE))
            arrange(is(LVS_ALIGNLEFT));
        else
            placeNewItems(), uniteItems();
        updateBars();
    }
    // After three rounds the layout counts as done even if it was marked again. Otherwise a bar
    // that appears and vanishes in turn would never let it end.
    layoutIsOld_ = isLayingOut_ = false;
}

// The room as if the bar were there, whether it is or not, so the result does not jump when it
// appears: 300 without a bar of 17 gives 283, and with the bar the client area is already 283.
int32_t ListView::roomBeside(int32_t bar) const {
    const uint32_t shown = platform::styleOf(window_);
    if (bar == SB_VERT) return client_.right - (shown & WS_VSCROLL ? 0 : GetSystemMetrics(SM_CXVSCROLL));
    return client_.bottom - (shown & WS_HSCROLL ? 0 : GetSystemMetrics(SM_CYHSCROLL));
}

int32_t ListView::rowsOfList() const {
    return std::max(1, roomBeside(SB_HORZ) / rowHeight_);
}

void ListView::layOutReport() {
    int32_t right = columnsWidth(), room = client_.bottom - headerHeight_;
    if (columns_.empty()) right = stateSize().cx + smallIcons_.width + widestLabel();
    if (platform::styleOf(window_) & WS_HSCROLL) room += GetSystemMetrics(SM_CYHSCROLL);
    // The leftover part of a row is added below, so that scrolling to the end begins at a whole
    // row. Without a header, ten rows of 20 in a room of 105 make 205, and the last 105 begin at
    // 100, which is row 5.
    content_ = {0, 0, right, headerHeight_ + count() * rowHeight_ + std::max(0, room) % rowHeight_};
}

void ListView::layOutList() {
    // The number of columns is rounded up: 23 items in 10 rows make 32 / 10 = 3.
    const int32_t rows = rowsOfList(), width = smallCell().cx, columns = std::max(1, (count() + rows - 1) / rows);
    int32_t room = client_.right;
    if (platform::styleOf(window_) & WS_VSCROLL) room += GetSystemMetrics(SM_CXVSCROLL);
    content_ = {0, 0, columns * width + room % width, std::min(rows, count()) * rowHeight_};
}

// ---- icons ----------------------------------------------------------------------------------------------------------

POINT ListView::pointOf(POINT place) {
    const SIZE cell = iconCell();
    if (place == POINT{unplaced, unplaced}) place = {};   // a script that is asked for a text has just changed the view
    // A place is the corner of a cell; the icon stands in the middle of it. In a cell of 75 an
    // icon of 32 begins 21 further right.
    if (view() == LVS_ICON) return {place.x + (cell.cx - icons_.width) / 2, place.y + above_icon};
    const SIZE small = smallCell();
    // Among small icons the same place is scaled to the smaller cell. With cells of 75 and 120,
    // place 150 is shown at 240, so changing the view keeps the arrangement.
    return {MulDiv(place.x, small.cx, cell.cx), MulDiv(place.y, small.cy, cell.cy)};
}

// The reverse of pointOf. The two must be changed together, or an icon would shift whenever it is
// put back where it stands.
POINT ListView::placeAt(POINT point) {
    const SIZE cell = iconCell();
    if (view() == LVS_ICON) return {point.x - (cell.cx - icons_.width) / 2, point.y - above_icon};
    const SIZE small = smallCell();
    return {MulDiv(point.x, cell.cx, small.cx), MulDiv(point.y, cell.cy, small.cy)};
}

void ListView::placeNewItems() {
    arePlaced_ = true;
    const SIZE cell = iconCell();
    int32_t room = roomBeside(SB_VERT);
    // Places are counted in cells of the icon view, so the room has to be converted to the same
    // measure.
    if (view() == LVS_SMALLICON) room = MulDiv(room, cell.cx, smallCell().cx);
    // One cell left of the start, so that the first new item lands at 0.
    POINT before{-cell.cx, 0};
    for (auto& each : items_) {
        if (!each->isPlaced()) {
            // A new item goes into the cell after the item before it in the list. With cells of 75
            // and a room of 283, three fit and the fourth begins a new row. An icon at the left
            // edge stays there even if the window is narrower than a cell.
            POINT next{nearestMultiple(before.x + cell.cx, cell.cx), nearestMultiple(before.y, cell.cy)};
            if (next.x > 0 && next.x + cell.cx > room) next = {0, next.y + cell.cy};
            each->place = next;
        }
        before = each->place;
    }
}

void ListView::uniteItems() {
    content_ = {};
    // The content is what all items cover together, so it may begin left of or above 0 when an
    // icon was moved there.
    for (int32_t index = 0; index < count(); ++index) content_ = content_.with(placesOf(index).all());
    if (view() == LVS_ICON) content_ = items_.empty() ? RECT{0, 0, 0, 2 * above_icon} : content_.grownBy(0, above_icon);
}

// Into rows from the top or, `byColumns`, into columns from the left, in the order in which they stand there now.
void ListView::arrange(bool byColumns) {
    const bool isIcon = view() == LVS_ICON;
    const int32_t start = isIcon ? above_icon : 0;
    const SIZE cell = this->cell();
    if (origin_ != POINT{}) {
        origin_ = {};
        barsAreOld_ = true;
        repaintAll();
    }
    if (!byColumns) placeNewItems();   // else they come first
    arePlaced_ = true;
    std::vector<int32_t> order(items_.size());
    for (size_t index = 0; index < order.size(); ++index) order[index] = static_cast<int32_t>(index);
    // The index comes last in the comparison, so items at the same place keep their order.
    // Unplaced ones hold the smallest number there is and therefore sort to the front.
    std::ranges::sort(order, {}, [&](int32_t index) {
        const POINT place = item(index).place;
        return byColumns ? std::tuple(place.x, place.y, index) : std::tuple(place.y, place.x, index);
    });

    const int32_t room = roomBeside(byColumns ? SB_HORZ : SB_VERT);
    POINT next{0, start}, end{0, start};
    for (const int32_t index : order) {
        // The first cell of a column or row is always used, even if it does not fit; else a tiny
        // window would move on for ever without placing anything.
        if (byColumns && next.y > start && next.y + cell.cy > room) next = {next.x + cell.cx, start};
        if (!byColumns && next.x > 0 && next.x + cell.cx > room) next = {0, next.y + cell.cy};
        // placeAt expects the corner of the icon and takes the centring off again, so it is added
        // here first.
        item(index).place = placeAt({next.x + (isIcon ? (cell.cx - icons_.width) / 2 : 0), next.y});
        end = {std::max(end.x, next.x + cell.cx), std::max(end.y, next.y + cell.cy)};
        (byColumns ? next.y : next.x) += byColumns ? cell.cy : cell.cx;
    }
    content_ = {0, 0, end.x, end.y};
    // A label of the last item may hang below its cell. The content then grows by whole cells
    // until it holds the label.
    if (isIcon && !byColumns && !order.empty())
        for (const int32_t bottom = placesOf(order.back()).label.bottom; content_.bottom < bottom;)
            content_.bottom += cell.cy;
}

void ListView::snapToGrid() {
    const SIZE cell = iconCell(), step = this->cell();
    placeNewItems();
    // The content starts empty and grows by whole cells until it holds each icon with its label,
    // so it also ends on the grid.
    content_ = {0, 0, 0, view() == LVS_ICON ? above_icon : 0};
    for (int32_t index = 0; index < count(); ++index) {
        POINT& place = item(index).place;
        place = {nearestMultiple(place.x, cell.cx), nearestMultiple(place.y, cell.cy)};
        const Places places = placesOf(index);
        const RECT both = places.icon.with(places.label);
        while (content_.right < both.right) content_.right += step.cx;
        while (content_.bottom < both.bottom) content_.bottom += step.cy;
    }
}

intptr_t ListView::arrangeBy(uint32_t way) {
    // The default follows the alignment style. A style that is neither top nor left becomes a
    // number that the next test turns away with 0.
    if (way == LVA_DEFAULT)
        way = !is(LVS_ALIGNMASK)                          ? LVA_ALIGNTOP
              : (style_ & LVS_ALIGNMASK) == LVS_ALIGNLEFT ? LVA_ALIGNLEFT
                                                          : UINT32_MAX;
    if (hasRows() || (way != LVA_ALIGNLEFT && way != LVA_ALIGNTOP && way != LVA_SNAPTOGRID)) return 0;
    // The layout is made right here instead of in layOut, so the header and the top edge come
    // first, as they do there, and the mark is cleared to keep layOut from doing it over.
    updateHeader();
    client_.top = headerHeight_;
    layoutIsOld_ = false;
    if (way == LVA_SNAPTOGRID)
        snapToGrid();
    else
        arrange(way == LVA_ALIGNLEFT);
    updateBars();
    repaintAll();
    return 1;
}

bool ListView::moveItem(int32_t index, POINT point) {
    if (!isItem(index) || hasRows()) return false;
    constexpr int32_t farthest = 1 << 24;   // sums with what lies around an icon still fit
    const POINT place = placeAt({std::clamp(point.x, -farthest, farthest), std::clamp(point.y, -farthest, farthest)});
    if (place != item(index).place) {
        item(index).place = place;
        arePlaced_ = true;
        layoutChanged();
    }
    return true;
}

// ---- one item -------------------------------------------------------------------------------------------------------

Places ListView::placesOf(int32_t index) {
    const SIZE label = labelSize(index), state = stateSize();
    const Pictures& pictures = shownPictures();
    if (view() == LVS_ICON) {
        const POINT at = pointOf(item(index).place);
        const RECT icon{at.x, at.y, at.x + pictures.width, at.y + pictures.height};
        // The label is centred below the icon: an icon of 32 at 21 with a label of 60 puts its
        // left edge at 21 + 16 - 30 = 7.
        const int32_t left = at.x + pictures.width / 2 - label.cx / 2, top = icon.bottom + above_label;
        return {icon,
                {left, top, left + label.cx, top + label.cy},
                {icon.left - state.cx, icon.bottom - state.cy, icon.left, icon.bottom}};
    }
    POINT at;
    int32_t room = INT32_MAX;
    if (isReport()) {
        at = {columns_.empty() ? 0 : columnLeft(0), headerHeight_ + index * rowHeight_};
        if (!columns_.empty()) room = column(0).width;
    } else if (isList()) {
        const int32_t rows = rowsOfList();
        // Items run down a column and then on to the next. With 10 rows, item 23 stands in column
        // 2, row 3.
        at = {index / rows * smallCell().cx, index % rows * rowHeight_};
    } else {
        at = pointOf(item(index).place);
        // The state image goes to the left of the icon, so the start moves back by its width, but
        // not beyond the left edge of the content.
        at.x = std::max(0, at.x - state.cx);
    }
    // Each call takes the next piece from the left and cuts it to the room still left. In a column
    // of 30, a box of 16 and an icon of 16 get 16 and 14, and the label gets 0. The calls below
    // must therefore keep their order.
    const auto next = [&](int32_t width, int32_t height) {
        width = std::min(width, room);
        room -= width;
        at.x += width;
        return RECT{at.x - width, at.y, at.x, at.y + height};
    };
    Places places;
    places.state = next(state.cx, state.cy);
    places.icon = next(pictures.width, pictures.height);
    places.label = next(label.cx, label.cy);
    return places;
}

RECT ListView::rowOf(int32_t index) const {
    const int32_t top = headerHeight_ + index * rowHeight_;
    return {0, top, columnsWidth(), top + rowHeight_};
}

// The first item and the one after the last. A row that is only touched counts: with rows of 20,
// no header and no scrolling, 30 to 50 gives 1 and 3. The sums are made in 64 bits, so a far edge
// cannot overflow before it is cut to the count.
std::pair<int32_t, int32_t> ListView::itemsWithin(const RECT& part) {
    const auto within = [&](int64_t index) { return static_cast<int32_t>(std::clamp<int64_t>(index, 0, count())); };
    if (isReport())
        return {within((int64_t{part.top} + origin_.y - headerHeight_) / rowHeight_),
                within((int64_t{part.bottom} + origin_.y - headerHeight_ + rowHeight_ - 1) / rowHeight_)};
    if (isList()) {
        // Whole columns are taken, so a caller still has to test each item. Icons stand in no
        // fixed order, and for them every item is named.
        const int32_t rows = rowsOfList(), width = smallCell().cx;
        return {within((int64_t{part.left} + origin_.x) / width * rows),
                within(((int64_t{part.right} + origin_.x) / width + 1) * rows)};
    }
    return {0, count()};
}

bool ListView::itemRectangle(int32_t index, RECT& place) {
    // The wanted part arrives in `left` and must be read before the rectangle is filled.
    const int32_t code = place.left;
    if (!isItem(index) || code < LVIR_BOUNDS || code > LVIR_SELECTBOUNDS) return false;
    layOut();
    const Places places = placesOf(index);
    const RECT icon = places.icon.grownBy(8, 2);
    place = code == LVIR_ICON           ? icon
            : code == LVIR_LABEL        ? places.label
            : code == LVIR_SELECTBOUNDS ? icon.with(places.label)
                                        : icon.with(places.label).with(places.state);
    // In a table the bounds reach across all columns, not just to the end of the label.
    if (code == LVIR_BOUNDS && isReport()) place.right = place.left + columnsWidth();
    place = place.movedBy(-origin_.x, -origin_.y);
    return true;
}

intptr_t ListView::hitTest(LVHITTESTINFO& hit) {
    layOut();
    const POINT point = hit.point;
    hit.item = -1;
    // client_ begins below the header, so a point on the headings counts as above.
    hit.flags = (point.y < client_.top ? LVHT_ABOVE : 0) | (point.y >= client_.bottom ? LVHT_BELOW : 0) |
                (point.x < client_.left ? LVHT_TOLEFT : 0) | (point.x >= client_.right ? LVHT_TORIGHT : 0);
    if (hit.flags) return -1;
    hit.flags = LVHT_NOWHERE;
    const POINT at{point.x + origin_.x, point.y + origin_.y};
    // A rectangle of one pixel narrows the search to the one row, or the one column of a list,
    // that holds the point.
    const auto [first, end] = itemsWithin({point.x, point.y, point.x + 1, point.y + 1});
    for (int32_t index = first; index < end; ++index) {
        const Places places = placesOf(index);
        RECT icon = places.icon;
        // The icon's area is widened, and its lower edge reaches just to the label, so there is no
        // gap between the two.
        if (view() == LVS_ICON) icon = {icon.left - 8, icon.top - 2, icon.right + 8, icon.bottom + 4};
        // The state image is tested first because the widened icon reaches into it. Where whole
        // rows are shown, any other point of the row counts as the label.
        const uint32_t flags = places.state.contains(at)                      ? LVHT_ONITEMSTATEICON
                               : icon.contains(at)                            ? LVHT_ONITEMICON
                               : places.label.contains(at) || showsWholeRow() ? LVHT_ONITEMLABEL
                                                                              : 0;
        if (!flags) continue;
        hit.flags = flags;
        return hit.item = index;
    }
    return -1;
}

// ---- painting anew --------------------------------------------------------------------------------------------------

void ListView::remeasure(int32_t index) {
    // In a table the columns set the widths, so a new text moves nothing. Elsewhere the label's
    // size shapes the content or the cells.
    Item& changed = item(index);
    changed.label = {unmeasured, unmeasured};
    widestIsOld_ = true;
    if (isReport() && !columns_.empty())
        repaint(index);   // nothing else moves
    else
        layoutChanged();
}

void ListView::repaintAll() {
    // Once everything is marked for painting, further calls would add nothing, so both repaint
    // methods stop here early.
    if (!redraws_ || isAllInvalid_) return;
    isAllInvalid_ = true;
    InvalidateRect(window_, nullptr, 1);
}

void ListView::repaint(int32_t index) {
    if (!redraws_ || isAllInvalid_ || !isItem(index)) return;
    // With an old layout the item's rectangle cannot be relied on, so everything is painted anew.
    if (layoutIsOld_) return repaintAll();
    RECT place = isReport() ? rowOf(index) : placesOf(index).all().grownBy(2, 2);
    // The row is painted up to the edge of the window, also where the columns end earlier.
    if (isReport()) place.right = std::max(place.right, origin_.x + client_.right);
    place = place.movedBy(-origin_.x, -origin_.y).within(client_);
    if (!place.isEmpty()) InvalidateRect(window_, &place, 1);
}

}   // namespace list_views
