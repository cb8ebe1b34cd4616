// Writing a trace file (trace_format.h).
//
// A trace is opened, begun, ended and closed, and may begin several times. Which kinds of records it has can only change while
// none has begun. `session->tracing` says what is wanted at this moment: whoever has something to tell looks there first.
//
// The time that a record has taken to write is taken off all later ones, so a trace shows what the scripts took by themselves.
//
// The trace belongs to the session and is used on its thread. The end of the session closes it.

#pragma once

#include "debug/tracing/trace_format.h"
#include "platform/types.h"

// All give a `tracing::Result`.
KZ_API int32_t ob_open_trace(obThis* session, const char* fileName, int32_t timer);
KZ_API int32_t ob_begin_trace(obThis* session, const char* label);
KZ_API int32_t ob_end_trace(obThis* session);
// Lines need routines: who enables lines gets both, and who disables routines loses both.
KZ_API int32_t ob_enable_event_trace(obThis* session, int32_t kind);
KZ_API int32_t ob_disable_event_trace(obThis* session, int32_t kind);
// Writes a closed trace as text.
KZ_API int32_t ob_dump_trace(obThis* session, const char* traceName, const char* textName);
