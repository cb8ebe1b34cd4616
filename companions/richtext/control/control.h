// The window of class "KZRTC80": a text with its scroll bars, and above it the bars that a script switches on.
//
//     control.cpp   its life, messages and settings      view.cpp       painting, scrolling, the caret
//     input.cpp     keys, mouse, the menu                requests.cpp   what outside code asks by message
//     tool_bar.h    fonts and alignment                  ruler.h        indents and tab stops
//
// The text is drawn on the window itself. Its scroll bars are windows of their own, since they stand beside the text and not beside the bars.
// The control holds its editor, and others may hold it longer: they then find it without a window.

#pragma once

#include "control/notices.h"
#include "control/ruler.h"
#include "control/tool_bar.h"
#include "controls/rich_text.h"
#include "editor.h"
#include "printing/pages.h"
#include "toolkit/window.h"

namespace richtext {

class Control final : public EditorWatcher {
public:
    Control(HWND window, const CREATESTRUCTA& creation);
    ~Control();
    Control& operator=(Control&&) = delete;

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);

    void changed() override;
    void fieldsFilled() override;
    void selectionChanged() override;
    void settingsChanged() override;
    void modifiedChanged() override;

    void takeSettings(const RICHTEXT_CREATION& record);

    // ---- what scripts do, beside the editor's own work
    void setPreview(bool on);
    bool isPreview() const { return preview_ != nullptr; }
    int32_t scrollLines(int32_t lines);   // the first line that is to be seen then, from 1
    int32_t scrollPages(int32_t pages);   // the page of the preview, or 1
    void scrollToCaret();

private:
    struct Parts {
        RECT text, tools, ruler;
    };

    // control.cpp
    void arrange();
    void useWidth();
    bool isChangeable() const { return !editor_->settings.isDisplayOnly && IsWindowEnabled(window_) && !preview_; }
    intptr_t answerText(uint32_t message, uintptr_t word, intptr_t value);

    // view.cpp
    void paint(HDC context);
    void paintText(HDC context, const RECT& part);
    void paintPreview(HDC context);
    void repaint();
    Ink ink() const;
    void updateBars();
    void scrollTo(int32_t x, int32_t y);
    void scrollByBar(bool isVertical, uint32_t request);
    int32_t contentHeight();
    int32_t contentWidth();
    void placeCaret();
    RECT caretPlace();   // in the window
    Position positionAt(POINT point);
    std::shared_ptr<const Object> objectAt(POINT point);
    SIZE previewSize() const;   // of a page, in pixels
    static constexpr int32_t preview_gap = 12;

    // input.cpp
    bool pressKey(int32_t key);   // whether it has done something, so that no character follows
    void typeCharacter(uint32_t character);
    void moveCaret(Position position, bool extends);
    void moveLines(int32_t lines, bool extends);
    void erase(Position until);
    void pressMouse(POINT point, bool extends, bool isTwice);
    void dragMouse(POINT point);
    void endDrag();
    void openMenu(POINT point);
    void toggle(Style style);
    intptr_t command(uint32_t message);   // WM_CUT and its kin

    // requests.cpp
    intptr_t answerRequest(uint32_t request, uintptr_t word, intptr_t value);

    HWND window_;
    Held editor_ = std::make_shared<Editor>();
    HWND verticalBar_ = 0, horizontalBar_ = 0;
    Parts parts_;
    ToolBar toolBar_;
    Ruler ruler_;
    std::unique_ptr<Pages> preview_;

    int32_t x_ = 0, y_ = 0;   // what is scrolled away
    int32_t wantedX_ = -1;    // where the caret would like to be on its way up and down
    bool hasFocus_ = false, isDragging_ = false, dragsWords_ = false, ignoresCharacter_ = false;
    bool isTold_ = true;   // of the last change, by the event Modified
    Range draggedWord_;
    int32_t turned_ = 0;   // of the wheel, less than a step
};

Control* controlOf(const Editor& editor);   // null for one without a window

}   // namespace richtext
