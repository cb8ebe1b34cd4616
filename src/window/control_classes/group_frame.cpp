// Frames with a heading around controls that belong together. They lie behind these.

#include "controls/look/control_look.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/control_classes/buttons.h"
#include "window/control_classes/control_class.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;
using namespace updates;
using filling::Fields;
using system_classes::GroupFrame;

namespace {

void fill(Fields& fields) {
    fields.begin("button", BS_GROUPBOX);
    fields.appearance<GroupFrame>();
    fields.control().text = fields.text(GroupFrame::Text);
    fields.style(buttons::right_aligned, fields.isSet(GroupFrame::RightToLeft));
    fields.extendedStyle(WS_EX_RIGHT | WS_EX_RTLREADING, fields.isSet(GroupFrame::RightToLeft));
    fields.onlyDrawnBorder(GroupFrame::BorderStyle, border_line);
}

constexpr ChangedFields changes[] = {
    {GroupFrame::FontHeight, GroupFrame::Enabled, appearance<GroupFrame>},
    {GroupFrame::Text, buttons::borderedText},
    {GroupFrame::BorderStyle, border<no_field, GroupFrame::BorderStyle>},
    {GroupFrame::RightToLeft, recreate},
};
static_assert(control_classes::haveRows<GroupFrame, changes>());

}   // namespace

CONTROL_PROCEDURE(FN_GroupBoxWnd) {
    const HWND window = message.window;
    if (answerAsLayer(window, message.number, message.word)) return 1;
    switch (message.number) {
    case WM_MOVE:
    case WM_SIZE: {
        const intptr_t answer = answerUsual(message);
        FN_RadioGroupsBuild(GetParent(window));
        return answer;
    }
    case WM_SETFOCUS: FN_GroupBoxFocus(window); break;
    case WM_ENABLE: InvalidateRect(window, nullptr, 1); return 1;
    case WM_NCHITTEST: {   // so that it gets the mouse's messages
        const intptr_t hit = message.byEvent(tokenOf("nchittest"));
        return hit == HTTRANSPARENT ? HTCLIENT : hit;
    }
    default: break;
    }
    return answerUsual(message);
}

namespace control_classes {

extern constexpr ControlClass group_frame{
    .kind = kind_button,
    .fill = fill,
    .procedure = FN_GroupBoxWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .letterField = GroupFrame::Text,
    .hasFont = true,
    .hasBackground = true,
};

}   // namespace control_classes
