// What the system functions of the service classes share (context_services.h): their results, and the host's part of the object that
// they are called on.

#pragma once

#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/values/cell.h"
#include "platform/near.h"

namespace context {

inline constexpr int32_t service_done = 1, service_failed = -1;

// Whether the host has put that address there: scripts can write to the field, too.
bool isOfHost(obThis* session, const ob_obinst* service, uint32_t address);

// The host's part, whose address the object keeps in a field. Null when the system answers itself.
template <class Host>
Host* hostOf(obThis* session, ob_obinst* service, uint32_t field) {
    const uint32_t address = service ? ob_get_ulong_field(session, service, field) : 0;
    return address && isOfHost(session, service, address) ? nearPointer<Host>(address) : nullptr;
}

void releaseHost(obThis* session, uint32_t field);   // of the object that the running function was called on

}   // namespace context
