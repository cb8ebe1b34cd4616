// What a list view keeps: texts, items and columns.
//
// An item stands for itself: whoever holds a pointer to it knows it wherever it moves. Texts of further columns belong to the
// item, so they follow it when the list is sorted; most items have none, since their parent has the texts.

#pragma once

#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "controls/views/items.h"
#include "controls/views/list_view.h"
#include "toolkit/drawing.h"

namespace list_views {

using views::beginsWith;
using views::isSameText;

// The control's own copy of a text, nothing, or a note that the parent has it.
class Label {
public:
    Label() = default;
    explicit Label(const char* text) { set(text); }
    static Label asked() { return Label(LPSTR_TEXTCALLBACK); }
    Label(Label&& other) noexcept : text_(std::exchange(other.text_, nullptr)) {}
    Label& operator=(Label&& other) noexcept {
        std::swap(text_, other.text_);
        return *this;
    }
    ~Label() { drop(); }

    bool isAsked() const { return text_ == LPSTR_TEXTCALLBACK; }
    const char* text() const { return text_ && !isAsked() ? text_ : ""; }   // of the control's own copy
    void set(const char* text) {
        char* copy = const_cast<char*>(text);
        if (text && text != LPSTR_TEXTCALLBACK) {
            const size_t size = std::strlen(text) + 1;
            copy = static_cast<char*>(std::memcpy(new char[size], text, size));
        }
        drop();
        text_ = copy;
    }

private:
    void drop() {
        if (!isAsked()) delete[] text_;
    }
    char* text_ = nullptr;
};

struct Cell {   // of a column after the first
    Label text = Label::asked();
    int32_t image = -1;
};

inline constexpr int32_t unplaced = INT32_MIN, unmeasured = -1;

struct Item {
    Label text = Label::asked();
    std::vector<Cell> cells;   // the first belongs to column 1; there may be fewer than columns
    intptr_t value = 0;
    size_t key = 0;
    int32_t image = 0;
    uint32_t state = 0;
    // Where it stands among icons, in cells of the icon view, also while it is seen otherwise.
    POINT place{unplaced, unplaced};
    SIZE label{unmeasured, unmeasured};
    bool isLeaving = false;   // the parent hears just now that it is deleted

    bool isPlaced() const { return place.x != unplaced || place.y != unplaced; }
    Cell& cell(int32_t column) {
        const auto index = static_cast<size_t>(column - 1);
        if (index >= cells.size()) cells.resize(index + 1);
        return cells[index];
    }
};

struct Column {
    uint32_t mask = LVCF_FMT | LVCF_WIDTH;
    int32_t format = LVCFMT_LEFT, width = 10, subItem = 0;
    Label title;
};

inline HFONT usualFont() {   // until the control gets another one
    return GetStockObject(ANSI_VAR_FONT);
}

struct Places {   // of one item, in the content
    RECT icon, label, state;
    RECT all() const { return icon.with(label).with(state); }
};

// Into a caller's room, ending after a whole character. Returns the length.
int32_t copyText(char* room, int32_t capacity, const char* text);

// Cut to a width, the text ends in "...".
std::string cutToWidth(HDC context, std::string_view text, int32_t width);

// Down the client area, where the edge of a heading goes. Drawn twice it is gone.
void drawMovingLine(HWND window, int32_t x, const RECT& client);

}   // namespace list_views
