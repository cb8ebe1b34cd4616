// The procedures of buttons, and of what is a button to the platform: pictures, labels, frames around groups.

#include <algorithm>
#include <cstring>

#include "objmgr/instances/instance_fields.h"
#include "platform/text.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "window/controls/control_messages.h"
#include "window/events/believed_values.h"
#include "window/pictures/drawing.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;
using system_classes::CheckButton;
using system_classes::Label;
using system_classes::OptionButton;

namespace {

constexpr uint32_t animation_timer = 13, link_timer = 20;

intptr_t answerButton(const Message& message) {
    return answerUsual(message, FN_BmToToken);
}

bool isOwnerDrawn(HWND window) {
    return (static_cast<uint32_t>(GetWindowLongA(window, GWL_STYLE)) & 0xF) == BS_OWNERDRAW;
}

// A label, a picture or a graph tells only of the focus.
void tellFocus(const Message& message) {
    if (message.number == WM_SETFOCUS) FN_CtlNotifyParent(message.window, button_focused);
    if (message.number == WM_KILLFOCUS) FN_CtlNotifyParent(message.window, button_left);
}

// ---- the button that Enter presses looks so: the one with the focus, or else the window's default button

WindowState* windowWithDefault(HWND button) {
    WindowState* window = windowStateOf(FN_CtlFromHwnd(FN_FindFrameWindow(button)));
    return window && window->defaultButton ? window : nullptr;
}

void showAsDefault(WindowState& window, HWND button) {
    if (window.shownDefaultButton == button) return;
    if (window.shownDefaultButton) FN_ButtonDrawDefault(window.shownDefaultButton, 0);
    window.shownDefaultButton = button;
    FN_ButtonDrawDefault(button, 1);
}

bool isPushButton(const FN_CTLDATA* control) {
    return control && (control->type == class_push_button || control->type == class_picture_button);
}

void giveDefaultBack(HWND button, HWND focus) {
    WindowState* window = windowWithDefault(button);
    if (!window || !focus || FN_FindFrameWindow(focus) != FN_FindFrameWindow(button)) return;
    if (!isPushButton(FN_CtlFromHwnd(focus))) showAsDefault(*window, window->defaultButton);
}

// ---- the address of a link stands in the frame's line of help while the pointer is on it

const char* linkOf(FN_CTLDATA* control) {
    if (!control || !control->data) return nullptr;
    const char* link = control->type == class_link_label     ? dataOf<LabelData>(*control).link
                       : control->type == class_link_picture ? dataOf<PictureData>(*control).link
                                                             : nullptr;
    return link && *link ? link : nullptr;
}

HWND frameWithHelp(const FN_CTLDATA* control) {
    const HWND active = FN_RtActiveWnd(control->session);
    const WindowState* state = windowStateOf(FN_CtlFromHwnd(active));
    return state && state->kind == window_frame && state->helpLine ? active : 0;
}

void showLink(HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    const char* link = linkOf(control);
    const HWND frame = link ? frameWithHelp(control) : 0;
    if (frame && SetTimer(window, link_timer, 500, nullptr)) FN_MicroHelpSet(frame, link);
}

void hideLink(HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    const char* link = linkOf(control);
    if (!link || !KillTimer(window, link_timer)) return;
    const HWND frame = frameWithHelp(control);
    const WindowState* state = frame ? windowStateOf(FN_CtlFromHwnd(frame)) : nullptr;
    if (state && state->helpText == link) FN_MicroHelpSet(frame, nullptr);
}

void hideLinkOutside(HWND window) {
    POINT pointer{};
    RECT place{};
    GetCursorPos(&pointer);
    GetWindowRect(window, &place);
    if (!place.contains(pointer)) hideLink(window);
}

// Whether the message was only for the link.
bool followLink(const Message& message) {
    if (message.number == WM_MOUSEMOVE) showLink(message.window);
    if (message.number == WM_DESTROY) hideLink(message.window);
    if (message.number != WM_TIMER || message.word != link_timer) return false;
    hideLinkOutside(message.window);
    return true;
}

bool animate(const Message& message) {
    if (message.number != WM_TIMER || message.word != animation_timer) return false;
    if (FN_CTLDATA* control = message.control()) FN_AnimPictureTick(control);
    return true;
}

}   // namespace

CONTROL_PROCEDURE(FN_CheckBoxWnd) {
    tellFocus(message);
    switch (message.number) {
    case BM_SETCHECK:
        FN_CtlSetIntField(message.window, CheckButton::Checked, static_cast<int32_t>(message.word));
        break;
    case WM_ENABLE:
    case BM_SETSTATE: return message.byEvent(FN_BmToToken);
    default: break;
    }
    return answerButton(message);
}

CONTROL_PROCEDURE(FN_CommandButtonWnd) {
    const HWND window = message.window;
    switch (message.number) {
    case WM_SETFOCUS:
        if (WindowState* around = windowWithDefault(window)) showAsDefault(*around, window);
        break;
    case WM_KILLFOCUS: giveDefaultBack(window, static_cast<HWND>(message.word)); break;
    case WM_TIMER:
        if (animate(message)) return 0;
        break;
    case WM_LBUTTONDBLCLK:
        if (!isOwnerDrawn(window)) break;
        SendMessageA(window, BM_SETSTATE, 1, 0);
        SendMessageA(window, BM_SETSTATE, 0, 0);
        break;
    default: break;
    }
    tellFocus(message);
    return answerButton(message);
}

CONTROL_PROCEDURE(FN_GraphWnd) {
    tellFocus(message);
    return message.number == WM_ERASEBKGND ? 0 : answerButton(message);
}

CONTROL_PROCEDURE(FN_PictureWnd) {
    tellFocus(message);
    return animate(message) || followLink(message) ? 0 : answerButton(message);
}

// A label keeps its text itself: the platform's button has none.
CONTROL_PROCEDURE(FN_StaticTextWnd) {
    tellFocus(message);
    if (followLink(message)) return 0;
    if (!believed_values::canBePassedOn(message.number, message.value)) return answerButton(message);
    FN_CTLDATA* control = message.control();
    const auto text = [&]() -> const char* {
        if (control && control->state && stateOf<LabelState>(*control).hasText)
            return stateOf<LabelState>(*control).text.c_str();
        return control && control->text ? control->text : "";
    };
    switch (message.number) {
    case WM_SETTEXT:
        FN_CtlSetTextCopy(message.window, reinterpret_cast<const char*>(message.value), Label::Text);
        InvalidateRect(message.window, nullptr, 1);
        return 1;
    case WM_GETTEXT: {
        auto* out = reinterpret_cast<char*>(message.value);
        if (!message.word || !out) return 0;
        const auto room = static_cast<uint32_t>(message.word - 1);
        const auto length = static_cast<uint32_t>(std::strlen(text()));
        const uint32_t copied = length <= room ? length : platform::wholeCharacters(text(), room);
        std::memcpy(out, text(), copied);
        out[copied] = '\0';
        return copied;
    }
    case WM_GETTEXTLENGTH: return static_cast<intptr_t>(std::strlen(text()));
    case WM_ENABLE:
        if (control && control->border) InvalidateRect(message.window, nullptr, 1);
        break;
    case WM_ERASEBKGND:
        if (FN_CtlEraseBkgnd(message.window, static_cast<HDC>(message.word))) return 1;
        break;
    case WM_NCPAINT: {
        const intptr_t answer = message.byEvent(FN_BmToToken);
        if ((control = message.control())) FN_StaticTextNCPaint(control);
        return answer;
    }
    default: break;
    }
    return answerButton(message);
}

CONTROL_PROCEDURE(FN_RadioButtonWnd) {
    const HWND window = message.window;
    switch (message.number) {
    case WM_MOVE: {
        const intptr_t answer = answerButton(message);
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
    return answerButton(message);
}

CONTROL_PROCEDURE(FN_GroupBoxWnd) {
    const HWND window = message.window;
    switch (message.number) {
    case WM_MOVE:
    case WM_SIZE: {
        const intptr_t answer = answerUsual(message);
        FN_RadioGroupsBuild(GetParent(window));
        return answer;
    }
    case WM_SETFOCUS: FN_GroupBoxFocus(window); break;
    case WM_ENABLE: InvalidateRect(window, nullptr, 1); return 1;
    case WM_ERASEBKGND:
        if (FN_CtlEraseBkgnd(window, static_cast<HDC>(message.word))) return 1;
        break;
    case WM_NCHITTEST: {   // so that it gets the mouse's messages
        const intptr_t hit = message.byEvent(tokenOf("nchittest"));
        return hit == HTTRANSPARENT ? HTCLIENT : hit;
    }
    default: break;
    }
    return answerUsual(message);
}
