/*
 * Turns native results into what scripts receive: ticks become decimal seconds, and lists of
 * objects become arrays assigned to a variable.
 */
#include "debug/tracing/answers.h"

#include <cinttypes>
#include <cstdio>

#include "objmgr/session/session_memory.h"
#include "objmgr/values/assignment.h"
#include "velmorandine/decimals.h"

using sysfunc::made;

SH_DEC tracing::secondsOf(uint64_t ticks, uint64_t ticksPerSecond) {
    SH_DEC value;
    ZeroDecimal(&value);
    // A rate of zero gives 0 seconds, which also avoids dividing by it.
    if (!ticksPerSecond) return value;
    constexpr uint64_t parts = 1000000;
    const uint64_t seconds = ticks / ticksPerSecond;
    // The product can exceed 64 bits, hence the wider type. With 7 ticks at 3 per second, 2
    // seconds and 333333 millionths remain, cut off and not rounded: "2.333333".
    const auto rest =
        static_cast<uint64_t>(static_cast<unsigned __int128>(ticks % ticksPerSecond) * parts / ticksPerSecond);
    char text[48];
    std::snprintf(text, sizeof text, "%" PRIu64 ".%06" PRIu64, seconds, rest);
    ConvAsciiToDecimal(&value, text);
    return value;
}

int32_t tracing::giveSeconds(obThis* session, uint64_t ticks, uint64_t ticksPerSecond, bool isNull) {
    SH_DEC* value = made(ob_alloc_dec(session));
    *value = secondsOf(ticks, ticksPerSecond);
    ot_set_return_dec(session, value, isNull);
    return 1;
}

void tracing::assignObjects(obThis* session, OT_REFPAK* variable, const std::vector<ScriptBoundObject*>& objects,
                            ob_class_hndl type) {
    ob_narray* array = made(ot_array_create_unbounded(session, {session->typedef_group_id, type}, 0));
    for (uint32_t i = 0; i < objects.size(); ++i) {
        ob_obinst* object = objects[i]->scriptObject(session);
        // A missing script object still takes its place, marked as null.
        ot_assign_lvalue_obinst(session, made(ot_array_index(session, array, i)), object, !object);
    }
    ot_assign_ref_array(session, variable, array, 0, type);
}
