// Taking the operands of embedded SQL from the expression stack.

#include "engine/embedded_sql.h"

#include "engine/opcodes/expression_stack.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/values.h"

// ---- operands

KZ_API OB_DATA_NODE* rtdb_pop_args(obThis* session, uint32_t count) {
    if (!count) return nullptr;
    auto* cells = newRecords<OB_DATA_NODE>(session, count, session->work_pool);
    for (uint32_t i = count; i-- > 0;) {
        const EXPR_STACK_NODE& entry = expression::pop(session);
        if (cells) cells[i] = entry.value;
    }
    return cells;
}

KZ_API const char* rtdb_pop_string(obThis* session) {
    return static_cast<const char*>(ot_get_valptr(session, &expression::pop(session).value));
}
