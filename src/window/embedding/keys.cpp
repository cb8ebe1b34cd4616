// Messages that an object in place must have before the window's menu and its controls.
//
// The object's windows lie within those of the application, but know nothing of its tab order, its default button and its events.
// So what a person does in a control is looked at here before it is delivered. Keys belong to the control that has them: those of
// all others are none of its business.

#include "ole/controls/control.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/leaving.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/control_messages.h"
#include "window/embedding/ole_controls.h"
#include "window/embedding/session_objects.h"
#include "window/events/dispatch.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

namespace {

bool isKey(uint32_t message) {
    constexpr uint32_t last_key = 0x0108;
    return message >= WM_KEYDOWN && message <= last_key;
}
bool isMouse(uint32_t message) {
    return message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK;
}

bool isActiveX(const FN_CTLDATA* control) {
    return control && control->type() == class_ole_control;
}

// The object in place that has its window there: also a document, whose window lies beside its control.
KZROICONTROL* objectWith(obThis* session, const FN_CTLDATA* around, HWND window) {
    if (isActiveX(around)) return FN_OleObjectOf(around);
    KZROICONTROL* const object = FN_OleObjectOf(FN_CtlFromHwnd(partOf<SessionObjects>(session).inPlace));
    const HWND own = object ? object->inPlace.window : 0;
    return own && (own == window || IsChild(own, window)) ? object : nullptr;
}

// What the control has no use for leads on from there as from any other one: Tab, Enter and Escape.
bool leadsOn(const MSG& message, const FN_CTLDATA& control) {
    const uintptr_t key = message.word;
    if (key != VK_TAB && key != VK_RETURN && key != VK_ESCAPE) return false;
    if (key == VK_TAB && SendMessageA(message.window, WM_GETDLGCODE, 0, 0) & DLGC_WANTTAB) return false;
    if (FN_OleEats(&control, key)) return false;
    return FN_CtlKeyDown(control.window, message.message, message.word, message.value) || !IsWindow(message.window);
}

// A click beside the object: it leaves. Tools and the frame of a document are its own, though they lie in the application's window.
// False when the click isn't to arrive: it met a control, and what is typed in another one was refused.
bool pressed(const MSG& message, FN_CTLDATA& clicked, obThis* session) {
    const HWND window = clicked.window, around = clicked.applicationWindow();
    const bool isForeign = clicked.type() == class_window && message.window != window;
    if (isForeign) return true;
    const bool getsFocus = isActiveX(&clicked) && message.window != window && !hasFocus(window);
    if (getsFocus && !platform::mayLeaveFor(window)) return false;
    if (IsWindow(around)) FN_OleInPlaceDeactivate(session, around, false, 0);
    if (!getsFocus || !IsWindow(window)) return true;
    SetFocus(window);   // its scripts hear of that
    if (hasFocus(window)) SetFocus(message.window);
    return true;
}

uint32_t eventOf(uint32_t message) {
    switch (message) {
    case WM_LBUTTONUP: return tokenOf("bnclicked");
    case WM_LBUTTONDBLCLK: return tokenOf("bndoubleclicked");
    case WM_RBUTTONDOWN: return tokenOf("rbuttondown");
    case WM_RBUTTONUP: return tokenOf("rbuttonup");
    default: return no_event;
    }
}

}   // namespace

bool FN_OleTakesFocus(const FN_CTLDATA& control) {
    int32_t takesFocus = 1;
    if (isActiveX(&control)) KZROI_ControlGetOKToSetFocus(FN_OleObjectOf(&control), &takesFocus);
    return takesFocus;
}

bool FN_OleEats(const FN_CTLDATA* control, uintptr_t key) {
    int32_t eats = 0;
    if (isActiveX(control) && key == VK_RETURN) KZROI_ControlEatsReturn(FN_OleObjectOf(control), &eats);
    if (isActiveX(control) && key == VK_ESCAPE) KZROI_ControlEatsEscape(FN_OleObjectOf(control), &eats);
    return eats;
}

bool FN_OleKeysTaken(HWND taker, HWND from) {
    const FN_CTLDATA* const left = controlAround(from);
    if (!isActiveX(left) || left->window == from || left->window == taker) return true;
    const HWND window = left->window;
    obThis* const session = left->session;
    if (KZROICONTROL* const object = FN_OleObjectOf(left)) KZROI_ControlUIDeactivate(object);
    FN_CtlNotifyParent(window, button_left);
    FN_OleRsDeactivate(session);
    return GetFocus() == taker;
}

bool FN_OleTranslateAccelerator(const MSG& message) {
    if (!isKey(message.message) && !isMouse(message.message)) return false;
    FN_CTLDATA* const control = controlAround(message.window);
    obThis* const session = control ? control->session : nullptr;
    if (!session || !partOf<SessionObjects>(session).count) return false;
    const HWND window = control->window;
    if (KZROICONTROL* const object =
            isMouse(message.message) && !isActiveX(control) ? nullptr : objectWith(session, control, message.window)) {
        const ole::HeldControl held(*object);
        if (KZROI_ControlInPlaceTranslateAccel(object, &message)) {
            FN_IdleTouch(window);
            return true;
        }
        if (!IsWindow(message.window) || FN_CtlFromHwnd(window) != control) return true;   // a script has closed it
    }
    const bool isWithin = isActiveX(control) && message.window != window;   // in a window of the control itself
    switch (message.message) {
    case WM_KEYDOWN: return isWithin && leadsOn(message, *control);
    case WM_SYSCHAR: return isWithin && FN_CtlMnemonic(window, static_cast<uint32_t>(message.word));
    case WM_LBUTTONDOWN:
        partOf<SessionObjects>(session).isPressUnheard = false;
        if (pressed(message, *control, session)) return !IsWindow(message.window);
        return partOf<SessionObjects>(session).isPressUnheard = true;
    default:
        if (message.message == WM_LBUTTONUP && std::exchange(partOf<SessionObjects>(session).isPressUnheard, false))
            return true;
        if (const uint32_t token = isWithin ? eventOf(message.message) : no_event) {
            FN_InstEvent(session, control->instance, message.word, message.value, token);
            FN_IdleTouch(message.window);
        }
        return !IsWindow(message.window);
    }
}
