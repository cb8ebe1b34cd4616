// A grid of cells that drops down from a button of a toolbar, to choose one of them.
//
// Two windows belong to it. The caller makes the first: it isn't seen, has the focus, and ends the choice when it loses that. The
// second shows the cells beside the button, in front of everything. The person presses a cell, or drags to another one; where the
// button is released is chosen. Keys do the same. Both windows share one record, which lasts as long as one of its messages is
// answered.

#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/within_memory.h"
#include "toolkit/message.h"
#include "window/toolbars/choices.h"
#include "window/toolbars/tool_items.h"

namespace choices {

class DropDown {
public:
    virtual ~DropDown();
    DropDown& operator=(DropDown&&) = delete;

    // The procedures of both windows. The value of WM_CREATE has a `Creation`, of which a `Choice` is made.
    template <class Choice, class Creation>
    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_CREATE) {
            const bool isOpen = withinMemory(false, [&] {
                return open(window, std::make_shared<Choice>(window, *static_cast<Creation*>(creationOf(value))));
            });
            if (!isOpen) return -1;
        }
        return answerOwner(window, message, word, value);
    }
    static intptr_t gridProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value);

protected:
    DropDown(HWND window, const char* gridClass, const Button& button);

    struct Cell {
        RECT place;
        uint32_t tool;   // its id for the tip
    };
    struct Look {
        bool isSelected, isUnderPointer;
    };
    virtual SIZE layOut(std::vector<Cell>& cells) = 0;   // all that are shown; returns the size of the grid
    virtual void paint(HDC context, const RECT& part) = 0;
    virtual std::string tipOf(size_t cell) = 0;
    virtual bool isEnabled(size_t) { return true; }
    virtual void pressed(std::optional<size_t>) {}   // nothing: the button was released
    virtual void choose(size_t cell) = 0;
    virtual HWND makeTips();   // one of its own, or 0 for that of the toolbar

    const Button& button() const { return button_; }
    HWND window() const { return window_; }
    const std::vector<Cell>& cells() const { return cells_; }
    Look lookOf(size_t cell) const { return {selected_ == cell, over_ == cell}; }
    void select(std::optional<size_t> cell);

private:
    static void* creationOf(intptr_t value);
    static bool open(HWND window, std::shared_ptr<DropDown> choice);
    static intptr_t answerOwner(HWND window, uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerGrid(uint32_t message, uintptr_t word, intptr_t value);
    bool show();
    void addTips();
    void removeTips() const;
    void relay(uint32_t message, uintptr_t word, intptr_t value) const;
    std::optional<size_t> cellAt(POINT point);
    void moveOver(std::optional<size_t> cell);
    void redraw(std::optional<size_t> cell) const;
    void release(POINT point);
    void pressKey(int32_t key);
    void close();

    const HWND window_;
    const char* const gridClass_;
    const Button button_;
    HWND grid_ = 0, tips_ = 0, ownTips_ = 0;
    std::vector<Cell> cells_;
    std::optional<size_t> selected_, over_;
    bool isPressed_ = false, isClosing_ = false;
    std::string tip_;   // the one that is shown
};

// Beside a button, but within the work area.
RECT placeBeside(const Button& button, SIZE size);

}   // namespace choices
