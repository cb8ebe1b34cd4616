// ResultSet objects: rows that the presentation engine, or another source, has made an interface for.

#include "objmgr/handlers/call.h"
#include "objmgr/instances/result_set.h"

using namespace sysfunc;

SYSTEM_FUNCTION(KZADO_Destroy_Object) {   // when the ResultSet is destroyed
    ob_obinst* object = calledObject(session);
    if (!object) return fail(session, error_null_object);
    ob_set_result_set(session, object, nullptr);
    return giveNull(session, type_any);
}
