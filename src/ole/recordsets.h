// Recordsets of other programs as rows of a script's ResultSet, and the other way round.
//
// A bridge holds a recordset, and answers as a result set does: whoever reads rows doesn't see where they come from. It reads by the
// names of the members, so any object that has those of a recordset will do. Reading moves the recordset's current row.

#pragma once

#include "objmgr/instances/instance.h"
#include "objmgr/instances/result_set.h"
#include "velmorandine/automation.h"

// The recordset behind an object of one of the two classes for result sets, with a reference for the caller.
KZ_API HRESULT KZOLE_GetResultSetDispatch(obThis* session, ob_obinst* instance, IDispatch** out);

// A new ResultSet of the session that reads the recordset. Nobody holds it yet. Null without memory, or when it is no recordset.
KZ_API ob_obinst* KZADO_CreateResultSetFromDISPATCH(obThis* session, IDispatch* recordset);
