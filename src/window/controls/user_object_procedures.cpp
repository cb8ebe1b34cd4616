// The procedures of user objects. One that is made of controls passes on to its window what these tell, as if they lay there.

#include "toolkit/controls.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"
#include "window/controls/control_messages.h"
#include "window/controls/creation.h"
#include "window/pictures/drawing.h"
#include "window/windows/keyboard.h"
#include "window/windows/opening.h"

using namespace control_messages;

namespace {

bool hasScrollBars(HWND window) {
    return (static_cast<uint32_t>(GetWindowLongA(window, GWL_STYLE)) & (WS_HSCROLL | WS_VSCROLL)) != 0;
}

intptr_t byDefault(const Message& message) {
    return FN_WndDefault(DefWindowProcA, message.window, message.number, message.word, message.value,
                         tokenOfWindowMessage(message.number));
}

void paint(HWND window) {
    PAINTSTRUCT paint;
    if (const HDC context = BeginPaint(window, &paint)) {
        FN_DrawObjPaintAll(window, context);
        EndPaint(window, &paint);
    }
}

void scroll(const Message& message) {
    message.number == WM_HSCROLL ? FN_WndHScroll(message.window, message.word)
                                 : FN_WndVScroll(message.window, message.word);
}

// A page that is not the chosen one is hidden, and its object remains visible.
bool isHiddenByOwner(const FN_CTLDATA* control) {
    return control && control->state && static_cast<const UserObjectState&>(*control->state).isTabPage;
}

}   // namespace

CONTROL_PROCEDURE(FN_UserCustomWnd) {
    const HWND window = message.window, parent = GetParent(window);
    const auto isConsumed = [&] { return FN_CtlDefaultProc(window, message.number, message.word, message.value) != 0; };
    switch (message.number) {
    case WM_MOVE: keepFields(message); break;
    case WM_SIZE:
        keepFields(message);
        if (hasScrollBars(window)) FN_WndScrollRange(window);
        break;
    case WM_SHOWWINDOW:
        if (!isHiddenByOwner(message.control())) keepFields(message);
        break;
    case WM_PAINT: paint(window); break;
    case WM_ERASEBKGND:
        if (FN_CtlEraseBkgnd(window, static_cast<HDC>(message.word))) return 1;
        break;
    case WM_DRAWITEM:
    case WM_KEYDOWN:
        if (message.toWindow(parent)) return 1;
        break;
    case WM_MEASUREITEM:
    case WM_DELETEITEM:
    case WM_COMPAREITEM:
    case WM_PARENTNOTIFY: break;
    case WM_NOTIFY:
    case WM_SYSKEYDOWN:
    case WM_COMMAND: return message.toWindow(parent);
    case WM_HSCROLL:
    case WM_VSCROLL:
        if (message.value) {
            message.toWindow(parent);
            return 0;
        }
        scroll(message);
        break;
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC:
        if (const HBRUSH brush =
                FN_CtlColorMsg(static_cast<HWND>(message.value), window, static_cast<HDC>(message.word)))
            return brush;
        break;
    case WM_LBUTTONUP:
        if (isConsumed()) return 0;
        FN_WndEvent(window, message.word, message.value, tokenOf("lbuttonclk"));
        break;
    case WM_LBUTTONDOWN:
    case WM_NCLBUTTONDOWN: FN_WndCloseDropDowns(parent); [[fallthrough]];
    default:
        if (isConsumed()) return 0;
    }
    return byDefault(message);
}

namespace {

// One of a window class from outside: the object follows it, and all else is its own affair.
intptr_t answerOutside(const Message& message) {
    keepFields(message);
    const WNDPROC own = control_procedures::previous(message.window);
    return FN_WndDefault(own ? own : DefWindowProcA, message.window, message.number, message.word, message.value,
                         tokenOfWindowMessage(message.number));
}

}   // namespace

CONTROL_PROCEDURE(FN_UserExternalWnd) {
    return answerOutside(message);
}

CONTROL_PROCEDURE(FN_UserVBXWnd) {
    if (message.number == WM_ERASEBKGND && FN_CtlEraseBkgnd(message.window, static_cast<HDC>(message.word))) return 1;
    return answerOutside(message);
}
