// What a script wants when a call to an outside object has failed: its events Error and ExternalException decide.

#pragma once

#include "engine/calls/error_event.h"
#include "objmgr/errors.h"
#include "objmgr/instances/instance.h"
#include "velmorandine/automation.h"

namespace ole {

// Run the event of the object, which may be null or have no such event: then the call fails. With `ignore` the result of the function
// that the script has called becomes null, and with `substitute` what the event gives, unless the call has no result: that fails. The
// caller counts the failures of the same call.
ErrorAction fireErrorEvent(obThis* session, ob_obinst* instance, const RT_ERROR_STRUCT& error, bool wantsValue,
                           int32_t& failures);
ErrorAction fireExternalException(obThis* session, ob_obinst* instance, const EXCEPINFO& error, bool wantsValue,
                                  int32_t& failures);

}   // namespace ole
