// SELECTBLOB and UPDATEBLOB: one column of one row, of any size.
//
// The driver gets table, column and the rest of the statement, from its FROM or WHERE on, in parts. What stands in that rest
// for variables is written as literals.

#include <cstring>

#include "database/embedded/execution.h"
#include "database/sql_scan.h"
#include "database/statements.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/references.h"

using namespace database;
using namespace embedded_sql;

namespace {

constexpr uint32_t text_no_blob = 25716, text_empty_blob = 25717;

// From the first character that isn't blank to the next blank, outside quotes. `commas` end it too.
std::string_view wordAt(const char* at, bool commas = false) {
    const char* begin = skipBlanks(at);
    SqlWalk sql(begin);
    while (sql && ((!isBlank(*sql) && !(commas && *sql == ',')) || sql.depth())) {
        sql.next();
        const char* next = skipBlanks(sql.at());
        if (commas && !sql.depth() && next != sql.at() && *next == '(') sql.goTo(next);   // `f (x)` is one item
    }
    return {begin, static_cast<size_t>(sql.at() - begin)};
}

// The statement's text with its variables as literals.
std::string literalText(obThis* session, DBI_TRANS_BLOCK* block, std::string_view text, Places places,
                        const OB_DATA_NODE* inputs, uint32_t count) {
    return BoundStatement(session, block, text, places, inputs, count, 0).text();
}

void selectBlob(obThis* session, RTDB_TRANS_ENTRY* entry, const Compiled& statement, const OB_DATA_NODE* inputs,
                uint32_t count, OB_DATA_NODE* outputs, bool hasIndicator) {
    DBI_TRANS_BLOCK* block = entry->block;
    if (!areValues(session, entry->object, inputs, count)) return;
    if (outputs[0].type != type_blob || outputs[0].isArray()) return refuse(session, entry->object, text_no_blob);
    const std::string text = literalText(session, block, statement.text(), Places(statement.places()), inputs, count);
    const char* from = findKeyword(text.c_str(), "from");
    const std::string column(wordAt(text.c_str() + wordAt(text.c_str()).size(), true));
    const std::string table(from ? wordAt(from + 4) : std::string_view());
    void* data = nullptr;
    DBI_ReadBlob(block, session->heap, nullptr, column.c_str(), table.c_str(), from ? from : "", &data);
    if (succeeded(session, block, entry->object, true)) {
        OB_BLOB* blob = data ? ob_dup_blob(session, static_cast<OB_BLOB*>(data)) : nullptr;
        ot_assign_ref_blob(session, outputs[0].reference, blob, !blob);
        if (hasIndicator) ot_assign_ref_int(session, outputs[1].reference, blob ? 0 : indicator_null, 0);
    }
    kzstg_fee(session->heap, data);
    DBI_Cancel(block);
}

// `update t set c = ? where …`, with the blob in the place of the question mark.
void updateBlob(obThis* session, RTDB_TRANS_ENTRY* entry, const Compiled& statement, const OB_DATA_NODE* inputs,
                uint32_t count, OB_DATA_NODE* blob) {
    DBI_TRANS_BLOCK* block = entry->block;
    if (!areValues(session, entry->object, inputs, count)) return;
    if (blob->type != type_blob || blob->isArray()) return refuse(session, entry->object, text_no_blob);
    if (blob->isNull() || !blob->blob || !blob->blob->length) return refuse(session, entry->object, text_empty_blob);
    const uint16_t* places = statement.places();
    const std::string text =
        literalText(session, block, statement.text(), Places(places ? places + 2 : nullptr), inputs, count);
    const char* set = findKeyword(text.c_str(), "set");
    const char* value = set ? std::strchr(set, '?') : nullptr;
    const std::string table(wordAt(text.c_str() + wordAt(text.c_str()).size()));
    std::string column(set ? wordAt(set + 3) : std::string_view());
    column.resize(std::min(column.find('='), column.size()));
    const std::string condition = "from " + table + (value ? value + 1 : "");
    DBI_WriteBlob(block, session->heap, nullptr, column.c_str(), table.c_str(), condition.c_str(), blob->blob);
    if (!succeeded(session, block, entry->object, true)) DBI_Cancel(block);
}

}   // namespace

int32_t rtdb_selectblob(obThis* session, uint32_t place, uint32_t inputCount, uint32_t outputCount,
                        OB_DATA_NODE* inputs, OB_DATA_NODE* cells, ob_obinst* transaction) {
    const CompiledResult result(session, place);
    const int32_t done = withTransaction(session, transaction, [&](RTDB_TRANS_ENTRY* entry) {
        if (outputCount)
            selectBlob(session, entry, Compiled(session, result->statement), inputs, inputCount, cells,
                       outputCount > 1);
    });
    Outputs(session, cells, result.flags(), result->count).release();
    kzstg_fee(session->heap, cells);
    return done;
}

int32_t rtdb_updateblob(obThis* session, uint32_t place, uint32_t count, OB_DATA_NODE* inputs, ob_obinst* transaction,
                        OB_DATA_NODE* blob) {
    return withTransaction(session, transaction, [&](RTDB_TRANS_ENTRY* entry) {
        updateBlob(session, entry, Compiled(session, place), inputs, count, blob);
    });
}
