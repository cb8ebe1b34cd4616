/*
 * Adds one to the long argument taken from the session and returns it as a long.
 */
#include "velmorandine/modules.h"

KZ_API int32_t next(obThis* session, int32_t) {
    int32_t null;
    OB_DATA_NODE result;
    result.set(static_cast<uint32_t>(ot_get_longarg(session, &null)) + 1, long_flags, type_long);
    ot_set_return_val(session, &result);
    return 1;
}
