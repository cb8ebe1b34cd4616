// What a script wants when a call to an outside object has failed: its events Error and ExternalException decide.

#pragma once

#include "objmgr/errors.h"
#include "objmgr/instances/instance.h"
#include "velmorandine/automation.h"

namespace ole {

enum class ErrorAction : uint16_t { fail = 0, ignore = 1, retry = 2, substitute = 3 };

// Run the event of the object, which may be null or have no such event: then the call fails. With `ignore` the result of the function
// that the script has called becomes null, and with `substitute` what the event gives, unless the call has no result: that fails.
ErrorAction fireErrorEvent(obThis* session, ob_obinst* instance, const RT_ERROR_STRUCT& error, bool wantsValue);
ErrorAction fireExternalException(obThis* session, ob_obinst* instance, const EXCEPINFO& error, bool wantsValue);

}   // namespace ole
