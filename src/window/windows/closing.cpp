// Closing a window: its event Close, the windows within it, and what remains of it when the system has destroyed it.

#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/upper_layers.h"
#include "platform/thread.h"
#include "platform/within_memory.h"
#include "sessions/runtime_data.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_classes/control_class.h"
#include "window/dde/links.h"
#include "window/dragging/user_objects.h"
#include "window/embedding/ole_controls.h"
#include "window/events/dispatch.h"
#include "window/events/posted_events.h"
#include "window/object_fields.h"
#include "window/toolbars/toolbars.h"
#include "window/windows/opening.h"

using namespace system_classes;

namespace {

constexpr uint32_t event_close = 70;   // token

// Runs what waits for the window under that number.
void dispatchPending(HWND window, uint32_t message) {
    for (MSG waiting; PeekMessageA(&waiting, window, message, message, PM_REMOVE);) DispatchMessageA(&waiting);
}

// A menu goes with the window that shows it, and none shows that of a child. A frame shows the one of its active sheet: a switch may still
// wait, and the old menu must live until then.
void releaseMenu(obThis* session, FN_CTLDATA* control) {
    WindowState& state = stateOf<WindowState>(*control);
    const HWND window = control->window;
    if (!state.menu) return;
    if (state.kind != window_sheet) {
        dispatchPending(window, message_destroy_menu);
        if (GetMenu(window) != state.menu) DestroyMenu(state.menu);
    } else {
        FN_CTLDATA* frame = FN_CtlFromHwnd(control->parent);
        const WindowState* frameState = windowStateOf(frame);
        if (!frameState || frameState->menu == state.menu) return;
        for (MSG waiting; PeekMessageA(&waiting, GetDlgItem(frame->window, sheet_area_id), WM_MDISETMENU, WM_MDISETMENU,
                                       PM_REMOVE);) {
            DispatchMessageA(&waiting);
            dispatchPending(frame->window, message_redraw_menu_bar);
        }
        dispatchPending(frame->window, message_destroy_menu);
        const auto* name = static_cast<const char*>(
            control->instance ? ob_get_ptr_field(session, control->instance, Window::MenuName) : nullptr);
        if (name && *name && GetMenu(frame->window) != state.menu) DestroyMenu(state.menu);
    }
}

}   // namespace

inline namespace application {

void FN_WndClose(HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    WindowState* state = windowStateOf(control);
    if (!state) return;
    obThis* session = control->session;
    const WindowKind kind = state->kind;
    const std::shared_ptr<WaitingScript> opener = state->opener;
    HWND owner = GetWindow(window, GW_OWNER);
    if (!owner || IsIconic(owner) || !IsWindowVisible(owner) || !IsWindowEnabled(owner)) owner = 0;
    state->isClosing = true;
    {
        const OwnParameter own(session);
        FN_WndEvent(window, 0, 0, event_close);
    }
    if (opener && !opener->answer) opener->answer = std::make_unique<KeptMessageParameter>(session);
    for (HWND within : FN_WndList(session, window)) {
        const WindowState* other = windowStateOf(within);
        if (!other || other->isClosing) continue;           // closed with another one, or its end has led here
        if (other->opener) FN_MessageResetParms(session);   // it answers for itself
        FN_WndClose(within);
        if (!(GetWindowLongA(within, GWL_STYLE) & WS_CHILD)) DestroyWindow(within);   // children go with their parent
    }
    FN_DdeServerStop(window);
    const uint32_t keepsKeys = GetActiveWindow() == window ? 0 : SWP_NOACTIVATE;   // somebody may type elsewhere
    if (IsWindow(owner)) SetWindowPos(owner, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | keepsKeys);
    if (kind == window_child) FN_WndFocusFirst(session, window);
    if (kind == window_response) FN_WndEnableOthers(session, window, 1);
    if (IsWindow(window)) FN_OleInPlaceDeactivate(session, window, true, WM_CLOSE);
}

int32_t FN_WndNcDestroy(HWND window) {
    FN_CTLDATA* control = FN_CtlFromHwnd(window);
    WindowState* state = windowStateOf(control);
    if (!state) return 0;
    state->isClosing = true;   // also without its event Close
    obThis* session = control->session;
    FN_RUNTIME_DATA& data = *session->window_data;
    const bool endsLoop = state->isOpened;
    const std::shared_ptr<WaitingScript> opener = state->opener;
    releaseMenu(session, control);
    if (state->kind == window_frame) {
        FN_MicroHelpDestroy(session, control);
        if (state->toolbars) {
            FN_ToolBarSetFlags(state->toolbars, 0, toolbars_with_own_workspace);
            FN_ToolBarUninit(state->toolbars);
        }
    }
    if (data.activeWindow == window) data.activeWindow = 0;
    if (!data.restart && control->instance) ob_destroy_obinst(session, control->instance);
    const int32_t isLast = FN_ActObjRemoveWindow(session, window);
    if (opener) opener->waits.reset();
    if (!endsLoop || data.loopNesting == 0) return isLast;
    // A response window ends its own loop, the last window that of the application, which runs around those of response windows.
    if (opener) opener->isClosed = true;
    const bool endsApplication = isLast && data.loopNesting > data.responseWindows;
    data.pendingLoopExits += endsApplication;
    if (opener || endsApplication) PostThreadMessageA(GetCurrentThreadId(), WM_NULL, 0, 0);   // wakes the loop
    return isLast;
}

}   // namespace application

bool upper_layers::closeWindowOf(obThis* session, ob_obinst* instance) {
    return withinMemory(false, [&] {
        const FN_SYSCLASS type = systemClassOf(session, instance);
        if (!control_classes::find(type) || type == class_data_store || type == class_sheet_area) return false;
        FN_CTLDATA* control = FN_CtlFromInst(session, instance);
        if (!control) return false;
        if (type != class_window) {
            const WindowState* around = windowStateOf(control->parent);
            if (!around || around->isClosing) return false;   // the control goes with its window
            return FN_UserObjectDetach(session, control) == 1;
        }
        const HWND window = control->window;
        FN_WndClose(window);
        return !IsWindow(window) || DestroyWindow(window) != 0;
    });
}
