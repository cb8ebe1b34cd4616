// What the standard controls have in common.
//
// A control keeps its state in its window's extra words, so that a class made from it can add words of its own after them.
// One that shows a text has its font in the first.

#pragma once

#include <string>
#include <string_view>

#include "toolkit/controls.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/window.h"

namespace platform::controls {

inline void notifyParent(HWND window, uint16_t notification) {
    SendMessageA(GetParent(window), WM_COMMAND, halves(GetDlgCtrlID(window), notification),
                 static_cast<intptr_t>(window));
}

// Lets the parent choose colours and background, by one of the WM_CTLCOLOR… messages.
inline HBRUSH colorsFromParent(HWND window, HDC context, uint32_t message) {
    return static_cast<HBRUSH>(SendMessageA(GetParent(window), message, context, static_cast<intptr_t>(window)));
}

// With the system's colours where the parent has no answer.
HBRUSH groundFromParent(HWND window, HDC context, uint32_t message);
// That of a list, which is grey while nobody can choose, unless the program has chosen a colour.
HBRUSH groundOfList(HWND window, HDC context);

// Fills a part of a control with what the parent answered. Where that was the brush that draws nothing, the control is
// transparent, and the parent's own ground shows.
void fillGround(HWND window, HDC context, const RECT& place, HBRUSH ground);
bool isTransparent(HBRUSH ground);

std::string textOf(HWND window);
std::string textOfItem(HWND list, intptr_t item, bool isComboBox = false);   // empty where there is none

// The letter after "&" in a label, as a capital; 0 for none.
uint32_t letterOf(std::string_view label);

// A text as labels are written: grey when the control is disabled, with the letter after "&" underlined.
void drawLabel(HWND window, HDC context, const std::string& text, RECT place, uint32_t format);

// WM_DRAWITEM, for a control that its parent draws.
void drawByParent(HWND window, HDC context, const RECT& place, uint32_t type, uint32_t state,
                  uint32_t action = ODA_DRAWENTIRE, intptr_t item = 0, uintptr_t data = 0);

// Where a request to scroll leads that has a position (SB_THUMBTRACK, SB_THUMBPOSITION). It has only half of the thumb's; a
// program may send any other.
int32_t requestedPosition(HWND window, int32_t bar, uintptr_t request);

inline constexpr int32_t font_word = 0, first_own_word = 4;

inline HFONT fontOf(HWND window) {
    return static_cast<HFONT>(GetWindowLongA(window, font_word));
}

inline void redraw(HWND window) {
    InvalidateRect(window, nullptr, 1);   // an owner that draws it may need a ground
}

// What controls that show a text do alike: a new font, a new text, being enabled. The rest goes to the system.
intptr_t labelProcedure(HWND window, uint32_t message, uintptr_t word, intptr_t value);

// `redrawn`: all of it is drawn for a new size.
void registerControl(const char* name, WNDPROC procedure, uint32_t extraBytes,
                     uint32_t redrawn = CS_HREDRAW | CS_VREDRAW, uint32_t cursor = IDC_ARROW);

class Painting {   // BeginPaint to EndPaint, with the control's font
public:
    Painting(HWND window, HDC given, HFONT font);   // `given`: the context that came with the message, or 0
    ~Painting();
    Painting& operator=(Painting&&) = delete;
    operator HDC() const { return context_; }

private:
    HWND window_;
    PAINTSTRUCT paint_{};
    HDC context_;
    HGDIOBJ fontBefore_ = 0;
    bool isOurs_;
};

}   // namespace platform::controls
