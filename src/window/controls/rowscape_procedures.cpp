// The procedures of what the presentation engine shows: tables and forms in windows, and those that are only kept as data.

#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "window/controls/control_messages.h"
#include "window/events/believed_values.h"
#include "window/window_layer.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;
using system_classes::DataStore;
using system_classes::Rowscape;

namespace {

constexpr uint32_t first_engine_message = 1301, escape_message = 1302;

uint32_t tokenOfEngine(uint32_t index) {
    return index < first_engine_message - WM_USER ? no_event
                                                  : FN_RsMsgToToken(index - (first_engine_message - WM_USER));
}

// The object that stands for what is shown ends with it.
void endInnerObject(const FN_CTLDATA* control, uint32_t field) {
    ob_obinst* inner =
        control && control->instance ? ob_get_inst_field(control->session, control->instance, field) : nullptr;
    if (inner) ob_destroy_obinst(control->session, inner);
}

void paintIcon(HWND window) {
    PAINTSTRUCT paint;
    if (const HDC context = BeginPaint(window, &paint)) {
        FN_WndPaintIcon(window, context);
        EndPaint(window, &paint);
    }
}

// One that can be moved and sized does so within its window.
void limitToParent(HWND window, MINMAXINFO& limits) {
    RECT client{}, inner{}, outer{};
    GetClientRect(GetParent(window), &client);
    GetClientRect(window, &inner);
    GetWindowRect(window, &outer);
    const int32_t border = std::max(0, (outer.width() - inner.width()) / 2);
    limits.maximumTrack = {client.width() + 2 * border, client.height() + 2 * border};
}

intptr_t hideInsteadOfClosing(const Message& message) {
    int32_t handled = 0;
    const intptr_t answer = FN_WndDefaultEvent(message.window, message.number, message.word, message.value,
                                               tokenOf("syscommand"), &handled);
    if (handled) return answer;
    FN_CtlShown(message.window, Rowscape::Visible, 0);
    ShowWindow(message.window, SW_HIDE);
    return 0;
}

}   // namespace

CONTROL_PROCEDURE(FN_RowscapeWnd) {
    const HWND window = message.window;
    const FN_CTLDATA* control = message.control();
    switch (message.number) {
    case WM_DESTROY: endInnerObject(control, Rowscape::Parts); break;
    case WM_SETFOCUS: return message.byEvent(tokenOfEngine);
    case WM_PAINT:
        if (!IsIconic(window)) break;
        paintIcon(window);
        return 0;
    case WM_ERASEBKGND:
        if (IsIconic(window)) return 1;
        break;
    case WM_MOUSEACTIVATE:
        if (control && !control->tabOrder) return MA_NOACTIVATE;
        break;
    case WM_GETMINMAXINFO: {
        const intptr_t answer = message.toControl();
        if (!believed_values::canBePassedOn(message.number, message.value)) return answer;
        limitToParent(window, *reinterpret_cast<MINMAXINFO*>(message.value));
        return answer;
    }
    case WM_QUERYDRAGICON: return control ? control->icon : 0;
    case WM_KEYDOWN:
        if (!message.byEvent(tokenOfEngine)) FN_CtlKeyDown(window, message.number, message.word, message.value);
        return 0;
    case WM_CHAR:
        if (const intptr_t answer = message.toControl()) return answer;
        return FN_CtlDefaultProc(window, message.number, message.word, message.value);
    case WM_SYSKEYDOWN: return message.toWindow(GetParent(window)) ? message.byEvent(tokenOfEngine) : 0;
    case WM_SYSCHAR: return message.toControl();
    case WM_SYSCOMMAND:
        if ((message.word & 0xFFF0) == SC_CLOSE) return hideInsteadOfClosing(message);
        break;
    case escape_message:
        if (SendMessageA(GetParent(window), WM_KEYDOWN, VK_ESCAPE, 0)) return 0;
        break;
    default: break;
    }
    return answerUsual(message, tokenOfEngine);
}

CONTROL_PROCEDURE(FN_DataStoreWnd) {
    if (message.number == WM_DESTROY) endInnerObject(message.control(), DataStore::Parts);
    const intptr_t answer = message.byEvent(tokenOfEngine);
    if (message.number == WM_NCDESTROY) RemovePropA(message.window, window_layer::descriptorProperty());
    return answer;
}
