// The procedures of lists, views, tab controls and bars.

#include "objmgr/instances/instance_fields.h"
#include "toolkit/input.h"
#include "toolkit/input_method.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "window/controls/control_messages.h"
#include "window/dragging/dragging.h"
#include "window/events/posted_events.h"
#include "window/lists/lists.h"
#include "window/tabs/tab_pages.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;
using system_classes::ListViewControl;
using system_classes::TabControl;

namespace {

void tellBarFocus(const Message& message) {
    if (message.number == WM_SETFOCUS) FN_CtlNotifyParent(message.window, bar_focused);
    if (message.number == WM_KILLFOCUS) FN_CtlNotifyParent(message.window, bar_left);
}

// The width for the horizontal scroll bar is computed with the next painting.
void measureAnew(FN_CTLDATA* list) {
    if (!list || !(list->style & WS_HSCROLL) || !list->state) return;
    stateOf<ListState>(*list).needsExtent = true;
    RECT strip{};
    GetClientRect(list->window, &strip);
    strip.top = strip.bottom - GetSystemMetrics(SM_CYHSCROLL);
    InvalidateRect(list->window, &strip, 1);
}

intptr_t byView(const Message& message) {
    switch (message.number) {
    case WM_SETFOCUS:
    case WM_CHAR:   // finds an item
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: return message.byEvent();   // the view notices a drag itself
    default: return answerUsual(message);
    }
}

}   // namespace

CONTROL_PROCEDURE(FN_ListBoxWnd) {
    FN_CTLDATA* list = message.control();
    switch (message.number) {
    case WM_SETFOCUS:
    case WM_CHAR: return message.byEvent(FN_LbToToken);   // finds an item
    case WM_PAINT:
        if (list && list->state && stateOf<ListState>(*list).needsExtent) {
            stateOf<ListState>(*list).needsExtent = false;
            FN_ListBoxSetExtent(list->session, list);
        }
        break;
    case WM_NCDESTROY:
        message.toControl();
        FN_CtlDefaultProc(message.window, message.number, message.word, message.value);
        return 0;
    case LB_ADDSTRING:
    case LB_INSERTSTRING:
    case LB_DELETESTRING: measureAnew(list); break;
    default: break;
    }
    return answerUsual(message, FN_LbToToken);
}

CONTROL_PROCEDURE(FN_ListViewWnd) {
    if (message.number == WM_SETFOCUS) FN_CtlSetImeMode(message.window, ListViewControl::InputMode);
    if (message.number == WM_IME_NOTIFY) FN_CtlImeNotify(message.window, ListViewControl::InputMode, message.word);
    return byView(message);
}

CONTROL_PROCEDURE(FN_TreeViewWnd) {
    return byView(message);
}

// What the controls on the pages tell goes on to the window.
CONTROL_PROCEDURE(FN_TabControlWnd) {
    const HWND window = message.window;
    FN_CTLDATA* control = message.control();
    switch (message.number) {
    case WM_SIZE: {
        keepFields(message);
        const intptr_t answer = message.byEvent(tokenOf("size"));
        if ((control = message.control())) FN_TabResize(control->session, control);
        return answer;
    }
    case WM_SETFOCUS: return message.byEvent();
    case WM_DRAWITEM:
    case WM_MEASUREITEM:
    case WM_NOTIFY:
    case WM_COMMAND:
    case WM_HSCROLL:
    case WM_VSCROLL: {
        const intptr_t answer = message.toWindow(GetParent(window));
        return answer ? answer : message.toControl();
    }
    case WM_KEYDOWN:
        if (GetFocus() != window) return message.toWindow(GetParent(window)) ? 1 : 0;
        if (FN_CtlKeyDown(window, message.number, message.word, message.value)) return 0;
        return message.byEvent();
    case WM_LBUTTONDOWN:
        if (!FN_CtlDragAuto(window)) break;
        message.toControl();   // a press also chooses the tab
        FN_CtlDefaultProc(window, message.number, message.word, message.value);
        return 0;
    case message_lay_out_pages:
        if (!control) return 0;
        FN_TabResize(control->session, control);
        FN_TabSetCurSel(control->session, control,   // the event Open may have chosen one
                        ob_get_int_field(control->session, control->instance, TabControl::SelectedTab) - 1);
        return 0;
    default: break;
    }
    return answerUsual(message);
}

CONTROL_PROCEDURE(FN_HScrollBarWnd) {
    tellBarFocus(message);
    return answerUsual(message);
}

CONTROL_PROCEDURE(FN_VScrollBarWnd) {
    tellBarFocus(message);
    return answerUsual(message);
}

inline namespace application {

CONTROL_PROCEDURE(FN_HTrackBarWnd) {
    tellBarFocus(message);
    return answerUsual(message);
}

CONTROL_PROCEDURE(FN_VTrackBarWnd) {
    tellBarFocus(message);
    return answerUsual(message);
}

CONTROL_PROCEDURE(FN_ProgressBarWnd) {
    switch (message.number) {
    case WM_MOVE:
    case WM_SETFOCUS:
    case WM_KILLFOCUS: return message.byEvent();
    default: return answerUsual(message);
    }
}

}   // namespace application
