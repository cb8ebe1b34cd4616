// Debug-trace output: numbered switches, lines to a file, a stream or the debug console.
//
// Code traces with TRACE(id, format, ...). Its arguments are evaluated only when somebody listens, and
// while nobody does a trace line costs one test. Lines also go to the log "System Debug Log" when the
// process has one that wants the id. Formats follow `wvsprintfA`, with two additions: a line feed becomes CR LF, and
// `%I` indents a continuation line to where the text of its first line begins.
//
// Every operation makes the state that it is given the process's current one, which trace lines go by.

#pragma once

#include <atomic>

#include "foundation/memory/storage.h"

struct SH_DBG;

KZ_API SH_DBG* sh_dbg_init(STG_CONTEXT* context);
KZ_API int32_t sh_dbg_term(SH_DBG* trace);
KZ_API SH_DBG* sh_dbg_this();
KZ_API SH_DBG* sh_dbg_set_this(SH_DBG* trace);
KZ_API int32_t sh_dbg_outfile(SH_DBG* trace, const char* name);   // "stdout", "stderr" or a path
KZ_API int32_t sh_dbg_set(SH_DBG* trace, int32_t id);   // 0 when 50 ids are on; id 1 is the echo on the console
KZ_API int32_t sh_dbg_del(SH_DBG* trace, int32_t id);   // whether it was on
KZ_API int32_t sh_dbg_on(SH_DBG* trace);
KZ_API int32_t sh_dbg_off(SH_DBG* trace);
KZ_API int32_t sh_dbg_query(SH_DBG* trace, int32_t id);
KZ_API int32_t sh_dbg_header(SH_DBG* trace, int32_t on);
KZ_API int32_t sh_dbg_indent(SH_DBG* trace, int32_t on);
KZ_API int32_t sh_dbg_is_hdr_on(SH_DBG* trace);
KZ_API int32_t sh_dbg_is_indent_on(SH_DBG* trace);
KZ_API int32_t sh_dbg_start_indent(SH_DBG* trace);
KZ_API int32_t sh_dbg_end_indent(SH_DBG* trace);
KZ_API int32_t sh_dbg_enter(SH_DBG* trace, int32_t id, const char* name);
KZ_API int32_t sh_dbg_leave(SH_DBG* trace, int32_t id, const char* name);
KZ_API int32_t _sh_dbg_out(int32_t id, const char* format, ...);
KZ_API int32_t sh_dbg_open(SH_DBG* trace);   // keeps the file open between lines, until it is closed as often
KZ_API int32_t sh_dbg_close(SH_DBG* trace);
KZ_API int32_t sh_dbg_read_input(SH_DBG* trace, const char* path);   // switches on, to the output named in a file

inline constexpr char trace_log_name[] = "System Debug Log";

// How many trace states are active and logs of that name registered: the one test of a silent trace line.
inline constinit std::atomic<int32_t> traceListeners{0};
// How many trace states are switched on, and one more for the developer trace switch. The log hears of the system only while there is one.
inline constinit std::atomic<int32_t> traceSwitches{0};

inline bool isTraceHeard() {
    return traceListeners.load(std::memory_order_relaxed) != 0 && traceSwitches.load(std::memory_order_relaxed) != 0;
}

#define TRACE(id, ...) (isTraceHeard() ? static_cast<void>(_sh_dbg_out((id), __VA_ARGS__)) : static_cast<void>(0))

// Traces the beginning and the end of a block, between which lines are indented.
class TraceBlock {
public:
    TraceBlock(SH_DBG* trace, int32_t id, const char* name)
        : trace_(isTraceHeard() ? trace : nullptr), id_(id), name_(name) {
        if (trace_) [[unlikely]]
            sh_dbg_enter(trace_, id_, name_);
    }
    ~TraceBlock() {
        if (trace_) [[unlikely]]
            sh_dbg_leave(trace_, id_, name_);
    }
    TraceBlock& operator=(TraceBlock&&) = delete;

private:
    SH_DBG* trace_;
    int32_t id_;
    const char* name_;
};

// Indents the lines of a block.
class TraceIndent {
public:
    explicit TraceIndent(SH_DBG* trace) : trace_(isTraceHeard() ? trace : nullptr) {
        if (trace_) [[unlikely]]
            sh_dbg_start_indent(trace_);
    }
    ~TraceIndent() {
        if (trace_) [[unlikely]]
            sh_dbg_end_indent(trace_);
    }
    TraceIndent& operator=(TraceIndent&&) = delete;

private:
    SH_DBG* trace_;
};
