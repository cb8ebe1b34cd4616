// Where the tabs stand.
//
// All tabs are as high as the highest one. A tab's row counts from 0; the rows stand so that the one with the selected tab
// touches the display area, and the others follow it outwards in a circle.

#include <algorithm>

#include "controls/tabs/tab_window.h"
#include "toolkit/contexts.h"
#include "toolkit/list_controls.h"

using namespace platform;

namespace tabs {

namespace {

constexpr int32_t frame = 2;            // between the window's edge and the tabs, and below them
constexpr int32_t margin = 2 * frame;   // around the display area
constexpr int32_t gap = 2;              // between a picture and its label

}   // namespace

// The views point into the label, so it has to outlive them. A run of line breaks counts as one:
// "One\r\n\r\nTwo" gives two lines, and a label of nothing but breaks gives none.
std::vector<std::string_view> linesOf(const std::string& label) {
    std::vector<std::string_view> lines;
    const std::string_view text = label;
    for (size_t at = text.find_first_not_of("\r\n"); at != text.npos;) {
        const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
        lines.push_back(text.substr(at, end - at));
        at = text.find_first_not_of("\r\n", end);
    }
    return lines;
}

int32_t Tab::contentLength() const {
    return picture.cx + text.cx + (picture.cx && text.cx ? gap : 0);
}

void TabControl::layOut(Reason reason) {
    if (!redraws_) return;
    if (has(TCS_OWNERDRAWFIXED)) askForSize();
    removeTips();
    // Once here with the old margins and again at the end with the new ones, so that both the band
    // the tabs leave and the one they take are repainted.
    invalidate(reason == Reason::general);
    for (Tab& each : tabs_) each.row = 0;
    hasArrows_ = false;
    if (tabs_.empty()) {
        rows_ = selectedRow_ = 0;
        margins_ = {margin, margin, margin, margin};
        return;
    }
    measure();
    std::vector<Tab*> visible;
    for (Tab& each : tabs_)
        if (each.isVisible) visible.push_back(&each);
    const int32_t room = (isUpright() ? client_.height() : client_.width()) - 2 * frame;
    breakIntoRows(visible, room);
    // Not with arrows: the line is longer than the room then, and filling would squeeze the tabs
    // instead of letting them scroll.
    if (!hasArrows_ && !has(TCS_RAGGEDRIGHT)) fillRows(visible, room);

    selectedRow_ = selected_ < 0 ? 0 : tab(selected_).row;
    if (hasArrows_) {
        placeArrows(room);
        // For a new selection alone. After a scroll this would pull the line back to the selected
        // tab, and the arrows couldn't move past it.
        if (reason == Reason::selected && selected_ >= 0) scrollToSelected(room);
    } else {
        first_ = 0;   // nothing could scroll back to the tabs before it
    }
    placeTabs();

    // Two rows of 20 give 44: 2 at the window's edge, 40 for the tabs, 2 below them. With tabs on
    // two sides both get the whole band, however the rows are shared out.
    const int32_t band = rows_ * height_ + margin;
    margins_ = {margin, margin, margin, margin};
    switch (position_) {
    case Position::left: margins_.left = band; break;
    case Position::top: margins_.top = band; break;
    case Position::right: margins_.right = band; break;
    case Position::bottom: margins_.bottom = band; break;
    case Position::left_and_right: margins_.left = margins_.right = band; break;
    case Position::top_and_bottom: margins_.top = margins_.bottom = band; break;
    }
    invalidate(reason == Reason::general);
    addTips();
}

void TabControl::askForSize() {
    const auto id = lowHalf(GetWindowLongA(window_, GWL_ID));
    MEASUREITEMSTRUCT question{
        .controlType = ODT_TAB, .controlId = id, .itemId = 0, .width = 0, .height = 0, .itemData = 0};
    if (!SendMessageA(GetParent(window_), WM_MEASUREITEM, id, reinterpret_cast<intptr_t>(&question))) return;
    fixedSize_ = {static_cast<int32_t>(question.width), static_cast<int32_t>(question.height)};
}

// As if each tab were selected, so that none grows when it is.
void TabControl::measure() {
    const WindowContext context(window_);
    const WithFont font(context, selectedFont_, 0);
    for (Tab& each : tabs_) {
        // The text's size is kept until isMeasured is cleared, which a change of label or font
        // needs. Picture and length are worked out each time.
        if (each.isMeasured) continue;
        each.text = {};
        each.isMeasured = true;
        if (!each.label || has(TCSX_NOTEXT)) continue;
        for (const std::string_view line : linesOf(*each.label)) {
            const SIZE size = sizeOfLine(context, line);
            each.text = {std::max(each.text.cx, size.cx), each.text.cy + size.cy};
        }
    }

    SIZE image;
    KZImageList_GetIconSize(images_, &image.cx, &image.cy);
    // Asking for tab 0 is enough: whether labels read across depends on the control's style and
    // position, not on the tab.
    const bool isAcross = readingOf(0) == Reading::across;
    int32_t longest = 0;
    height_ = 0;
    for (Tab& each : tabs_) {
        SIZE picture;
        if (BITMAP bitmap{}; !has(TCSX_NOPICTURE) && each.bitmap) {
            GetObjectA(each.bitmap, sizeof bitmap, &bitmap);
            picture = {bitmap.width, bitmap.height};
        } else if (!has(TCSX_NOPICTURE) && each.image >= 0 && images_) {
            picture = image;
        }
        // Sizes are kept along and across the direction of reading. For upright labels a picture
        // 16 wide and 32 high becomes 32 by 16, so that contentLength() can add it to the text.
        each.picture = isAcross ? picture : SIZE{picture.cy, picture.cx};
        const int32_t along = each.contentLength() + 2 * padding_.cx,
                      across = std::max(each.text.cy, each.picture.cy) + 2 * padding_.cy;
        // With a text of 40 by 13, a picture of 16 by 16 and padding of 6 and 3, along is 16 + 2 +
        // 40 + 12 = 70 and across is 16 + 6 = 22. The tab takes 70 of the line and is 22 high;
        // perpendicular labels swap the two.
        each.length = has(TCSX_PERPENDICULAR) ? across : along;
        if (!each.isVisible) continue;
        longest = std::max(longest, each.length);
        height_ = std::max(height_, has(TCSX_PERPENDICULAR) ? along : across);
    }
    if (has(TCS_FIXEDWIDTH))
        for (Tab& each : tabs_) each.length = longest;
}

void TabControl::breakIntoRows(const std::vector<Tab*>& visible, int32_t room) {
    rows_ = 1;
    int32_t filled = 0;
    if (!has(TCS_MULTILINE)) {
        for (const Tab* each : visible) filled += each->length;
        hasArrows_ = filled > room;
        return;
    }
    for (Tab* each : visible) {
        if (filled + each->length > room) {
            ++rows_;
            filled = 0;
        }
        each->row = rows_ - 1;
        filled += each->length;
    }
    if (has(TCS_RAGGEDRIGHT)) return;
    // The pass above serves to count the rows; the tabs are then shared out evenly. Seven tabs in
    // three rows make (7 + 2) / 3 = 3 in each, so 3, 3 and 1. Such a row may be longer than the
    // room. Without visible tabs inEach is 0, but the loop that divides by it doesn't run.
    const size_t rows = static_cast<size_t>(rows_), inEach = (visible.size() + rows - 1) / rows;
    for (size_t i = 0; i < visible.size(); ++i) visible[i]->row = static_cast<int32_t>(i / inEach);
}

void TabControl::fillRows(const std::vector<Tab*>& visible, int32_t room) const {
    if (has(TCS_FIXEDWIDTH)) {
        // The number of tabs in the first row sets the length for all rows, so they stay in
        // columns. Three tabs in a room of 296 get 98 each, and 2 pixels stay free.
        const auto next = std::ranges::find_if(visible, [](const Tab* each) { return each->row != 0; });
        if (const auto inFirst = static_cast<int32_t>(next - visible.begin()))
            for (Tab* each : visible) each->length = room / inFirst;
        return;
    }
    for (auto from = visible.begin(); from != visible.end();) {
        const auto end = std::find_if(from, visible.end(), [&](const Tab* each) { return each->row != (*from)->row; });
        // Lengths of 60, 80 and 90 in a room of 296 leave 66, so each tab grows by 22. What the
        // division drops goes to the last tab, so the row ends exactly at the room's end. In a row
        // that is too long, left is negative and the tabs shrink.
        int32_t left = room;
        for (auto each = from; each != end; ++each) left -= (*each)->length;
        const int32_t more = left / static_cast<int32_t>(end - from);
        for (auto each = from; each != end; ++each) (*each)->length += more;
        (*(end - 1))->length += left - more * static_cast<int32_t>(end - from);
        from = end;
    }
}

void TabControl::placeArrows(int32_t room) {
    const SIZE arrow{GetSystemMetrics(SM_CXVSCROLL), GetSystemMetrics(SM_CYVSCROLL)};
    const int32_t end = room + 2 * frame, along = isUpright() ? arrow.cy : arrow.cx,
                  across = isUpright() ? arrow.cx : arrow.cy;
    // In a window 300 wide with arrows of 17, next takes 283 to 300 and previous 266 to 283.
    nextArrow_ = placeOn(firstSide(), end - along, end, 0, across);
    previousArrow_ = placeOn(firstSide(), end - 2 * along, end - along, 0, across);
}

void TabControl::scrollToSelected(int32_t room) {
    first_ = std::min(first_, selected_);
    if (!tab(selected_).isVisible) return;
    const int32_t arrow = GetSystemMetrics(isUpright() ? SM_CYVSCROLL : SM_CXVSCROLL);
    // How far the selected tab reaches below the arrows. With a room of 296 and arrows of 17 the
    // limit is 266, so this starts at 2 - 266 = -264. Three tabs of 100 make it 36; leaving out
    // the first gives -64, and the selected tab is clear. A selected tab that is too long by
    // itself becomes the first one.
    int32_t tooLong = frame - (room + 2 * frame - 2 * arrow);
    for (int32_t i = first_; i <= selected_; ++i)
        if (tab(i).isVisible) tooLong += tab(i).length;
    for (; tooLong > 0 && first_ < selected_; ++first_)
        if (tab(first_).isVisible) tooLong -= tab(first_).length;
}

void TabControl::placeTabs() {
    int32_t from = frame, row = -1;
    for (int32_t i = first_; i < count(); ++i) {
        Tab& each = tab(i);
        if (!each.isVisible) continue;
        if (each.row != row) from = frame;
        row = each.row;
        // The place of its row, from the outside.
        int32_t slot = selectedRow_ + rows_ - row - 1;
        // On one side, with three rows and row 1 selected: row 1 gets slot 2, next to the display
        // area, row 2 gets slot 1, and row 0 gets 3 - 3 = 0, the outermost.
        if (hasTwoSides() && !isOnSecondSide(i))
            slot = row + rows_ - selectedRow_ - 1;
        else if (!hasTwoSides() && row < selectedRow_)
            slot -= rows_;
        const int32_t outer = frame + slot * height_;
        each.place = placeOn(sideOf(i), from, from + each.length, outer, outer + height_);
        from += each.length;
    }
}

// From and to run along the line of tabs; outer and inner are distances from the window's edge on
// that side. At the bottom of a window 200 high, 2 and 22 become 178 to 198.
RECT TabControl::placeOn(Side side, int32_t from, int32_t to, int32_t outer, int32_t inner) const {
    switch (side) {
    case Side::left: return {outer, from, inner, to};
    case Side::top: return {from, outer, to, inner};
    case Side::right: return {client_.right - inner, from, client_.right - outer, to};
    case Side::bottom: break;
    }
    return {from, client_.bottom - inner, to, client_.bottom - outer};
}

Side TabControl::firstSide() const {
    switch (position_) {
    case Position::left:
    case Position::left_and_right: return Side::left;
    case Position::right: return Side::right;
    case Position::bottom: return Side::bottom;
    case Position::top:
    case Position::top_and_bottom: break;
    }
    return Side::top;
}

Side TabControl::sideOf(int32_t index) const {
    if (!isOnSecondSide(index)) return firstSide();
    return isUpright() ? Side::right : Side::bottom;
}

// Labels run along the line of tabs, or across it.
Reading TabControl::readingOf(int32_t index) const {
    // Across holds for a level line with labels along it and for an upright line with labels
    // across it. Otherwise labels read up, except on the right side, where they read down.
    if (isUpright() == has(TCSX_PERPENDICULAR)) return Reading::across;
    return isUpright() && sideOf(index) == Side::right ? Reading::down : Reading::up;
}

void TabControl::invalidate(bool withOtherSides) const {
    const bool isBeside = isUpright();
    const bool left = firstSide() == Side::left, right = firstSide() == Side::right || (hasTwoSides() && isBeside);
    const bool top = firstSide() == Side::top, bottom = firstSide() == Side::bottom || (hasTwoSides() && !isBeside);
    const auto invalidateBand = [&](bool hasTabs, const RECT& band) {
        if (hasTabs || withOtherSides) InvalidateRect(window_, &band, 0);
    };
    const int32_t width = client_.right, height = client_.bottom;
    invalidateBand(left, {0, 0, margins_.left, height});
    invalidateBand(top, {0, 0, width, margins_.top});
    invalidateBand(right, {width - margins_.right, 0, width, height});
    invalidateBand(bottom, {0, height - margins_.bottom, width, height});
}

void TabControl::invalidateSelected() const {
    if (!isTab(selected_)) return;
    // The selected tab is painted up to 2 pixels beyond its place, and that rim has to go with it.
    const RECT place = tab(selected_).place.grownBy(frame, frame);
    InvalidateRect(window_, &place, 0);
}

// ---- what is where --------------------------------------------------------------------------------------------------

TabControl::Content TabControl::contentOf(int32_t index) const {
    const Tab& content = tab(index);
    const RECT place = content.place;
    const Reading reading = readingOf(index);
    const bool isAcross = reading == Reading::across;
    const int32_t room = isAcross ? place.width() : place.height(), depth = isAcross ? place.height() : place.width();
    const int32_t length = content.contentLength();
    // The forced left wins over the aligned end. With a room of 100, a content of 58 and padding
    // of 6, the content starts at 6, 36 or 21.
    const int32_t from = has(TCS_FORCELABELLEFT) ? padding_.cx
                         : has(TCSX_ALIGNEND)    ? room - padding_.cx - length
                                                 : (room - length) / 2;
    // Both stand in the middle across the direction of reading.
    const auto boxAt = [&](int32_t start, SIZE size, int32_t top) -> RECT {
        // Start counts in the direction of reading, so from the bottom for up and from the top for
        // down. Top counts from the side where the letters have their tops: left for up, right for
        // down.
        switch (reading) {
        case Reading::across:
            return {place.left + start, place.top + top, place.left + start + size.cx, place.top + top + size.cy};
        case Reading::up:
            return {place.left + top, place.bottom - start - size.cx, place.left + top + size.cy, place.bottom - start};
        case Reading::down: break;
        }
        return {place.right - top - size.cy, place.top + start, place.right - top, place.top + start + size.cx};
    };
    const bool isPictureLast = has(TCSX_PICTUREAFTER);
    const int32_t last = from + length, pictureTop = (depth - content.picture.cy) / 2;
    // Content of 58 from 21 ends at 79: a picture of 16 stands at 21 and a text of 40 at 39, which
    // leaves the gap of 2. For down the spare pixel of an odd depth changes sides, so that the
    // picture stands in the same column as for up.
    return {boxAt(isPictureLast ? last - content.picture.cx : from, content.picture,
                  reading == Reading::down ? depth - content.picture.cy - pictureTop : pictureTop),
            boxAt(isPictureLast ? from : last - content.text.cx, content.text, (depth - content.text.cy) / 2)};
}

int32_t TabControl::hitTab(POINT point) const {
    const auto isHit = [&](int32_t index) { return tab(index).isVisible && tab(index).place.contains(point); };
    // The selected tab comes first, as it is painted over the others. Tabs before first_ get no
    // new place from placeTabs(), so theirs may be outdated and they aren't asked. A tab that runs
    // below an arrow is still hit here.
    if (isTab(selected_) && selected_ >= first_ && isHit(selected_)) return selected_;
    for (int32_t i = first_; i < count(); ++i)
        if (isHit(i)) return i;
    return -1;
}

uint32_t TabControl::hitArrow(POINT point) const {
    if (!hasArrows_) return 0;
    return nextArrow_.contains(point) ? TCHT_ONNEXTARROW : previousArrow_.contains(point) ? TCHT_ONPREVARROW : 0;
}

uint32_t TabControl::partAt(int32_t index, POINT point) const {
    const Content content = contentOf(index);
    // Takes for granted that the point is on the tab: padding and gap count as the item, and there
    // is no answer for outside.
    return content.picture.contains(point) ? TCHT_ONITEMICON
           : content.label.contains(point) ? TCHT_ONITEMLABEL
                                           : TCHT_ONITEM;
}

}   // namespace tabs
