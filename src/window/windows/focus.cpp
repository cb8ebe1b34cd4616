// Which control of a window has the keyboard, and gets it back when the window becomes active again. Also: windows around and within.
//
// The control that the person or a script has chosen last has the keyboard, and its sheet is in front. The toolkit gives it back to a
// top-level window or a page (`platform::lastFocusIn`), also when a script has chosen while the window waited for a dialog, and chooses between a
// frame's own controls and its sheets (toolkit/sheets/client.cpp). A window that has the keyboard itself passes it on: each knows its control to
// focus, the last one that had the keyboard there or that a script chose. Frames and sheets do so a little later, when the session has done what
// waits (`message_set_focus`); whoever has chosen another control by then keeps it.

#include <cstring>

#include "controls/classes.h"
#include "controls/tooltip.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/embedding/ole_controls.h"
#include "window/events/posted_events.h"
#include "window/windows/opening.h"

bool application::isHiddenIn(HWND window, HWND control) {
    while (control != window && GetWindowLongA(control, GWL_STYLE) & WS_VISIBLE) control = GetParent(control);
    return control != window;
}

namespace {

// The first one in the tab order when that one's page is hidden.
HWND seenControl(HWND window, HWND wanted) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    return control && isHiddenIn(window, wanted) ? FN_TabOrderBuild(control->session, window) : wanted;
}

}   // namespace

inline namespace application {

bool hasFocus(HWND window) {
    const HWND focus = GetFocus();
    return focus && window && (focus == window || IsChild(window, focus));
}

void FN_WndRestoreFocus(HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    WindowState* state = windowStateOf(control);
    HWND wanted = state ? state->controlToFocus : 0;
    if (!IsWindow(wanted) || (wanted != window && !IsChild(window, wanted))) return;
    wanted = seenControl(window, wanted);
    if (wanted == window ? GetFocus() == window : hasFocus(wanted)) return;   // the field in a drop-down list has it
    UpdateWindow(window);
    if (!(state = windowStateOf(window))) return;   // a script closed it
    if (!state->toolbars) {
        SetFocus(wanted);
        return;
    }
    state->waitsForFocus = true;
    FN_PostMessageQueued(window, message_set_focus, wanted, 0);
}

void FN_WndRestoreFocusNow(HWND window, HWND wanted) {
    if (WindowState* state = windowStateOf(window)) state->waitsForFocus = false;
    // Where another control or window has the keys, somebody has chosen it meanwhile. Whoever opens several sheets at once wants the last one in
    // front.
    const HWND focus = GetFocus();
    const bool isFree =
        !focus && GetActiveWindow() == platform::topLevelAround(window) && !platform::sheetBehind(window);
    if (focus == window || isFree) SetFocus(seenControl(window, wanted));
}

void FN_WndSetLastFocus(HWND window) {
    const FN_CTLDATA* control = controlAround(window);
    if (!control || control->type() == class_sheet_area) return;
    const bool isEdited = FN_OleIsEdited(control->session, window);   // it has no control's window around it
    if (control->type() == class_window && !isEdited) return;
    if (WindowState* state = windowStateOf(control->applicationWindow()))
        state->controlToFocus = isEdited ? window : control->window;
}

void FN_WndFocusFirst(obThis* session, HWND window) {
    const HWND focus = GetFocus(), active = session->window_data->activeWindow;
    if (focus && (focus == window || IsChild(window, focus)) && active) SetFocus(FN_TabOrderBuild(session, active));
}

HWND FN_FindFrameWindow(HWND window) {
    constexpr char beginning[] = "FNWN";
    for (HWND above = GetParent(window); above; above = GetParent(above)) {
        char name[33] = "";
        GetClassNameA(above, name, sizeof name);
        if (std::strncmp(name, beginning, sizeof beginning - 1) == 0) return above;
    }
    return 0;
}

int32_t FN_WndSendToDescendants(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    int32_t answered = 0;
    for (HWND child = GetWindow(window, GW_CHILD), next; child; child = next) {
        next = GetWindow(child, GW_HWNDNEXT);
        answered |= FN_WndSendToDescendants(child, message, word, value);
        if (SendMessageA(child, message, word, value)) answered = 1;
    }
    return answered;
}

void FN_WndSendToUnownedChildren(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    for (HWND child = GetWindow(window, GW_CHILD), next; child; child = next) {
        next = GetWindow(child, GW_HWNDNEXT);
        if (!GetWindow(child, GW_OWNER)) SendMessageA(child, message, word, value);
    }
}

HWND FN_TooltipWindowGet(HWND window) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    WindowState* state = control ? windowStateOf(control->applicationWindow()) : nullptr;
    if (!state) return 0;
    if (!IsWindow(state->tooltip))
        state->tooltip = CreateWindowExA(0, control_classes::tooltip, "", WS_POPUP | TTS_ALWAYSTIP, CW_USEDEFAULT,
                                         CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, window, 0, nullptr, nullptr);
    return state->tooltip;
}

}   // namespace application
