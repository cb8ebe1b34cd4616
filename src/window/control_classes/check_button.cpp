// Check buttons: a mark that is on, off, or undecided.

#include "controls/look/control_look.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/control_classes/buttons.h"
#include "window/control_classes/control_class.h"
#include "window/controls/creation.h"
#include "window/controls/filling.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"

using namespace updates;
using filling::Fields;
using system_classes::CheckButton;

namespace {

void fill(Fields& fields) {
    fields.begin("button", 0);
    fields.appearance<CheckButton>();
    fields.control().text = fields.text(CheckButton::Text);
    const bool marksItself = fields.isSet(CheckButton::AutoCheck);
    if (fields.isSet(CheckButton::ThreeStates))
        fields.style(marksItself ? BS_AUTO3STATE : BS_3STATE);
    else
        fields.style(marksItself ? BS_AUTOCHECKBOX : BS_CHECKBOX);
    fields.style(BS_LEFTTEXT, fields.isSet(CheckButton::TextOnLeft));
    fields.style(buttons::right_aligned, fields.isSet(CheckButton::RightToLeft));
    fields.extendedStyle(WS_EX_RTLREADING, fields.isSet(CheckButton::RightToLeft));
    fields.onlyDrawnBorder(CheckButton::BorderStyle, border_none);
    auto& data = fields.data<CheckButtonData>();
    data.isChecked = fields.isSet(CheckButton::Checked);
    data.isUndecided = fields.isSet(CheckButton::Undecided);
}

void setUp(obThis*, FN_CTLDATA& control) {
    const auto& data = dataOf<CheckButtonData>(control);
    if (data.isChecked) tell(control, BM_SETCHECK, BST_CHECKED);
    if (data.isUndecided) tell(control, BM_SETCHECK, BST_INDETERMINATE);
}

void undecided(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_UpdChecked(session, control, field, true);
}

constexpr ChangedFields changes[] = {
    {CheckButton::FontHeight, CheckButton::Enabled, appearance<CheckButton>},
    {CheckButton::Text, buttons::borderedText},
    {CheckButton::AutoCheck, recreate},
    {CheckButton::Checked, buttons::checked},
    {CheckButton::TextOnLeft, CheckButton::ThreeStates, recreate},
    {CheckButton::Undecided, undecided},
    {CheckButton::BorderStyle, border<no_field, CheckButton::BorderStyle>},
    {CheckButton::RightToLeft, recreate},
};
static_assert(control_classes::haveRows<CheckButton, changes>());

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

namespace control_classes {

extern constexpr ControlClass check_button{
    .type = class_check_button,
    .kind = kind_button,
    .fill = fill,
    .procedure = FN_CheckBoxWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .letterField = CheckButton::Text,
    .hasFont = true,
    .hasBackground = true,
};

}   // namespace control_classes
