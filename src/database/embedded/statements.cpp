// Static SQL: SELECT INTO, INSERT, UPDATE, DELETE, and what is done with cursors and procedures.

#include "database/statements.h"
#include "database/connection.h"
#include "database/embedded/execution.h"

using namespace embedded_sql;

namespace {

constexpr uint32_t text_column_mismatch = 25705, text_second_row = 25706, text_not_at_cursor = 25712;

int32_t change(obThis* session, uint32_t place, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* transaction) {
    return withTransaction(session, transaction, [&](RTDB_TRANS_ENTRY* entry) {
        const Compiled statement(session, place);
        Execution{session, entry, entry->block}.run(statement.text(), Places(statement.places()), {inputs, count},
                                                    When::now);
    });
}

int32_t changeAtCursor(obThis* session, uint32_t place, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* object,
                       RTDB_STATEMENT* declaration) {
    return atCursor(session, object, declaration, [&](RTDB_TRANS_ENTRY* entry) {
        if (!entry->updatesAtCursor) return refuse(session, entry->object, text_not_at_cursor);
        RTDB_CURSOR* cursor = openCursor(session, entry, declaration, cursor_kind);
        if (!cursor) return;
        DBI_TRANS_BLOCK *block = connectionOf(entry, cursor), *own = nullptr;
        if (!entry->updatesOnCursorConnection) {
            DBI_CursorConnect(entry->block, &own);
            if (own) block = own;
        }
        const Compiled statement(session, place);
        Execution{session, entry, block, cursor->name}.run(statement.text(), Places(statement.places()),
                                                           {inputs, count}, When::now);
        if (own) DBI_Disconnect(own);
    });
}

// The single row that SELECT INTO asks for.
void takeSingleRow(obThis* session, RTDB_TRANS_ENTRY* entry, const Outputs& outputs) {
    DBI_TRANS_BLOCK* block = entry->block;
    uint32_t count = 0;
    DBI_SELECT_ITEM* items = describeRows(session, entry, block, nullptr, &count, false);
    if (!items) return;
    if (count != outputs.count()) {
        refuse(session, entry->object, text_column_mismatch);
        block->sqlCode = sql_code_error;
    } else {
        outputs.setTypes(items);
        DBI_BindSelectBuffer(block, items, count);
        DBI_RuntimeFetchNext(block);
        if (succeeded(session, block, entry->object, true)) {
            outputs.assign(items);
            block->itemCount = 0;   // nobody wants the values of a second row, nor whether they fit
            DBI_RuntimeFetchNext(block);
            if (block->sqlCode == sql_code_success) refuse(session, entry->object, text_second_row);
        }
    }
    freeItems(block, items, count);
}

int32_t begin(obThis* session, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* transaction,
              RTDB_STATEMENT* declaration, RTDB_CURSOR_KIND kind) {
    return withTransaction(session, transaction, [&](RTDB_TRANS_ENTRY* entry) {
        if (isOpen(session, entry, declaration, kind)) return;
        RTDB_CURSOR* cursor = addCursor(session, entry, declaration, kind);
        if (!cursor) throw std::bad_alloc();
        const Compiled statement(session, declaration);
        const Execution execution{session, entry, connectionOf(entry, cursor), cursor->name, kind == procedure_kind};
        beginCursor(execution, cursor, statement.text(), Places(statement.places()), {inputs, count}, false);
    });
}

}   // namespace

int32_t rtdb_insert(obThis* session, uint32_t place, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* transaction) {
    return change(session, place, count, inputs, transaction);
}
int32_t rtdb_update(obThis* session, uint32_t place, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* transaction) {
    return change(session, place, count, inputs, transaction);
}
int32_t rtdb_delete(obThis* session, uint32_t place, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* transaction) {
    return change(session, place, count, inputs, transaction);
}

int32_t rtdb_updatewithcurs(obThis* session, uint32_t place, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* object,
                            RTDB_STATEMENT* declaration) {
    return changeAtCursor(session, place, count, inputs, object, declaration);
}
int32_t rtdb_deletewithcurs(obThis* session, uint32_t place, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* object,
                            RTDB_STATEMENT* declaration) {
    return changeAtCursor(session, place, count, inputs, object, declaration);
}

int32_t rtdb_select(obThis* session, uint32_t place, uint32_t inputCount, uint32_t, OB_DATA_NODE* inputs,
                    OB_DATA_NODE* cells, ob_obinst* transaction) {
    const CompiledResult result(session, place);
    const Outputs outputs(session, cells, result.flags(), result->count);
    const int32_t done = withTransaction(session, transaction, [&](RTDB_TRANS_ENTRY* entry) {
        const Compiled statement(session, result->statement);
        const Execution execution{session, entry, entry->block};
        if (execution.run(statement.text(), Places(statement.places()), {inputs, inputCount}, When::whenFetched))
            takeSingleRow(session, entry, outputs);
        DBI_Cancel(entry->block);
    });
    outputs.release();
    return done;
}

int32_t rtdb_open(obThis* session, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* transaction,
                  RTDB_STATEMENT* declaration) {
    return begin(session, count, inputs, transaction, declaration, cursor_kind);
}
int32_t rtdb_execute(obThis* session, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* transaction,
                     RTDB_STATEMENT* declaration) {
    return begin(session, count, inputs, transaction, declaration, procedure_kind);
}

int32_t rtdb_fetch(obThis* session, uint32_t place, uint32_t, OB_DATA_NODE* cells, ob_obinst* object,
                   RTDB_STATEMENT* declaration) {
    const CompiledResult result(session, place);
    const Outputs outputs(session, cells, result.flags(), result->count);
    const int32_t done = atCursor(session, object, declaration, [&](RTDB_TRANS_ENTRY* entry) {
        if (!knowsDirection(session, entry, result->direction)) return;
        if (RTDB_CURSOR* cursor = openCursor(session, entry, declaration, cursor_kind))
            fetchRow(session, entry, cursor, result->direction, outputs);
    });
    outputs.release();
    return done;
}

int32_t rtdb_close(obThis* session, ob_obinst* object, RTDB_STATEMENT* declaration) {
    return atCursor(session, object, declaration, [&](RTDB_TRANS_ENTRY* entry) {
        RTDB_CURSOR* cursor = openCursor(session, entry, declaration, procedure_kind);   // the message is that one
        if (!cursor) return;
        closeCursor(session, entry, cursor);
        setStatus(session, entry->object, sql_code_success);
    });
}
