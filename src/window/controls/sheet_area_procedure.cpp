// The procedure of a frame's client window, in which its sheets lie (toolkit/sheets.h).

#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "toolkit/window.h"
#include "window/controls/control_messages.h"
#include "window/windows/opening.h"

using namespace control_messages;

namespace {

HWND activeSheet(HWND area) {
    return static_cast<HWND>(SendMessageA(area, WM_MDIGETACTIVE, 0, 0));
}

// The list of sheets is made when a menu replaces another one: the frame's own, set once more, must be replaced first.
void setSameMenu(const Message& message) {
    const HMENU stand_in = CreateMenu(), list = CreatePopupMenu();
    AppendMenuA(stand_in, MF_POPUP | MF_STRING, list, "Window");
    FN_CallOldProc(control_procedures::previous(message.window), message.window, WM_MDISETMENU, stand_in, list);
    message.toControl();
    DestroyMenu(stand_in);
}

}   // namespace

CONTROL_PROCEDURE(FN_MDIClientWnd) {
    const HWND area = message.window;
    switch (message.number) {
    case WM_MOVE:
    case WM_SIZE: keepFields(message); break;   // a script may change one of them alone
    case WM_ERASEBKGND:
        if (FN_CtlEraseBkgnd(area, static_cast<HDC>(message.word))) return 1;
        break;
    case WM_MDIDESTROY: {
        const HWND sheet = static_cast<HWND>(message.word);
        if (sheet == activeSheet(area)) SendMessageA(area, WM_MDINEXT, 0, 0);
        const WindowState* state = windowStateOf(FN_CtlFromHwnd(sheet));
        if (!state || state->isOpened || IsWindowVisible(sheet)) break;
        DestroyWindow(sheet);   // it was never one of those that are listed
        return 0;
    }
    case WM_MDINEXT: {
        const intptr_t answer = message.toControl();
        const HWND sheet = activeSheet(area);
        InvalidateRect(sheet, nullptr, 1);
        UpdateWindow(sheet);
        return answer;
    }
    case WM_MDISETMENU:
        if (!message.word || GetMenu(GetParent(area)) != static_cast<HMENU>(message.word)) break;
        setSameMenu(message);
        return 0;
    default: break;
    }
    return message.toControl();
}
