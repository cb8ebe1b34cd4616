// Built-in functions of the class of run-time errors: a new object notes where it was made.

#include "engine/errors.h"
#include "engine/values/arguments.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_memory.h"

KZ_API int32_t fnRuntimeErrorCreate(obThis* session, int32_t) {
    int32_t null;
    ob_obinst* error = nullptr;
    if (!*ot_get_curr_obinst_expr(session, &error, &null)) return 1;
    RT_ERROR_STRUCT place;
    rt_populate_error(session, &place, nullptr, 0);
    uint32_t field = 2;
    for (const char* name : {place.window, place.object, place.event})
        ob_set_ptr_field(session, error, field++, ob_dup_string(session, name));
    ob_set_int_field(session, error, field, place.line);
    return 1;
}
