#include "window/message_loop.h"

#include <algorithm>
#include <new>

#include "objmgr/session/request.h"
#include "objmgr/session/session_parts.h"
#include "platform/clock.h"
#include "sessions/dispatch.h"
#include "sessions/runtime_data.h"
#include "toolkit/controls.h"
#include "toolkit/dialog.h"
#include "toolkit/input.h"
#include "toolkit/menu.h"
#include "toolkit/sheets.h"
#include "window/active_objects.h"
#include "window/embedding/ole_controls.h"
#include "window/events/posted_events.h"
#include "window/menus/menu_items.h"
#include "window/runtime.h"
#include "window/serving.h"
#include "window/windows/opening.h"

namespace {

bool isInput(uint32_t message) {
    return (message >= WM_KEYDOWN && message <= 0x108) || (message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK);
}

// Whoever types, chooses or drags there has the key first: Delete takes a letter, Escape gives up an open list, Ctrl+Tab writes a tab.
bool isUsedThere(const MSG& message) {
    const uintptr_t key = message.word;
    const bool isWithCtrl = platform::isDown(VK_CONTROL), isAlone = !isWithCtrl && !platform::isDown(VK_SHIFT);
    const bool edits = key == VK_BACK || key == VK_DELETE || key == VK_RETURN || key == VK_ESCAPE;
    if (message.message != WM_KEYDOWN || !(key == VK_TAB ? isWithCtrl : edits && isAlone)) return false;
    if (key == VK_ESCAPE && GetCapture()) return true;
    return SendMessageA(message.window, WM_GETDLGCODE, key, reinterpret_cast<intptr_t>(&message)) & DLGC_WANTALLKEYS;
}

// The keys of the menu that the active window's bar shows, and those with which people go from sheet to sheet.
bool isMenuKey(obThis* session, MSG& message) {
    if (message.message < WM_KEYDOWN || message.message > WM_SYSCHAR) return false;
    const FN_RUNTIME_DATA& data = *session->window_data;
    const HWND window = frameOrSelf(data.activeWindow), sheet = activeSheetOf(window);
    const WindowState* state = windowStateOf(sheet ? sheet : window);
    const HACCEL keys = state && state->menu ? shortcutsOf(session, state->menu) : 0;
    if ((!keys && !data.sheetArea) || isUsedThere(message)) return false;
    if (keys && TranslateAcceleratorA(window, keys, &message)) return true;
    return data.sheetArea && TranslateMDISysAccel(data.sheetArea, &message);
}

[[maybe_unused]] const bool menuKeysAreKnown = [] {
    platform::handMenuKeysTo([](MSG& message) {
        const FN_CTLDATA* control = controlAround(message.window);
        obThis* const session = control ? control->session : nullptr;
        return session && session->window_data && (FN_OleTranslateAccelerator(message) || isMenuKey(session, message));
    });
    return true;
}();

// False when the thread was told to quit.
bool runUntil(obThis* session, LoopEnd end, const bool* isClosed) {
    const MessagesDispatched dispatched(session, end, isClosed);
    const platform::OtherLoop loop;
    FN_RUNTIME_DATA& data = *session->window_data;
    ++data.loopNesting;
    ob_run_dispatch_loop(session, 0, 0);
    --data.loopNesting;
    if (data.pendingLoopExits > 0 && !(isClosed && *isClosed)) --data.pendingLoopExits;
    data.pendingLoopExits = std::min(data.pendingLoopExits, data.loopNesting);
    if (!dispatched.hasQuit()) return true;
    if (data.loopNesting > 0 && end != LoopEnd::polled) PostQuitMessage(0);   // for the loop around this one
    return false;
}

}   // namespace

class application::MessageHandler final : public FN_DISPATCH_HANDLER {
public:
    MessageHandler(LoopEnd end, const bool* isClosed) : end_(end), isClosed_(isClosed) {}

    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    void setSession(obThis* session) override { session_ = session; }
    HRESULT dispatchMessage(int32_t* handled, int32_t* exitLoop) override {
        *handled = *exitLoop = 0;
        MSG message;
        if (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) {
            *handled = 1;
            take(message);
        }
        FN_WndFollowKeys(keys_, *handled && message.message == WM_KEYDOWN);
        // A script may have ended the session's window layer. Whoever asks may be a script that yields: the loop around it has to learn
        // of its end, too.
        const FN_RUNTIME_DATA* data = session_ ? session_->window_data : nullptr;
        if (hasQuit_ || (data && mustEnd(*data))) *exitLoop = 1;
        if (end_ == LoopEnd::last_window && !*handled && FN_ActObjCountWindows(session_) == 0) *exitLoop = 1;
        return S_OK;
    }
    void idle() override {}
    bool hasQuit() const { return hasQuit_; }

private:
    bool mustEnd(const FN_RUNTIME_DATA& data) const {
        if (!isClosed_) return data.pendingLoopExits > 0;
        return *isClosed_ || data.pendingLoopExits >= data.loopNesting;   // all loops end
    }
    void take(MSG& message) {
        FN_RUNTIME_DATA* data = session_ ? session_->window_data : nullptr;
        if (data && message.window && data->idleInterval && isInput(message.message))
            data->lastActivity = GetTickCount();
        if (message.message == WM_QUIT || (end_ == LoopEnd::polled && !message.window && message.message == WM_USER)) {
            hasQuit_ = true;
        } else if (message.window ||
                   message.message != message_posted_routine) {   // without a window it comes too late
            platform::handOver(message);
        }
    }

    obThis* session_ = nullptr;
    const LoopEnd end_;
    const bool* const isClosed_;   // of a response window; else null
    KeysPlace keys_ = KeysPlace::now();
    bool hasQuit_ = false;
};

inline namespace application {

MessagesDispatched::MessagesDispatched(obThis* session, LoopEnd end, const bool* isClosed)
    : session_(session),
      outer_(partOf<DispatchState>(session).handler),
      handler_(new (std::nothrow) MessageHandler(end, isClosed)) {
    if (handler_) ob_set_windows_dispatch_handler(session, handler_);
}

MessagesDispatched::~MessagesDispatched() {
    if (!handler_) return;
    ob_set_windows_dispatch_handler(session_, outer_);
    handler_->deleteThis(1);
}

bool MessagesDispatched::hasQuit() const {
    return handler_ && handler_->hasQuit();
}

int32_t FN_MessageLoop(obThis* session) {
    runMessages(session, LoopEnd::told);
    return 0;
}

bool runMessages(obThis* session, LoopEnd end) {
    return runUntil(session, end, nullptr);
}

void runMessagesUntil(obThis* session, const bool& isClosed) {
    runUntil(session, LoopEnd::told, &isClosed);
}

void runLoop(obThis* session) {
    Serving serving(session);
    if (serving.hasFailed()) return;
    // A script may close the last window and open the next one in the same event.
    do
        while (FN_ActObjCountWindows(session) > 0 && !serving.mustEnd())
            if (!runMessages(session, LoopEnd::last_window)) return;
    while (serving.serve());
    const MessagesDispatched dispatched(session);
    ob_run_dispatch_loop(session, 1, 1);
}

}   // namespace application

int32_t FN_RunMessageLoop(obThis* session) {
    return FN_MessageLoop(session);
}

int32_t FN_PluginPollLoop(obThis* session) {
    runMessages(session, LoopEnd::polled);
    return 0;
}
