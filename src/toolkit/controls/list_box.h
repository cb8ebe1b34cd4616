// The "listbox" control, and the list of a combo box, which is a window of the class "ComboLBox".
//
// Only the items that are seen cost anything when it is drawn or scrolled. A caret item is the one that keys move; with a
// single selection it is the selected one. The style is the window's at every moment: a control that stands on this one may
// change it before the list box sees WM_CREATE.
//
// A program may do anything while it is asked to draw, measure or compare, or hears of a change: nothing here keeps an item
// over such a message, and the record stays until the last message has been answered.

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "toolkit/controls/items.h"
#include "toolkit/controls/recorded.h"
#include "toolkit/list_controls.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/refill.h"
#include "toolkit/typed_name.h"

namespace platform::controls {

class ListBox : public Recorded<ListBox> {
public:
    // The place of an item, or -1 for none, which goes with that: when others come and go, and when a timer's script fills the list anew.
    void follow(int32_t& place) { followed_.push_back(&place); }

private:
    friend Recorded;
    ListBox(HWND window, const CREATESTRUCTA& creation);

    bool is(uint32_t style) const { return style_ & style; }
    bool ownsDrawing() const { return is(LBS_OWNERDRAWFIXED | LBS_OWNERDRAWVARIABLE); }
    bool hasTexts() const { return !ownsDrawing() || is(LBS_HASSTRINGS); }
    bool selectsMany() const { return is(LBS_MULTIPLESEL | LBS_EXTENDEDSEL) && !is(LBS_NOSEL); }
    bool switchesEach() const { return is(LBS_MULTIPLESEL) && !is(LBS_EXTENDEDSEL); }   // each click one item
    int32_t count() const { return static_cast<int32_t>(items_.size()); }
    bool isItem(int64_t index) const { return index >= 0 && index < count(); }
    Item& item(int32_t index) const { return items_[static_cast<uint32_t>(index)]; }

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerList(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerSelection(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerView(uint32_t message, uintptr_t word, intptr_t value);

    // ---- list_box.cpp: items and selection ----
    intptr_t tryToAdd(int32_t index, uintptr_t value);
    intptr_t add(int32_t index, uintptr_t value);           // a text or, without texts, a value; -1: where it belongs
    int32_t sortedPlace(uintptr_t value, uintptr_t data);   // behind all that are equal
    int32_t compare(int32_t index, uintptr_t value);        // the owner says so
    bool remove(int32_t index);
    void removeAll();
    void tellSeen(const TellSeen& tell) const;
    bool hasItem(std::string_view text) const { return findText(-1, text, true) != LB_ERR; }
    void missItems();                // before they go
    void bringBack(int32_t index);   // what belongs to this item, which has come (refill.h)
    void tellOfEnd(int32_t index);   // WM_DELETEITEM
    intptr_t find(int32_t after, uintptr_t value, bool whole);
    intptr_t findText(int32_t after, std::string_view text, bool whole) const;
    void select(int32_t index);   // alone; -1: nothing
    void setSelected(int32_t index, bool selected);
    void selectRange(int32_t from, int32_t to, bool selected);
    intptr_t copyText(int32_t index, char* buffer) const;
    void notify(uint16_t notification) const;
    bool dropsDown() const { return combo_ && !is(WS_CHILD); }
    HWND control() const { return combo_ ? combo_ : window_; }   // as the parent knows it
    uint32_t controlType() const;

    // ---- list_box_input.cpp: mouse and keys ----
    void answerMouse(uint32_t message, POINT point);
    // Where the item is then, since a script that hears of it may move it. -1 when it has gone, or the keys have stayed elsewhere.
    int32_t takeFocusFor(int32_t index) const;
    void press(POINT point, bool twice);
    void drag(POINT point);
    int32_t draggedTo(POINT point) const;
    void release(POINT point);
    void endDrag();
    void answerOpen(uint32_t message, POINT point);   // the mouse, while it is the open list of a combo box
    bool leavesPress(POINT onScreen);
    bool pressKey(int32_t key);   // false for one that means nothing here
    void typeCharacter(uint32_t code);
    int32_t chosenAlone() const;   // -1: none, or several
    TypedName::Find finder() const;
    void moveCaretByPerson(int32_t index, bool extend, bool keepOthers);
    void tellChange();   // of the selection, by the person

    // ---- list_box_view.cpp: what is seen, and where ----
    bool showsFocus() const;   // its own, or that of the combo box
    void setFont(HFONT font, bool redraw);
    void measure();
    int32_t heightOf(int32_t index) const;
    RECT placeOf(int32_t index) const;   // in the client area; may lie outside
    int32_t itemAt(POINT point) const;   // -1 below the last one
    int32_t wholeItems() const;          // that fit below the first one that is seen, at least 1
    int32_t lastTop() const;             // the first item when the end is seen
    void scrollTo(int32_t top);          // or as near as there are items
    void scrollSideways(int32_t x);
    void showItem(int32_t index);
    void scrollByBar(int32_t bar, uintptr_t request);   // the word of WM_HSCROLL or WM_VSCROLL
    void itemsChanged(int32_t from);                    // from this one on: bars and pixels
    void updateBars();
    void fitHeight();
    void repaint(int32_t index) const;
    void repaintAll() const { InvalidateRect(window_, nullptr, 0); }
    void paint(HDC context, const RECT& part);
    void drawItem(HDC context, int32_t index, const RECT& place, HBRUSH ground);
    void drawText(HDC context, int32_t index, const RECT& place);
    void letOwnerDraw(HDC context, int32_t index, const RECT& place, uint32_t state);
    void setTabStops(int32_t count, const int32_t* stops);

    const HWND window_, combo_;   // 0, or the combo box whose list this is
    uint32_t style_ = 0;
    Items items_;
    bool hasData_ = false;   // of an item, perhaps one that is gone
    int32_t selectedCount_ = 0;
    int32_t selected_ = -1;            // with a single selection
    int32_t caret_ = 0, anchor_ = 0;   // the anchor is the other end of a range that keys or the mouse extend
    Refill refill_;
    std::vector<int32_t*> followed_{&selected_, &beforeTyping_, &aimed_, &refill_.seen};
    int32_t aimed_ = -1;    // in an open list: where the mouse rests, whatever a timer's script has moved there since
    POINT aimedAt_{};       // on the screen: the list goes along with its field
    int32_t pointed_ = 0;   // where the mouse was last, while it is pressed
    bool hasFocus_ = false, isPressed_ = false, isScrolling_ = false, pressSelects_ = true, hasNews_ = false;
    int32_t wheelRest_ = 0;
    TypedName typed_;             // while its letters come quickly
    int32_t beforeTyping_ = -1;   // what was chosen then

    HFONT font_ = 0;
    int32_t itemHeight_ = 1, textHeight_ = 1, averageWidth_ = 1;
    int32_t givenHeight_ = 0, fittedHeight_ = 0;   // of the window, outside and in whole items
    RECT client_;                                  // as the last WM_SIZE left it
    int32_t top_ = 0, scrolledX_ = 0, extent_ = 0;
    bool wantsDownBar_ = false, wantsSideBar_ = false, hasDownBar_ = false, barsAreOld_ = false;
    std::vector<int32_t> tabStops_;   // in pixels
};

}   // namespace platform::controls
