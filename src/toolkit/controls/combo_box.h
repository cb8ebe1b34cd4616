// The "combobox" control: a field with a list of the class "ComboLBox". What can be typed into stands in an "edit".
//
// The list of CBS_SIMPLE is a child below the field. Else it is a window of its own, which is there from the beginning and
// shown while the list is open. Only then it has an owner: it would end with that, while a program that is told of the end
// may still ask for the items. It never has the focus: keys go to the field, which passes them on. While it is open it has
// the mouse, so a click anywhere closes it.
//
// The height that a program gives includes the open list. The field is 6 higher than the height of its item.

#pragma once

#include "toolkit/controls/recorded.h"
#include "toolkit/list_controls.h"

namespace platform::controls {

class ComboBox : public Recorded<ComboBox> {
    friend Recorded;
    ComboBox(HWND window, const CREATESTRUCTA& creation) : window_(window), style_(creation.style) {}
    static intptr_t editProcedure(HWND edit, uint32_t message, uintptr_t word, intptr_t value);

    bool is(uint32_t style) const { return style_ & style; }
    uint32_t kind() const { return style_ & 3; }
    bool ownsDrawing() const { return is(CBS_OWNERDRAWFIXED | CBS_OWNERDRAWVARIABLE); }
    bool hasTexts() const { return !ownsDrawing() || is(CBS_HASSTRINGS); }

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerCombo(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t toList(uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {
        return SendMessageA(list_, message, word, value);
    }
    intptr_t toEdit(uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {
        return edit_ ? SendMessageA(edit_, message, word, value) : CB_ERR;
    }
    intptr_t hear(HWND from, uint16_t notification);   // from the edit or the list
    void tell(uint16_t notification) const { notifyParent(window_, notification); }

    // ---- combo_box.cpp ----
    bool make(const CREATESTRUCTA& creation);
    void measure();
    void setFont(HFONT font, bool redraw);
    void takeHeight(WINDOWPOS& position);
    void fitField();
    void layOut();
    int32_t fieldHeight() const { return itemHeight_ + 6; }
    intptr_t setText(const char* text);
    std::string text() const;
    void showSelected();                                                                      // its text in the field
    intptr_t shownItem() const { return isOpen_ ? selectedBefore_ : toList(LB_GETCURSEL); }   // in the field

    // ---- combo_box_input.cpp: opening and closing, mouse and keys ----
    bool markTyped();
    void open();
    void close(bool accept);
    void leave();
    void openAgain();
    RECT placeOfList() const;
    void placeList(uint32_t flags);                                      // the open one, at its field
    void passToList(uint32_t message, uintptr_t word, intptr_t value);   // a key
    bool pressKey(uint32_t message, int32_t key);                        // false for one that means nothing here
    intptr_t wantedKeys(intptr_t value) const;                           // of what WM_GETDLGCODE asks about
    void press(POINT point);
    void pointAt(POINT point);   // the mouse is there
    bool isComingBack() const;   // from where he was led or looked something up, and not to begin anew
    void focusChanged(bool hasFocus);

    // ---- combo_box_view.cpp ----
    bool isMirrored() const;
    RECT arrowPlace() const;
    RECT itemPlace() const;   // between the edge and the arrow
    void paint(HDC context);
    void drawItem(HDC context, const RECT& place);
    void redrawField() const;

    const HWND window_;
    uint32_t style_;
    HWND edit_ = 0, list_ = 0;

    HFONT font_ = 0;
    int32_t itemHeight_ = 16;     // of the field
    bool hasOwnHeight_ = false;   // the program has set it
    int32_t openHeight_ = 0;      // with the list, as the program wants it
    int32_t listWidth_ = 0;       // at least
    bool isOpen_ = false, hasFocus_ = false, arrowIsUnderPointer_ = false;
    bool comesBack_ = false;        // the person, who has left the edit only for a look elsewhere
    bool leftUnprompted_ = false;   // a timer took it, and may give it back at once
    int32_t selectedBefore_ = -1;   // when the list was opened
    int32_t keyed_ = -1;            // what keys have marked in the open list
    std::string markedBefore_;      // the same, while a box of a timer keeps the list closed
    bool takesOver_ = false;        // the control itself is changing the edit
};

}   // namespace platform::controls
