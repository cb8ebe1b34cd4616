// What the functions on cells share: new data for a cell, and a cell's hold on its object.
//
// All data of cells lies in the session's pool of variable values. It is made here rather than by the exported
// functions of session_memory.h because each assignment to a double or a text comes this way.

#pragma once

#include <cstring>

#include "engine/values/cell.h"
#include "foundation/memory/storage.h"
#include "objmgr/instances/holders.h"
#include "objmgr/session/session.h"

namespace values {

// Null when memory runs out, as for all below.
inline void* newBytes(obThis* session, uint32_t size) {
    return kzstg_alc(session->heap, size, session->lvalue_pool);
}
inline void* copyBytes(obThis* session, const void* data, uint32_t size) {
    void* copy = newBytes(session, size);
    return copy ? std::memcpy(copy, data, size) : nullptr;
}
template <class Record>
Record* newData(obThis* session, const Record& value) {
    return static_cast<Record*>(copyBytes(session, &value, sizeof value));
}
inline char* newText(obThis* session, const char* text) {
    return static_cast<char*>(copyBytes(session, text, static_cast<uint32_t>(std::strlen(text)) + 1));
}

// One byte more than its length belongs to each blob; it is 0.
inline constexpr uint32_t blob_overhead = sizeof(OB_BLOB) + 1;
inline constexpr uint32_t longest_blob = UINT32_MAX - blob_overhead;

// With the first bytes of another, and zeros behind them.
OB_BLOB* newBlob(obThis* session, uint32_t length, const OB_BLOB* from = nullptr);

// The cell holds an object: it becomes known to the object by its address. With `temporary` it protects the object as
// running code does.
inline void hold(OB_DATA_NODE* cell, bool temporary = false, const char* file = __builtin_FILE(),
                 int32_t line = __builtin_LINE()) {
    if (cell->holdsObject() && cell->instance)
        ob_obinst_add_ref(cell->instance, &cell->instance, !temporary, file, line);
}

}   // namespace values
