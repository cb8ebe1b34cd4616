// ResultSet objects: rows that the presentation engine, or another source, has made an interface for.

#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/com.h"

using namespace sysfunc;

namespace {

constexpr uint32_t field_of_result = 1;   // the address of the interface, with a reference

}   // namespace

SYSTEM_FUNCTION(KZADO_Destroy_Object) {   // when the ResultSet is destroyed
    ob_obinst* object = calledObject(session);
    if (!object) return fail(session, error_null_object);
    const uint32_t result = ob_get_ulong_field(session, object, field_of_result);
    ob_set_ulong_field(session, object, field_of_result, 0);
    if (result) nearPointer<IUnknown>(result)->Release();
    return giveNull(session, type_any);
}
