// A document in place: who it is, how its window makes room, and how it leaves.
//
// The session and each window know the control whose document is edited in place. The control tells by its site when that begins and
// ends (`FN_OleInPlaceActivated`).
//
// A document has the keys exactly while it is edited in place, so its menus work on what has the keys. When others in the window get
// them, by whatever way, it leaves (`FN_OleFocusLost`). When it gives up its menus, as at Escape, its control gets them. Whoever only
// looks into another window, or another sheet, finds it as it was. It leaves also at a click on something that takes no keys.
//
// An object may refuse to leave, as long as it has something to finish: then it is asked again from time to time.

#include "ole/application.h"
#include "ole/controls/control.h"
#include "toolkit/menu.h"
#include "toolkit/messages/after_click.h"
#include "toolkit/messages/dispatching.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_data.h"
#include "window/controls/control_messages.h"
#include "window/embedding/ole_controls.h"
#include "window/embedding/presentations.h"
#include "window/embedding/session_objects.h"
#include "window/object_fields.h"
#include "window/toolbars/tool_set.h"
#include "window/windows/opening.h"

namespace {

constexpr uint32_t message_leave = 0x0500;    // to the control's window: as `FN_OleInPlaceDeactivate`
constexpr uint32_t message_notice = 0x0501;   // the value is the ControlNotice
constexpr uint32_t asked_again_timer = 14, asked_again_after = 200;   // milliseconds

OleControlState* objectStateOf(HWND window) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    return control && control->kind() == kind_ole && control->state ? &stateOf<OleControlState>(*control) : nullptr;
}

KZROICONTROL* objectIn(HWND window) {   // null for none
    return FN_OleObjectOf(FN_CtlFromHwnd(window));
}

// The window of the application around the control, also one that lies in another one.
WindowState* windowAround(HWND control) {
    for (HWND above = GetParent(control); above; above = GetParent(above))
        if (WindowState* state = windowStateOf(above)) return state;
    return nullptr;
}

bool isIn(HWND outer, HWND window) {
    return window && (outer == window || IsChild(outer, window));
}

// Of the document that is edited in a row: it lies in the sheet, beside the controls. 0 where the given window isn't in it.
HWND documentInRowAt(HWND presentation, HWND window) {
    if (!IsWindow(presentation)) return 0;
    const HWND sheet = platform::sheetAround(presentation);
    while (window && GetParent(window) != sheet) window = GetParent(window);
    return window && !FN_CtlFromHwnd(window) ? window : 0;
}

}   // namespace

int32_t FN_OleActivate(KZROICONTROL* control, int32_t activation, const MSG* message) {
    ROIACTIVATEINFO info;
    info.kind = activation;
    info.message = message;
    return static_cast<int16_t>(KZROI_ControlActivate(control, &info));
}

int32_t FN_OleDoDragDrop(obThis* session, ob_obinst* instance) {
    constexpr int32_t no_native_object = -99, not_of_controls = -9;
    KZROICONTROL* const control = ole::controlOf(session, instance);
    if (!control) return no_native_object;
    if (systemClassOf(session, instance) == class_ole_control) return not_of_controls;
    return static_cast<int16_t>(KZROI_ControlDoDragDrop(control));
}

// ---- in and out of place

namespace {

// As `FN_OleInPlaceDeactivate`, for the document of this control.
bool leave(obThis* session, HWND control, HWND window, bool onlyOnce, intptr_t value) {
    KZROICONTROL* const object = objectIn(control);
    if (!object) return true;
    const ole::HeldControl held(*object);
    SessionObjects& objects = partOf<SessionObjects>(session);
    if (objects.inPlace == control) objects.inPlace = 0;
    const HWND focus = GetFocus();
    const bool hadFocus = isIn(object->inPlace.watchedWindow, focus);
    const int32_t status = KZROI_ControlInPlaceDeactivate(object);
    if (ole::codeOf(status) == ole::still_in_place) {
        OleControlState* refusing = objectStateOf(control);
        if (!objects.inPlace && refusing) objects.inPlace = control;
        if (hadFocus && GetFocus() == control && IsWindow(focus)) SetFocus(focus);
        if (onlyOnce || !refusing) return false;
        refusing->windowToLeave = window;
        refusing->messageWhenLeft = value;
        SetTimer(control, asked_again_timer, asked_again_after, nullptr);
        return false;
    }
    if (!IsWindow(control)) return true;
    if (!status) DrawMenuBar(platform::topLevelAround(control));
    return true;
}

}   // namespace

void FN_OleInPlaceActivated(obThis* session, HWND control, bool active) {
    SessionObjects& objects = partOf<SessionObjects>(session);
    if (active && objects.inPlace && objects.inPlace != control) FN_OleInPlaceDeactivate(session, 0, true, 0);
    const bool leavesByItself = !active && objects.inPlace == control;
    if (active || leavesByItself) objects.inPlace = active ? control : 0;
    if (WindowState* window = windowAround(control); window && (active || window->objectInPlace == control))
        window->objectInPlace = active ? control : 0;
    const HWND frame = platform::topLevelAround(control);
    bool hadTools = false;
    if (OleControlState* state = objectStateOf(control)) {
        hadTools = state->frameBorder != RECT{};
        state->documentBorder = state->frameBorder = {};
    }
    if (active) return FN_ToolBarShowAll(FN_ToolBarFromHwnd(frame), false);
    platform::afterClick([frame, hadTools] {
        obThis* const session = IsWindow(frame) ? FN_RtFromHwnd(frame) : nullptr;
        if (!session) return;
        if (!partOf<SessionObjects>(session).inPlace) FN_ToolBarShowAll(FN_ToolBarFromHwnd(frame), true);
        if (hadTools) FN_WndFrameResized(frame);   // the sheets have their place again
    });
    const KZROICONTROL* const object = objectIn(control);
    if (object && isIn(object->inPlace.watchedWindow, GetFocus())) SetFocus(control);
    if (leavesByItself) leave(session, control, 0, false, 0);   // its window, too
}

void FN_OleFocusLost(obThis* session, HWND control) {
    const HWND focus = GetFocus(), document = platform::sheetAround(control), other = platform::sheetAround(focus);
    const FN_CTLDATA* const taker = controlAround(focus);
    // The object's own tools lie in the window itself. And the sheets' area has the focus on the way to another sheet.
    const bool isControl = taker && taker->type() != class_window && taker->type() != class_sheet_area;
    if (isControl && (other == document || other == platform::topLevelAround(control)))
        FN_OleInPlaceDeactivate(session, document, false, 0);
}

bool FN_OleInPlaceDeactivate(obThis* session, HWND window, bool onlyOnce, intptr_t value) {
    const WindowState* state = window ? windowStateOf(window) : nullptr;
    const HWND own = state ? state->objectInPlace : 0, control = own ? own : partOf<SessionObjects>(session).inPlace;
    if (!IsWindow(control)) return true;
    const bool isMeant = !window || own || platform::sheetAround(control) == platform::sheetAround(window) ||
                         (value == WM_CLOSE && isIn(window, control));
    return !isMeant || leave(session, control, window, onlyOnce, value);
}

bool FN_OleIsEdited(obThis* session, HWND window) {
    const SessionObjects& objects = partOf<SessionObjects>(session);
    const KZROICONTROL* const object = objectIn(objects.inPlace);
    const HWND edited = object ? object->inPlace.window : 0;
    return (edited && isIn(edited, window)) || (objects.presentation && IsChild(objects.presentation, window)) ||
           documentInRowAt(objects.presentation, window);
}

void FN_OleLeave(HWND window) {
    obThis* const session = FN_RtFromHwnd(window);
    if (session && partOf<SessionObjects>(session).count + (partOf<SessionObjects>(session).presentation != 0) &&
        FN_OleRsDeactivate(session) && IsWindow(window))
        FN_OleInPlaceDeactivate(session, window, false, 0);
}

bool FN_OleWindowMayClose(obThis* session, HWND window) {
    if (!KZROI_GetActiveObjectCount()) return true;
    if (!FN_OleRsDeactivate(session) || !FN_OleInPlaceDeactivate(session, window, false, WM_CLOSE)) return false;
    if (IsWindow(window)) FN_WndSendToDescendants(window, closingMessage(), 0, 0);
    return true;
}

HWND FN_OlePointInIPWindow(obThis* session, POINT screen) {
    const SessionObjects& objects = partOf<SessionObjects>(session);
    if (const HWND document = documentInRowAt(objects.presentation, WindowFromPoint(screen))) return document;
    const HWND control = objects.inPlace;
    KZROICONTROL* const object = objectIn(control);
    HWND window = 0;
    if (!object || object->inPlaceWindow(&window) || !IsWindow(control)) return 0;
    ScreenToClient(platform::sheetAround(control), &screen);
    return object->pointInIPWindow(screen.x, screen.y) ? window : 0;
}

// ---- what happens around it

void FN_OleResizeBorder(obThis* session, bool ofFrame) {
    const SessionObjects& objects = partOf<SessionObjects>(session);
    if (IsWindow(objects.presentation)) return presentation_objects::resized(objects.presentation);
    const HWND control = objects.inPlace;
    KZROICONTROL* const object = objectIn(control);
    if (!object) return;
    const RECT inside =
        platform::clientArea(ofFrame ? platform::topLevelAround(control) : platform::sheetAround(control));
    KZROI_ControlInPlaceResizeBorder(object, ofFrame, &inside);
}

void FN_OleWindowActivated(obThis* session, HWND window, bool isFrame, bool active) {
    const SessionObjects& objects = partOf<SessionObjects>(session);
    const HWND frame = platform::topLevelAround(window);
    if (const HWND presentation = objects.presentation; IsWindow(presentation)) {
        presentation_objects::windowActivated(presentation, active);
        return FN_ToolBarShowAll(FN_ToolBarFromHwnd(frame), !active);
    }
    const WindowState* state = windowStateOf(window);
    const HWND control = state && state->objectInPlace ? state->objectInPlace : objects.inPlace;
    KZROICONTROL* const object = isIn(window, control) ? objectIn(control) : nullptr;
    if (!object) return;
    KZROI_ControlInPlaceWindowActivated(object, isFrame, active);
    if (!isFrame && IsWindow(frame)) FN_ToolBarShowAll(FN_ToolBarFromHwnd(frame), !active);
}

// ---- the control's own window

bool FN_OleControlMessage(FN_CTLDATA& control, uint32_t message, uintptr_t word, intptr_t value, intptr_t* answer) {
    OleControlState& state = stateOf<OleControlState>(control);
    KZROICONTROL* const object = state.control;
    obThis* const session = control.session;
    if (!object || !session) return false;
    const HWND window = control.window;
    if (message == closingMessage()) {
        if (object->displayType == ole::display_document) object->inPlaceDeactivate(false);
        return true;
    }
    if (message == message_leave || (message == WM_TIMER && word == asked_again_timer)) {
        if (message == WM_TIMER) {
            KillTimer(window, asked_again_timer);
            word = std::exchange(state.windowToLeave, 0);
            value = std::exchange(state.messageWhenLeft, 0);
        }
        const auto leaving = static_cast<HWND>(word);
        if (leaving && !IsWindow(leaving)) return true;
        if (FN_OleInPlaceDeactivate(session, leaving, false, value) && value && IsWindow(leaving))
            PostMessageA(leaving, static_cast<uint32_t>(value), 0, 0);
        return true;
    }
    if (message == message_notice) {
        const platform::Unprompted program(true);   // the document's: somebody may be in the middle of a number there
        constexpr uint32_t first_code = 30;
        FN_CtlNotifyParent(window, static_cast<uint32_t>(value) + first_code);
        return true;
    }
    if (message == WM_DESTROY) {   // while the window around it can be asked
        const ole::HeldControl held(*object);
        if (HWND& inPlace = partOf<SessionObjects>(session).inPlace; inPlace == window) inPlace = 0;
        object->inPlaceDeactivate(true);
        object->leaveInPlace();
        return false;
    }
    ROIFORWARDINFO info{object, window, message, word, value};
    if (!KZROI_ControlForwardMessage(&info)) return false;
    *answer = info.result;
    return true;
}

void FN_OleControlUsed(const MSG& message) {
    const HWND window = message.window;
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    KZROICONTROL* const object = objectIn(window);
    if (!object || stateOf<OleControlState>(*control).isDesigned) return;
    const ole::HeldControl held(*object);
    if (control->type() == class_ole_document) {
        if (message.message != WM_LBUTTONDBLCLK) return;
        if (!control->dragsItself) FN_OleActivate(object, activation_primary, &message);
        return;
    }
    int32_t takesFocus = 0;
    KZROI_ControlGetOKToSetFocus(object, &takesFocus);
    if (takesFocus && GetFocus() == window) KZROI_ControlUIActivate(object);
}
