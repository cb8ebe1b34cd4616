// What a tree view keeps, and what it does.
//
//     tree_control.cpp    messages; inserting, deleting, changing and sorting items
//     tree_selection.cpp  which item is selected, and what is expanded
//     tree_refill.cpp     what people keep when a timer's script changes the tree
//     tree_layout.cpp     rows, scroll bars, what lies where
//     tree_painting.cpp   rows as they are seen
//     tree_input.cpp      keys, mouse, finding an item by typing
//     tree_editor.cpp     editing a label
//     tree_tip.cpp        whole labels, for those that are cut off
//
// Rows have no stored places. An item's place is counted from the top item, the first row that is seen; the layout knows how many
// rows there are, how wide they are, and which one the top item is. Expanding or collapsing an item changes these numbers by what
// comes or goes, and everything else has them counted anew before they are needed. So a tree of any size can be opened item by item.
//
// Whoever is notified may change or end anything. So a function that goes on after a notification looks its item up again by its
// handle; the record itself stays until the outermost message is answered.

#pragma once

#include <utility>

#include "controls/notifying_control.h"
#include "controls/pictures/image_list.h"
#include "controls/views/tree_items.h"
#include "toolkit/refill.h"
#include "toolkit/typed_name.h"

namespace views {

inline constexpr uint32_t search_timer = 1000, edit_timer = 1001;
inline constexpr uint32_t TVM_EXPANDALL = 0x1164;   // our own. value: an item with all below it, or 0 for all

class TreeView : public NotifyingControl<TreeView> {
    friend Recorded;
    TreeView(HWND window, const CREATESTRUCTA& creation);
    ~TreeView();

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerTree(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerView(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerInput(uint32_t message, uintptr_t word, intptr_t value);

    bool has(uint32_t style) const { return style_ & style; }
    TreeItem* itemOf(HTREEITEM handle) const {   // null for one that has left the tree
        TreeItem* item = items_.find(handle);
        return item && !item->isUnlinked ? item : nullptr;
    }
    static HTREEITEM handleOf(const TreeItem* item) { return item ? item->handle : 0; }

    // ---- telling the parent ----
    static TVITEMA recordOf(const TreeItem* item, uint32_t mask = UINT32_MAX);
    intptr_t tell(int32_t code, uint32_t action, const TVITEMA& before, const TVITEMA& now, POINT drag = {}) const;
    TVITEMA ask(const TreeItem& item, uint32_t wanted, char* buffer = nullptr, int32_t size = 0) const;
    void changeState(TreeItem& item, uint32_t bits, uint32_t state);   // and tells of it

    // ---- items ----
    TreeItem* parentItem(HTREEITEM handle);   // also the invisible root
    HTREEITEM insert(const TVINSERTSTRUCTA& inserted);
    TreeItem* placeByLabel(TreeItem* parent, const TVITEMA& inserted);
    void linked(TreeItem* item, bool byLabel);
    bool remove(HTREEITEM handle);
    void removeAll();
    void removeBelow(TreeItem* parent);
    void removeOne(TreeItem& item);   // which has no children any more
    bool isDoomed(const TreeItem* item) const;
    const TreeItem* heirOf(const TreeItem& item) const;   // where somebody goes on when this one goes; null: none
    void set(TreeItem& item, const TVITEMA& changed);
    void setState(TreeItem& item, uint32_t mask, uint32_t state);
    bool get(TVITEMA& asked) const;
    HTREEITEM neighbour(uintptr_t way, HTREEITEM handle) const;
    const char* labelOf(const TreeItem& item) const;   // until two others have been asked for
    int32_t imageOf(const TreeItem& item) const;
    bool hasChildren(const TreeItem& item) const;
    bool sort(const TVSORTCB& order);
    bool addSorted(TreeItem* parent, const TVSORTCB& order);
    void showSorted(const TreeItem& parent);

    // ---- tree_selection.cpp ----
    bool select(HTREEITEM handle, uint32_t cause, bool updateNow);
    void highlight(HTREEITEM handle, bool updateNow);   // as where something may be dropped
    void showFirst(HTREEITEM handle);
    bool expand(HTREEITEM handle, uintptr_t action);
    void expandAll(HTREEITEM handle);
    void follow(TreeItem& item);   // with what is seen, after it was expanded or collapsed

    // ---- tree_refill.cpp ----
    std::string pathOf(const TreeItem& item) const;
    static size_t keyOf(const TreeItem& item);   // with those of the items that it lies in
    void tellSeen(const platform::TellSeen& tell);
    bool hasItem(std::string_view path) const;
    void missItems(const TreeItem& branch);           // before it goes
    void bringBack(TreeItem& item, uint32_t given);   // what belongs to this one, which has come (toolkit/refill.h)
    void comeBack(HTREEITEM handle, uintptr_t state);
    void scrollBack();   // to what was seen before

    // ---- tree_layout.cpp ----
    void measureRows();   // after a new font or list of pictures
    void setIndent(int32_t indent);
    KZ_BITMAPLIST* setImages(uintptr_t kind, KZ_BITMAPLIST* images);
    void setFont(HFONT font);
    void setRedraw(bool redraws);
    void takeSize(int32_t width, int32_t height);
    bool drawsChecks() const { return has(TVS_CHECKBOXES) && !states_; }
    HFONT fontOf(const TreeItem& item);
    int32_t stateWidthOf(const TreeItem& item) const { return item.stateImage() ? stateWidth_ : 0; }
    int32_t columnOf(const TreeItem& item) const;    // where its button begins, without scrolling
    int32_t labelLeft(const TreeItem& item) const;   // the same
    int32_t labelWidth(TreeItem& item);
    RECT labelPlace(TreeItem& item);   // in the client area
    void layOut();                     // where anything has changed
    void countRows();
    void endMeasuring();
    void countBelow(TreeItem& item, bool come);
    void placeBars();
    void setBar(int32_t bar, const SCROLLINFO& info);
    bool isLaidOut(const TreeItem& item) const { return item.seenIn == layout_; }
    int32_t rowFromTop(const TreeItem& item) const;
    int32_t wholeRows() const { return client_.height() / rowHeight_; }
    bool makeVisible(HTREEITEM handle);
    void fillLastPage();
    void setTop(TreeItem* item);
    bool scrollTo(int32_t row);
    bool scrollDown(uint32_t request, int32_t position, int32_t lines = 1);
    bool scrollSideways(uint32_t request, int32_t position, int32_t lines = 1);
    void turnWheel(uintptr_t word);
    TreeItem* hit(TVHITTESTINFO& test);
    void structureChanged() { isOld_ = true; }
    void repaint();
    void repaint(const TreeItem* item);
    void takeStyle();

    // ---- tree_painting.cpp ----
    void paint(HDC given);
    void drawRow(HDC context, TreeItem& item, int32_t top);
    void drawBranches(HDC context, const TreeItem& item, int32_t top) const;
    void drawPictures(HDC context, const TreeItem& item, int32_t left, int32_t top) const;
    void drawLabel(HDC context, TreeItem& item, const RECT& row, const RECT& label);
    KZ_BITMAPLIST* createDragImage(HTREEITEM handle);

    // ---- tree_input.cpp ----
    bool pressKey(int32_t key, intptr_t flags);
    HTREEITEM targetOf(int32_t key);
    bool scrollByKey(int32_t key);
    void typeCharacter(uint32_t code);
    platform::TypedName::Find finder() const;   // of handles
    void endSearch();
    void press(POINT point);
    void release(POINT point, bool left);
    HTREEITEM clickedNow(POINT point);   // 0 when it has gone
    void pressTwice(POINT point, bool left);
    void move(POINT point, uintptr_t buttons);
    bool isOnItem(uint32_t flags) const;
    bool check(HTREEITEM handle);   // the other state of its check box
    void pointAt(HTREEITEM handle);

    // ---- tree_editor.cpp ----
    HWND edit(HTREEITEM handle);
    void endEdit(bool cancel);
    HTREEITEM forgetEdit();   // the one that a click is about to begin: its item, or 0
    void moveEditor();        // with its item
    void fitEditor();         // to its text
    intptr_t answerCommand(uintptr_t word, intptr_t value);

    // ---- tree_tip.cpp ----
    void tellTip(uint32_t message, uintptr_t word, intptr_t value);   // what the mouse does
    void moveTip(HTREEITEM handle);                                   // to another label; 0: to none
    intptr_t answerTip(NMHDR& header);

    uint32_t style_;
    TreeItems items_;
    TreeItem *selected_ = nullptr, *dropTarget_ = nullptr, *top_ = nullptr;
    int32_t removing_ = 0;   // how many calls are deleting something
    platform::Refill refill_;
    // In the place of the selected item that a timer has taken away, until somebody chooses. TVI_ROOT: there is none; 0: no timer has.
    HTREEITEM next_ = 0;
    bool redraws_ = true, hasFocus_ = false, isEnding_ = false;
    mutable std::string answers_[2];   // labels that the parent told, by turns
    mutable uint32_t answer_ = 0;

    // Children that are known to be in order, so that one more finds its place quickly.
    struct Order {
        TreeItem* parent = nullptr;
        PFNTVCOMPARE compare = nullptr;   // null: by label
        intptr_t value = 0;
        std::vector<TreeItem*> children{};
        ptrdiff_t place = 0;         // where the next one goes
        TreeItem* added = nullptr;   // at the end, and not in order yet
    };
    Order order_;
    const TreeItem* inserted_ = nullptr;   // whose first values are being set
    uint32_t edits_ = 0;                   // changes of labels, and of which items there are
    void orderChanged(const TreeItem* parent) {
        ++edits_;
        if (order_.parent == parent) order_.parent = nullptr;
    }

    HFONT font_, boldFont_ = 0;
    KZ_BITMAPLIST *images_ = nullptr, *states_ = nullptr;   // the program's
    int32_t rowHeight_ = 2, textHeight_ = 1, indent_ = 19;
    SIZE image_, state_;                        // of the pictures
    int32_t imageWidth_ = 0, stateWidth_ = 0;   // with a gap; 0 without pictures
    COLORREF groundColor_, textColor_;          // CLR_NONE: the usual ones

    RECT client_;
    uint32_t layout_ = 1;   // its number; an item has that of the last one in which it was shown
    bool isOld_ = true, barsAreOld_ = true, hasOldPixels_ = false, rowsAreNumbered_ = false, isLayingOut_ = false,
         isPlacingBars_ = false;
    int32_t rows_ = 0, widest_ = 0, topRow_ = 0, scrolledX_ = 0;
    int32_t wheelRest_ = 0, sideWheelRest_ = 0;
    SCROLLINFO bars_[2]{{0, 0, -1, 0, 0, 0}, {0, 0, -1, 0, 0, 0}};   // as they were set last
    HDC measuring_ = 0;                                              // while labels are measured
    HFONT measuringFont_ = 0;
    bool measuresMany_ = false;

    HWND tip_ = 0;           // shows labels that are cut off
    HTREEITEM tipped_ = 0;   // whose label that is
    std::string tipText_;

    HWND editor_ = 0;
    HTREEITEM edited_ = 0, toEdit_ = 0, hot_ = 0, pressed_ = 0;   // `pressed_`: may be dragged away
    POINT pressPoint_, editedAt_;
    // What was under the pointer when a button went down. Scripts that hear of it may sort, fill or scroll the tree: the click, and the second
    // one of a double click, are still for this item.
    TVHITTESTINFO clicked_{};
    std::string clickedLabel_;
    POINT clickedAt_;           // on the screen
    bool clickIsDone_ = true;   // the click has changed focus or selection, so no editing follows
    bool isSearching_ = false;
    bool isEditInterrupted_ = false;   // a timer's window came over it: the person types on afterwards
    platform::TypedName typed_;        // while its timer runs
};

}   // namespace views
