#include "engine/run_control.h"

#include <cstdlib>

#include "engine/calls/routine_execution.h"
#include "foundation/process/tasks.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/collector.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"

using namespace sysfunc;

namespace {

constexpr ob_vtable_id close_event{19};   // of the application

}   // namespace

// ---- beginning and end

obThis* rt_init(obThis* session, STG_CONTEXT*) {
    return session;
}

void rt_set_class_handle(obThis* session, ob_group_class_id type, ob_obinst* application) {
    session->appl_class = type;
    if (session->appl_instance) ob_clear_instance_ref(session, &session->appl_instance);
    session->appl_instance = application;
    if (application)
        ob_insert_inst_ref_dbg(session, application, &session->appl_instance, __builtin_FILE(), __builtin_LINE());
}

int32_t fireClose(obThis* session, int32_t callerHandlesErrors) {
    ++session->close_nesting;
    const int32_t status = rtRoutineExec(session, session->appl_class, session->appl_instance, class_of_instance,
                                         callerHandlesErrors, nullptr, 0, close_event, 1, 0);
    --session->close_nesting;
    return status;
}

int32_t ot_halt(obThis* session, int32_t close) {
    if (session->close_nesting) return 0;
    upper_layers::forgetMessageValue(session);
    if (close && session->appl_instance) {
        session->halt = 0;
        fireClose(session, session->error_state);
    }
    upper_layers::closeWindows(session);   // not before: what the event asks would go with them
    session->halt = 1;
    return 0;
}

// ---- random numbers

namespace {

// The numbers of the C library's `rand`, which itself belongs to the host.
class RandomNumbers {
public:
    void begin(uint32_t seed) {
        if (state_.state)
            srandom_r(seed, &state_);
        else
            initstate_r(seed, reinterpret_cast<char*>(words_), sizeof words_, &state_);
    }
    int32_t next() {
        if (!state_.state) begin(1);
        int32_t number = 0;
        random_r(&state_, &number);
        return number;
    }

private:
    random_data state_ = {};
    int32_t words_[32] = {};   // as many as `rand` has
};

}   // namespace

void ot_randomize(obThis* session, uint32_t seed) {
    partOf<RandomNumbers>(session).begin(seed);
}

int32_t ot_rand(obThis* session, int32_t limit) {
    return limit <= 0 ? 0 : (partOf<RandomNumbers>(session).next() & 0x7FFF) % limit + 1;
}

// ---- the collector

int32_t ot_GarbageCollect(obThis* session, int32_t) {
    ob_run_garbage_collection(session, 1);
    ot_no_return_val(session);
    return 1;
}

int32_t ot_GarbageCollectGetTimeLimit(obThis* session, int32_t) {
    return giveLong(session, session->gc_interval);
}

int32_t ot_GarbageCollectSetTimeLimit(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    const int32_t limit = arguments.number(), old = session->gc_interval;
    if (!arguments.anyNull()) session->gc_interval = limit;
    return giveLong(session, old, arguments.anyNull());
}

void rt_garbage_collection_hack() {
    if (obThis* session = rt_get_current_this()) ob_run_garbage_collection(session, 1);
}

// ---- memory

int32_t ot_system_memory(obThis* session, int32_t count) {
    Arguments arguments(session, count);
    STG_STATISTICS statistics{};
    kzstg_stat(session->heap, &statistics);
    for (uint32_t bytes : {statistics.totalBytes, statistics.usedBytes, statistics.freeBytes})
        if (OT_REFPAK* variable = arguments.variable())
            ot_assign_ref_long(session, variable, static_cast<int32_t>(bytes), 0);
    return giveLong(session, statistics.totalBytes);
}

int32_t ot_mem_dbg_nextGeneration(obThis* session, int32_t) {
    return giveLong(session, kzstg_nextGeneration());
}

int32_t ot_mem_dbg_dumpLeaks(obThis* session, int32_t) {
    int32_t null;
    kzstg_dumpLeaks(ot_get_ulongarg(session, &null));
    return giveLong(session, 0);
}

int32_t ot_mem_dbg_dumpHeap(obThis* session, int32_t) {
    kzstg_dumpHeap();
    return giveLong(session, 0);
}

// ---- others

int32_t ot_SetExternalEventHandler(obThis*, int32_t) {
    return 1;
}

int32_t rt_debug_export(obThis* session, int32_t) {
    int32_t status;
    const char* const library = "beep.kzl";
    FN_RunHelperApp(nullptr, "beep", &library, 1, session->runtime_kind == runtime_machine_code, nullptr, session,
                    &status);
    return giveLong(session, 0);
}
