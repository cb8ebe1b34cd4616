// What the system functions of the service classes share (context_services.h): the object that they are called on, the
// host's part of it, and the result.

#pragma once

#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/values/cell.h"

namespace context {

inline constexpr int16_t service_done = 1, service_failed = -1;

// The host's part, whose address the object keeps in a field. Null when the system answers itself.
template <class Host>
Host* hostOf(obThis* session, ob_obinst* service, uint32_t field) {
    return service ? static_cast<Host*>(ob_get_ptr_field(session, service, field)) : nullptr;
}

void releaseHost(obThis* session, uint32_t field);   // of the object that the running function was called on

// The function's own return value. The result of its call is null when an argument was.
int32_t giveResult(obThis* session, int16_t result, bool null = false);

}   // namespace context
