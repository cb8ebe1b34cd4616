// What is current and selected, while rows change under it.

#include <algorithm>

#include "platform/within_memory.h"
#include "toolkit/window.h"
#include "view/view.h"

namespace presentation {

void View::follow(Rows* rows) {
    if (rows_) rows_->forget(this);
    rows_ = rows;
    if (rows_) rows_->watch(this);
    rowsChanged({RowsChange::reset});
    if (rows_ && rows_->count()) row = 1;
}

void View::changed() {
    isLaidOut = false;
    repaint();
    for (const HWND letter : letters) InvalidateRect(letter, nullptr, 0);
}

void View::repaint() {
    if (!window) return;
    ++repaints;
    InvalidateRect(window, nullptr, 0);
    if (!willFollow) willFollow = PostMessageA(window, rows_changed_message, 0, 0);
}

void View::select(Place place, bool selected) {
    if (place == no_place || (!selected && place >= selected_.size())) return;
    if (place >= selected_.size()) selected_.resize(place + size_t{1});
    if (selected_[place] == selected) return;
    selected_[place] = selected;
    selected ? ++selectedCount_ : --selectedCount_;
}

bool View::isRowSeen() const {
    if (!window || !row || (ends.empty() ? !rowHeight : row > ends.size())) return false;
    RECT client{};
    GetClientRect(window, &client);
    const int64_t begin = ends.empty() ? int64_t{row - 1} * rowHeight : row == 1 ? 0 : ends[row - 2];
    const int64_t end = ends.empty() ? begin + rowHeight : ends[row - 1];
    return end > top && begin < int64_t{top} + client.height();
}

void View::rowsChanged(const RowsChange& change) {
    ++changes;
    const uint32_t before = row;
    const bool wasSeen = change.kind != RowsChange::item && isRowSeen();
    if (change.kind != RowsChange::reordering && change.kind != RowsChange::resetting) changed();
    followRow(change);
    bringsRow |= wasSeen && row != before;
}

void View::followRow(const RowsChange& change) {
    const uint32_t last = change.row + change.count;   // the first one after the change's
    switch (change.kind) {
    case RowsChange::item:
    case RowsChange::resetting: return;
    case RowsChange::inserted:
        if (row == 0) {
            row = 1;   // there has to be a current one
            selectCurrentInstead();
        } else if (row >= change.row)
            row += change.count;
        return;
    case RowsChange::removed:
        if (row >= last)
            row -= change.count;
        else if (row >= change.row) {
            row = std::min(change.row, rows_->count());
            forgetTyped();
            if (!rows_->rowOf(selectedFrom)) selectCurrentInstead();
        }
        return;
    case RowsChange::reordering: current_ = rows_->placeOf(row); return;
    case RowsChange::reordered: {
        const uint32_t now = current_ == no_place ? 0 : rows_->rowOf(current_);
        if (!now) forgetTyped();
        row = now ? now : std::min(std::max(row, 1u), rows_->count());
        if (!now && (current_ == no_place || !rows_->rowOf(selectedFrom))) selectCurrentInstead();
        return;
    }
    case RowsChange::retrieved:
        if (!isRowChosen) row = std::min(1u, rows_->count());
        return;
    case RowsChange::reset:
        ++resets;
        row = 0;
        isRowChosen = false;
        top = 0;
        rowHeight = 0;
        ends.clear();
        toldRow = no_place;
        forgetTyped();
        selectNone();
        selectedFrom = no_place;
        heights.clear();
    }
}

// Where the row that a click has selected was the current one and has gone, or none was left.
void View::selectCurrentInstead() {
    if (!row || selectedCount_ != 1 || !isSelected(selectedFrom)) return;
    withinMemory(false, [&] {
        select(selectedFrom, false);
        selectedFrom = rows_->placeOf(row);
        select(selectedFrom, true);
        return true;
    });
}

}   // namespace presentation
