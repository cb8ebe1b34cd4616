// What a value of a type consists of, wherever it lies: in a VARIANT, in an array, behind a reference.

#pragma once

#include "platform/components.h"

namespace platform {

uint32_t sizeOfElement(VARTYPE type);   // 0 for a type that no array holds
HRESULT ownElement(VARTYPE type,
                   void* place);   // a copied one gets a text, an object or an array of its own. Else it is empty
void releaseElement(VARTYPE type, void* place);   // and empties it

}   // namespace platform
