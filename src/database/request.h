// Asking a driver something: the one place where its entry is called.

#pragma once

#include "database/driver.h"
#include "objmgr/session/call_frames.h"

namespace database {

// The arguments stand in the block already. Returns what the entry returns; a block whose login found no driver keeps its
// error.
inline int32_t ask(DBI_TRANS_BLOCK* block, DBI_REQUEST request) {
    block->request = request;
    const ob_depth_mark* event = block->session ? markWithinScript(block->session) : nullptr;
    block->eventBegun = event ? event->begun : std::chrono::steady_clock::time_point();
    return block->entry ? block->entry(block) : 0;
}

// A question about what the database can do; 0 when the driver doesn't know it.
inline intptr_t query(DBI_TRANS_BLOCK* block, DBI_REQUEST question) {
    block->result = 0;
    ask(block, question);
    return block->result;
}

inline bool failed(const DBI_TRANS_BLOCK* block) {
    return block->databaseCode < 0 || block->databaseCode > 2;
}

}   // namespace database
