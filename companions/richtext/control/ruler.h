// The ruler above a text, and the strip for its tab stops.
//
// Three marks on the ruler are the indents of the paragraphs that are selected: above that of the first line, below those of the others and of
// the right side. They are dragged, as the tab stops on the strip. A click there sets one, and a click on a tab stop takes it away.

#pragma once

#include "editor.h"

namespace richtext {

class Ruler {
public:
    explicit Ruler(Editor& editor) : editor_(editor) {}

    int32_t height() const;
    void place(const RECT& place, int32_t textLeft, int32_t textRight);
    void paint(HDC context, int32_t scrolled);
    bool press(POINT point);   // whether it was meant
    bool drag(POINT point);
    bool release();   // whether a mark was dragged
    void cancel();    // another window has the mouse

private:
    enum Mark { first_line, left, right, tab, none };

    int32_t xOf(int32_t twips) const;
    int32_t twipsAt(int32_t x) const;
    int32_t xOf(Mark mark) const;
    int32_t textWidth() const;

    Editor& editor_;
    RECT place_;
    int32_t textLeft_ = 0, textRight_ = 0, scrolled_ = 0;
    Mark dragged_ = none;
    int32_t pressedX_ = 0, draggedX_ = 0;
    bool isMoved_ = false;   // and stays where the button is released; else it is a click so far
    int32_t tab_ = 0;        // the one that is dragged, where it stood; 0: a new one
};

}   // namespace richtext
