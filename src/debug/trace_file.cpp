// The trace file of a session: what its scripts do, with times, for the profiling classes.
//
// The session's `trace_state` is null while no trace is open, and so far nothing opens one.

#include "objmgr/upper_layers.h"

namespace {
constexpr int32_t trace_not_open = 8;
}

int32_t _ob_trace_event(obThis*, uint32_t, uint32_t, ...) {
    return trace_not_open;
}
