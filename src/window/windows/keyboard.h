// Using a window by keys: the tab order, letters that stand for controls, Enter and Escape, groups of option buttons.
//
// Applications' windows are no dialogs, so all this is the window layer's. What it does around the event of a control's
// notification stands here, too: before it the object's fields follow the control, after it the class does its own part.

#pragma once

#include <type_traits>

#include "toolkit/window.h"
#include "window/active_objects.h"

inline namespace application {   // within the library

// What each control's procedure asks first: colours, dragging, activity, keys. Not 0: nothing more is to be done.
intptr_t FN_CtlDefaultProc(HWND window, uint32_t message, uintptr_t word, intptr_t value);
// A control gets the keyboard, and its script hasn't heard of it. False when that of the control before has sent it elsewhere.
bool FN_CtlEntered(HWND window, HWND from);
int32_t FN_CtlKeyDown(HWND window, uint32_t message, uintptr_t key, intptr_t value);   // 1 when it was for the window
// While a key, or the window's opening, gives a field the focus: its value is selected, as in dialogs, and so is what scripts that hear of it put
// there instead. Typed into an old date or number, a new one would go through others that don't exist, or become one of both: 80 before 45.5 is
// 805.5. Behind a whole code nothing can be typed at all. A text that may have several lines is gone on with.
class EnteredField {
public:
    explicit EnteredField(HWND field);
    ~EnteredField();
    EnteredField& operator=(EnteredField&&) = delete;

private:
    HWND around_;   // a script of one may lead to the next
};
void FN_CtlFilled(HWND field);                    // a script has given it a value
HWND FN_WndNextTabStop(const FN_CTLDATA& from);   // or the one before, with Shift. 0 for none
// The window has the keys itself: the control where somebody was is hidden or minimised, or there was none.
void FN_WndTabFromWindow(const FN_CTLDATA& window);
// What a key stands for is looked for in the object that has the keys, then in each around it, up to the window: the same object may stand there
// twice.
template <class Search>
std::invoke_result_t<Search, const FN_CTLDATA&> nearestTo(HWND keys, Search search) {
    for (const FN_CTLDATA* around = controlAround(keys); around; around = controlAround(GetParent(around->window))) {
        if (const auto found = search(*around)) return found;
        if (around->type() == class_window) break;
    }
    return {};
}
inline bool isUsable(HWND control) {
    return control && IsWindowEnabled(control) && IsWindowVisible(control);
}
int32_t FN_CtlMnemonic(HWND control, uint32_t character);     // 1 when a control took it
intptr_t FN_CtlHasLetter(HWND control, uint32_t character);   // asked with a held key, which presses nothing
int32_t FN_WndDefaultCancelKey(HWND window, uintptr_t key);   // 1 when it pressed a button
int32_t FN_WndHasDefaultButton(HWND window);
// The one that Enter or Escape presses (default_button.cpp): if possible one that is seen. 0 for none.
HWND buttonFor(const FN_CTLDATA& window, uintptr_t key);
void FN_ButtonFocused(HWND button);
// When the keyboard has gone from a push button, or other buttons are seen. A button that has lost it to another window is still the one that
// Enter presses.
void showDefaultButton(HWND window, HWND focus);
void FN_ButtonDrawDefault(HWND button, int32_t on);
// A script has made a control the one that Enter or Escape presses, or no longer.
void FN_WndSetDefault(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_WndSetCancel(obThis* session, FN_CTLDATA* control, uint32_t field);
void FN_WndCloseDropDowns(HWND window);
void FN_EditNotifyModified(HWND edit, HWND tested, uint32_t code);

void FN_RadioGroupsBuild(HWND window);
int32_t FN_RadioCheckInGroup(FN_CTLDATA* button, int32_t clicked);
void FN_GroupBoxFocus(HWND group);

void FN_CtlNotifyBefore(obThis* session, FN_CTLDATA* control, uintptr_t word, intptr_t value);
intptr_t FN_CtlNotifyAfter(obThis* session, FN_CTLDATA* control, uintptr_t word, intptr_t value);

}   // namespace application
