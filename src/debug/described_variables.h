// Describing one variable or field for a debugger: what both kinds of lists share (inspection.cpp).

#pragma once

#include <vector>

#include "objmgr/classes/class_records.h"
#include "objmgr/session/session.h"
#include "velmorandine/inspection.h"

namespace inspection {

// A new array in the session's storage; null and 0 for an empty one. Throws without memory.
template <class Record>
Record* handOut(obThis* session, const std::vector<Record>& records, uint32_t* count) {
    if (count) *count = static_cast<uint32_t>(records.size());
    if (records.empty()) return nullptr;
    const size_t size = records.size() * sizeof(Record);
    void* block = kzstg_alc(session->heap, static_cast<uint32_t>(size), session->result_pool);
    if (!block) throw std::bad_alloc();
    __builtin_memcpy(block, records.data(), size);
    return static_cast<Record*>(block);
}

// Names that begin with this byte are the system's own, and nobody is shown them.
inline bool isHidden(const char* name) {
    return *name == 1;
}

// A field by its place in the object. The index is `no_symbol`, and the instance null, for one that has none there.
OB_VAR_INFO describe(obThis* session, const OB_FIELD_INFO& field, uint16_t index, ob_obinst* instance);

}   // namespace inspection
