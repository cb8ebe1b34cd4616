#include "window/controls/control_messages.h"

#include <cstring>

#include "controls/input_modes.h"
#include "foundation/text/storage_text.h"
#include "objmgr/instances/instance_fields.h"
#include "toolkit/input_method.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/controls/creation.h"
#include "window/windows/keyboard.h"

using namespace control_messages;
using system_classes::CheckButton;
using system_classes::DraggableObject;

namespace {

struct Object {
    FN_CTLDATA* control;
    obThis* session;
    ob_obinst* instance;

    explicit Object(HWND window) : control(FN_CtlFromHwnd(window)) {
        session = control ? control->session : nullptr;
        instance = control ? control->instance.get() : nullptr;
    }
    explicit operator bool() const { return instance != nullptr; }
    void set(uint32_t field, int32_t value) const { ob_set_int_field(session, instance, field, value); }
};

}   // namespace

// ---- messages

intptr_t Message::byEvent(uint32_t token) const {
    return FN_WndDefault(control_procedures::previous(window), window, number, word, value, token);
}

intptr_t Message::byEvent(OwnMessages own) const {
    if (number < WM_USER) return byEvent(FN_WmToToken(number));
    return byEvent(own ? own(number - WM_USER) : no_event);
}

intptr_t Message::toControl() const {
    return FN_CallOldProc(control_procedures::previous(window), window, number, word, value);
}

void control_messages::keepFields(const Message& message) {
    if (message.number == WM_MOVE) FN_CtlMoved(message.window, DraggableObject::X, DraggableObject::Y);
    if (message.number == WM_SIZE) FN_CtlSized(message.window, DraggableObject::Width, DraggableObject::Height);
    if (message.number == WM_SHOWWINDOW) FN_CtlShown(message.window, DraggableObject::Visible, message.word != 0);
}

HBRUSH control_messages::colorsAskedFor(const Message& message) {
    if (message.number < WM_CTLCOLORMSGBOX || message.number > WM_CTLCOLORSTATIC) return 0;
    return FN_CtlColorMsg(static_cast<HWND>(message.value), message.window, static_cast<HDC>(message.word));
}

void control_messages::keepInputMode(HWND control, uint32_t message, uintptr_t word) {
    constexpr uintptr_t opened_or_closed = 8;   // the input method
    constexpr int32_t kept_closed = 3;
    const Object object(control);
    const uint32_t field = object ? object.control->controlClass->inputMethodField : 0;
    const int32_t mode = field ? ob_get_int_field(object.session, object.instance, field) : 0;
    if (mode && (message == WM_SETFOCUS || (word == opened_or_closed && mode == kept_closed)))
        SetIMEModeToIMM(control, mode);
}

bool control_messages::mayAnswer(HWND window, uint32_t message, uintptr_t word) {
    if (message == WM_SETFOCUS && !FN_CtlEntered(window, static_cast<HWND>(word))) return false;
    if (message == WM_SETFOCUS || message == WM_IME_NOTIFY) keepInputMode(window, message, word);
    return true;
}

intptr_t control_messages::answerUsual(const Message& message, OwnMessages own) {
    switch (message.number) {
    case WM_MOVE:
    case WM_SIZE:
    case WM_SHOWWINDOW: keepFields(message); break;
    default:
        if (FN_CtlDefaultProc(message.window, message.number, message.word, message.value)) return 0;
    }
    return message.byEvent(own);
}

inline namespace application {

// ---- fields

void FN_CtlMoved(HWND window, uint32_t fieldX, uint32_t fieldY) {
    const Object object(window);
    if (!object) return;
    const HWND around = platform::styleOf(window) & WS_CHILD ? GetParent(window) : 0;
    const RECT place = platform::mapped(platform::windowPlace(window), 0, around);
    object.set(fieldX, FN_ConvertUnits(place.left, horizontal_pixels_to_units));
    object.set(fieldY, FN_ConvertUnits(place.top, vertical_pixels_to_units));
}

void FN_CtlSized(HWND window, uint32_t fieldWidth, uint32_t fieldHeight) {
    const Object object(window);
    if (!object) return;
    const RECT place = platform::windowPlace(window);
    object.set(fieldWidth, FN_ConvertUnits(place.width(), horizontal_pixels_to_units));
    object.set(fieldHeight, FN_ConvertUnits(place.height(), vertical_pixels_to_units));
}

void FN_CtlShown(HWND window, uint32_t field, int32_t shown) {
    const Object object(window);
    if (!object) return;
    object.set(field, shown);
    if (shown)
        object.control->style |= WS_VISIBLE;
    else
        object.control->style &= ~WS_VISIBLE;
}

void FN_CtlSetIntField(HWND window, uint32_t field, int32_t value) {
    const Object object(window);
    if (!object) return;
    object.set(field, value);
    if (object.control->type() == class_check_button) object.set(CheckButton::Undecided, value == 2);
}

void FN_CtlSetTextField(HWND window, const char* text, uint32_t field) {
    const Object object(window);
    if (!object) return;
    ob_set_ptr_field(object.session, object.instance, field,
                     kzstg_strdup(object.session->heap, text ? text : "", object.session->lvalue_pool));
    object.control->text = static_cast<const char*>(ob_get_ptr_field(object.session, object.instance, field));
}

// ---- the parent

void FN_CtlNotifyParent(HWND window, uint32_t code) {
    if (!FN_CtlFromHwnd(window)) return;
    SendMessageA(GetParent(window), WM_COMMAND, platform::halves(GetDlgCtrlID(window), static_cast<int32_t>(code)),
                 window);
}

}   // namespace application
