#include "window/control_classes/buttons.h"

#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"

namespace buttons {

void tellFocus(const control_messages::Message& message) {
    if (message.number == WM_SETFOCUS) FN_CtlNotifyParent(message.window, button_focused);
    if (message.number == WM_KILLFOCUS) FN_CtlNotifyParent(message.window, button_left);
}

intptr_t answer(const control_messages::Message& message) {
    const HWND window = message.window;
    const bool wasHeld = message.number == WM_LBUTTONDOWN && platform::isDown(VK_LBUTTON);
    const intptr_t answer = control_messages::answerUsual(message, FN_BmToToken);
    // A question of the field that was left has got the release.
    if (wasHeld && !platform::isDown(VK_LBUTTON) && SendMessageA(window, BM_GETSTATE, 0, 0) & BST_PUSHED)
        FN_ButtonPress(window);
    return answer;
}

void borderedText(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdText(session, control, field);
    updates::redraw(control->window, control->type() == class_group_frame);
}

}   // namespace buttons
