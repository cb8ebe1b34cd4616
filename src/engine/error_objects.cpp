// Built-in functions of the class of run-time errors: a new object notes where it was made.

#include "engine/error_records.h"
#include "engine/loop/frames.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"

KZ_API int32_t fnRuntimeErrorCreate(obThis* session, int32_t) {
    ob_obinst* error = sysfunc::calledObject(session);
    if (!error) return 1;
    // Not in a create event of its own class.
    uint32_t maker = 0;
    for (frames::Level level;
         frames::level(session, maker, &level) && level.instance == error && level.code->row == ob_vtable_id{0};)
        ++maker;
    const errors::Place place = errors::placeOf(session, maker);
    const errors::ErrorFields& fields = errors::exception_fields;
    ob_set_ptr_field(session, error, fields.window, ob_dup_string(session, place.window));
    ob_set_ptr_field(session, error, fields.object, ob_dup_string(session, place.object));
    ob_set_ptr_field(session, error, fields.event, ob_dup_string(session, place.routine));
    ob_set_int_field(session, error, fields.line, place.line);
    return 1;
}
