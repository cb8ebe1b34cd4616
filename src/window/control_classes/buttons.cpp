#include "window/control_classes/buttons.h"

#include "toolkit/controls.h"
#include "window/controls/updates.h"

namespace buttons {

void tellFocus(const control_messages::Message& message) {
    if (message.number == WM_SETFOCUS) FN_CtlNotifyParent(message.window, button_focused);
    if (message.number == WM_KILLFOCUS) FN_CtlNotifyParent(message.window, button_left);
}

intptr_t answer(const control_messages::Message& message) {
    return control_messages::answerUsual(message, FN_BmToToken);
}

intptr_t answerAsText(const control_messages::Message& message) {
    thread_local HWND before = 0;   // the control that had the keys
    const auto isOnlyClicked = [&] {
        const FN_CTLDATA* const control = message.control();
        return control && !control->tabOrder;
    };
    if (message.number == WM_SETFOCUS) {
        const FN_CTLDATA* const left =
            controlAround(static_cast<HWND>(message.word));   // a list has its field only with the keys
        before = left ? left->window : 0;
    }
    if (message.number == WM_GETDLGCODE && isOnlyClicked()) return DLGC_STATIC;
    const intptr_t done = answer(message);
    if (message.number == WM_LBUTTONUP && GetFocus() == message.window && isOnlyClicked() && IsWindowVisible(before))
        SetFocus(before);
    return done;
}

void borderedText(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdText(session, control, field);
    updates::redraw(control->window, control->type() == class_group_frame);
}

}   // namespace buttons
