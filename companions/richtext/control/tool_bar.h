// The bar above a text for its fonts and its alignment.

#pragma once

#include "editor.h"
#include "toolkit/drawing.h"

namespace richtext {

class ToolBar {
public:
    explicit ToolBar(Editor& editor) : editor_(editor) {}

    static constexpr int32_t height = 30;

    void place(HWND window, const RECT& place);   // an empty one: there is no bar
    void update();                                // after a change of the selection
    void paint(HDC context);
    bool press(POINT point);   // whether it was meant
    void point(POINT point);
    intptr_t command(uint32_t control, uint32_t notification);   // of its lists

private:
    struct Button;
    static const Button buttons[];
    static constexpr size_t button_count = 6;

    RECT placeOf(size_t button) const;
    bool isOn(const Button& button) const;
    void fillFaces();

    Editor& editor_;
    HWND window_ = 0, faces_ = 0, sizes_ = 0;
    RECT place_;
    size_t pointed_ = button_count;
};

}   // namespace richtext
