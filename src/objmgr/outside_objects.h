// What functions of scripts ask of objects of other programs (ole/dispatcher.h).

#pragma once

#include "objmgr/instances/instance.h"

// The text of one, by its default value. S_OK and a new text of the session's, or E_FAIL for all other objects.
KZ_API HRESULT KZOLE_GetDefaultValueString(obThis* session, ob_obinst* instance, char** out);
