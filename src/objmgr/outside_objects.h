// What scripts ask of objects of other programs (ole/dispatcher.h), and of what these give.

#pragma once

#include "objmgr/instances/instance.h"

// The text of one, by its default value. S_OK and a new text of the session's, or E_FAIL for all other objects.
KZ_API HRESULT KZOLE_GetDefaultValueString(obThis* session, ob_obinst* instance, char** out);

// What such an object has given that has no value. Any variable may take it.
inline bool isNoObject(const OB_DATA_NODE& cell) {
    return cell.isNull() && cell.isClassType() && !cell.isArray() && !(cell.flags & cell_enum);
}
