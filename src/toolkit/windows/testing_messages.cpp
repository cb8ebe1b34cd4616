// What tests see of messages: those that arrived, in order, and their names.

#include <algorithm>
#include <mutex>

#include "toolkit/messages/message_queue.h"
#include "toolkit/testing_screen.h"
#include "toolkit/windows/window_record.h"

using namespace platform;

namespace {

struct Name {
    uint32_t message;
    const char* text;
};
#define NAMED(message) \
    { message, #message }
constexpr Name names[] = {
    NAMED(WM_NULL),
    NAMED(WM_CREATE),
    NAMED(WM_DESTROY),
    NAMED(WM_MOVE),
    NAMED(WM_SIZE),
    NAMED(WM_ACTIVATE),
    NAMED(WM_SETFOCUS),
    NAMED(WM_KILLFOCUS),
    NAMED(WM_ENABLE),
    NAMED(WM_SETREDRAW),
    NAMED(WM_SETTEXT),
    NAMED(WM_GETTEXT),
    NAMED(WM_GETTEXTLENGTH),
    NAMED(WM_PAINT),
    NAMED(WM_CLOSE),
    NAMED(WM_QUERYENDSESSION),
    NAMED(WM_QUIT),
    NAMED(WM_ERASEBKGND),
    NAMED(WM_SYSCOLORCHANGE),
    NAMED(WM_ENDSESSION),
    NAMED(WM_SHOWWINDOW),
    NAMED(WM_CTLCOLOR),
    NAMED(WM_WININICHANGE),
    NAMED(WM_ACTIVATEAPP),
    NAMED(WM_FONTCHANGE),
    NAMED(WM_CANCELMODE),
    NAMED(WM_SETCURSOR),
    NAMED(WM_MOUSEACTIVATE),
    NAMED(WM_CHILDACTIVATE),
    NAMED(WM_GETMINMAXINFO),
    NAMED(WM_ICONERASEBKGND),
    NAMED(WM_NEXTDLGCTL),
    NAMED(WM_DRAWITEM),
    NAMED(WM_MEASUREITEM),
    NAMED(WM_DELETEITEM),
    NAMED(WM_SETFONT),
    NAMED(WM_GETFONT),
    NAMED(WM_QUERYDRAGICON),
    NAMED(WM_COMPAREITEM),
    NAMED(WM_WINDOWPOSCHANGING),
    NAMED(WM_WINDOWPOSCHANGED),
    NAMED(WM_NOTIFY),
    NAMED(WM_INPUTLANGCHANGEREQUEST),
    NAMED(WM_HELP),
    NAMED(WM_CONTEXTMENU),
    NAMED(WM_STYLECHANGING),
    NAMED(WM_STYLECHANGED),
    NAMED(WM_GETICON),
    NAMED(WM_SETICON),
    NAMED(WM_NCCREATE),
    NAMED(WM_NCDESTROY),
    NAMED(WM_NCCALCSIZE),
    NAMED(WM_NCHITTEST),
    NAMED(WM_NCPAINT),
    NAMED(WM_NCACTIVATE),
    NAMED(WM_GETDLGCODE),
    NAMED(WM_NCMOUSEMOVE),
    NAMED(WM_NCLBUTTONDOWN),
    NAMED(WM_NCLBUTTONUP),
    NAMED(WM_NCLBUTTONDBLCLK),
    NAMED(WM_NCRBUTTONDOWN),
    NAMED(WM_NCRBUTTONUP),
    NAMED(WM_NCRBUTTONDBLCLK),
    NAMED(WM_NCMBUTTONDOWN),
    NAMED(WM_NCMBUTTONUP),
    NAMED(WM_NCMBUTTONDBLCLK),
    NAMED(WM_KEYDOWN),
    NAMED(WM_KEYUP),
    NAMED(WM_CHAR),
    NAMED(WM_DEADCHAR),
    NAMED(WM_SYSKEYDOWN),
    NAMED(WM_SYSKEYUP),
    NAMED(WM_SYSCHAR),
    NAMED(WM_SYSDEADCHAR),
    NAMED(WM_INITDIALOG),
    NAMED(WM_COMMAND),
    NAMED(WM_SYSCOMMAND),
    NAMED(WM_TIMER),
    NAMED(WM_HSCROLL),
    NAMED(WM_VSCROLL),
    NAMED(WM_INITMENU),
    NAMED(WM_INITMENUPOPUP),
    NAMED(WM_MENUSELECT),
    NAMED(WM_MENUCHAR),
    NAMED(WM_ENTERIDLE),
    NAMED(WM_CTLCOLORMSGBOX),
    NAMED(WM_CTLCOLOREDIT),
    NAMED(WM_CTLCOLORLISTBOX),
    NAMED(WM_CTLCOLORBTN),
    NAMED(WM_CTLCOLORDLG),
    NAMED(WM_CTLCOLORSCROLLBAR),
    NAMED(WM_CTLCOLORSTATIC),
    NAMED(WM_MOUSEMOVE),
    NAMED(WM_LBUTTONDOWN),
    NAMED(WM_LBUTTONUP),
    NAMED(WM_LBUTTONDBLCLK),
    NAMED(WM_RBUTTONDOWN),
    NAMED(WM_RBUTTONUP),
    NAMED(WM_RBUTTONDBLCLK),
    NAMED(WM_MBUTTONDOWN),
    NAMED(WM_MBUTTONUP),
    NAMED(WM_MBUTTONDBLCLK),
    NAMED(WM_MOUSEWHEEL),
    NAMED(WM_PARENTNOTIFY),
    NAMED(WM_ENTERMENULOOP),
    NAMED(WM_EXITMENULOOP),
    NAMED(WM_SIZING),
    NAMED(WM_CAPTURECHANGED),
    NAMED(WM_MOVING),
    NAMED(WM_ENTERSIZEMOVE),
    NAMED(WM_EXITSIZEMOVE),
    NAMED(WM_CUT),
    NAMED(WM_COPY),
    NAMED(WM_PASTE),
    NAMED(WM_CLEAR),
    NAMED(WM_UNDO),
    NAMED(WM_QUERYNEWPALETTE),
    NAMED(WM_PALETTECHANGED),
};
#undef NAMED

std::mutex seen_lock;
HWND watched;
std::vector<testing_platform::SeenMessage> seen;

bool isWatched(HWND window) {
    Locked guard(windows::tables_lock);
    const windows::Window* found = windows::find(window);
    while (found && found->handle != watched) found = found->parent;
    return found || !watched;
}

intptr_t seeAndCall(WNDPROC procedure, const MSG& message) {
    const auto& [window, number, word, value, time, point] = message;
    if (!isWatched(window)) return procedure(window, number, word, value);
    size_t place;
    {
        std::lock_guard guard(seen_lock);
        place = seen.size();
        seen.push_back({window, number, word, value, 0});
    }
    const intptr_t answer = procedure(window, number, word, value);
    std::lock_guard guard(seen_lock);
    if (place < seen.size()) seen[place].answer = answer;
    return answer;
}

}   // namespace

std::vector<testing_platform::SeenMessage> testing_platform::messagesOf(HWND window, const std::function<void()>& run) {
    watched = window;
    seen.clear();
    call_procedure = seeAndCall;
    run();
    call_procedure = nullptr;
    return std::exchange(seen, {});
}

std::string testing_platform::nameOfMessage(uint32_t message) {
    const auto found = std::ranges::find(names, message, &Name::message);
    return found == std::end(names) ? std::to_string(message) : found->text;
}
