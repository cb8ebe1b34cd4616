// The records of embedded SQL in a constant pool, as a library file has them: whether all that they name lies in the pool.

#pragma once

#include "engine/embedded_sql_records.h"
#include "objmgr/groups/constant_pool.h"

namespace sql_records {

// Null for one that must not be used.
const RTDB_STATEMENT* statementAt(const OB_CONPOOL* constants, uint32_t position);
const RTDB_RESULT* resultAt(const OB_CONPOOL* constants, uint32_t position);

// The flags of a result's variables, which `resultAt` has found sound.
const uint16_t* flagsOf(const OB_CONPOOL* constants, const RTDB_RESULT& result);

}   // namespace sql_records
