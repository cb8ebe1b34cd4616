// What scripts call to write a trace.

#include "debug/tracing/answers.h"
#include "debug/tracing/trace_writer.h"

using namespace sysfunc;
using namespace tracing;

namespace {

// The marker is a routine record itself, so it is written only while routines are traced.
// FN_BeginTrace and FN_EndTrace call this with opposite phases and must stay a pair.
void recordMarker(obThis* session, OB_TRACE_PHASE phase) {
    if (upper_layers::isTraced(session, trace_routine))
        _ob_trace_event(session, trace_routine, phase, marker_class, marker_routine, 0);
}

// Groups of kinds, besides the kinds themselves.
constexpr int32_t all_but_own = 200, all_but_lines = 201;

// 200 stands for five kinds, and 201 adds user and error records to them; neither has lines.
// Another number goes on as a single kind. A group stops at the first kind that fails and returns
// its result, while the kinds enabled before it stay enabled.
int32_t enable(obThis* session, int32_t wanted) {
    constexpr int32_t usual[] = {trace_sql, trace_routine, trace_collection, trace_create, trace_destroy},
                      more[] = {trace_sql,   trace_routine, trace_collection, trace_user,
                                trace_error, trace_create,  trace_destroy};
    auto all = [session](const auto& kinds) {
        for (const int32_t kind : kinds)
            if (const int32_t result = ob_enable_event_trace(session, kind); result != done) return result;
        return int32_t{done};
    };
    return wanted == all_but_own     ? all(usual)
           : wanted == all_but_lines ? all(more)
                                     : ob_enable_event_trace(session, wanted);
}

// A moment that the script itself marks: a number and a text.
int32_t recordOwn(obThis* session, int32_t count, OB_TRACE_KIND kind) {
    Arguments arguments(session, count);
    const auto number = static_cast<uint32_t>(arguments.word());
    const std::string text(arguments.text());
    if (arguments.anyNull()) return giveResult(session, 0, true);
    return giveResult(session, upper_layers::isTraced(session, kind)
                                   ? _ob_trace_event(session, kind, trace_point, number, text.c_str())
                                   : int32_t{wrong_arguments});
}

}   // namespace

SYSTEM_FUNCTION(FN_OpenTrace) {
    // Asked before the arguments are looked at, so an application without traces gets switched_off
    // even for a wrong call.
    if (session->runtime_flags & runtime_no_traces) return giveResult(session, switched_off);
    if (count != 2) return giveResult(session, wrong_arguments);
    Arguments arguments(session, count);
    const std::string name(arguments.text());
    const int32_t timer = arguments.item();
    if (arguments.anyNull()) return giveResult(session, 0, true);
    return giveResult(session, ob_open_trace(session, name.c_str(), timer));
}

SYSTEM_FUNCTION(FN_CloseTrace) {
    return giveResult(session, count ? int32_t{wrong_arguments} : ob_close_trace(session));
}

SYSTEM_FUNCTION(FN_BeginTrace) {
    if (count != 1) return giveResult(session, wrong_arguments);
    Arguments arguments(session, count);
    const std::string label(arguments.text());
    const int32_t result = ob_begin_trace(session, label.c_str());
    // The entry marker comes after ob_begin_trace, and only if that succeeded, so that it is the
    // first routine record written from here. FN_EndTrace does the reverse and writes its marker
    // before the trace ends.
    if (result == done) recordMarker(session, trace_begin);
    return giveResult(session, result);
}

SYSTEM_FUNCTION(FN_EndTrace) {
    if (count) return giveResult(session, wrong_arguments);
    // Without a running trace there is no entry for this exit to close. ob_end_trace is called all
    // the same and supplies the result.
    if (session->tracing) recordMarker(session, trace_end);
    return giveResult(session, ob_end_trace(session));
}

SYSTEM_FUNCTION(FN_EnableEventTrace) {
    if (count != 1) return giveResult(session, wrong_arguments);
    Arguments arguments(session, count);
    const int32_t kind = arguments.shortNumber();
    if (arguments.anyNull()) return giveResult(session, 0, true);
    return giveResult(session, enable(session, kind));
}

// Hands the number on as it is. The groups 200 and 201 are resolved in enable, not here.
SYSTEM_FUNCTION(FN_DisableEventTrace) {
    if (count != 1) return giveResult(session, wrong_arguments);
    Arguments arguments(session, count);
    const int32_t kind = arguments.shortNumber();
    if (arguments.anyNull()) return giveResult(session, 0, true);
    return giveResult(session, ob_disable_event_trace(session, kind));
}

SYSTEM_FUNCTION(FN_TraceUserEvent) {
    return recordOwn(session, count, trace_user);
}
SYSTEM_FUNCTION(FN_TraceErrorEvent) {
    return recordOwn(session, count, trace_error);
}

SYSTEM_FUNCTION(FN_DumpTrace) {
    if (count != 2) return giveResult(session, wrong_arguments);
    Arguments arguments(session, count);
    // Declarators are initialised from left to right, so the first argument is the trace and the
    // second the text file. Swapping the two names would swap the files.
    const std::string trace(arguments.text()), text(arguments.text());
    if (arguments.anyNull()) return giveResult(session, 0, true);
    return giveResult(session, ob_dump_trace(session, trace.c_str(), text.c_str()));
}
