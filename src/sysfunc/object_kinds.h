// The kinds of objects that scripts can ask for.

#pragma once

#include "foundation/export.h"
#include "objmgr/classes/class_id.h"

// The item of the enumeration ObjectType for a system class. *isUnknown is 1 for a class that has none.
KZ_API int32_t FN_SysClassToObjectEnum(ob_class_hndl type, int32_t* isUnknown);
