#include "window/message_loop.h"

#include <new>

#include "objmgr/session/request.h"
#include "objmgr/session/session_parts.h"
#include "platform/message.h"
#include "sessions/dispatch.h"
#include "sessions/runtime_data.h"

namespace {

class MessageHandler final : public FN_DISPATCH_HANDLER {
public:
    void deleteThis(int32_t flags) override { platform::deleteObject(this, flags); }
    void setSession(obThis* session) override { session_ = session; }
    HRESULT dispatchMessage(int32_t* handled, int32_t* exitLoop) override {
        *handled = *exitLoop = 0;
        MSG message;
        if (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) {
            *handled = 1;
            if (message.message == WM_QUIT)
                *exitLoop = 1;
            else
                DispatchMessageA(&message);
        }
        // A script may have ended the session's window layer.
        FN_RUNTIME_DATA* data = session_ ? session_->window_data : nullptr;
        if (data && data->pendingLoopExits > 0) {
            --data->pendingLoopExits;
            *exitLoop = 1;
        }
        return S_OK;
    }
    void idle() override {}

private:
    obThis* session_ = nullptr;
};

}   // namespace

inline namespace application {

MessagesDispatched::MessagesDispatched(obThis* session)
    : session_(session), outer_(partOf<DispatchState>(session).handler), handler_(new (std::nothrow) MessageHandler) {
    if (handler_) ob_set_windows_dispatch_handler(session, handler_);
}

MessagesDispatched::~MessagesDispatched() {
    if (!handler_) return;
    ob_set_windows_dispatch_handler(session_, outer_);
    handler_->deleteThis(1);
}

int32_t FN_MessageLoop(obThis* session) {
    const MessagesDispatched dispatched(session);
    FN_RUNTIME_DATA& data = *session->window_data;
    ++data.loopNesting;
    ob_run_dispatch_loop(session, 0, 0);
    --data.loopNesting;
    return 0;
}

void runLoop(obThis* session) {
    const MessagesDispatched dispatched(session);
    ob_run_dispatch_loop(session, 1, 1);
}

}   // namespace application

int32_t FN_RunMessageLoop(obThis* session) {
    return FN_MessageLoop(session);
}
