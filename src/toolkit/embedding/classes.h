// What the registry says of classes whose objects can be embedded.

#pragma once

#include "toolkit/embedding.h"

namespace platform::embedding {

// From the key "verb" of the class: "&Edit,0,2" is a name, its flags in a menu, and its attributes. S_FALSE past the last one,
// OLEOBJ_E_NOVERBS for a class without any.
HRESULT verbOfClass(const GUID& classId, uint32_t index, OLEVERB* out);

}   // namespace platform::embedding
