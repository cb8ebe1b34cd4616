// What is written about a call while somebody listens: lines of the debug trace, and records of the trace file.

#pragma once

#include "engine/calls/script_calls.h"
#include "foundation/process/trace.h"
#include "objmgr/upper_layers.h"

namespace calls {

// From the beginning of a call to its end. Each line is "Executing object function", say, with the routine, its class
// and its group; what the call writes itself is indented.
class CallTrace {
public:
    CallTrace(obThis* session, ob_group_class_id type, ob_vtable_id row, ob_obinst* instance)
        : session_(session), type_(type), row_(row), instance_(instance) {
        record(trace_begin);
    }
    ~CallTrace() {
        if (indented_) sh_dbg_end_indent(session_->trace_ctx);
        record(trace_end);
    }
    CallTrace& operator=(CallTrace&&) = delete;

    void begin(const char* line, OB_GROUP* group, ob_class_hndl type, const char* routine) {
        if (!isTraceHeard() || !sh_dbg_query(session_->trace_ctx, 30)) return;
        ot_dbg_funccall(session_, line, group, type, routine);
        if (sh_dbg_query(session_->trace_ctx, 32)) return;
        sh_dbg_start_indent(session_->trace_ctx);
        indented_ = true;
    }
    void end(const char* line, OB_GROUP* group, ob_class_hndl type, const char* routine) {
        if (!isTraceHeard()) return;
        if (indented_) sh_dbg_end_indent(session_->trace_ctx);
        indented_ = false;
        ot_dbg_funccall(session_, line, group, type, routine);
    }

private:
    void record(OB_TRACE_PHASE phase) {
        if (upper_layers::isTraced(session_, trace_routine))   // the routine may have begun or ended the trace
            _ob_trace_event(session_, trace_routine, phase, type_.word(), static_cast<uint32_t>(row_),
                            static_cast<uint32_t>(reinterpret_cast<uintptr_t>(instance_)));
    }

    obThis* session_;
    ob_group_class_id type_;
    ob_vtable_id row_;
    ob_obinst* instance_;
    bool indented_ = false;
};

}   // namespace calls
