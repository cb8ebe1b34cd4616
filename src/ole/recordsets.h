// Rows of a script's result set, as other programs read them.

#pragma once

#include "objmgr/instances/instance.h"
#include "velmorandine/automation.h"

// The recordset behind an object of one of the two classes for result sets, with a reference for the caller.
KZ_API HRESULT KZOLE_GetResultSetDispatch(obThis* session, ob_obinst* instance, IDispatch** out);
