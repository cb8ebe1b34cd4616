/*
 * Lays the library's toolbar bitmaps out as a scrolling grid of buttons and reports the one chosen
 * by mouse. shImageBrowserInit builds an ImageBrowser and hangs it on the window as a property;
 * shImageBrowserWnd fetches it for each message and leaves everything to the default procedure
 * while there is none. Cells keep their places as if the window were never scrolled, and the first
 * visible row is applied when drawing and taken back when finding the cell under the pointer. Each
 * loaded bitmap is a counted hold in the session's resource cache, given back when the browser is
 * destroyed.
 */
#include "window/toolbars/choices.h"

#include <strings.h>

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "controls/classes.h"
#include "controls/dialog_helpers.h"
#include "platform/within_memory.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "window/pictures/resource_cache.h"
#include "window/toolbars/tool_items.h"

namespace {

constexpr int32_t left_margin = 4, row_gap = 4, no_cell = -1;
constexpr uint32_t most_cells = 500;
constexpr size_t loaded_at_once = 25;   // the others when they are drawn first

class ImageBrowser {
public:
    // Places the cells row by row until the table of names ends or the limit is reached. The
    // session and the toolbar are kept as bare pointers, so both must outlive the browser:
    // painting uses the toolbar, the destructor the session.
    ImageBrowser(FN_TOOLSET* toolbar, obThis* session, HWND window, const char* name)
        : toolbar_(toolbar), session_(session), window_(window) {
        const uint32_t extents = FN_ToolItemGetExtents(toolbar);
        const int32_t width = platform::lowHalf(extents), height = platform::highHalf(extents);
        rowHeight_ = height + row_gap;
        const RECT client = platform::clientArea(window);
        int32_t room = client.right - left_margin, x = left_margin;
        // With WS_VSCROLL set, the client area already leaves out the bar; otherwise its width is
        // kept free here.
        if (!(GetWindowLongA(window, GWL_STYLE) & WS_VSCROLL)) room -= GetSystemMetrics(SM_CXVSCROLL);
        for (uint32_t i = 0; i < most_cells; ++i) {
            const char* own = FN_ResGetBitmapName(i);
            if (!own) break;
            if (name && strcasecmp(own, name) == 0) selected_ = static_cast<int32_t>(i);
            // The second test keeps at least one cell in a row, however narrow the window. With a
            // client width of 100, the bar present and cells 24 wide, room is 96: cells start at
            // 4, 28 and 52, and the next would end at 100, so it wraps.
            if (room < x + width && x > left_margin) {
                x = left_margin;
                ++rows_;
            }
            const int32_t y = (rows_ - 1) * rowHeight_ + row_gap / 2;
            cells_.push_back({own, rows_, {}});
            cells_.back().item.place = {x, y, x + width, y + height};
            x += width;
        }
        for (size_t i = 0; i < std::min(loaded_at_once, cells_.size()); ++i) load(cells_[i]);
        // A last row counts as visible when its button fits, even if the gap below does not. With
        // buttons 22 high, rows are 26 apart; a client height of 100 gives 3 full rows and a rest
        // of 22, so 4.
        visibleRows_ = client.bottom / rowHeight_ + (client.bottom % rowHeight_ >= height);
        SetScrollRange(window, SB_VERT, 0, lastTop(), 0);
    }
    ~ImageBrowser() {
        for (const Cell& cell : cells_)
            if (cell.item.picture) FN_ResDestroy(session_, cell.item.picture);
    }
    // Declaring this also rules out copying; two browsers with the same cells would release each
    // picture twice.
    ImageBrowser& operator=(ImageBrowser&&) = delete;

    int32_t showSelected() const {
        if (selected_ == no_cell) return -1;
        // Makes the selected row the last visible one: row 7 with 4 visible rows gives top 3,
        // which shows rows 4 to 7.
        const int32_t top = std::max(0, cells_[static_cast<size_t>(selected_)].row - visibleRows_);
        return static_cast<int32_t>(SendMessageA(window_, WM_VSCROLL, platform::halves(SB_THUMBPOSITION, top), 0));
    }
    const char* selectedName() const { return selected_ == no_cell ? "" : cells_[static_cast<size_t>(selected_)].name; }

    void paint() {
        PAINTSTRUCT painting;
        const HDC context = BeginPaint(window_, &painting);   // which fills the ground
        for (size_t i = 0; i < cells_.size(); ++i) draw(context, i, painting.paint);
        EndPaint(window_, &painting);
    }

    void scroll(uintptr_t request) {
        int32_t top = top_;
        switch (platform::lowHalf(static_cast<intptr_t>(request))) {
        case SB_LINEUP: --top; break;
        case SB_LINEDOWN: ++top; break;
        case SB_PAGEUP: top -= visibleRows_; break;
        case SB_PAGEDOWN: top += visibleRows_; break;
        case SB_THUMBPOSITION: top = platform::highHalf(static_cast<intptr_t>(request)); break;
        default: return;
        }
        // Paging may overshoot either end, so the limits are applied once here for all requests.
        top = std::clamp(top, 0, lastTop());
        if (top == top_) return;
        top_ = top;
        InvalidateRect(window_, nullptr, 1);
        SetScrollPos(window_, SB_VERT, top, 1);
        UpdateWindow(window_);
    }

    void answerMouse(uint32_t message, POINT point) {
        if (message == WM_LBUTTONDOWN) {
            pressed_ = cellAt(point);
            isOver_ = pressed_ != no_cell;
            if (isOver_) SetCapture(window_);
        } else if (pressed_ == no_cell || GetCapture() != window_) {
            return;
        } else if (message == WM_MOUSEMOVE) {
            if (std::exchange(isOver_, cellAt(point) == pressed_) == isOver_) return;
        } else {
            const int32_t released = std::exchange(pressed_, no_cell);
            const bool isChosen = cellAt(point) == released;
            // Set before the message is posted, so the parent already reads the new choice when it
            // asks for the name. A release elsewhere leaves the old choice.
            if (isChosen) selected_ = released;
            ReleaseCapture();
            if (isChosen)
                PostMessageA(GetParent(window_), WM_COMMAND, platform::halves(GetDlgCtrlID(window_), 1),
                             static_cast<intptr_t>(window_));
        }
        InvalidateRect(window_, nullptr, 0);
    }

private:
    struct Cell {
        const char* name;
        int32_t row;   // from 1
        FN_TOOLITEM item;
    };

    // The highest first row, 0 when all rows fit; 10 rows with 4 visible give 6.
    int32_t lastTop() const { return std::max(0, rows_ - visibleRows_); }

    void load(Cell& cell) const {
        if (!cell.item.picture) cell.item.picture = FN_ResCreateBitmap(session_, window_, cell.name);
    }

    void draw(HDC context, size_t index, const RECT& part) {
        Cell& cell = cells_[index];
        const RECT place = cell.item.place, shown = place.movedBy(0, -top_ * rowHeight_);
        if (shown.within(part).isEmpty()) return;
        load(cell);
        // While another one is held down, it takes the place of the selected one.
        const int32_t down = pressed_ == no_cell ? selected_ : isOver_ ? pressed_ : no_cell;
        cell.item.state = static_cast<int32_t>(index) == down ? tool_pressed : 0;
        // The painter takes the place from the item, so the scrolled one is lent to it and the
        // unscrolled one put back below; cellAt relies on that.
        cell.item.place = shown;
        const HDC work = CreateCompatibleDC(context), otherWork = CreateCompatibleDC(context);
        FN_ToolBarPaintItem(toolbar_, &cell.item, context, work, otherWork);
        DeleteDC(work);
        DeleteDC(otherWork);
        cell.item.place = place;
    }

    int32_t cellAt(POINT point) const {
        // From window to grid coordinates: with rows 26 apart and top 3, y 10 becomes 88, inside
        // the fourth row. A point in a gap between rows finds no cell.
        point.y += top_ * rowHeight_;
        const auto found =
            std::ranges::find_if(cells_, [&](const Cell& cell) { return cell.item.place.contains(point); });
        return found == cells_.end() ? no_cell : static_cast<int32_t>(found - cells_.begin());
    }

    FN_TOOLSET* const toolbar_;
    obThis* const session_;
    const HWND window_;
    int32_t rows_ = 1, visibleRows_ = 0, rowHeight_ = 1, top_ = 0;   // the first row that is seen, from 0
    int32_t pressed_ = no_cell, selected_ = no_cell;
    bool isOver_ = false;   // the pointer, while a cell is held down
    std::vector<Cell> cells_;
};

ImageBrowser* browserOf(HWND window) {
    return static_cast<ImageBrowser*>(shPropGet(window));
}

}   // namespace

int32_t shImageBrowserInit(STG_CONTEXT*, FN_TOOLSET* toolbar, obThis* session, HWND window, const char* name) {
    return withinMemory(-1, [&] {
        delete browserOf(window);
        auto* browser = new ImageBrowser(toolbar, session, window, name);
        // The property must be set before showSelected, whose scroll message reaches the browser
        // through it.
        shPropSet(window, browser);
        return browser->showSelected();
    });
}

void shImageBrowserGetSelectedText(HWND window, char* buffer, int32_t size) {
    if (!buffer || size <= 0) return;
    // Clearing it all and copying at most size - 1 bytes keeps the text terminated; a longer name
    // is cut.
    std::memset(buffer, 0, static_cast<size_t>(size));
    if (const ImageBrowser* browser = window ? browserOf(window) : nullptr)
        std::strncpy(buffer, browser->selectedName(), static_cast<size_t>(size) - 1);
}

intptr_t shImageBrowserWnd(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory(intptr_t{0}, [&] {
        ImageBrowser* browser = browserOf(window);
        if (!browser) return DefWindowProcA(window, message, word, value);
        switch (message) {
        case WM_PAINT: browser->paint(); return intptr_t{0};
        case WM_VSCROLL: browser->scroll(word); break;
        case WM_LBUTTONDOWN:
        case WM_MOUSEMOVE:
        case WM_LBUTTONUP: browser->answerMouse(message, platform::pointOf(value)); break;
        case WM_NCDESTROY: delete browser; break;
        default: break;
        }
        shPropRelease(window, message);
        return DefWindowProcA(window, message, word, value);
    });
}
