// What a script asks of its own run and of the machine: other programs, waiting, starting anew, the environment.

#include <algorithm>
#include <cstring>

#include "class_fields.h"
#include "objmgr/errors.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"
#include "objmgr/values/references.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/process.h"
#include "platform/thread.h"
#include "sessions/dispatch.h"
#include "sessions/runtime_data.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"

using namespace sysfunc;

namespace {

constexpr int32_t error_closed_while_yielding = 25005;
constexpr uint16_t root_class = system_classes::VelObject::class_code;

// ---- the environment

constexpr int32_t major_version = 8, minor_version = 0, fix_version = 4;   // of this run time
constexpr int32_t processor_pentium = 3;                                   // and all that came after it
constexpr int32_t language_english = 9;

void describeEnvironment(obThis* session, ob_obinst* environment) {
    const FN_RUNTIME_DATA* data = session->window_data;
    const uint32_t system = GetVersion();
    const bool isExecutable = data && data->flags & host_runs_executable;
    const int32_t words[] = {!isExecutable,
                             major_version,
                             minor_version,
                             fix_version,
                             !(system >> 31),
                             static_cast<int32_t>(system & 0xFF),
                             static_cast<int32_t>(system >> 8 & 0xFF),
                             0,
                             processor_pentium,
                             0,
                             session->runtime_kind == runtime_machine_code};
    uint32_t field = 0;
    for (const int32_t word : words) ob_set_int_field(session, environment, field++, word);
    for (const int32_t number :
         {GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN), 1 << platform::screen_color_bits})
        ob_set_long_field(session, environment, field++, number);
    for (const int32_t word : {language_english, 0}) ob_set_int_field(session, environment, field++, word);
}

}   // namespace

SYSTEM_FUNCTION(fnRun) {
    Arguments arguments(session, count);
    const std::string_view commandLine = arguments.text();
    if (arguments.hasMore()) arguments.item();   // the size of the program's window, which is its own affair here
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    return giveInteger(session, platform::startProgram(platform::commandWords(commandLine)) ? 1 : -1);
}

// Nothing else happens in the session meanwhile.
SYSTEM_FUNCTION(fnSleep) {
    Arguments arguments(session, count);
    const int32_t seconds = arguments.number();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    constexpr int64_t longest = INT32_MAX;
    Sleep(static_cast<uint32_t>(std::clamp<int64_t>(int64_t{seconds} * 1000, 0, longest)));
    return giveInteger(session, 1);
}

// Lets what waits for the session have its turn.
SYSTEM_FUNCTION(fnYield) {
    bool anything = false;
    for (int32_t more = 1; more && !session->halt && session->request_queue;) {
        // Without a handler for window messages a step tells of success also when there was nothing to do.
        const bool mayBeIdle = !partOf<DispatchState>(session).handler && !session->request_queue->hasPending(wait_any);
        const HRESULT result = ob_execute_single_message(session, 0, 1, &more);
        if (result < 0) break;
        anything |= result != ob_nothing_done && !mayBeIdle;
    }
    while (session->script_flags & yield_dispatches) {
        const Dispatched dispatched = dispatchOne(session);
        if (dispatched == Dispatched::asked_to_end) return fail(session, error_closed_while_yielding);
        if (dispatched == Dispatched::none) break;
        anything = true;
    }
    return giveBoolean(session, anything);
}

// The host's loop sees the mark when all windows are closed, and opens the application again.
SYSTEM_FUNCTION(fnRestart) {
    if (!session->window_data) return giveInteger(session, -1);
    session->window_data->restart = 1;
    FN_RtTerminate(session, 1);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnCPU) {
    const uint32_t start = session->window_data ? session->window_data->startTick : 0;
    return giveLong(session, static_cast<int32_t>(GetTickCount() - start));
}

SYSTEM_FUNCTION(fnCommandParm) {
    const FN_RUNTIME_DATA* data = session->window_data;
    return giveText(session, data && data->commandLine ? data->commandLine : "");
}

SYSTEM_FUNCTION(fnGetApplication) {
    const FN_RUNTIME_DATA* data = session->window_data;
    return giveObject(session, data ? data->application.get() : nullptr, application_class);
}

SYSTEM_FUNCTION(fnGetEnvironment) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variableWithValue();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    const OB_DATA_NODE* cell = variable ? references::target(session, variable) : nullptr;
    if (!cell || !cell->holdsObject() || !cell->instance) return giveInteger(session, -1);
    describeEnvironment(session, cell->instance);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnGetParent) {
    ob_obinst* const instance = calledObject(session);
    ob_obinst* const parent = ob_get_parent_obinst(session, instance);
    // Of an object without a parent `IsValid` says so, and not null.
    return parent || !instance ? giveObject(session, parent, root_class) : giveNoObject(session, root_class);
}

// Scripts in text are not run any more.
SYSTEM_FUNCTION(fnDoScript) {
    Arguments arguments(session, count);
    arguments.text();
    if (OT_REFPAK* result = arguments.variable()) assignText(session, result, "");
    return giveInteger(session, -1, arguments.anyNull());
}
