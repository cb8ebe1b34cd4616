// Option buttons, one of which is chosen in each group (windows/option_groups.cpp).

#include "controls/look/control_look.h"
#include "objmgr/instances/instance_fields.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/control_classes/buttons.h"
#include "window/control_classes/control_class.h"
#include "window/controls/creation.h"
#include "window/controls/filling.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"

using namespace updates;
using filling::Fields;
using system_classes::OptionButton;

namespace {

void fill(Fields& fields) {
    fields.begin("button", 0);
    fields.appearance<OptionButton>();
    fields.control().text = fields.text(OptionButton::Text);
    fields.style(fields.isSet(OptionButton::AutoCheck) ? BS_AUTORADIOBUTTON : BS_RADIOBUTTON);
    fields.style(BS_LEFTTEXT, fields.isSet(OptionButton::TextOnLeft));
    fields.style(buttons::right_aligned, fields.isSet(OptionButton::RightToLeft));
    fields.extendedStyle(WS_EX_RTLREADING, fields.isSet(OptionButton::RightToLeft));
    fields.onlyDrawnBorder(OptionButton::BorderStyle, border_none);
    fields.data<CheckButtonData>().isChecked = fields.isSet(OptionButton::Checked);
    fields.state<OptionButtonState>();
}

void setUp(obThis*, FN_CTLDATA& control) {
    if (dataOf<CheckButtonData>(control).isChecked) tell(control, BM_SETCHECK, BST_CHECKED);
}

constexpr ChangedFields changes[] = {
    {OptionButton::FontHeight, OptionButton::Enabled, appearance<OptionButton>},
    {OptionButton::Text, buttons::borderedText},
    {OptionButton::Checked, buttons::checked},
    {OptionButton::AutoCheck, OptionButton::TextOnLeft, recreate},
    {OptionButton::BorderStyle, border<no_field, OptionButton::BorderStyle>},
    {OptionButton::RightToLeft, recreate},
};
static_assert(control_classes::haveRows<OptionButton, changes>());

}   // namespace

CONTROL_PROCEDURE(FN_RadioButtonWnd) {
    const HWND window = message.window;
    switch (message.number) {
    case WM_MOVE: {
        const intptr_t answer = buttons::answer(message);
        FN_RadioGroupsBuild(GetParent(window));
        return answer;
    }
    case WM_SETFOCUS: {   // the platform's button would choose itself with the focus
        FN_CtlNotifyParent(window, button_focused);
        const FN_CTLDATA* control = message.control();
        const bool isChecked = SendMessageA(window, BM_GETCHECK, 0, 0) != 0;
        const bool isForProgram =
            control && !isChecked && !ob_get_int_field(control->session, control->instance, OptionButton::AutoCheck);
        if (isForProgram) SendMessageA(window, BM_SETCHECK, 1, 0);
        const intptr_t answer = message.byEvent(FN_BmToToken);
        if (isForProgram) SendMessageA(window, BM_SETCHECK, 0, 0);
        return answer;
    }
    case WM_KILLFOCUS: FN_CtlNotifyParent(window, button_left); break;
    case BM_SETCHECK: FN_CtlSetIntField(window, OptionButton::Checked, static_cast<int32_t>(message.word)); break;
    case WM_ENABLE:
    case BM_SETSTATE: return message.byEvent(FN_BmToToken);
    default: break;
    }
    return buttons::answer(message);
}

namespace control_classes {

extern constexpr ControlClass option_button{
    .type = class_option_button,
    .kind = kind_button,
    .fill = fill,
    .procedure = FN_RadioButtonWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .letterField = OptionButton::Text,
    .hasFont = true,
    .hasBackground = true,
};

}   // namespace control_classes
