// Trace files: what a session's scripts did, record after record, with times.
//
// A file has a header, the records, the groups of the session, and its libraries. All numbers are little-endian, and nothing is
// aligned. A record begins with its kind and its phase, a byte each, and the time in ticks, unless the trace has none. What
// follows depends on the kind. Classes and routines are numbers that hold in the session that has written them; the two tables
// tell which libraries and groups gave them their names (trace_names.h).
//
// The header is written twice: when the trace begins, without counts and places, and when it is complete.

#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>

#include "class_fields.h"
#include "objmgr/upper_layers.h"
#include "platform/items.h"

namespace tracing {

// Results of the functions for traces, profiles and trees. Scripts know them as a SysResultCode.
enum Result : int32_t {
    done = 1,
    trace_has_begun = 2,
    trace_not_begun = 3,
    close_failed = 4,
    open_failed = 5,
    read_failed = 6,
    write_failed = 7,
    file_not_open = 8,
    file_is_open = 9,
    end_of_trace = 10,
    not_a_trace = 11,
    no_model = 12,
    model_exists = 13,
    wrong_arguments = 14,   // or nothing was recorded
    no_trace_file = 15,
    no_progress_event = 16,
    wrong_progress_event = 17,
    switched_off = 24,   // the application was built without traces
    libraries_missing = 25,
};
inline constexpr uint16_t result_items = system_enumerations::SysResultCode;

enum TimerKind : int32_t { timer_none = 1, timer_clock = 2, timer_process = 3, timer_thread = 4 };

inline constexpr char magic_text[] = "KZTRACE", version_text[] = "INTEL 01 166";

#pragma pack(push, 1)
struct Header {
    char magic[32];
    char version[32];
    char application[32];   // without a NUL when it has no room
    uint32_t platform;
    uint32_t groupTable;   // where it begins: the records end there
    uint32_t libraryTable;
    uint32_t libraryCount;
    uint32_t groupCount;   // 0 in a trace that was never closed
    uint32_t groupMaximum;
    uint64_t ticksPerSecond;   // 0 without times
    uint64_t skew;             // what the writer itself took, in ticks. No record's time has it
    int32_t timer;
    uint32_t recordCount;
    uint32_t reserved[6];
};
#pragma pack(pop)
static_assert(sizeof(Header) == 168 && offsetof(Header, groupTable) == 100 && offsetof(Header, ticksPerSecond) == 120);

inline constexpr uint32_t kind_count = platform::rowsFor<OB_TRACE_KIND>(),
                          kind_instruction = 3;   // which nobody writes

// What follows the time: so many numbers of 32 bits. Texts have their length before them.
inline constexpr uint8_t words_of_kind[] = {0, 3, 1, 2, 1, 2, 2, 2, 0, 0, 0};
static_assert(std::size(words_of_kind) == kind_count);
constexpr bool hasMessage(uint32_t kind) {   // a number and a text
    return kind == trace_user || kind == trace_error;
}

const char* nameOfKind(uint32_t kind);
const char* nameOfPhase(uint32_t phase);   // empty for a moment
const char* nameOfTimer(int32_t timer);
const char* nameOfStatement(uint32_t opcode);   // of SQL

// A routine of no class: what `BeginTrace` and `EndTrace` put around all others, so that every exit has its entry.
inline constexpr uint32_t marker_class = 0xFFFFFFFF, marker_routine = 0xFFFF;

}   // namespace tracing
