#include "appserver/marshaller/array_definition.h"

#include "foundation/memory/skzheap.h"
#include "objmgr/classes/arrays.h"

HRESULT obcorv_build_arraydef(obThis* session, OB_ARRAY_DEF** out, const OB_ARRAY_DEF* declared) {
    auto* const source = const_cast<OB_ARRAY_DEF*>(declared);
    const uint16_t dimensions = source->dimensions();
    *out = static_cast<OB_ARRAY_DEF*>(
        KzHeap_calloc(1, sizeof(OB_ARRAY_DEF) + dimensions * static_cast<uint32_t>(sizeof(OB_ARRAY_DIM))));
    if (!*out) return E_OUTOFMEMORY;
    ob_set_arraydef(session, *out, dimensions, source->header >> 14, source->bounds());
    (*out)->flags = source->flags;
    return S_OK;
}
