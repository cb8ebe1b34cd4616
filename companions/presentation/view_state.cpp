#include "view_state.h"

#include <algorithm>
#include <utility>

#include "control/kept_places.h"
#include "platform/within_memory.h"
#include "toolkit/window.h"

namespace presentation {

void View::follow(Rows* rows) {
    if (rows_) rowsChanged({RowsChange::resetting});
    if (rows_) rows_->forget(this);
    rows_ = rows;
    if (rows_) rows_->watch(this);
    rowsChanged({RowsChange::reset});
    if (rows_ && rows_->count()) row_ = 1;
}

void View::changed() {
    isLaidOut = false;
    repaint();
    for (const Letter& letter : letters)
        if (letter.window) InvalidateRect(letter.window, nullptr, 0);
    if (const Held list = chosenIn.lock()) list->view.repaint();
}

void View::repaint() {
    if (!window) return;
    ++repaints;
    InvalidateRect(window, nullptr, 0);
    if (!willFollow) willFollow = PostMessageA(window, rows_changed_message, platform::isUnprompted(), 0);
}

void View::select(Place place, bool selected) {
    if (place == no_place || (!selected && place >= selected_.size())) return;
    if (place >= selected_.size()) selected_.resize(place + size_t{1});
    if (selected_[place] == selected) return;
    selected_[place] = selected;
    selected ? ++selectedCount_ : --selectedCount_;
}

void View::selectOnly(Place place) {
    selectNone();
    select(place, true);
    selectedFrom = place;
}

bool View::isOnlySelected(Place place) const {
    return isSelected(place) &&
           (selectedCount_ == 1 || std::ranges::none_of(rows_->list(Buffer::main),
                                                        [&](Place each) { return each != place && isSelected(each); }));
}

void View::rowsChanged(const RowsChange& change) {
    ++changes;
    if (change.kind != RowsChange::item) wasUnprompted = platform::isUnprompted();
    if (change.kind == RowsChange::changing || change.kind == RowsChange::resetting)
        withinMemory(false, [&] { return keepSeen(presentation_), true; });
    else
        changed();
    followRow(change);
}

void View::reopen() {
    if (choice != Choice::gone || !platform::isUnprompted()) choice = Choice::open;
}

void View::loseRow(const RowsChange& change) {   // while it can still be read
    const Place place = rows_->placeOf(row_);
    if (window && place != no_place && (change.kind == RowsChange::resetting || platform::isUnprompted()))
        withinMemory(false, [&] { return keepPlace(presentation_, place), true; });
    typed.reset();
    const int32_t waits = waitsOf(presentation_);
    if (isSelected(selectedFrom)) selectedGoneWithin = std::min(selectedGoneWithin.value_or(waits), waits);
}

// Where the current row stands then, or the nearest one that stays: the next one, or else the last. And whether it is the same one.
std::pair<uint32_t, bool> View::after(const RowsChange& change) const {
    uint32_t row = row_;
    if (!row) return {};
    if (change.order) {
        const auto find = [&] { return rowAmong(*change.order, rows_->list(Buffer::main), row); };
        const uint32_t now = std::min(withinMemory(row, find), static_cast<uint32_t>(change.order->size()));
        return {now, now && (*change.order)[now - 1] == rows_->placeOf(row)};
    }
    const bool stays = row < change.row || row >= change.row + change.count;
    if (row >= change.row) row = std::max(row, change.row + change.count) - change.count + change.added;
    return {std::min(row, rows_->count() - change.count + change.added), stays};
}

void View::followRow(const RowsChange& change) {
    for (Letter& letter : letters) letter.row.follow(presentation_, change);
    clicked.follow(presentation_, change);
    switch (change.kind) {
    case RowsChange::item:
    case RowsChange::inserted:
    case RowsChange::removed:
    case RowsChange::reordered: return;
    case RowsChange::resetting: return loseRow(change);
    case RowsChange::changing: {
        const auto [now, stays] = after(change);
        if (!stays) loseRow(change);
        if (!stays && choice == Choice::open && change.order) {   // a search, whose results begin at their first one
            row_ = !change.order->empty();
            top = 0;
            return;
        }
        if (!row_ && change.added) reopen();
        // There has to be a current one.
        row_ = row_ ? now : change.added || (change.order && !change.order->empty());
        return;
    }
    case RowsChange::retrieved:
        if (!row_ || choice == Choice::open) row_ = std::min(1u, rows_->count());
        return;
    case RowsChange::reset:
        row_ = 0;
        reopen();
        top = 0;
        rowHeight = 0;
        ends.clear();
        told.place = no_place;
        if (kept) kept->idsBeginAnew();
        selectNone();
        selectedFrom = no_place;
        selectedGoneWithin.reset();
        heights.clear();
    }
}

// When the script has ended: one that deletes what is selected, row by row, would never be through.
bool View::selectCurrentInstead() {
    if (choice == Choice::gone) return false;   // until there is a current one
    const bool isGone = std::exchange(selectedGoneWithin, std::nullopt).has_value();
    if (!row_ || !isGone || !isOnlySelected(selectedFrom)) return false;
    const auto isThere = [&] {   // or a filter keeps others back
        return rows_->rowOf(selectedFrom) ||
               std::ranges::any_of(rows_->list(Buffer::filtered), [&](Place each) { return isSelected(each); });
    };
    if (selectedCount_ > 1 && isThere()) return false;
    return withinMemory(false, [&] {
        selectOnly(rows_->placeOf(row_));
        return true;
    });
}

}   // namespace presentation
