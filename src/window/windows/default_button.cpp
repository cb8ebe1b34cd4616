// The buttons of a window that Enter and Escape press, and how the first one looks. Controls of other programs may be such buttons, too.

#include "objmgr/instances/instance_fields.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/updates.h"
#include "window/embedding/ole_controls.h"
#include "window/windows/keyboard.h"
#include "window/windows/window_data.h"

using namespace system_classes;

namespace {

uint32_t cancelFieldOf(const FN_CTLDATA& button) {
    return button.type() == class_ole_control ? uint32_t{ActiveXControl::CancelButton} : PushButton::CancelButton;
}
static_assert(ActiveXControl::DefaultButton == +PushButton::DefaultButton);

}   // namespace

inline namespace application {

void FN_WndSetCancel(obThis* session, FN_CTLDATA* control, uint32_t field) {
    WindowState* window = windowStateOf(FN_CtlFromHwnd(control->parent));
    if (!window) return;
    const HWND before = window->cancelButton;
    dataOf<PushButtonData>(*control).isCancel = updates::isSet(session, control, field);
    if (!updates::isSet(session, control, field)) {
        if (before == control->window) window->cancelButton = 0;
        return;
    }
    window->cancelButton = control->window;
    FN_CTLDATA* old = before == control->window ? nullptr : FN_CtlFromHwnd(before);
    if (!old) return;
    ob_set_int_field(session, old->instance, cancelFieldOf(*old), 0);
    dataOf<PushButtonData>(*old).isCancel = false;
}

void FN_WndSetDefault(obThis* session, FN_CTLDATA* control, uint32_t field) {
    const HWND button = control->window;
    WindowState* window = windowStateOf(FN_CtlFromHwnd(control->parent));
    if (!window) return;
    const bool isDefault = updates::isSet(session, control, field);
    const HWND before = window->defaultButton, shown = window->shownDefaultButton;
    if (!isDefault && before != button) return;   // another one is
    window->defaultButton = window->shownDefaultButton = isDefault ? button : 0;
    if (shown != button) FN_ButtonDrawDefault(shown, 0);   // one with the focus
    if (before != button) FN_ButtonSetDefaultLook(before, 0);
    FN_ButtonDrawDefault(button, isDefault);
}

void FN_ButtonDrawDefault(HWND button, int32_t on) {
    constexpr uint32_t low_byte = 0xFF;
    FN_CTLDATA* control = FN_CtlFromHwnd(button);
    if (!control) return;
    if (control->type() == class_picture_button) {
        stateOf<PictureState>(*control).showsDefault = on;
    } else if (control->type() == class_push_button) {
        const auto style = platform::styleOf(button);
        SendMessageA(button, BM_SETSTYLE, (on ? style | BS_DEFPUSHBUTTON : style & ~BS_DEFPUSHBUTTON) & low_byte, 0);
    } else if (control->type() == class_ole_control) {
        KZROI_ControlDisplayAsDefault(stateOf<OleControlState>(*control).control, on);
        if (!IsWindow(button)) return;
    }
    InvalidateRect(button, nullptr, 1);
    UpdateWindow(button);
}

void FN_ButtonSetDefaultLook(HWND button, int32_t on) {
    FN_CTLDATA* control = FN_CtlFromHwnd(button);
    if (!control || !control->instance) return;
    ob_set_int_field(control->session, control->instance, PushButton::DefaultButton, on);
    FN_ButtonDrawDefault(button, on);
}

}   // namespace application
