// The look of the button that Enter presses.

#include "objmgr/instances/instance_fields.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/windows/keyboard.h"

using namespace system_classes;

inline namespace application {

void FN_ButtonDrawDefault(HWND button, int32_t on) {
    constexpr uint32_t low_byte = 0xFF;
    FN_CTLDATA* control = FN_CtlFromHwnd(button);
    if (!control) return;
    if (control->type() == class_picture_button) {
        stateOf<PictureState>(*control).showsDefault = on;
    } else if (control->type() == class_push_button) {
        const auto style = static_cast<uint32_t>(GetWindowLongA(button, GWL_STYLE));
        SendMessageA(button, BM_SETSTYLE, (on ? style | BS_DEFPUSHBUTTON : style & ~BS_DEFPUSHBUTTON) & low_byte, 0);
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
