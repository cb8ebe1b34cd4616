// What follows when a script has changed a field of a system object.
//
// A control is brought in line with its field. As long as there are no windows, only the application object has a field
// that the window layer must hear of.

#include "objmgr/instances/instance_fields.h"
#include "objmgr/upper_layers.h"
#include "sessions/runtime_data.h"

namespace {
constexpr int32_t link_timeout_field = 9;   // of the application, in seconds
}

int32_t FN_FieldUpdate(obThis* session, ob_obinst* instance, int32_t field, int32_t) {
    FN_RUNTIME_DATA* data = session->window_data;
    if (data && data->isActive && instance && instance == data->application && field == link_timeout_field)
        data->ddeTimeout = ob_get_int_field(session, instance, link_timeout_field) * 1000;
    return 1;
}

int32_t FN_FieldItemUpdate(obThis*, ob_obinst*, int32_t, int32_t) {
    return 1;
}
