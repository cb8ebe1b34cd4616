// The message box, through which a script tells its user something or asks.

#include "objmgr/handlers/call.h"
#include "objmgr/session/session.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"
#include "sessions/runtime_data.h"
#include "sysfunc/conversions.h"
#include "sysfunc/dialogs.h"
#include "toolkit/input.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace sysfunc;

namespace {

constexpr uint32_t MB_DEFBUTTON2 = 0x100, MB_DEFBUTTON3 = 0x200, MB_RIGHT = 0x80000, MB_RTLREADING = 0x100000;
constexpr int32_t not_shown = -1;

enum Buttons { ok, ok_cancel, retry_cancel, abort_retry_ignore, yes_no, yes_no_cancel };

uint32_t iconStyle(int32_t icon) {
    switch (icon) {
    case 1: return MB_ICONHAND;
    case 2: return MB_ICONEXCLAMATION;
    case 3: return MB_ICONQUESTION;
    case 4: return 0;
    default: return MB_ICONASTERISK;
    }
}

uint32_t buttonStyle(int32_t buttons) {
    switch (buttons) {
    case ok_cancel: return MB_OKCANCEL;
    case retry_cancel: return MB_RETRYCANCEL;
    case abort_retry_ignore: return MB_ABORTRETRYIGNORE;
    case yes_no: return MB_YESNO;
    case yes_no_cancel: return MB_YESNOCANCEL;
    default: return MB_OK;
    }
}

uint32_t defaultStyle(int32_t button) {
    return button == 2 ? MB_DEFBUTTON2 : button == 3 ? MB_DEFBUTTON3 : 0;
}

// As the application says.
uint32_t directionStyle(obThis* session) {
    constexpr int32_t right_to_left_field = 11;
    if (!session->appl_instance) return 0;
    const OB_DATA_NODE* field = ot_get_field_lv(session, session->appl_instance, right_to_left_field);
    return field && !field->isNull() && field->integer ? MB_RIGHT | MB_RTLREADING : 0;
}

// The chosen button, counted from 1 in the order of their names.
int32_t buttonNumber(int32_t answer, int32_t buttons) {
    switch (answer) {
    case IDCANCEL: return buttons == ok_cancel || buttons == retry_cancel ? 2 : 3;
    case IDRETRY: return buttons == abort_retry_ignore ? 2 : 1;
    case IDIGNORE: return 3;
    case IDNO: return 2;
    case not_shown: return not_shown;
    default: return 1;
    }
}

// What the person is doing with the mouse or in a menu ends first.
void cancelModes() {
    if (const HWND focus = GetFocus()) SendMessageA(focus, WM_CANCELMODE, 0, 0);
    if (const HWND capture = GetCapture()) SendMessageA(capture, WM_CANCELMODE, 0, 0);
}

// While a box is open its thread may run scripts, but shows no second one. A request to end the thread, which would
// close the box at once, waits until the user has answered.
int32_t showBox(const obThis* session, const char* text, const char* title, uint32_t style) {
    thread_local bool isShown = false;
    cancelModes();
    if (isShown || GetCapture()) return not_shown;
    isShown = true;
    MSG quit;
    const bool hasToQuit = PeekMessageA(&quit, 0, WM_QUIT, WM_QUIT, PM_REMOVE);
    const int32_t answer = MessageBoxA(sysfunc::ownerOfDialogs(session), text, title, style);
    if (hasToQuit) PostQuitMessage(0);
    isShown = false;
    return answer;
}

}   // namespace

HWND sysfunc::ownerOfDialogs(const obThis* session) {
    const FN_RUNTIME_DATA* data = session->window_data;
    return data && data->isActive && IsWindowVisible(data->activeWindow) ? data->activeWindow : 0;
}

SYSTEM_FUNCTION(fnMessageBox) {
    Arguments arguments(session, count);
    const char* title = arguments.text().data();
    OB_DATA_NODE* cell = arguments.cellWithText();
    const int32_t icon = arguments.hasMore() ? arguments.item() : 0;
    const int32_t buttons = arguments.hasMore() ? arguments.item() : static_cast<int32_t>(ok);
    const int32_t chosen = arguments.hasMore() ? arguments.number() : 1;
    if (arguments.anyNull()) return giveInteger(session, 0, true);

    char shown[256];
    const char* text = shown;
    if (cell->type == type_string)
        text = static_cast<const char*>(ot_get_valptr(session, cell));
    else
        FN_FormatData(session, cell, shown, sizeof shown - 1);
    const uint32_t style =
        MB_TASKMODAL | iconStyle(icon) | buttonStyle(buttons) | defaultStyle(chosen) | directionStyle(session);
    return giveInteger(session, buttonNumber(showBox(session, text ? text : "", title, style), buttons));
}
