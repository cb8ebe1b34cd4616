// What the traces of connections, listeners and sessions have in common.

#pragma once

#include "foundation/memory/skzheap.h"
#include "foundation/memory/storage.h"
#include "objmgr/session/session.h"
#include "velmorandine/transport.h"

inline constexpr int32_t trace_add_reference = 25300, trace_release = 25301;   // a name, an address and the new count

inline const char* outcomeOf(HRESULT result) {
    return result < 0 ? "FAILED" : "SUCCEEDED";
}

// How much memory the session has, and the process.
inline void traceStorage(SMI_TRACE_OPTIONS* trace, obThis* session, uint32_t owner) {
    constexpr int32_t of_session = 25338, of_process = 25339;
    if (!session || !trace->IsOn(trace_memory)) return;
    STG_STATISTICS own = {};
    kzstg_stat(session->heap, &own);
    const uint32_t all = KzHeap_totalSizeVM();
    trace->TraceMessage(trace_memory, of_session, owner, own.usedBlocks, own.totalBytes, own.usedBytes, own.freeBytes);
    trace->TraceMessage(trace_memory, of_process, 0, all, all, 0);
}
