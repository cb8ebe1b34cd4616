// Asking a driver something: the one place where its entry is called.

#pragma once

#include <string>
#include <utility>

#include "database/driver.h"
#include "objmgr/session/call_frames.h"
#include "platform/hand_out.h"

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

// Whether a part of a name is more than that. The question leaves no status.
inline bool isExpression(DBI_TRANS_BLOCK* block, std::string part) {
    block->argument2 = part.data();
    ask(block, DBI_REQUEST::is_expression);
    block->argument2 = nullptr;
    return std::exchange(block->databaseCode, database_code_none) != 0;
}

// For the driver's log. The status of what it was doing stays.
inline void note(DBI_TRANS_BLOCK* block, const char* text) {
    const DBI_REQUEST request = block->request;
    const int32_t code = block->databaseCode;
    const intptr_t result = block->result;
    void* const argument = std::exchange(block->argument2, const_cast<char*>(text));
    ask(block, DBI_REQUEST::note);
    block->request = request;
    block->databaseCode = code;
    block->result = result;
    block->argument2 = argument;
}

// ---- what the run time itself says in the driver's place

inline void refuse(DBI_TRANS_BLOCK* block, const char* message) {   // null leaves the one that is there
    block->databaseCode = database_code_of_run_time;
    block->sqlCode = sql_code_error;
    if (message) platform::handOutCut(message, block->message, sizeof block->message);
}
inline void succeed(DBI_TRANS_BLOCK* block) {
    block->databaseCode = database_code_none;
    block->sqlCode = sql_code_success;
    block->message[0] = 0;
}

}   // namespace database
