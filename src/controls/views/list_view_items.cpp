// Items and columns of a list view: adding, changing, sorting, finding.

#include <algorithm>
#include <ranges>
#include <utility>

#include "controls/views/list_view_control.h"
#include "platform/text.h"
#include "toolkit/input.h"

namespace list_views {

namespace {

// The horizontal and the vertical gap are added, not taken as a straight line: from (0,0) to (3,4)
// it is 7. That is enough to rank places, which is all that nextItem and findItem use it for.
int32_t distance(POINT a, POINT b) {
    return std::abs(a.x - b.x) + std::abs(a.y - b.y);
}
POINT cornerOf(const RECT& place) {
    return {place.left, place.top};
}

}   // namespace

// The capacity counts the closing zero as well, so with 5 at most 4 bytes of text go in. A missing
// room or a capacity of 0 or less writes nothing, not even the zero.
int32_t copyText(char* room, int32_t capacity, const char* text) {
    if (!room || capacity <= 0) return 0;
    const size_t length = std::strlen(text), most = static_cast<size_t>(capacity) - 1;
    const auto copied =
        length <= most ? static_cast<uint32_t>(length) : platform::wholeCharacters(text, static_cast<uint32_t>(most));
    // Room and text may overlap: textOf can hand back a pointer that the parent chose. memmove
    // bears that, memcpy does not.
    std::memmove(room, text, copied);
    room[copied] = '\0';
    return static_cast<int32_t>(copied);
}

// ---- texts ----------------------------------------------------------------------------------------------------------

const char* ListView::textOf(int32_t index, int32_t subItem) const {
    const Item& own = item(index);
    // For subItem 0 this wraps around to a huge number. It does no harm, since the conditions
    // below look at the cell only when subItem is not 0.
    const auto cell = static_cast<size_t>(subItem) - 1;
    // A cell the item does not have counts like one whose text the parent keeps, so both go on to
    // the question below.
    if (subItem == 0 ? !own.text.isAsked() : cell < own.cells.size() && !own.cells[cell].text.isAsked())
        return (subItem == 0 ? own.text : own.cells[cell].text).text();

    constexpr size_t least = 260, most = size_t{1} << 24;
    // Two rooms take turns, so a text returned here outlasts one more question but not two.
    // Whoever needs it longer has to copy it, as bringBack does.
    std::string& room = asked_[askedLast_ ^= 1];
    // The room grows eightfold until the text fits: 260, 2080, 16640 and so on. It never shrinks
    // again, so later questions begin with the size that was reached.
    for (size_t size = std::max(room.size(), least);; size *= 8) {
        room.resize(size);
        // A parent that leaves the room untouched thus gives an empty text, not the one that stood
        // there before.
        room.front() = room.back() = '\0';
        NMLVDISPINFO asked{{}, recordOf(index)};
        asked.item.subItem = subItem;
        asked.item.text = room.data();
        asked.item.textCapacity = static_cast<int32_t>(size);
        // A count, not a flag, since the parent may cause another question while it answers this
        // one. While it is above 0, tellSeen does nothing and deleteItem leaves the item in the
        // list.
        ++asking_;
        notify(asked.header, LVN_GETDISPINFOA);
        --asking_;
        const char* text = asked.item.text;
        if (!text || text == LPSTR_TEXTCALLBACK) return "";
        // The parent answered with a pointer of its own. It is passed on as it is, without a copy,
        // and lives only as long as the parent keeps it.
        if (text != room.data()) return text;
        // The last byte is closed again, so that strlen stays within the room whatever was
        // written. In a room of 260 a text of 255 bytes is accepted; one of 256 leads to a second
        // round with 2080.
        room.back() = '\0';
        // One that fills the room was cut, perhaps before a long character.
        if (size >= most || std::strlen(text) + 4 < size) return text;
    }
}

// The record only borrows the text: it points into the item's own copy, or carries the mark that
// the parent has it. It must not be kept beyond a change of the item.
LVITEMA ListView::recordOf(int32_t index) const {
    const Item& own = item(index);
    return {.mask = LVIF_TEXT,
            .item = index,
            .subItem = 0,
            .state = own.state,
            .stateMask = 0,
            .text = own.text.isAsked() ? LPSTR_TEXTCALLBACK : const_cast<char*>(own.text.text()),
            .textCapacity = 0,
            .image = own.image,
            .value = own.value};
}

int32_t ListView::imageOf(int32_t index, int32_t subItem) const {
    const Item& own = item(index);
    // Unless the style gives further columns their own images, each column answers with the image
    // of the item. With the style, a missing cell gives -1, just as a new Cell would.
    if (subItem == 0 || !has(LVS_EX_SUBITEMIMAGES)) return own.image;
    const auto cell = static_cast<size_t>(subItem) - 1;
    return cell < own.cells.size() ? own.cells[cell].image : -1;
}

bool ListView::setText(int32_t index, int32_t subItem, const char* text) {
    if (!isItem(index) || !isSubItem(subItem)) return false;
    Item& own = item(index);
    (subItem == 0 ? own.text : own.cell(subItem).text).set(text);
    // A changed text may break the sort order, so the list no longer claims one. placeItem then
    // refuses, and a full sort is needed.
    order_ = 0;
    if (subItem == 0)
        remeasure(index);
    else
        repaint(index);
    return true;
}

// ---- items ----------------------------------------------------------------------------------------------------------

void ListView::countState(uint32_t state, int32_t by) {
    // An item with both bits counts once among the marked. Calls come in pairs, -1 with the old
    // state and 1 with the new one, so any change of the state bits has to pass through here.
    if (state & LVIS_SELECTED) selectedCount_ += by;
    if (state & (LVIS_SELECTED | LVIS_FOCUSED)) markedCount_ += by;
}

void ListView::storeState(int32_t index, uint32_t state) {
    Item& own = item(index);
    // Taken before the counts move, to be compared with afterwards. Going from one selected item
    // to two or to none repaints the focused item; going from two to three does not.
    const bool wasOnlyOne = selectedCount_ == 1;
    countState(own.state, -1);
    countState(state, 1);
    own.state = state;
    if (state & LVIS_FOCUSED) isItemTaken_ = false;
    repaint(index);
    if (wasOnlyOne != (selectedCount_ == 1)) repaint(focus_);   // its line comes or goes
}

void ListView::tellSeen(const platform::TellSeen& tell) {
    if (asking_) return;
    layOut();
    const auto [first, end] = itemsWithin(client_);
    for (int32_t index = first; index < end; ++index) {
        // itemRectangle reads from `left` which part is wanted, and then overwrites the whole
        // rectangle.
        RECT place{LVIR_BOUNDS};
        itemRectangle(index, place);
        // Among icons itemsWithin names all items, so each one is cut to the client area here, and
        // those out of sight are left out.
        place = place.within(client_);
        if (!place.isEmpty()) tell(place, textOf(index, 0));
    }
}

bool ListView::hasItem(std::string_view label) const {
    return std::ranges::any_of(std::views::iota(0, count()), [&](int32_t index) { return textOf(index, 0) == label; });
}

void ListView::keepRows(int32_t index, int32_t by) {   // under the pointer, while one above them comes or goes
    // With rows of 20 and an origin of 100, a new row 3 begins at 60 and moves the origin to 120,
    // so the rows in sight stay. Row 5 begins at 100, is not above the view, and changes nothing.
    if (isReport() && index * rowHeight_ < origin_.y) origin_.y += by * rowHeight_;
}

intptr_t ListView::insertItem(const LVITEMA& given) {
    const int32_t index = given.item;
    // An index equal to the count is allowed and appends.
    if (index < 0 || index > count()) return -1;
    keepSeen(window_);
    // The item is put in empty and filled by setItem further down, so all that holds an index must
    // be shifted before that. The items are held by pointers, so the others keep their addresses.
    items_.insert(items_.begin() + index, std::make_unique<Item>());
    ++generation_;
    // Whatever stood at the index or behind it moves one on. A -1, which means none, is below
    // every valid index and stays.
    for (int32_t* each : {&focus_, &anchor_, &hot_, &edited_, &toEdit_, &refill_.seen})
        if (*each >= index) ++*each;
    const uint32_t state = given.mask & LVIF_STATE ? given.state : 0;
    if (has(LVS_EX_CHECKBOXES) && !(state & LVIS_STATEIMAGEMASK)) item(index).state = empty_box;
    if (arePlaced_)   // icons after it make room
        for (int32_t each = index + 1; each < count(); ++each) item(each).place = {unplaced, unplaced};
    if (index == 0) arePlaced_ = false;
    widestIsOld_ = true;
    keepRows(index, 1);
    layoutChanged();

    // setItem resets order_ for a text or a value, yet one new item does not undo the order of the
    // others. So the order is put back and the item counted, which lets placeItem move just this
    // one. If the items changed meanwhile, neither is done.
    const uint32_t order = order_, generation = generation_;
    setItem(given, true);
    if (generation_ == generation) {
        order_ = order;
        ++newItems_;
    }
    notifyItem(LVN_INSERTITEM, index);
    return index;
}

bool ListView::setItem(const LVITEMA& given, bool isNew) {
    if (!isItem(given.item) || !isSubItem(given.subItem)) return false;
    Item& own = item(given.item);
    const uint32_t before = own.state, generation = generation_;
    // Asked before the new key is stored below; afterwards the two would always be equal.
    const bool comes = isNew || (given.mask & LVIF_PARAM && own.key != given.key);
    if (given.mask & LVIF_IMAGE) {
        (given.subItem && has(LVS_EX_SUBITEMIMAGES) ? own.cell(given.subItem).image : own.image) = given.image;
        repaint(given.item);
    }
    if (given.mask & LVIF_PARAM) {
        own.value = given.value;
        own.key = given.key;
        order_ = 0;
    }
    if (given.mask & LVIF_TEXT) setText(given.item, given.subItem, given.text);
    if (given.mask & LVIF_STATE) {
        // Bits of the mask are cleared, then all given bits are set, also those outside the mask.
        // Selected (2) with mask 3 and given 1 becomes focused only (1).
        const uint32_t state = (own.state & ~given.stateMask) | given.state;
        if ((own.state ^ state) & (LVIS_SELECTED | LVIS_FOCUSED)) refill_.forget();   // the script selects
        storeState(given.item, state);
        // storeState writes the bit but does not touch focus_, so setState is called when another
        // index still holds the focus.
        if (own.state & LVIS_FOCUSED && focus_ != given.item) setState(given.item, LVIS_FOCUSED, LVIS_FOCUSED);
    }
    // This comes last because the item is looked up by its text and key, which must be stored by
    // then. The second argument holds the state bits that this call changed.
    if (comes && generation_ == generation && refill_.isOn()) bringBack(given.item, before ^ own.state);
    return true;
}

bool ListView::getItem(LVITEMA& asked) {
    if (!isItem(asked.item) || !isSubItem(asked.subItem)) return false;
    const Item& own = item(asked.item);
    if (asked.mask & LVIF_IMAGE) asked.image = imageOf(asked.item, asked.subItem);
    if (asked.mask & LVIF_PARAM) asked.value = own.value;
    if (asked.mask & LVIF_STATE) asked.state = own.state & asked.stateMask;
    // Nothing reads `own` after this, since textOf may call the parent, and the parent may change
    // the items.
    if (asked.mask & LVIF_TEXT) copyText(asked.text, asked.textCapacity, textOf(asked.item, asked.subItem));
    return true;
}

bool ListView::deleteItem(int32_t index) {
    // The parent is told while the item still stands in the list, and may try to delete it again
    // from there. isLeaving turns that second call away.
    if (!isItem(index) || item(index).isLeaving) return false;
    keepSeen(window_);
    // The item is followed by its address, which stays the same when the list is sorted or others
    // come and go. Its index may not.
    const Item* const leaving = &item(index);
    item(index).isLeaving = true;
    const auto tell = [&](const auto& notification) {
        const uint32_t generation = generation_;
        notification();
        if (generation_ == generation) return;   // nobody else deletes it, but it may stand elsewhere now
        index = static_cast<int32_t>(std::ranges::find(items_, leaving, &std::unique_ptr<Item>::get) - items_.begin());
    };
    // An edited item that may come back keeps its edit window. The posted message is handled only
    // later, when the queue gets to it, so there is time for the item to return.
    const bool maybeComesBack = index == edited_ && platform::isUnprompted();
    if (maybeComesBack)
        PostMessageA(window_, LVM_COMEBACK, 0, 0);
    else if (index == edited_)
        tell([&] { endEdit(true); });
    tell([&] { notifyItem(LVN_DELETEITEM, index, leaving->value); });

    const bool wasSelected = selectedCount_;
    countState(leaving->state, -1);
    if (leaving->state & LVIS_FOCUSED || !platform::isUnprompted()) isItemTaken_ = platform::isUnprompted();
    if (wasSelected && !selectedCount_ && !mayDrag_) platform::endDragFrom(window_);   // else it may come again
    // Only an item at least as wide as the widest makes the width unknown. With a widest of 120,
    // one of 80 can go without measuring all the others again.
    widestIsOld_ |= leaving->label.cx >= widest_;
    if (asking_) return true;   // the window ends while a text of it is wanted: the items go with the record
    if (clicked_.item == leaving) clicked_.item = nullptr;
    items_.erase(items_.begin() + index);
    ++generation_;
    const HWND lost = edited_ == index && !maybeComesBack ? std::exchange(edit_, 0) : 0;
    // focus_ is missing here on purpose of the lines below: it keeps its index, so the next item
    // takes over. Of five items with the focus on 4, deleting 4 leaves it on 3; an empty list
    // gives -1.
    for (int32_t* each : {&anchor_, &hot_, &edited_, &toEdit_, &refill_.seen})
        if (*each == index) *each = -1;
    for (int32_t* each : {&focus_, &anchor_, &hot_, &edited_, &toEdit_, &refill_.seen})
        if (*each > index) --*each;
    focus_ = std::min(focus_, count() - 1);
    keepRows(index, -1);
    layoutChanged();
    // DestroyWindow sends messages before it returns, and they may lead back into this control. By
    // now the items and all indexes agree again.
    if (lost) DestroyWindow(lost);
    return true;
}

void ListView::deleteAll() {
    // The parent may delete more items while it is told, so the index is cut to the count each
    // time. If 4 is deleted and only two items are left, the next one is min(4, 2) - 1 = 1.
    for (int32_t index = count() - 1; index >= 0; index = std::min(index, count()) - 1) deleteItem(index);
    notifyItem(LVN_DELETEALLITEMS, -1);
    origin_ = {};
    content_ = {};
    layoutChanged();
}

void ListView::missItems() {
    refill_.miss([&](const platform::Refill::Note& note) {
        // The first row that is wholly in sight: with rows of 20 and an origin of 50 it is 69 / 20
        // = 3. Without scrolling both numbers are 0, so no item gets a line.
        const int32_t top = isReport() ? (origin_.y + rowHeight_ - 1) / rowHeight_ : 0,
                      end = top ? top + client_.height() / rowHeight_ : 0;
        const uint32_t chosen = LVIS_SELECTED | LVIS_FOCUSED | (has(LVS_EX_CHECKBOXES) ? checked_box : 0);
        for (int32_t index = 0; index < count(); ++index) {
            platform::Refill::Item missed{.state = item(index).state & chosen, .key = item(index).key};
            if (index >= top && index < end) missed.line = index - top;
            // The addresses of these members are noted, not their values.
            for (int32_t* place : {&focus_, &anchor_, &edited_, &toEdit_})
                if (*place == index) missed.places.push_back(place);
            note(textOf(index, 0), std::move(missed));
        }
    });
}

void ListView::bringBack(int32_t index, uint32_t given) {
    if (const auto missed = refill_.take(textOf(index, 0), index, item(index).key)) {
        // The check mark returns only if the item had one and the caller has not just changed the
        // box. Selection and focus are added to what the item has now, never taken from it.
        uint32_t mask = LVIS_SELECTED | LVIS_FOCUSED;
        if (missed->state & checked_box && !(given & LVIS_STATEIMAGEMASK)) mask |= LVIS_STATEIMAGEMASK;
        const uint32_t state = missed->state & mask;
        // Copied, because the loop asks for more texts and textOf would soon reuse the room this
        // one lies in.
        const std::string name = textOf(index, 0);
        // A namesake gives it back.
        for (int32_t each = missed->taker < 0 ? count() : 0; each < count(); ++each)
            if (item(each).state & state && textOf(each, 0) == name)
                storeState(each, (item(each).state & ~mask) | (empty_box & mask));
        storeState(index, (item(index).state & ~(mask & LVIS_STATEIMAGEMASK)) | state);
    }
    scrollBack();
}

void ListView::scrollBack() {
    if (refill_.isOn() && refill_.seen >= 0 && isReport())
        origin_.y = std::max(0, refill_.seen - refill_.line) * rowHeight_;
}

// ---- columns --------------------------------------------------------------------------------------------------------

intptr_t ListView::insertColumn(int32_t index, const LVCOLUMNA& given) {
    // A column can stand at 0 only while there is none, since the first one shows the item's own
    // text and the others show cells.
    if (index < 0 || index > columnCount() || (index == 0 && columnCount())) return -1;
    columns_.insert(columns_.begin() + index, Column());
    column(index).subItem = index;
    // shown_ holds column indexes in the order in which they are seen. Inserting column 1 into {2,
    // 0, 1} first renumbers to {3, 0, 2} and then gives {3, 1, 0, 2}.
    for (int32_t& each : shown_)
        if (each >= index) ++each;
    shown_.insert(shown_.begin() + index, index);
    // Column n has cell n - 1. Items with fewer cells need nothing, for a missing cell behaves
    // like a new one.
    if (index)
        for (auto& each : items_)
            if (each->cells.size() >= static_cast<size_t>(index))
                each->cells.insert(each->cells.begin() + index - 1, Cell());
    order_ = 0;
    setColumn(index, given);
    headerIsOld_ = true;
    layoutChanged();
    return index;
}

bool ListView::setColumn(int32_t index, const LVCOLUMNA& given) {
    if (!isColumn(index)) return false;
    Column& own = column(index);
    own.mask |= given.mask;
    if (given.mask & LVCF_FMT) own.format = given.format;
    if (given.mask & LVCF_WIDTH) own.width = std::max(0, given.width);
    // A heading never asks the parent for its text; the callback mark becomes an empty title.
    if (given.mask & LVCF_TEXT) own.title.set(given.text == LPSTR_TEXTCALLBACK ? nullptr : given.text);
    if (given.mask & LVCF_SUBITEM) own.subItem = given.subItem;
    if (given.mask & (LVCF_FMT | LVCF_WIDTH | LVCF_TEXT)) {
        headerIsOld_ = true;
        if (isReport()) layoutChanged();
    }
    return true;
}

bool ListView::getColumn(int32_t index, LVCOLUMNA& asked) const {
    if (!isColumn(index)) return false;
    const Column& own = column(index);
    if (asked.mask & LVCF_FMT) asked.format = own.format;
    if (asked.mask & LVCF_WIDTH) asked.width = own.width;
    if (asked.mask & LVCF_TEXT) copyText(asked.text, asked.textCapacity, own.title.text());
    if (asked.mask & LVCF_SUBITEM) asked.subItem = own.subItem;
    return true;
}

// The labels stay, also when the first column goes.
bool ListView::deleteColumn(int32_t index) {
    if (!isColumn(index)) return false;
    columns_.erase(columns_.begin() + index);
    std::erase(shown_, index);
    for (int32_t& each : shown_)
        if (each > index) --each;
    // Column 0 has no cell, so deleting it drops the cell of column 1, which is the first column
    // from now on. Indexes 0 and 1 both give cell 0, and 3 gives cell 2.
    const int32_t cell = std::max(index, 1) - 1;
    for (auto& each : items_)
        if (each->cells.size() > static_cast<size_t>(cell)) each->cells.erase(each->cells.begin() + cell);
    order_ = 0;
    headerIsOld_ = true;
    layoutChanged();
    return true;
}

// Both numbers are places in the order seen, not column indexes: from 0 to 2 turns {0, 1, 2} into
// {1, 2, 0}. Columns and cells stay where they are.
void ListView::moveColumn(int32_t from, int32_t to) {
    if (!isColumn(from) || !isColumn(to) || from == to) return;
    const int32_t moved = shown_[static_cast<size_t>(from)];
    shown_.erase(shown_.begin() + from);
    shown_.insert(shown_.begin() + to, moved);
    headerIsOld_ = true;
    layoutChanged();
}

// ---- order ----------------------------------------------------------------------------------------------------------

// The comparison may be a script. When it changes the items, they stay as it left them.
void ListView::sort(SortRecord& by) {
    if (!by.compare) return;
    keepSeen(window_);
    if (count() < 2) {   // an icon stays where it is
        order_ = by.order;
        newItems_ = 0;
        return;
    }
    struct Sorted {
        intptr_t value;
        int32_t index;
    };
    // Values and indexes are sorted apart from the items, so the list is whole whenever the script
    // looks at it during a comparison.
    std::vector<Sorted> all;
    all.reserve(items_.size());
    for (int32_t index = 0; index < count(); ++index) all.push_back({item(index).value, index});
    const uint32_t generation = generation_;
    views::mergeSort(all, [&](const Sorted& a, const Sorted& b) {
        by.first = a.index;
        by.second = b.index;
        // Once the items have changed, the script is not called again; each further comparison is
        // simply false and the sorting runs out.
        return generation_ == generation && by.compare(a.value, b.value, by.sortValue) < 0;
    });
    if (generation_ != generation) return;

    std::deque<std::unique_ptr<Item>> sorted;
    // Old index to new index. If the order becomes 2, 0, 1, the places are {1, 2, 0}, and a focus
    // on 2 moves to 0.
    std::vector<int32_t> places(items_.size());
    for (const Sorted& each : all) {
        places[static_cast<size_t>(each.index)] = static_cast<int32_t>(sorted.size());
        sorted.push_back(std::move(items_[static_cast<size_t>(each.index)]));
    }
    items_.swap(sorted);
    for (int32_t* each : {&focus_, &anchor_, &edited_, &toEdit_, &refill_.seen})
        if (*each >= 0) *each = places[static_cast<size_t>(*each)];
    hot_ = -1;
    ++generation_;
    order_ = by.order;
    newItems_ = 0;
    if (!hasRows()) {
        // These are ranks for the moment, not real places. They rise in both directions, so
        // arrange finds the sorted order whether it goes by rows or by columns, and then gives out
        // proper cells.
        for (int32_t index = 0; index < count(); ++index) item(index).place = {index, index};
        arePlaced_ = true;
        arrangeBy(LVA_DEFAULT);
    }
    scrollBack();
    layoutChanged();
}

// One item that came to others which are in this order already goes to its place, behind all that are equal.
bool ListView::placeItem(int32_t index, SortRecord& by) {
    // False means that nothing was done. True means that the item has its place, or that the
    // comparison changed the items and they are left alone.
    if (!isItem(index) || !by.compare || !by.order || order_ != by.order || newItems_ != 1 || !hasRows()) return false;
    const uint32_t generation = generation_;
    const intptr_t value = item(index).value;
    int32_t low = 0, high = count() - 1;   // among the others
    while (low < high) {
        // The search runs over the list without the item itself, so positions from its index on
        // are one further in the real list. With the new item at 1, middle 2 means item 3.
        const int32_t middle = (low + high) / 2;
        by.first = index;
        by.second = middle + (middle >= index);
        const bool isBefore = by.compare(value, item(by.second).value, by.sortValue) < 0;
        if (generation_ != generation) return true;
        if (isBefore)
            high = middle;
        else
            low = middle + 1;
    }
    newItems_ = 0;
    if (low == index) return true;
    // Items between the old and the new place move by one to close the gap. From 4 to 1, an index
    // of 4 becomes 1, 1 becomes 2, 3 becomes 4, and 0 stays.
    const auto follow = [&](int32_t& each) {
        if (each == index)
            each = low;
        else if (each >= 0)
            each += (each < index && each >= low) - (each > index && each <= low);
    };
    auto moved = std::move(items_[static_cast<size_t>(index)]);
    items_.erase(items_.begin() + index);
    items_.insert(items_.begin() + low, std::move(moved));
    for (int32_t* each : {&focus_, &anchor_, &hot_, &edited_, &toEdit_, &refill_.seen}) follow(*each);
    ++generation_;
    // The move counts as one row that goes and one that comes, so the rows in sight keep their
    // position.
    keepRows(index, -1);
    keepRows(low, 1);
    scrollBack();
    layoutChanged();
    return true;
}

// ---- finding --------------------------------------------------------------------------------------------------------

int32_t ListView::nextItem(int32_t start, uint32_t flags) {
    if (start < -1 || start >= count()) return -1;
    const uint32_t states = flags & (LVNI_FOCUSED | LVNI_SELECTED | LVNI_CUT | LVNI_DROPHILITED),
                   direction = flags & (LVNI_ABOVE | LVNI_BELOW | LVNI_TOLEFT | LVNI_TORIGHT);
    // Without any state asked for, every item suits.
    const auto suits = [&](int32_t index) { return (item(index).state & states) == states; };
    const auto firstFrom = [&](int32_t index) {
        while (index < count() && !suits(index)) ++index;
        return index < count() ? index : -1;
    };
    if (states & LVNI_SELECTED && selectedCount_ == 0) return -1;
    if (direction == 0) return firstFrom(start + 1);
    if (hasRows() && direction == LVNI_BELOW) return firstFrom(start + 1);
    if (hasRows() && direction == LVNI_ABOVE) {
        int32_t index = start - 1;
        while (index >= 0 && !suits(index)) --index;
        return std::max(index, -1);
    }
    // The second test finds more than one direction bit: 0x300 & 0x2FF is not 0, while a single
    // bit gives 0. In a table an item has no neighbours to its left or right.
    if ((isReport() && start >= 0) || (direction & (direction - 1))) return -1;

    layOut();
    const POINT from = start >= 0 ? cornerOf(placesOf(start).icon) : POINT{};
    int32_t nearest = -1, least = INT32_MAX;
    const auto look = [&](int32_t index) {
        if (index == start || !suits(index)) return;
        const POINT corner = cornerOf(placesOf(index).icon);
        const bool isThere = direction == LVNI_ABOVE    ? corner.y < from.y
                             : direction == LVNI_BELOW  ? corner.y > from.y
                             : direction == LVNI_TOLEFT ? corner.x < from.x
                                                        : corner.x > from.x;
        // Only a smaller distance replaces the nearest, so of several equally near the first one
        // looked at wins. The loops below begin behind the start, which prefers the items that
        // follow.
        if (isThere && distance(corner, from) < least) {
            nearest = index;
            least = distance(corner, from);
        }
    };
    if (isList() && start >= 0 && !states) {   // it stands in a column beside this one
        // With 10 rows, item 23 stands in column 2; to the left only items 10 to 19 are looked at.
        const int32_t rows = rowsOfList(), column = start / rows + (direction == LVNI_TOLEFT ? -1 : 1);
        for (int32_t index = std::max(0, column * rows); index < std::min(count(), (column + 1) * rows); ++index)
            look(index);
        return nearest;
    }
    for (int32_t index = start + 1; index < count(); ++index) look(index);
    for (int32_t index = 0; index < start; ++index) look(index);
    return nearest;
}

int32_t ListView::findItem(int32_t start, const LVFINDINFOA& wanted) {
    if (start < -1 || start >= count()) return -1;
    const std::string text = wanted.flags & LVFI_STRING && wanted.text ? wanted.text : "";
    int32_t nearest = -1, least = INT32_MAX;
    if (wanted.flags & LVFI_NEARESTXY) layOut();
    // A match by value or text ends the search at once. A position only notes the nearest so far
    // and answers false, so all items are compared and the result is returned at the end.
    const auto isWanted = [&](int32_t index) {
        if (wanted.flags & LVFI_PARAM && item(index).value == wanted.value) return true;
        if (wanted.flags & LVFI_STRING) {
            const char* label = textOf(index, 0);
            if (wanted.flags & LVFI_PARTIAL ? beginsWith(label, text) : isSameText(label, text)) return true;
        }
        if (wanted.flags & LVFI_NEARESTXY) {
            const POINT corner = cornerOf(placesOf(index).icon);
            const bool isThere = wanted.direction == VK_LEFT    ? corner.x < wanted.point.x
                                 : wanted.direction == VK_UP    ? corner.y < wanted.point.y
                                 : wanted.direction == VK_RIGHT ? corner.x > wanted.point.x
                                 : wanted.direction == VK_DOWN  ? corner.y > wanted.point.y
                                                                : false;
            if (isThere && distance(corner, wanted.point) < least) {
                nearest = index;
                least = distance(corner, wanted.point);
            }
        }
        return false;
    };
    const bool wraps = wanted.flags & LVFI_WRAP && start >= 0;
    // When it wraps, the second range ends with the start itself: from 2 among five items the
    // order is 3, 4, 0, 1, 2.
    for (const auto& [from, to] : {std::pair(start + 1, count()), std::pair(0, wraps ? start + 1 : 0)})
        for (int32_t index = from; index < to; ++index) {
            if (isWanted(index)) return index;
        }
    return nearest;
}

}   // namespace list_views
