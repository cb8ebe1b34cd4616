// Arrays of counted references: the items of a vector, and the contents of any collection for its enumerators.

#pragma once

#include "foundation/objects/counted.h"
#include "velmorandine/utilities.h"

namespace objects {

using References = HeapArray<Counted<IUnknown>>;

// Copies elements, each with a reference, into an array that may have more slots.
template <class Element>
References copyReferences(Element* elements, uint32_t count, uint32_t slots) {
    References copy(slots);
    for (uint32_t i = 0; copy && i < count; ++i) copy[i] = Counted<IUnknown>(elements[i]);
    return copy;
}

// Takes the items over; E_OUTOFMEMORY when they are false.
HRESULT createEnumerator(References items, uint32_t position, IUnknownEnumerator** out);

}   // namespace objects
