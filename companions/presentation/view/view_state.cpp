// What is current and selected, while rows change under it.

#include <algorithm>

#include "view/view.h"

namespace presentation {

void View::follow(Rows* rows) {
    if (rows_) rows_->forget(this);
    rows_ = rows;
    if (rows_) rows_->watch(this);
    row = 0;
    firstRow = 1;
    typed.reset();
    selected_.clear();
    heights.clear();
}

void View::select(Place place, bool selected) {
    if (place == no_place || (!selected && place >= selected_.size())) return;
    if (place >= selected_.size()) selected_.resize(place + size_t{1});
    selected_[place] = selected;
}

void View::rowsChanged(const RowsChange& change) {
    const uint32_t last = change.row + change.count;   // the first one after the change's
    switch (change.kind) {
    case RowsChange::item: return;
    case RowsChange::inserted:
        if (row >= change.row) row += change.count;
        return;
    case RowsChange::removed:
        if (row >= last)
            row -= change.count;
        else if (row >= change.row) {
            row = std::min(change.row, rows_->count());
            typed.reset();
        }
        return;
    case RowsChange::reordering: current_ = rows_->placeOf(row); return;
    case RowsChange::reordered: {
        const uint32_t now = current_ == no_place ? 0 : rows_->rowOf(current_);
        if (!now) typed.reset();
        row = now ? now : std::min(row, rows_->count());
        return;
    }
    case RowsChange::reset:
        row = 0;
        firstRow = 1;
        typed.reset();
        selected_.clear();
        heights.clear();
    }
}

}   // namespace presentation
