#include "window/windows/close_queries.h"

#include <algorithm>

#include "sessions/dispatch.h"
#include "toolkit/message.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/events/dispatch.h"
#include "window/windows/message_parameters.h"
#include "window/windows/opening.h"
#include "window/windows/window_data.h"

namespace {

// Engines of the presentation keep their object in the first word of their window.
bool refuses(HWND window) {
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        const FN_CTLDATA* control = FN_CtlFromHwnd(child);
        if (!control) continue;
        if ((control->kind() == kind_user_object || control->kind() == kind_tab) && refuses(child)) return true;
        if (control->kind() == kind_rowscape && GetWindowLongA(child, 0) &&
            !SendMessageA(child, WM_QUERYENDSESSION, 0, 0))
            return true;
    }
    return false;
}

}   // namespace

inline namespace application {

int32_t FN_WndQueryClose(HWND window) {
    obThis* session = FN_RtFromHwnd(window);
    if (!session) return 1;
    const OwnParameter own(session);
    TurnOfOthers posted(session);
    if (WindowState* state = windowStateOf(window)) state->isAskedToClose = true;
    const intptr_t answer = FN_WndDefault(nullptr, window, WM_NULL, 0, 0, tokenOf("closequery"));
    const bool mayClose = !answer && !refuses(window);
    if (mayClose)
        posted.givePosted();   // such as work that goes with a value, which CloseQuery has taken over and saved
    if (WindowState* state = windowStateOf(window)) {
        state->isAskedToClose = false;
        if (!mayClose && state->opener) state->opener->answer.reset();
    }
    return mayClose;
}

int32_t FN_WndQueryChildWindows(HWND window) {
    obThis* session = FN_RtFromHwnd(window);
    if (!session) return 1;
    std::vector<HWND> all = FN_WndList(session, window);
    const auto hasFocus = [](HWND each) { return each == GetFocus() || IsChild(each, GetFocus()); };
    std::ranges::stable_partition(all, hasFocus);
    for (const HWND within : all) {
        if (!IsChild(window, within) || SendMessageA(within, WM_QUERYENDSESSION, 0, 0)) continue;
        if (platform::isUnprompted() || !IsWindow(within)) return 0;
        if (IsIconic(within)) ShowWindow(within, SW_RESTORE);
        if (!hasFocus(within)) SetFocus(within);
        return 0;
    }
    return 1;
}

void FN_WndEndSessionClose(HWND window) {
    obThis* session = FN_RtFromHwnd(window);
    if (!session) return;
    for (const HWND within : FN_WndList(session, window)) FN_WndEvent(within, 0, 0, tokenOf("close"));
}

}   // namespace application
