// What the registered type library of a class tells.

#pragma once

#include "platform/counted.h"
#include "velmorandine/automation.h"

// The library of a class, whose id is a text. 0 or a status (status.h). A null `out` only tells whether there is one.
KZ_API int32_t KZOLE_LoadTypeLibOfClass(const char* classId, ITypeLib** out);
KZ_API int32_t KZOLE_LoadRegTypeLibFromCLSID(const GUID& classId, ITypeLib** out);

namespace ole {

platform::Counted<ITypeInfo> describedClass(
    const GUID& classId);   // the members of its objects; empty when nobody has described them

}   // namespace ole
