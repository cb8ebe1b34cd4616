// Fields with an edit mask (controls/masks/edit_mask.h), which may have spin buttons.

#include "controls/masks/edit_mask.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/message.h"
#include "window/control_classes/text_fields.h"
#include "window/controls/creation.h"
#include "window/controls/updates.h"
#include "window/events/believed_values.h"

using namespace control_messages;
using namespace text_fields;
using namespace updates;
using filling::Fields;
using system_classes::MaskedField;

namespace {

void fill(Fields& fields) {
    auto& data = fields.data<MaskedFieldData>();
    fillSeveralLines(fields, data);
    fields.control().windowClass = "KZEDIT80";
    fields.style(ES_AUTOHSCROLL);
    data.type = fields.number(MaskedField::EntryKind);
    data.mask = fields.text(MaskedField::Mask);
    data.skipsAhead = fields.isSet(MaskedField::AutoSkip);
    data.hasSpin = fields.isSet(MaskedField::Spin);
    data.increment = fields.real(MaskedField::SpinIncrement);
    data.range = fields.text(MaskedField::SpinRange);
    data.codes = fields.text(MaskedField::SpinTexts);
    data.usesCodes = fields.isSet(MaskedField::UseSpinTexts);
}

HWND create(obThis* session, FN_CTLDATA& control, HWND parent) {
    const auto& data = dataOf<MaskedFieldData>(control);
    KZE_CREATEINFO info{.context = session->heap, .mask = data.mask, .type = data.type};
    if (data.hasSpin) {
        info.range = data.range;
        info.increment = static_cast<int32_t>(data.increment);
        if (data.usesCodes) info.codes = data.codes;
    }
    info.style = (data.skipsAhead ? mask_autoskip : 0) | (data.hasSpin ? mask_spin : 0) |
                 (data.isDisplayOnly ? mask_only_codes : 0) | (data.usesCodes ? mask_uses_codes : 0);
    return createWith(session, control, {control.style, control.extendedStyle, nullptr, &info}, parent);
}

void setUp(obThis*, FN_CTLDATA& control) {
    KZE_FmtSetDataString(control.window, control.text);
}

void skipsAhead(obThis* session, FN_CTLDATA* control, uint32_t field) {
    KZE_SetAutoskip(control->window, isSet(session, control, field));
}

void spin(obThis* session, FN_CTLDATA* control, uint32_t) {
    const bool hadSpin = dataOf<MaskedFieldData>(*control).hasSpin;
    FN_CtlRefill(session, control);
    const MaskedFieldData& data = dataOf<MaskedFieldData>(*control);
    if (data.hasSpin && !hadSpin) KZE_CreateSpin(control->window);
    if (data.hasSpin)
        KZE_SetSpin(control->window, static_cast<int16_t>(data.increment), data.range, data.codes,
                    data.usesCodes ? spin_uses_codes : 0);
    else if (hadSpin)
        KZE_DestroySpin(control->window);
}

constexpr ChangedFields changes[] = {
    {MaskedField::HScrollBar, MaskedField::AutoVScroll, readOnly},
    {MaskedField::AutoSkip, skipsAhead},
    {MaskedField::Spin, MaskedField::UseSpinTexts, spin},
    {MaskedField::EntryKind, MaskedField::Mask, read_when_needed},
};
static_assert(control_classes::haveRows<MaskedField, changes>());

}   // namespace

CONTROL_PROCEDURE(FN_EditMaskWnd) {
    // Before its scripts hear of it.
    if (message.number == WM_KEYDOWN && message.word == VK_RETURN) masks::showAsRead(message.window);
    if (message.number == WM_KILLFOCUS)
        masks::leave(message.window,
                     platform::isUnprompted() || platform::comesBack(message.window, static_cast<HWND>(message.word)));
    if (message.number == WM_NCDESTROY) return endField(message);
    if (message.number != WM_SETTEXT || !believed_values::canBePassedOn(message.window, message.number, message.value))
        return answerLine(message);
    FN_CtlSetTextField(message.window, reinterpret_cast<const char*>(message.value));
    const intptr_t answer = message.byEvent(FN_EmToToken);
    SendMessageA(message.window, EM_SETMODIFY, 1, 0);
    return answer;
}

namespace control_classes {

extern constexpr ControlClass masked_field{
    .kind = kind_edit,
    .fill = fill,
    .procedure = FN_EditMaskWnd,
    .changes = changes,
    .ancestor = &text_area,
    .create = create,
    .setUp = setUp,
    .inputMethodField = MaskedField::InputMode,
    .hasFont = true,
    .hasBackground = true,
    .isGreyed = true,
};

}   // namespace control_classes
