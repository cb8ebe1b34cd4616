// Running an application's executable, from its start to its exit code.

#include <cstring>
#include <exception>

#include "engine/calls/host_locale.h"
#include "engine/run_control.h"
#include "foundation/files/ospath.h"
#include "foundation/process/trace.h"
#include "foundation/text/storage_text.h"
#include "objmgr/errors.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session.h"
#include "platform/module.h"
#include "platform/near_stack.h"
#include "sessions/dispatch.h"
#include "sessions/lifetime.h"
#include "sessions/process_manager.h"
#include "sessions/run.h"
#include "sessions/shared_objects.h"
#include "sessions/startup.h"
#include "sessions/unfinished.h"
#include "toolkit/pictures.h"
#include "toolkit/window.h"
#include "window/application.h"
#include "window/message_loop.h"
#include "window/runtime.h"

namespace {

constexpr uint32_t longest_path = 260;

// What a command line asks for: "/KZDEBUG", or "/DEBUG=" and a level.
struct TraceRequest {
    bool isWanted = false;
    int32_t level = 0;   // 0: the usual channels
};

bool beginsWith(const char* text, const char* upperCase) {
    for (; *upperCase; ++text, ++upperCase)
        if ((*text >= 'a' && *text <= 'z' ? *text - 32 : *text) != *upperCase) return false;
    return true;
}

TraceRequest traceRequestOf(const char* commandLine) {
    TraceRequest request;
    for (const char* at = commandLine; *at; ++at) {
        if (*at != '/' && *at != '-') continue;
        if (beginsWith(at + 1, "KZDEBUG")) {
            request.isWanted = true;
            break;
        }
        if (!beginsWith(at + 1, "DEBUG=")) continue;
        request.isWanted = true;
        for (at += 7; *at >= '0' && *at <= '9'; ++at)
            if (request.level < 100000) request.level = request.level * 10 + (*at - '0');
        if (!*at) break;
    }
    return request;
}

// The trace goes to a file beside the executable, or nowhere.
void openTrace(SH_DBG* trace, STG_CONTEXT* context, const char* executable, const TraceRequest& request) {
    constexpr int32_t usual_channels[] = {30, 31};
    if (!request.isWanted) {
        sh_dbg_outfile(trace, "nul");
        sh_dbg_on(trace);
        return;
    }
    OS_PATH* path = osPathCreate(context, nullptr, executable);
    osPathAddExtension(path, "dbg");
    sh_dbg_outfile(trace, path->fullPath);
    osPathDestroy(path);
    if (request.level > 0)
        sh_dbg_set(trace, request.level);
    else
        for (int32_t channel : usual_channels) sh_dbg_set(trace, channel);
    sh_dbg_on(trace);
    sh_dbg_header(trace, 0);
}

// What windows show that have no icon of their own.
void loadIcons(FN_RUNTIME_DATA& data, const FN_EXECUTABLE& executable) {
    if (!executable.iconName) return;
    data.icon = LoadIconA(executable.instance, executable.iconName);
    data.smallIcon = LoadIconA(executable.instance, executable.iconName, GetSystemMetrics(SM_CXSMICON),
                               GetSystemMetrics(SM_CYSMICON));
}

// The application's rounds: one, and another after each restart.
int32_t runApplication(obThis* session, ob_group_class_id application) {
    do {
        FN_AppOpen(session, application);
        runLoop(session);
    } while (session->window_data->restart);
    ob_run_dispatch_loop(session, 1, 1);
    return FN_AppClose(session, 1);
}

int32_t run(const FN_EXECUTABLE& executable, int32_t* succeeded) {
    STG_CONTEXT* context = kzstg_begin(0);
    kzstg_set_pool_name(context, nullptr, "Executable RTE/RTF");
    SH_DBG* trace = sh_dbg_init(context);
    char path[longest_path] = "";
    GetModuleFileNameA(executable.instance, path, sizeof path);
    const char* commandLine = executable.commandLine ? executable.commandLine : "";
    openTrace(trace, context, path, traceRequestOf(commandLine));

    obThis* session = ob_mgr_init(trace, context);
    ob_set_mode(session, mode_deployed);
    session->runtime_kind = executable.machineCode == 1 ? runtime_machine_code : runtime_pcode;
    session->runtime_flags |= runtime_deployed;
    rt_init(session, context);
    session->design_time = 0;
    FN_RUNTIME_DATA* data = FN_Init(session, context, executable.instance, 0);

    int32_t exitCode = 0;
    LMI_StartRuntimeSession(session, context);   // what the start reads from stays open for the application
    const ob_group_class_id application = ob_init_executable(session, path);
    const bool isLoaded = application.handle != no_class;
    if (isLoaded) {
        ob_register_runtime_thread(session);
        rt_start_run(session);
        data->flags |= host_runs_executable;
        data->previousInstance = executable.previousInstance;
        data->hostInstance = executable.instance;
        data->commandLine = kzstg_strdup(context, commandLine, nullptr);
        data->showCommand = executable.showCommand;
        loadIcons(*data, executable);
        exitCode = runApplication(session, application);
        rt_stop_run(session);   // destructors run there
        if (succeeded) *succeeded = !session->ended_by_error;
        ob_shared_object_cleanup(session);   // while their destructors still have all that their scripts had
        endApplication(session);
    } else {
        if (application.group == 0) failToStart(session, error_no_application, "");   // the program has no library
        rt_report_uncaught_exception(session);
        LMI_StopRuntimeSession(session, context);
    }
    ob_shared_object_cleanup(session);
    ob_close_trace(session);
    if (!waitForUnfinished(session)) return exitCode;   // the process ends, and with it the scripts that still run
    kzstg_fee(context, data->commandLine);
    FN_Uninit(session);
    ob_mgr_terminate(session);
    kzstg_end(context);
    ob_destroy_loader_registry();
    ob_delete_process_mgr();
    return exitCode;
}

}   // namespace

int32_t FN_RunExecutableChecked(const FN_EXECUTABLE* executable, int32_t* succeeded) try {
    int32_t exitCode = 0;
    if (succeeded) *succeeded = 0;
    followLocale();
    onNearStack([&] { exitCode = run(*executable, succeeded); });
    return exitCode;
} catch (const std::exception&) {
    return 1;
}

int32_t FN_RunExecutableEx(const FN_EXECUTABLE* executable) {
    return FN_RunExecutableChecked(executable, nullptr);
}

int32_t FN_RunExecutable(HMODULE instance, HMODULE previousInstance, const char* commandLine, int32_t showCommand,
                         const char* iconName, int32_t machineCode) {
    const FN_EXECUTABLE executable = {instance, previousInstance, commandLine, showCommand, iconName, machineCode};
    return FN_RunExecutableEx(&executable);
}
