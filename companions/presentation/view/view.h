// How a person sees the rows: what is current and selected, where it is scrolled to, and painting.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "expressions/expression.h"
#include "platform/drawing.h"
#include "rows/rows.h"

namespace presentation {

struct Presentation;

// Each presentation has its own, also of shared rows. It follows the rows when they change.
class View final : public Watcher {
public:
    uint32_t row = 0, column = 0;   // the current ones; 0 for none. Scripts change them through control.h
    uint32_t clickedRow = 0, clickedColumn = 0;
    std::optional<std::string> typed;   // what stands in the current field and is not an item yet
    uint32_t firstRow = 1;              // on the screen
    int32_t left = 0;                   // pixels to the left of the window

    bool isSelected(Place place) const { return place < selected_.size() && selected_[place]; }
    void select(Place place, bool selected);
    void selectNone() { selected_.clear(); }

    std::vector<int32_t>
        heights;   // of detail bands that SetDetailHeight has changed, by place; 0 and beyond: the usual one

    void rowsChanged(const RowsChange& change) override;
    void follow(Rows* rows);   // from now on; null for none

    ~View() { follow(nullptr); }
    View() = default;
    View(const View&) = delete;
    View& operator=(const View&) = delete;

private:
    Rows* rows_ = nullptr;
    Place current_ = no_place;   // the row that `row` was when the order last changed
    std::vector<bool> selected_;
};

// Draws a band of one row: for a window, a page or a picture. The place is that of its left upper corner, in pixels.
struct Canvas {
    HDC context;
    POINT place;
    int32_t width;
    bool isPrinted = false;
};
void paintBand(Presentation& presentation, uint32_t band, const Moment& moment, const Canvas& canvas);
int32_t heightOfBand(const Presentation& presentation, uint32_t band, Place place = no_place);   // in pixels

// An item as it is shown: by its format, or as its choice.
std::string shownText(Presentation& presentation, uint32_t column, const Value& value);

}   // namespace presentation
