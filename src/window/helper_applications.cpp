// Applications beside the running one: each has a session and a thread of its own, until the process ends them.
//
// The thread runs the session's requests. The first one fires the application's open event. One that is asked for again comes to
// the front.

#include <new>
#include <string>
#include <vector>

#include "engine/calls/routine_execution.h"
#include "objmgr/values/values.h"
#include "platform/lock.h"
#include "sessions/dispatch.h"
#include "toolkit/window.h"
#include "window/runtime.h"

namespace {

constexpr ob_vtable_id open_event{21};
constexpr size_t most_listed = 10;   // those beyond run unlisted, and end with the process

struct Helper {
    std::string name;
    obThis* session;
};
constinit CRITICAL_SECTION helpers_lock;
constinit std::vector<Helper> helpers;

// The session of that name, once its window is open. Null for none.
obThis* bringToFront(const char* name) {
    obThis* found = nullptr;
    HWND window = 0;
    {
        Locked locked(helpers_lock);
        for (const Helper& helper : helpers)
            if (helper.name == name && !found) {
                found = helper.session;
                window = found->window_data->activeWindow;
            }
    }
    return window && BringWindowToTop(window) ? found : nullptr;   // its thread gets messages: not under the lock
}

class OpenRequest : public Request {
public:
    OpenRequest(obThis* session, const char* commandLine)
        : commandLine_{{nearAddress(ob_dup_string(session, commandLine))}, pointer_flags, type_string} {}

    HRESULT execute(obThis* session) override {
        FN_RUNTIME_DATA& data = *session->window_data;
        rtRoutineExec(session, data.applicationClass, data.application, class_of_instance, 0, &commandLine_, 1,
                      open_event, 1, 1);
        return S_OK;
    }
    void cancel(obThis* session) override { ot_free_out_node(session, &commandLine_); }

private:
    OB_DATA_NODE commandLine_;   // the event's, once it runs
};

}   // namespace

obThis* FN_RunHelperApp(HMODULE instance, const char* application, const char* const* libraries, int32_t libraryCount,
                        int32_t machineCode, const char* commandLine, obThis* parent, int32_t* status) {
    *status = 0;
    if (obThis* running = application ? bringToFront(application) : nullptr) return running;
    STG_CONTEXT* context = kzstg_begin(0);
    *status = context ? 2 : 1;
    if (!context) return nullptr;
    int32_t ignored;
    obThis* session =
        FN_RuntimeCreate(instance, application, libraries, libraryCount, context, machineCode, parent, &ignored);
    if (!session) {
        kzstg_end(context);
        return nullptr;
    }
    *status = 0;
    session->window_data->helperWindow = GetActiveWindow();
    kzstg_set_pool_name(context, nullptr, "HelperApplication");
    {
        Locked locked(helpers_lock);
        withinMemory([&]() -> HRESULT {
            if (helpers.size() < most_listed) helpers.push_back({application ? application : "", session});
            return S_OK;
        });
    }
    ob_request* request = new (std::nothrow) OpenRequest(session, commandLine ? commandLine : "");
    if (request) request->AddRef();
    ob_activate_session(session);
    if (!request) return session;
    ob_add_request(session, request);
    request->Release();
    return session;
}

void FN_TerminateHelperApps() {
    std::vector<Helper> ending;
    {
        Locked locked(helpers_lock);
        ending.swap(helpers);
    }
    for (const Helper& helper : ending) ob_deactivate_session(helper.session, 1);
}
