#include "window/control_classes/buttons.h"

#include "window/controls/updates.h"

namespace buttons {

void tellFocus(const control_messages::Message& message) {
    if (message.number == WM_SETFOCUS) FN_CtlNotifyParent(message.window, button_focused);
    if (message.number == WM_KILLFOCUS) FN_CtlNotifyParent(message.window, button_left);
}

intptr_t answer(const control_messages::Message& message) {
    return control_messages::answerUsual(message, FN_BmToToken);
}

void borderedText(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdText(session, control, field);
    updates::redraw(control->window, control->type() == class_group_frame);
}

}   // namespace buttons
