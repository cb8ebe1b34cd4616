// What the functions of traces, profiles and trees give to scripts.

#pragma once

#include "debug/tracing/trace_format.h"
#include "objmgr/handlers/call.h"
#include "reflection/bound_objects.h"

namespace tracing {

inline int32_t giveResult(obThis* session, int32_t result, bool isNull = false) {
    return sysfunc::giveItem(session, result, result_items, isNull);
}

// Seconds, with six decimal places that are cut. 0 in a trace without times.
SH_DEC secondsOf(uint64_t ticks, uint64_t ticksPerSecond);
int32_t giveSeconds(obThis* session, uint64_t ticks, uint64_t ticksPerSecond, bool isNull = false);

// Puts a new array into the variable: the objects of scripts for these. `type` is their class.
void assignObjects(obThis* session, OT_REFPAK* variable, const std::vector<ScriptBoundObject*>& objects,
                   ob_class_hndl type);

inline constexpr ob_class_hndl root_class = 0x405E;   // VelObject

}   // namespace tracing
