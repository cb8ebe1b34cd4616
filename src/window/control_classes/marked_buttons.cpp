// Buttons with a mark: check buttons, whose mark is on, off, or undecided, and option buttons, one of which is chosen in each group
// (windows/option_groups.cpp).

#include "controls/look/control_look.h"
#include "objmgr/instances/instance_fields.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/control_classes/buttons.h"
#include "window/control_classes/control_class.h"
#include "window/controls/filling.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"

using namespace updates;
using filling::Fields;
using system_classes::CheckButton;
using system_classes::OptionButton;

namespace {

template <class Button>
CheckButtonData& fill(Fields& fields) {
    fields.begin("button", 0);
    fields.appearance<Button>();
    fields.control().text = fields.text(Button::Text);
    fields.style(BS_LEFTTEXT, fields.isSet(Button::TextOnLeft));
    fields.style(buttons::right_aligned, fields.isSet(Button::RightToLeft));
    fields.extendedStyle(WS_EX_RTLREADING, fields.isSet(Button::RightToLeft));
    fields.onlyDrawnBorder(Button::BorderStyle, border_none);
    auto& data = fields.data<CheckButtonData>();
    data.isChecked = fields.isSet(Button::Checked);
    return data;
}

void fillCheckButton(Fields& fields) {
    fill<CheckButton>(fields).isUndecided = fields.isSet(CheckButton::Undecided);
    const bool marksItself = fields.isSet(CheckButton::AutoCheck);
    if (fields.isSet(CheckButton::ThreeStates))
        fields.style(marksItself ? BS_AUTO3STATE : BS_3STATE);
    else
        fields.style(marksItself ? BS_AUTOCHECKBOX : BS_CHECKBOX);
}

void fillOptionButton(Fields& fields) {
    fill<OptionButton>(fields);
    fields.style(fields.isSet(OptionButton::AutoCheck) ? BS_AUTORADIOBUTTON : BS_RADIOBUTTON);
    fields.state<OptionButtonState>();
}

void setUp(obThis*, FN_CTLDATA& control) {
    const auto& data = dataOf<CheckButtonData>(control);
    if (data.isChecked) tell(control, BM_SETCHECK, BST_CHECKED);
    if (data.isUndecided) tell(control, BM_SETCHECK, BST_INDETERMINATE);
}

template <bool is_undecided>
void checked(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdChecked(session, control, field, is_undecided);
}

constexpr ChangedFields check_button_changes[] = {
    {CheckButton::FontHeight, CheckButton::Enabled, appearance<CheckButton>},
    {CheckButton::Text, buttons::borderedText},
    {CheckButton::Checked, checked<false>},
    {CheckButton::Undecided, checked<true>},
    {CheckButton::BorderStyle, border<no_field, CheckButton::BorderStyle>},
    {CheckButton::AutoCheck, CheckButton::RightToLeft, recreate},
};
static_assert(control_classes::haveRows<CheckButton, check_button_changes>());

constexpr ChangedFields option_button_changes[] = {
    {OptionButton::FontHeight, OptionButton::Enabled, appearance<OptionButton>},
    {OptionButton::Text, buttons::borderedText},
    {OptionButton::Checked, checked<false>},
    {OptionButton::BorderStyle, border<no_field, OptionButton::BorderStyle>},
    {OptionButton::AutoCheck, OptionButton::RightToLeft, recreate},
};
static_assert(control_classes::haveRows<OptionButton, option_button_changes>());

}   // namespace

CONTROL_PROCEDURE(FN_CheckBoxWnd) {
    buttons::tellFocus(message);
    switch (message.number) {
    case BM_SETCHECK:
        FN_CtlSetIntField(message.window, CheckButton::Checked, static_cast<int32_t>(message.word));
        break;
    case WM_ENABLE:
    case BM_SETSTATE: return message.byEvent(FN_BmToToken);
    default: break;
    }
    return buttons::answer(message);
}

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

extern constexpr ControlClass check_button{
    .kind = kind_button,
    .fill = fillCheckButton,
    .procedure = FN_CheckBoxWnd,
    .changes = check_button_changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .letterField = CheckButton::Text,
    .hasFont = true,
    .hasBackground = true,
};
extern constexpr ControlClass option_button{
    .kind = kind_button,
    .fill = fillOptionButton,
    .procedure = FN_RadioButtonWnd,
    .changes = option_button_changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .letterField = OptionButton::Text,
    .hasFont = true,
    .hasBackground = true,
};

}   // namespace control_classes
