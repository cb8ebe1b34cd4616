#include "sessions/run.h"

#include "engine/calls/outside_functions.h"
#include "engine/embedded_sql.h"
#include "engine/loop/debug_stops.h"
#include "engine/loop/frames.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session.h"
#include "sessions/lifetime.h"

int32_t rt_start_run(obThis* session) {
    if (session->debug_resume && !session->running && session->mode != mode_deployed)
        ob_set_mode(session, mode_debugging);
    rt_InitBreakpointsForRun(session);
    ob_begin_run(session);
    session->halt = 0;
    LMI_StartRuntimeSession(session, session->heap);
    return 1;
}

int32_t rt_stop_run(obThis* session) {
    rtdb_close_all_transactions(session);
    LMI_StopRuntimeSession(session, session->heap);
    ob_end_run(session);
    if (session->interpreter) session->interpreter->instructions = 0;
    session->halt = 0;
    rt_free_dll_list(session);
    return 1;
}
