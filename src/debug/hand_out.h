// Results of questions about a session, which belong to whoever asked (velmorandine/inspection.h).

#pragma once

#include <cstring>
#include <new>
#include <vector>

#include "objmgr/session/session.h"

namespace inspection {

// A new array in the session's storage; null and 0 for an empty one. Throws without memory.
template <class Record>
Record* handOut(obThis* session, const std::vector<Record>& records, uint32_t* count) {
    if (count) *count = static_cast<uint32_t>(records.size());
    if (records.empty()) return nullptr;
    const size_t size = records.size() * sizeof(Record);
    void* block = kzstg_alc(session->heap, static_cast<uint32_t>(size), session->result_pool);
    if (!block) throw std::bad_alloc();
    std::memcpy(block, records.data(), size);
    return static_cast<Record*>(block);
}

}   // namespace inspection
