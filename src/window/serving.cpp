#include "window/serving.h"

#include <atomic>
#include <new>

#include "objmgr/session/request.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "platform/thread.h"
#include "sessions/dispatch.h"
#include "sessions/process_manager.h"
#include "sessions/runtime_data.h"
#include "sessions/unfinished.h"
#include "toolkit/message.h"
#include "window/active_objects.h"
#include "window/message_loop.h"

namespace {

constexpr uint32_t patience = 10'000;   // milliseconds for clients that are busy

constinit std::atomic<bool> is_asked_to_end{false};
constinit CRITICAL_SECTION server_lock;   // guards the next one
constinit const hosting::Listeners* current_listeners = nullptr;
constinit ob_session_object* current_session = nullptr;

// Closes what is open, also windows that wait for an answer.
class EndRequest final : public Request {
public:
    HRESULT execute(obThis* session) override {
        return withinMemory([&] {
            for (HWND window : FN_WndList(session, 0))
                if (IsWindow(window)) SendMessageA(window, WM_CLOSE, 0, 0);
            FN_RUNTIME_DATA& data = *session->window_data;
            if (FN_ActObjCountWindows(session) > 0) data.pendingLoopExits = data.loopNesting;   // some refuse
            return S_OK;
        });
    }
};

void onAskedToEnd() {
    is_asked_to_end = true;
    hosting::Listeners listeners;
    {
        Locked locked(server_lock);
        if (!current_listeners) return;
        const platform::Counted<ob_request> request(new (std::nothrow) EndRequest);
        if (request) current_session->postRequest(request.get());
        withinMemory([&] {
            listeners = *current_listeners;
            return S_OK;
        });
    }
    hosting::stop(listeners);
}

}   // namespace

inline namespace application {

Serving::Serving(obThis* session) : session_(session), hasFailed_(false) {
    if (!hosting::hasListeners(session)) return;
    platform::whenAskedToEnd(onAskedToEnd);   // from the first client on
    hasFailed_ = !withinMemory(false, [&] { return hosting::start(session, &listeners_); });
    if (hasFailed_) session->ended_by_error = 1;
    if (listeners_.empty() || hasFailed_) return;
    {
        Locked locked(server_lock);
        current_listeners = &listeners_;
        current_session = ob_get_session_object(session);
    }
    if (mustEnd()) hosting::stop(listeners_);
}

Serving::~Serving() {
    if (listeners_.empty()) return;
    hosting::stop(listeners_);
    const uint32_t since = GetTickCount();
    while (hosting::countClients() > 0 && GetTickCount() - since < patience) {
        ob_run_dispatch_loop(session_, 0, 1);   // they may need this session once more
        Sleep(1);
    }
    leaveUnfinished();
    Locked locked(server_lock);
    current_listeners = nullptr;
    current_session = nullptr;
}

bool Serving::mustEnd() const {
    return is_asked_to_end;
}

bool Serving::serve() {
    if (!hosting::isListening(listeners_)) return false;
    const MessagesDispatched dispatched(session_);
    const FN_RUNTIME_DATA& data = *session_->window_data;
    while (hosting::isListening(listeners_) && FN_ActObjCountWindows(session_) == 0) {
        int32_t more = 0;
        if (session_->halt || data.restart || dispatched.hasQuit()) return false;
        if (ob_execute_single_message(session_, 0, 1, &more) < 0) return false;
        if (!more && !session_->request_queue->wait(wait_any)) return false;
    }
    return true;
}

}   // namespace application
