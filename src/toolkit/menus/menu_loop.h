// A person chooses from menus: one loop over all messages, from the first menu that opens until the last one has closed.
//
// The window that the menus belong to has the mouse for that long, which also says whether the loop still runs: whoever
// takes the mouse away, as `WM_CANCELMODE` does, closes the menus. Each open menu is a level; the bar, where there is one,
// is the first. A pop-up is a top-level window without a caption that never has the focus.

#pragma once

#include "toolkit/menus/menu_look.h"
#include "toolkit/message.h"

namespace platform::menus {

class MenuLoop {
public:
    MenuLoop(HWND window, uint32_t flags) : window_(window), flags_(flags) {}

    // These return the command, or 0.
    uint32_t trackPopup(HMENU menu, POINT point, const RECT* spare);
    uint32_t trackBar(HMENU bar, POINT pressedAt);
    uint32_t trackBar(HMENU bar, uint32_t letter);

    void hide();   // when the mouse is taken away: the loop may still wait for a dialog that has come between
    void paint(HWND popup) const;
    Showing showingInBar(HWND window) const;

private:
    struct Level {
        HMENU menu = 0;
        HWND popup = 0;   // 0 for the bar
        POINT origin{};   // on the screen
        std::vector<Item> items{};
        Layout layout{};
        int32_t selected = -1, opened = -1;   // the item whose menu is the next level

        RECT boxOf(int32_t item) const { return layout.boxes[static_cast<size_t>(item)].movedBy(origin.x, origin.y); }
    };
    struct Hit {
        size_t level = SIZE_MAX;   // after the end: no menu is there
        int32_t item = -1;
    };
    enum class Side : uint8_t { under, beside, at_point };
    struct Wish {   // where a pop-up should open
        Side side;
        RECT spared;   // what it should not cover; may be empty at a point
        POINT point{};
    };

    template <class Begin>
    uint32_t run(HMENU menu, bool isBar, Begin begin);
    bool leavesKey(const MSG& next) const;
    bool awaitMessage();
    void handle(const MSG& message);
    bool isOver() const;

    bool enterBar(HMENU bar);
    POINT placeFor(const Wish& wish, const Layout& layout) const;
    bool openMenu(HMENU menu, int32_t position, const Wish& wish);
    void open(size_t level, int32_t item, bool selectFirst);
    void closeAfter(size_t level);
    void select(size_t level, int32_t item, bool byMouse);
    void choose(size_t level, int32_t item, bool byKey);

    Hit hit(POINT point) const;
    void move(POINT point);
    void press(POINT point);
    void release(POINT point);
    void settle();

    bool key(int32_t key);   // false: its character counts
    void letter(uint32_t letter);
    void step(int32_t by);
    void stepInBar(int32_t by);

    bool hasBar() const { return !levels_.empty() && !levels_.front().popup; }
    void redraw(const Level& level) const;
    intptr_t tell(uint32_t message, uintptr_t word, intptr_t value) const;
    const Level* selectedIn(size_t level) const;   // or around it, where the menu opened from; null for none
    void tellSelection(size_t level, bool byMouse) const;
    void askForHelp() const;

    HWND window_, active_ = 0;
    uint32_t flags_;
    std::vector<Level> levels_;
    bool hasGrab_ = false;   // of the display's mouse
    bool isSystemMenu_ = false, letters_ = false, done_ = false;
    uint32_t command_ = 0;
    POINT pointer_;            // where it was last
    bool mouseUsed_ = false;   // since the menus opened: it went somewhere, or a button was pressed
    uint32_t rest_ = 0;        // ticks of the timer since the mouse moved
    uint32_t timer_ = 0;
};

MenuLoop* running();   // the calling thread's; null for none

}   // namespace platform::menus
