// Fields for text with several lines.

#include <algorithm>

#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "window/control_classes/text_fields.h"
#include "window/controls/set_up.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"

using namespace control_messages;
using namespace text_fields;
using namespace updates;
using filling::Fields;
using system_classes::TextArea;

void text_fields::fillSeveralLines(Fields& fields, TextAreaData& data) {
    constexpr int32_t last_alignment = 2;   // left, centre, right: the styles have the same numbers
    fields.begin("edit", ES_MULTILINE);
    fields.appearance<TextArea>();
    fields.control().accelerator = static_cast<uint32_t>(fields.number(TextArea::Accelerator));
    fields.style(WS_HSCROLL, fields.isSet(TextArea::HScrollBar));
    fields.style(WS_VSCROLL, fields.isSet(TextArea::VScrollBar));
    fields.style(ES_AUTOHSCROLL, fields.isSet(TextArea::AutoHScroll));
    fields.style(ES_AUTOVSCROLL, fields.isSet(TextArea::AutoVScroll));
    fields.style(ES_NOHIDESEL, !fields.isSet(TextArea::HideSelection));
    fields.extendedStyle(WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR, fields.isSet(TextArea::RightToLeft));
    fields.style(static_cast<uint32_t>(fields.choice(TextArea::Alignment, last_alignment)));
    fields.style(ES_READONLY, fields.isSet(TextArea::DisplayOnly));
    fillTextCase(fields, TextArea::TextCase);
    fields.control().text = fields.typedText(TextArea::Text);
    fields.borderIf(TextArea::Border, TextArea::BorderStyle);
    data.limit = fields.number(TextArea::TextLimit);
    data.tabStops = fields.tabStops(TextArea::TabStops);
    data.isDisplayOnly = fields.isSet(TextArea::DisplayOnly);
    data.takesEnter = fields.isSet(TextArea::KeepEnter);
}

namespace {

void fill(Fields& fields) {
    fillSeveralLines(fields, fields.data<TextAreaData>());
}

void setUp(obThis*, FN_CTLDATA& control) {
    constexpr int32_t longest_text = 32768;
    const auto& data = dataOf<TextAreaData>(control);
    if (control.extendedStyle & WS_EX_LEFTSCROLLBAR)
        SetWindowLongA(control.window, GWL_EXSTYLE, GetWindowLongA(control.window, GWL_EXSTYLE) | WS_EX_LEFTSCROLLBAR);
    tell(control, EM_LIMITTEXT, static_cast<uintptr_t>(std::min(data.limit & 0xFFFF, longest_text)));
    setTabStops(control, EM_SETTABSTOPS, data.tabStops);
    showRightEnd(control);
}

constexpr ChangedFields changes[] = {
    {TextArea::InputMode, read_when_needed},
    {TextArea::FontHeight, TextArea::Enabled, appearance<TextArea>},
    {TextArea::Text, FN_UpdText},
    {TextArea::Border, TextArea::VScrollBar, recreate},
    {TextArea::AutoHScroll, TextArea::AutoVScroll, restyle},
    {TextArea::Alignment, TextArea::TextCase, recreate},
    {TextArea::TextLimit, FN_UpdLimit},
    {TextArea::TabStops, recreate},
    {TextArea::Accelerator, accelerator},
    {TextArea::DisplayOnly, displayOnly},
    {TextArea::BorderStyle, TextArea::HideSelection, recreate},
    {TextArea::KeepEnter, refill},
    {TextArea::RightToLeft, recreate},
};
static_assert(control_classes::haveRows<TextArea, changes>());

}   // namespace

CONTROL_PROCEDURE(FN_MultiLineEditWnd) {
    const FN_CTLDATA* control = message.control();
    const bool takesEnter = control && dataOf<TextAreaData>(*control).takesEnter;
    const auto hasDefault = [&] { return FN_WndHasDefaultButton(message.window) != 0; };
    const auto isItsEnter = [&] { return message.word == VK_RETURN && (takesEnter || !hasDefault()); };
    switch (message.number) {
    case WM_NCDESTROY: return endField(message);
    case WM_GETDLGCODE:
        if (isItsEnter() && !(platform::styleOf(message.window) & ES_READONLY)) return DLGC_WANTALLKEYS;
        break;
    case WM_KEYDOWN:
        return refusesKey(message) || (!isItsEnter() && isForWindow(message)) ? 0 : message.byEvent(FN_EmToToken);
    case WM_KEYUP:
        if (message.word == VK_RETURN && !(takesEnter && !hasDefault())) return 0;
        break;
    case WM_CHAR:
        if (message.word == VK_TAB && GetKeyState(VK_CONTROL) >= 0) return 0;
        if (message.word == VK_RETURN && !takesEnter && hasDefault()) return 0;
        return refusesCharacter(message) ? 0 : message.byEvent(FN_EmToToken);
    default: break;
    }
    return answerUsual(message, FN_EmToToken);
}

namespace control_classes {

extern constexpr ControlClass text_area{
    .kind = kind_edit,
    .fill = fill,
    .procedure = FN_MultiLineEditWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .inputMethodField = TextArea::InputMode,
    .hasFont = true,
    .hasBackground = true,
    .isGreyed = true,
};

}   // namespace control_classes
