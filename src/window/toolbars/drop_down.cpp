/*
 * Carries a choice from the opening of its two windows to their end. `open` puts a shared pointer
 * to the record into the first window, and `show` lays out the cells, creates the grid and gives
 * it the address of that same pointer. The mouse in the grid and the keys in the first window both
 * work on `selected_` and `over_`, and only the cells concerned are redrawn. A choice posts
 * WM_CLOSE to the first window and then calls `choose`. Destroying the first window destroys the
 * grid, and its WM_NCDESTROY frees the pointer.
 */
#include "window/toolbars/drop_down.h"

#include <algorithm>
#include <utility>

#include "controls/drawing_helpers.h"
#include "controls/tooltip.h"
#include "foundation/process/attach.h"
#include "platform/near.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/window.h"

using namespace choices;

namespace {

constexpr int32_t margin = 3;   // what is drawn around a cell

// The class of both windows needs four extra bytes for this address. Before WM_CREATE has stored
// it they hold 0, and the procedures leave such messages to the system.
std::shared_ptr<DropDown>* handleOf(HWND window) {
    return nearPointer<std::shared_ptr<DropDown>>(static_cast<uint32_t>(GetWindowLongA(window, 0)));
}

}   // namespace

// Direction 1 is to the left, 2 above, 3 to the right, and any other below. If the grid would run
// past the work area along the button's side, it is lined up with the button's other end: with a
// work area up to 1024, a button from 1000 to 1023 and a width of 100, it begins at 923.
RECT choices::placeBeside(const Button& button, SIZE size) {
    const RECT area = platform::workArea(), &item = button.place;
    const bool isAside = button.direction == 1 || button.direction == 3;
    POINT corner{item.left, item.top};
    if (button.direction == 1) corner.x = item.left - size.cx;
    if (button.direction == 3) corner.x = item.right;
    if (!isAside) corner.y = button.direction == 2 ? item.top - size.cy : item.bottom;
    if (isAside && corner.y + size.cy > area.bottom) corner.y = item.bottom - size.cy;
    if (!isAside && corner.x + size.cx > area.right) corner.x = item.right - size.cx;
    return {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
}

DropDown::DropDown(HWND window, const char* gridClass, const Button& button)
    : window_(window), gridClass_(gridClass), button_(button) {}

DropDown::~DropDown() = default;

HWND DropDown::makeTips() {
    return 0;
}

// ---- both windows -----------------------------------------------------------------------------------------------------

void* DropDown::creationOf(intptr_t value) {
    return reinterpret_cast<const CREATESTRUCTA*>(value)->creationData;
}

// The new pointer belongs to the window. If `show` fails, WM_CREATE returns -1, the system
// destroys the window, and WM_NCDESTROY deletes the pointer on that way too.
bool DropDown::open(HWND window, std::shared_ptr<DropDown> choice) {
    SetWindowLongA(window, 0, nearAddress(new std::shared_ptr<DropDown>(choice)));
    return choice->show();
}

bool DropDown::show() {
    // Comes first, because the size decides the place, and `addTips` needs the cells.
    const SIZE size = layOut(cells_);
    const RECT place = placeBeside(button_, size);
    grid_ = CreateWindowExA(WS_EX_TOOLWINDOW | WS_EX_TOPMOST, gridClass_, "", WS_POPUP, place.left, place.top, size.cx,
                            size.cy, window_, 0, process::libraryModule(), handleOf(window_));
    if (!grid_) return false;
    ownTips_ = makeTips();
    // `ownTips_` remembers whether the control has to be destroyed with the choice; that of the
    // toolbar lives on.
    tips_ = ownTips_ ? ownTips_ : FN_ToolBarTipsControl(button_.toolbar);
    addTips();
    // The grid is shown without being activated. The first window takes the focus, as keys and
    // WM_KILLFOCUS have to reach it.
    ShowWindow(grid_, SW_SHOWNOACTIVATE);
    SetFocus(window_);
    // Lets the toolbar find the open choice, to close it at the next press.
    FN_ToolBarSetDropDown(button_.toolbar, window_);
    return true;
}

intptr_t DropDown::answerOwner(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    std::shared_ptr<DropDown>* handle = handleOf(window);
    if (!handle) return DefWindowProcA(window, message, word, value);
    // This copy keeps the record alive until the message is answered, even if the answer destroys
    // the window or the handle is deleted just below.
    const std::shared_ptr<DropDown> choice = *handle;
    if (message == WM_NCDESTROY) {
        SetWindowLongA(window, 0, 0);
        delete handle;
    }
    return withinMemory(intptr_t{0}, [&] { return choice->answer(message, word, value); });
}

intptr_t DropDown::answer(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_KILLFOCUS:
        // `word` is the window that gets the focus.
        if (static_cast<HWND>(word) != window_) close();
        return 0;
    case WM_CLOSE: close(); return 0;
    // Otherwise a dialog's key handling could take the arrows, Enter and Escape for itself.
    case WM_GETDLGCODE: return DLGC_WANTALLKEYS;
    case WM_KEYDOWN: pressKey(static_cast<int32_t>(word)); return 0;
    case WM_DESTROY:
        // Set before anything is destroyed, so that losing the focus on the way doesn't lead
        // `close` to destroy the window again.
        isClosing_ = true;
        FN_ToolBarSetDropDown(button_.toolbar, 0);
        // While the grid still exists, as its handle is part of what names the tools. In the
        // toolbar's own control they would otherwise remain.
        removeTips();
        if (grid_) DestroyWindow(grid_);
        if (ownTips_) DestroyWindow(ownTips_);
        return 0;
    // There is nothing to draw, but an area left invalid would bring WM_PAINT again and again.
    case WM_PAINT: ValidateRect(window_); return 0;
    default: return DefWindowProcA(window_, message, word, value);
    }
}

void DropDown::close() {
    if (isClosing_) return;
    isClosing_ = true;
    if (std::exchange(isPressed_, false) && GetCapture() == grid_) ReleaseCapture();
    DestroyWindow(window_);
}

// Arrows lead from cell to cell, Enter and the space bar choose, and Escape leaves all as it is.
void DropDown::pressKey(int32_t key) {
    const std::optional<size_t> current = over_ ? over_ : selected_;
    switch (key) {
    case VK_ESCAPE: return close();
    case VK_RETURN:
    case VK_SPACE:
        if (!current || !isEnabled(*current)) return;
        select(current);
        // Posted, not sent: the window is still there when `choose` begins.
        PostMessageA(window_, WM_CLOSE, 0, 0);
        return choose(*current);
    case VK_LEFT:
    case VK_RIGHT:
    case VK_UP:
    case VK_DOWN: {
        const bool isBack = key == VK_LEFT || key == VK_UP, isUpright = key == VK_UP || key == VK_DOWN;
        // With no cell to start from, the first step lands at an end: forwards from the last cell
        // to cell 0, backwards from cell 0 to the last. Without cells the subtraction wraps round,
        // but the loop below doesn't run.
        const size_t from = current.value_or(isBack ? 0 : cells_.size() - 1);
        for (size_t i = 1; i < cells_.size(); ++i) {   // on from the other end
            // Going back adds `size - i`, so the unsigned sum can't fall below 0: of 8 cells,
            // three back from 2 is (2 + 5) % 8 = 7.
            const size_t next = (from + (isBack ? cells_.size() - i : i)) % cells_.size();
            // Up and down stay in the column, known by the same left edge.
            if ((isUpright && cells_[next].place.left != cells_[from].place.left) || !isEnabled(next)) continue;
            return moveOver(next);
        }
        return;
    }
    default: return;
    }
}

// ---- the grid ---------------------------------------------------------------------------------------------------------

intptr_t DropDown::gridProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // The grid borrows the first window's pointer and never deletes it.
    if (message == WM_CREATE)
        SetWindowLongA(window, 0, nearAddress(static_cast<std::shared_ptr<DropDown>*>(creationOf(value))));
    std::shared_ptr<DropDown>* handle = handleOf(window);
    if (!handle) return DefWindowProcA(window, message, word, value);
    const std::shared_ptr<DropDown> choice = *handle;
    if (message == WM_DESTROY) SetWindowLongA(window, 0, 0);   // the record may end before this window
    return withinMemory(intptr_t{0}, [&] { return choice->answerGrid(message, word, value); });
}

intptr_t DropDown::answerGrid(uint32_t message, uintptr_t word, intptr_t value) {
    // The tools are added without TTF_SUBCLASS, so the tip control learns of the mouse only
    // through this.
    if (message >= WM_MOUSEFIRST && message <= WM_MBUTTONDBLCLK) relay(message, word, value);
    const POINT point = platform::pointOf(value);
    switch (message) {
    case WM_MOUSEACTIVATE: return MA_NOACTIVATE;   // the focus stays where it is
    case WM_PAINT: {
        PAINTSTRUCT painting;
        const HDC context = BeginPaint(grid_, &painting);
        RECT all = platform::clientArea(grid_);
        paint(context, painting.paint);
        osDrawEdge3D(context, &all, BDR_RAISEDOUTER, BF_RECT);
        EndPaint(grid_, &painting);
        return 0;
    }
    case WM_NOTIFY: {
        auto& asked = *reinterpret_cast<NMTTDISPINFOA*>(value);
        if (asked.header.code != TTN_NEEDTEXTA) return 0;
        const auto cell = std::ranges::find(cells_, asked.header.id, &Cell::tool);
        if (cell == cells_.end()) return 0;
        // Kept in a member, because the control reads the text after this answer has returned.
        tip_ = tipOf(static_cast<size_t>(cell - cells_.begin()));
        asked.text = tip_.c_str();
        return 0;
    }

    // A press beside the cells, or on one that isn't enabled, starts nothing.
    case WM_LBUTTONDOWN:
        if (const auto cell = cellAt(point)) {
            moveOver(std::nullopt);
            select(cell);
            SetCapture(grid_);
            isPressed_ = true;
            pressed(cell);
        }
        return 0;
    case WM_MOUSEMOVE:
        if (!isPressed_) {
            platform::tellWhenLeft(grid_);
            moveOver(cellAt(point));
        } else if (const auto cell = cellAt(point); cell && cell != selected_) {
            select(cell);
            pressed(cell);
        }
        return 0;
    case WM_MOUSELEAVE: moveOver(std::nullopt); return 0;
    case WM_LBUTTONUP:
        if (isPressed_) release(point);
        return 0;
    default: return DefWindowProcA(grid_, message, word, value);
    }
}

// Released outside every enabled cell, the choice closes and nothing is chosen.
void DropDown::release(POINT point) {
    isPressed_ = false;
    ReleaseCapture();
    pressed(std::nullopt);
    const auto cell = cellAt(point);
    if (cell) select(cell);
    PostMessageA(window_, WM_CLOSE, 0, 0);
    if (cell) choose(*cell);
}

std::optional<size_t> DropDown::cellAt(POINT point) {
    for (size_t i = 0; i < cells_.size(); ++i)
        if (cells_[i].place.contains(point)) return isEnabled(i) ? std::optional(i) : std::nullopt;
    return std::nullopt;
}

// The old cell and the new one are both invalidated, as both change their look.
void DropDown::select(std::optional<size_t> cell) {
    redraw(std::exchange(selected_, cell));
    redraw(cell);
}

void DropDown::moveOver(std::optional<size_t> cell) {
    if (over_ == cell) return;
    redraw(std::exchange(over_, cell));
    redraw(cell);
}

void DropDown::redraw(std::optional<size_t> cell) const {
    if (!grid_ || !cell) return;
    // What marks a cell reaches beyond its place, and would leave traces if only the place were
    // redrawn.
    const RECT place = cells_[*cell].place.grownBy(margin, margin);
    InvalidateRect(grid_, &place, 1);
}

// ---- tips -------------------------------------------------------------------------------------------------------------

void DropDown::addTips() {
    for (const Cell& cell : cells_) {
        // The text is asked for by TTN_NEEDTEXTA when a tip is due, and `answerGrid` supplies it.
        TOOLINFOA tool{.window = grid_, .id = cell.tool, .place = cell.place, .text = LPSTR_TEXTCALLBACK};
        SendMessageA(tips_, TTM_ADDTOOLA, 0, reinterpret_cast<intptr_t>(&tool));
    }
}

void DropDown::removeTips() const {
    for (const Cell& cell : cells_) {
        TOOLINFOA tool{.window = grid_, .id = cell.tool, .place = cell.place};
        SendMessageA(tips_, TTM_DELTOOLA, 0, reinterpret_cast<intptr_t>(&tool));
    }
}

void DropDown::relay(uint32_t message, uintptr_t word, intptr_t value) const {
    MSG relayed{.window = grid_, .message = message, .word = word, .value = value, .time = 0};
    SendMessageA(tips_, TTM_RELAYEVENT, 0, reinterpret_cast<intptr_t>(&relayed));
}
