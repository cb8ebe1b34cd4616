#include "window/control_classes/text_fields.h"

#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "window/controls/creation.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"

using namespace control_messages;
using namespace text_fields;
using namespace updates;
using filling::Fields;
using system_classes::TextField;

// ---- what the others have, too

void text_fields::fillTextCase(Fields& fields, uint32_t field) {
    enum { upper = 1, lower = 2 };
    const int32_t wanted = fields.choice(field, lower);
    if (wanted == upper) fields.style(ES_UPPERCASE);
    if (wanted == lower) fields.style(ES_LOWERCASE);
}

void text_fields::displayOnly(obThis* session, FN_CTLDATA* control, uint32_t field) {
    dataOf<FieldData>(*control).isDisplayOnly = isSet(session, control, field);
    SendMessageA(control->window, EM_SETREADONLY, isSet(session, control, field), 0);
}

bool text_fields::isForWindow(const Message& message) {
    return FN_CtlKeyDown(message.window, message.number, message.word, message.value) != 0;
}

namespace {

const FieldData* dataOfField(const Message& message) {
    const FN_CTLDATA* control = message.control();
    return control ? static_cast<const FieldData*>(control->data.get()) : nullptr;
}

}   // namespace

// What would change the text while nobody may. Ctrl+Insert only copies.
bool text_fields::refusesKey(const Message& message) {
    const FieldData* data = dataOfField(message);
    if (!data || !data->isDisplayOnly) return false;
    return message.word == VK_BACK || message.word == VK_DELETE ||
           (message.word == VK_INSERT && GetKeyState(VK_CONTROL) >= 0);
}

bool text_fields::refusesCharacter(const Message& message) {   // Ctrl+C and Ctrl+A are none
    const FieldData* data = dataOfField(message);
    const bool isRefused = data && data->isDisplayOnly && message.word >= ' ';
    if (isRefused) MessageBeep(MB_OK);
    return isRefused;
}

intptr_t text_fields::answerLine(const Message& message) {
    switch (message.number) {
    case WM_KEYDOWN:
        if (message.word == VK_RETURN) FN_EditNotifyModified(message.window, message.window, edit_modified);
        return isForWindow(message) || refusesKey(message) ? 0 : message.byEvent(FN_EmToToken);
    case WM_CHAR:
        if (message.word == VK_TAB || message.word == VK_RETURN || message.word == VK_ESCAPE) return 0;
        return refusesCharacter(message) ? 0 : message.byEvent(FN_EmToToken);
    default: break;
    }
    return answerUsual(message, FN_EmToToken);
}

intptr_t text_fields::endField(const Message& message) {   // the field still finds its descriptor while it ends
    const intptr_t answer = message.byEvent(FN_EmToToken);
    FN_CtlDefaultProc(message.window, message.number, message.word, message.value);
    return answer;
}

// ---- fields with one line

namespace {

void fill(Fields& fields) {
    fields.begin("edit", 0);
    fields.appearance<TextField>();
    fields.control().accelerator = static_cast<uint32_t>(fields.number(TextField::Accelerator));
    fields.style(ES_AUTOHSCROLL, fields.isSet(TextField::AutoHScroll));
    fields.style(ES_PASSWORD, fields.isSet(TextField::Password));
    fields.style(ES_NOHIDESEL, !fields.isSet(TextField::HideSelection));
    fields.style(ES_RIGHT, fields.isSet(TextField::RightToLeft));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING, fields.isSet(TextField::RightToLeft));
    fields.style(ES_READONLY, fields.isSet(TextField::DisplayOnly));
    fillTextCase(fields, TextField::TextCase);
    fields.control().text = fields.typedText(TextField::Text);
    fields.borderIf(TextField::Border, TextField::BorderStyle);
    auto& data = fields.data<FieldData>();
    data.limit = fields.number(TextField::TextLimit);
    data.isDisplayOnly = fields.isSet(TextField::DisplayOnly);
}

HWND create(obThis* session, FN_CTLDATA& control, HWND parent) {
    WindowWish wish{control.style, control.extendedStyle, control.text};
    wish.style &= ~WS_DISABLED;   // it is disabled when it has its text
    return createWith(session, control, wish, parent);
}

void setUp(obThis*, FN_CTLDATA& control) {
    tell(control, EM_LIMITTEXT, static_cast<uintptr_t>(dataOf<FieldData>(control).limit));
    if (control.style & WS_DISABLED) EnableWindow(control.window, 0);
}

constexpr ChangedFields changes[] = {
    {TextField::InputMode, read_when_needed},
    {TextField::FontHeight, TextField::Enabled, appearance<TextField>},
    {TextField::Text, FN_UpdText},
    {TextField::Border, recreate},
    {TextField::AutoHScroll, restyle},
    {TextField::Password, TextField::TextCase, recreate},
    {TextField::TextLimit, FN_UpdLimit},
    {TextField::Accelerator, accelerator},
    {TextField::DisplayOnly, displayOnly},
    {TextField::BorderStyle, TextField::RightToLeft, recreate},
};
static_assert(control_classes::haveRows<TextField, changes>());

}   // namespace

CONTROL_PROCEDURE(FN_SingleLineEditWnd) {
    return answerLine(message);
}

namespace control_classes {

extern constexpr ControlClass text_field{
    .kind = kind_edit,
    .fill = fill,
    .procedure = FN_SingleLineEditWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .create = create,
    .setUp = setUp,
    .inputMethodField = TextField::InputMode,
    .hasFont = true,
    .hasBackground = true,
    .isGreyed = true,
};

}   // namespace control_classes
