// Sessions for hosts that keep the run time in their own process, and runs of a development session.

#include <cstring>
#include <exception>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/calls/host_locale.h"
#include "engine/run_control.h"
#include "foundation/process/trace.h"
#include "foundation/text/storage_text.h"
#include "objmgr/classes/classes.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/groups/link.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/parents.h"
#include "objmgr/values/assignment.h"
#include "platform/module.h"
#include "platform/near_stack.h"
#include "platform/within_memory.h"
#include "sessions/lifetime.h"
#include "sessions/process_manager.h"
#include "sessions/run.h"
#include "sessions/shared_objects.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"
#include "window/application.h"
#include "window/message_loop.h"
#include "window/runtime.h"
#include "window/windows/opening.h"

using namespace system_classes;

namespace {

constexpr char default_application[] = "__kz_default_application";

// Finds the application's class and makes it the session's default. No class when there is none.
ob_group_class_id referenceApplication(obThis* session, const char* name) {
    const uint16_t group = ob_group_reference(session, nullptr, name, application_class);
    if (group == no_group) return {no_group, no_class};
    const ob_group_class_id type = ob_class_reference(session, group, name);
    if (type.handle != no_class) ob_set_default_appl(session, ob_get_group_lib(session, group), name);
    return type;
}

// Without a parent's trace state it gets one of its own.
obThis* newSession(HMODULE instance, const char* const* libraries, int32_t libraryCount, STG_CONTEXT* context,
                   int32_t machineCode, SH_DBG* trace, bool hasWindows) {
    SH_DBG* own = trace ? nullptr : sh_dbg_init(context);
    obThis* session = ob_mgr_init(trace ? trace : own, context);
    if (!session) {
        sh_dbg_term(own);
        return nullptr;
    }
    partOf<Parentage>(session).ownsTrace = own != nullptr;
    ob_set_mode(session, mode_deployed);
    session->runtime_flags |= runtime_deployed;
    rt_init(session, context);
    session->design_time = 0;
    session->runtime_kind = machineCode == 1 ? runtime_machine_code : runtime_pcode;
    if (hasWindows) FN_Init(session, context, instance, 1);
    ob_set_liblist(session, libraries, libraryCount);
    rt_start_run(session);
    char path[260] = "";
    GetModuleFileNameA(instance, path, sizeof path);
    session->exe_path = kzstg_strdup(context, path, nullptr);
    return session;
}

// The system classes, the application and what it refers to. No class when something is missing.
ob_group_class_id openApplication(obThis* session, const char* application, obThis* parent) {
    const int32_t hasClasses = parent ? ob_share_typedef_group(session, parent)
                                      : ob_open_typedef_group(session, "rari80.dll", "_typedef.grp", 0);
    if (!hasClasses) return {no_group, no_class};
    const ob_group_class_id type = referenceApplication(session, application ? application : default_application);
    if (type.handle != no_class && !ob_link_project(session, type.group)) return {no_group, no_class};
    return type;
}

}   // namespace

obThis* FN_RuntimeCreate(HMODULE instance, const char* application, const char* const* libraries, int32_t libraryCount,
                         STG_CONTEXT* context, int32_t machineCode, obThis* parent, int32_t* status) {
    *status = context != nullptr;
    if (!context) return nullptr;
    const MakingSessions making(parent);
    kzstg_set_pool_name(context, nullptr, "RuntimeCreate RTE/RTF");
    SH_DBG* trace = parent ? parent->trace_ctx : nullptr;
    obThis* session = newSession(instance, libraries, libraryCount, context, machineCode, trace, true);
    if (session) {
        const ob_group_class_id type = openApplication(session, application, parent);
        if (type.handle != no_class && FN_AppCreate(session, type)) return session;
        FN_RuntimeDestroy(session);
    }
    *status = 0;
    return nullptr;
}

int32_t FN_RuntimeDestroy(obThis* session) {
    FN_SessionEnd(session);
    ob_shared_object_cleanup(session);
    endApplication(session);
    rt_stop_run(session);
    ob_unshare_typedef_group(session);
    FN_Uninit(session);
    ob_mgr_terminate(session);
    return 1;
}

obThis* FN_RuntimeCreateMinimum(HMODULE instance, const char* application, const char* const* libraries,
                                int32_t libraryCount, STG_CONTEXT* context, int32_t machineCode, obThis* parent,
                                int32_t* status) {
    *status = context != nullptr;
    if (!context) return nullptr;
    const MakingSessions making(parent);
    kzstg_set_pool_name(context, nullptr, "RuntimeCreateMinimum RTE/RTF");
    obThis* session = newSession(instance, libraries, libraryCount, context, machineCode, nullptr, false);
    if (session && openApplication(session, application, parent).handle != no_class) return session;
    if (session) FN_RuntimeDestroyMinimum(session);
    *status = 0;
    return nullptr;
}

int32_t FN_RuntimeDestroyMinimum(obThis* session) {
    rt_stop_run(session);
    ob_unshare_typedef_group(session);
    ob_mgr_terminate(session);
    return 1;
}

HRESULT FN_RuntimeCreateChild(obThis* parent, obThis** out) try {
    obThis* child = nullptr;
    ob_create_child_runtime(parent, &child);
    if (!child) return E_FAIL;
    std::string application = parent->module_name ? parent->module_name : default_application;
    if (parent->module_name) application.resize(std::min(application.rfind('.'), application.size()));
    const ob_group_class_id type = referenceApplication(child, application.c_str());
    if (type.handle != no_class && FN_AppCreate(child, type)) {
        *out = child;
        return S_OK;
    }
    FN_RuntimeDestroy(child);
    return E_FAIL;
} catch (const std::exception&) {
    return E_OUTOFMEMORY;
}

namespace {

struct Outcome {
    int32_t exitCode = 0;
    int32_t succeeded = 0;
};

// The application that a run in a development session displaces. It lies in the heap, since it holds an object.
class DisplacedApplication {
public:
    explicit DisplacedApplication(obThis* session) : session_(session), type_(session->appl_class) {
        instance_ = session->appl_instance;
        if (instance_) ob_insert_instance_ref(session, instance_, &instance_);
    }
    ~DisplacedApplication() {
        rt_set_class_handle(session_, type_, instance_);
        if (instance_) ob_clear_instance_ref(session_, &instance_);
    }
    DisplacedApplication& operator=(DisplacedApplication&&) = delete;

private:
    obThis* session_;
    ob_group_class_id type_;
    Near<ob_obinst> instance_;
};

DisplacedApplication* displacedByDebugger;   // until the debugger stops

// Links the application and makes it the one that the session runs. No class when it can't be linked.
ob_group_class_id prepareRun(obThis* session, HMODULE executable, const char* library, const char* application,
                             const char* commandLine, uint32_t flags) {
    session->design_time = !(flags & 1);
    rt_start_run(session);
    const uint16_t group = ob_group_reference(session, library, application, application_class);
    const bool isLinked = group != no_group && ob_link_project(session, group) == 1;
    ob_register_runtime_thread(session);
    if (!isLinked) {
        MessageBeep(0);
        return {no_group, no_class};
    }
    FN_RUNTIME_DATA& data = *session->window_data;
    data.flags = flags;
    data.hostInstance = data.previousInstance = 0;
    data.executable = executable;
    data.showCommand = -1;
    data.commandLine = kzstg_strdup(session->heap, commandLine, nullptr);
    return ob_class_reference(session, group, application);
}

void takeIcons(obThis* session, void* icon, void* smallIcon) {   // handles, as hosts have them
    session->window_data->icon = static_cast<HICON>(reinterpret_cast<uintptr_t>(icon));
    session->window_data->smallIcon = static_cast<HICON>(reinterpret_cast<uintptr_t>(smallIcon));
}

// Links the application, and lets `run` work with it.
template <class Run>
int32_t withApplication(obThis* session, HMODULE executable, const char* library, const char* application,
                        const char* commandLine, uint32_t flags, Run run) {
    const ob_group_class_id type = prepareRun(session, executable, library, application, commandLine, flags);
    const bool isLinked = type.group != no_group;
    if (isLinked) {
        const std::unique_ptr<DisplacedApplication> displaced(new (std::nothrow) DisplacedApplication(session));
        FN_RUNTIME_DATA& data = *session->window_data;
        run(type, data);
        kzstg_fee(session->heap, data.commandLine);
        data.commandLine = nullptr;
    }
    ob_shared_object_cleanup(session);
    endApplication(session);
    rt_stop_run(session);
    return isLinked;
}

int32_t runApplication(obThis* session, HMODULE executable, const char* library, const char* application,
                       const char* commandLine, uint32_t flags, Outcome& outcome) {
    const auto run = [&](ob_group_class_id type, const FN_RUNTIME_DATA& data) {
        do
            if (FN_AppOpen(session, type) || data.restart) runLoop(session);
        while (data.restart);
        outcome.exitCode = FN_AppClose(session, 1);
    };
    const int32_t isLinked = withApplication(session, executable, library, application, commandLine, flags, run);
    outcome.succeeded = isLinked && !session->ended_by_error && !platform::presenting::isDisplayLost();
    return isLinked;
}

// The window stands in the variable of its class, as if a script had opened it. 1 or -1.
int32_t openWindow(obThis* session, ob_group_class_id type, int32_t suspended) {
    session->window_data->suspended = suspended;
    ob_obinst* created = ob_create_obinst(session, type);
    if (!created) return window_refused;
    const HeldObject window(session, created);
    ot_assign_global_var_obinst(session, ob_class_name(session, type), created);
    if (ob_get_int_field(session, created, Window::WindowType) == type_child)   // there is no window for it to lie in
        ob_set_int_field(session, created, Window::WindowType, type_popup);
    const int32_t result = FN_WndOpen(session, created, 0);
    if (result == window_refused && window) ob_destroy_obinst(session, window);
    return result;
}

}   // namespace

int32_t FN_RunApplication(obThis* session, HMODULE executable, const char* library, const char* application, void* icon,
                          void* smallIcon, uint32_t flags) {
    Outcome unused;
    takeIcons(session, icon, smallIcon);
    return runApplication(session, executable, library, application, nullptr, flags, unused);
}

int32_t FN_RunWindow(obThis* session, HMODULE executable, const char* library, const char* application, uint32_t flags,
                     ob_group_class_id window, int32_t suspended) {
    int32_t result = 0;
    takeIcons(session, nullptr, nullptr);
    const auto run = [&](ob_group_class_id type, const FN_RUNTIME_DATA& data) {
        do {
            if (!FN_AppCreate(session, type)) break;
            result = withinMemory(window_refused, [&] { return openWindow(session, window, suspended); });
            if (result == window_refused) break;
            runLoop(session);
        } while (data.restart);
        FN_AppClose(session, 0);
        session->window_data->suspended = 0;
    };
    withApplication(session, executable, library, application, nullptr, flags, run);
    return result;
}

int32_t FN_RunApplicationChecked(obThis* session, const char* library, const char* application, const char* commandLine,
                                 int32_t* exitCode, int32_t* succeeded) {
    Outcome outcome;
    const int32_t isLinked = runApplication(session, nullptr, library, application, commandLine, 0, outcome);
    *exitCode = outcome.exitCode;
    *succeeded = outcome.succeeded;
    return isLinked;
}

int32_t FN_RunLibraries(const char* folder, const char* libraries, const char* application, const char* commandLine,
                        int32_t* exitCode, int32_t* succeeded) try {
    std::vector<std::string> paths;   // the application may go to another folder
    for (; *libraries; libraries += std::strlen(libraries) + 1)
        paths.push_back(folder + ("/" + std::string(libraries)));
    const std::vector<const char*> names = pointersTo(paths);
    int32_t isLinked = 0;
    followLocale();
    onNearStack([&] {
        STG_CONTEXT* context = kzstg_begin(0);
        obThis* session = ob_mgr_init(sh_dbg_init(context), context);
        if (!session) return;
        rt_init(session, context);
        FN_Init(session, context, nullptr, 0);   // nobody else serves the messages of its thread
        ob_set_liblist(session, names.data(), static_cast<int32_t>(names.size()));
        if (!ob_open_typedef_group(session, "rari80.dll", "_typedef.grp", 0)) return;
        ob_set_default_appl(session, names[0], application);
        isLinked = FN_RunApplicationChecked(session, names[0], application, commandLine, exitCode, succeeded);
        ob_close_trace(session);   // the session itself is left to the end of the process
    });
    return isLinked;
} catch (const std::exception&) {
    return 0;
}

int32_t FN_StartCorvaneDebug(obThis* session, HMODULE executable, const char* library, const char* application,
                             void* icon, void* smallIcon, uint32_t flags, void*) {
    takeIcons(session, icon, smallIcon);
    if (!displacedByDebugger) displacedByDebugger = new (std::nothrow) DisplacedApplication(session);
    const int32_t isLinked = prepareRun(session, executable, library, application, nullptr, flags).group != no_group;
    session->window_data->isActive = isLinked;
    return isLinked;
}

int32_t FN_StopCorvaneDebug(obThis* session) {
    session->window_data->isActive = 0;
    delete std::exchange(displacedByDebugger, nullptr);
    endApplication(session);
    rt_stop_run(session);
    return 1;
}
