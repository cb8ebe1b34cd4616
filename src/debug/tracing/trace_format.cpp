/*
 * Gives the numbers in a trace file their names, for the text dump and for the objects of scripts.
 * Kinds, phases and timers are places in a table; statements have gaps between their numbers and
 * go through a switch. The numbers may come from a damaged file, so a value out of range gets a
 * fallback name. The results are literals, which callers must not free.
 */
#include "debug/tracing/trace_format.h"

#include <iterator>

const char* tracing::nameOfKind(uint32_t kind) {
    static constexpr const char* names[] = {"INVALID", "Routine",       "Line",           "Pcode",
                                            "ESQL",    "Object Create", "Object Destroy", "User",
                                            "Error",   "Begin",         "Garbage Collect"};
    // Catches a kind that was added without a name, but not two names in the wrong order: their
    // order must be that of OB_TRACE_KIND.
    static_assert(std::size(names) == kind_count);
    return names[kind < kind_count ? kind : 0];
}

const char* tracing::nameOfPhase(uint32_t phase) {
    static constexpr const char* names[] = {"INVALID", "Entry", "Exit", ""};
    static_assert(std::size(names) == platform::rowsFor<OB_TRACE_PHASE>());
    return names[phase < std::size(names) ? phase : 0];
}

const char* tracing::nameOfTimer(int32_t timer) {
    static constexpr const char* names[] = {"INVALID", "OB_TIMER_NONE", "OB_TIMER_CLOCK", "OB_TIMER_PROCESS",
                                            "OB_TIMER_THREAD"};
    static_assert(std::size(names) == platform::rowsFor<TimerKind>());
    // The timer is signed, so it is tested against 0 first. Thus -1 and 5 both give INVALID, and 2
    // gives OB_TIMER_CLOCK.
    return names[timer >= 0 && timer < static_cast<int32_t>(std::size(names)) ? timer : 0];
}

const char* tracing::nameOfStatement(uint32_t opcode) {
    switch (opcode) {
    case 4: return "DB Connect";
    case 5: return "DB Commit";
    case 6: return "DB Rollback";
    case 7: return "DB Disconnect";
    case 8: return "DB Close";
    case 9: return "DB Open";
    case 10: return "DB Delete";
    case 11: return "DB Update";
    case 12: return "DB Execute";
    case 13: return "DB Fetch";
    case 14: return "DB Insert";
    case 15: return "DB Select";
    case 20: return "DB Execute Dynamic";
    case 21: return "DB Prepare";
    case 22: return "DB Open Dynamic";
    case 23: return "DB Execute Dynamic Procedure";
    case 24: return "DB Describe";
    case 25: return "DB Select Blob";
    case 26: return "DB Update Blob";
    case 450: return "DB Delete with cursor";
    case 451: return "DB Execute Immediate";
    case 452: return "DB Execute Dynamic with Description";
    case 453: return "DB Fetch with Description";
    case 454: return "DB Open Dynamic with Description";
    case 455: return "DB Update with Cursor";
    // Also the answer for the gaps: 16 to 19 and 27 to 449 have no name.
    default: return "DM <unknown>";
    }
}
